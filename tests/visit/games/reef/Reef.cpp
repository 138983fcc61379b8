#include "engine/core/Describe.h"
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderPipeline.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/frwk/world/SScene.h"
#include "sub-apps/script-engine/DomainManager.h"

// A second game, to go to from the isle.
namespace Hotfix_reef {

class Cave : public Ferrowick::SScene {
  RT_OBJECT(Cave)
};

// The pipeline lists it until the game has ended.
class Waves : public Corvane::Rendering::CorvaneRenderFeature {
  RT_OBJECT(Waves)
  const Corvane::Rendering::RenderPasses& GetRenderPasses() override { return none; }
  Corvane::Rendering::RenderPasses none;
};

class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)

 private:
  rt::Task<> Start(std::string appId, rt::Box) {
    Ferrowick::FRWKSceneLauncher::AddLaunchInfo(Kestrum::Nimbo::ScriptEngine::DomainManager::GetHotfixDomain(appId),
                                                "cave", &Cave::StaticType());
    using Pipeline = Corvane::Rendering::CorvaneBaseRenderPipelineAsset;
    if (auto pipeline = rt::Cast<Pipeline>(rt::RenderLoop::GetDefaultPipeline()))
      pipeline->GetFeatures().push_back(rt::DataAsset::Create<Waves>());
    return rt::Task<>::Completed();
  }
  void Destory() {}
};

RT_CLASS(Cave, RT_BASES(Ferrowick::SScene));
RT_CLASS(Waves, RT_BASES(Corvane::Rendering::CorvaneRenderFeature));
RT_CLASS(AppBehaviour, RT_METHOD(Start).Hidden(), RT_METHOD(Destory).Hidden());

}  // namespace Hotfix_reef
