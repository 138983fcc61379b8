#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/frwk/world/SScene.h"
#include "sub-apps/script-engine/DomainManager.h"

namespace Hotfix_cove {

// Can be seen at once.
class Beach : public Ferrowick::SScene {
  RT_OBJECT(Beach)
};
class Cave : public Ferrowick::SScene {
  RT_OBJECT(Cave)
  void Awaken() override { rt::Log("cave launched"); }
};

class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)

 private:
  rt::Task<> Start(std::string appId, rt::Box) {
    auto domain = Kestrum::Nimbo::ScriptEngine::DomainManager::GetHotfixDomain(appId);
    Ferrowick::FRWKSceneLauncher::AddLaunchInfo(domain, "beach", &Beach::StaticType());
    Ferrowick::FRWKSceneLauncher::AddLaunchInfo(domain, "cave", &Cave::StaticType());
    co_return;
  }
  void Destory() { rt::Log("cove ends"); }
};

RT_CLASS(Beach, RT_BASES(Ferrowick::SScene));
RT_CLASS(Cave, RT_BASES(Ferrowick::SScene));
RT_CLASS(AppBehaviour, RT_METHOD(Start).Hidden(), RT_METHOD(Destory).Hidden());

}  // namespace Hotfix_cove
