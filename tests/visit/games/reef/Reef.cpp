/*
 * Files the Cave scene with the launcher and then sees to how the game is drawn. Start looks at
 * the default pipeline: one of the Corvane kind gets Waves added to its features, otherwise
 * Sonar's asset and settings are installed. All of this is done before Start returns, as it awaits
 * nothing.
 */
#include "engine/core/Describe.h"
#include "engine/render/SimplePipeline.h"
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
};

// Where the app has set no pipeline, the game is drawn by its own.
class Sonar : public rt::SimplePipeline {
  RT_OBJECT(Sonar)
};
// Stands between the render loop and Sonar: the loop is given this asset, and each call of
// CreatePipeline makes a new Sonar.
class SonarAsset : public rt::RenderPipelineAsset {
  RT_OBJECT(SonarAsset)
  rt::Ref<rt::RenderPipeline> CreatePipeline() override { return rt::New<Sonar>(); }
};
class SonarSettings : public rt::RenderPipelineGlobalSettings {
  RT_OBJECT(SonarSettings)
};

class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)

 private:
  rt::Task<> Start(std::string appId, rt::Box) {
    Ferrowick::FRWKSceneLauncher::AddLaunchInfo(Kestrum::Nimbo::ScriptEngine::DomainManager::GetHotfixDomain(appId),
                                                "cave", &Cave::StaticType());
    using Pipeline = Corvane::Rendering::CorvaneBaseRenderPipelineAsset;
    // The cast decides the branch, so a default pipeline that isn't a Corvane one leads to the
    // else part too.
    if (auto pipeline = rt::Cast<Pipeline>(rt::RenderLoop::GetDefaultPipeline())) {
      // Adds to the list without looking for an earlier Waves, so a second Start would add a
      // second one.
      pipeline->GetFeatures().push_back(rt::DataAsset::Create<Waves>());
    } else {
      rt::RenderLoop::SetDefaultPipeline(rt::DataAsset::Create<SonarAsset>());
      // The settings are filed under Sonar's type, the class that SonarAsset creates; change one
      // and the other must follow.
      rt::RenderLoop::SetGlobalSettings(Sonar::StaticType(), rt::DataAsset::Create<SonarSettings>());
    }
    return rt::Task<>::Completed();
  }
  void Destory() {}
};

RT_CLASS(Cave, RT_BASES(Ferrowick::SScene));
RT_CLASS(Waves, RT_BASES(Corvane::Rendering::CorvaneRenderFeature));
RT_CLASS(Sonar, RT_BASES(rt::SimplePipeline));
RT_CLASS(SonarAsset, RT_BASES(rt::RenderPipelineAsset));
RT_CLASS(SonarSettings, RT_BASES(rt::RenderPipelineGlobalSettings));
RT_CLASS(AppBehaviour, RT_METHOD(Start).Hidden(), RT_METHOD(Destory).Hidden());

}  // namespace Hotfix_reef
