#include "engine/core/Describe.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/frwk/world/SScene.h"
#include "sub-apps/script-engine/DomainManager.h"

// A second game, to go to from the isle.
namespace Hotfix_reef {

class Cave : public Ferrowick::SScene {
  RT_OBJECT(Cave)
};

class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)

 private:
  rt::Task<> Start(std::string appId, rt::Box) {
    Ferrowick::FRWKSceneLauncher::AddLaunchInfo(Kestrum::Nimbo::ScriptEngine::DomainManager::GetHotfixDomain(appId),
                                                "cave", &Cave::StaticType());
    return rt::Task<>::Completed();
  }
  void Destory() {}
};

RT_CLASS(Cave, RT_BASES(Ferrowick::SScene));
RT_CLASS(AppBehaviour, RT_METHOD(Start).Hidden(), RT_METHOD(Destory).Hidden());

}  // namespace Hotfix_reef
