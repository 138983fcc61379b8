#pragma once
#include "services/zqv/scene/ISubApps.h"
#include "services/zqv/scene/internal/SceneSwitchSessionBase.h"

namespace ZQV::Impl::Scene::Nimbo {

// The way back into another sub-app: it is started again, and that start switches the scene. This session therefore
// stays Ready until it is disposed, and its middlewares don't run.
class SubAppStartupSceneSwitchSession : public SceneSwitchSessionBase {
  RT_OBJECT(SubAppStartupSceneSwitchSession)
 public:
  SubAppStartupSceneSwitchSession(std::string appId, std::string entryResKey, Facade::Tag tag,
                                  Facade::Animation animation)
      : SceneSwitchSessionBase(std::move(appId), std::move(entryResKey), tag), Animation(std::move(animation)) {}

  // Throws InvalidOperationException when there is no such sub-app.
  rt::Task<> Begin(rt::CancelToken token = {}) override;
  // Ends when the sub-app runs, or has failed to start.
  rt::Task<> End() override;
  void Dispose() override;

  void SetAnimation(Facade::Animation) override { throw rt::NotSupportedException(); }
  void SetSceneLoader(rt::Ref<Facade::ISceneLoader>) override { throw rt::NotSupportedException(); }
  void Redirect(const std::string&, const std::string&, Facade::Tag) override { throw rt::NotSupportedException(); }
  rt::Task<rt::Ref<ISceneRes>> BeginAdditive() override { throw rt::NotSupportedException(); }

 private:
  Facade::Animation Animation;
  rt::Ref<ISubApp> _subApp;
  rt::Task<> _startup;
};

}  // namespace ZQV::Impl::Scene::Nimbo
