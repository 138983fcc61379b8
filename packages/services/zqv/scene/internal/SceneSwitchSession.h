#pragma once
#include "services/zqv/scene/internal/SceneSwitchSessionBase.h"

namespace ZQV::Impl::Scene::Nimbo {

// Leads from the present scenes to a new one: through the loading scene, which unloads all others, or, for an
// additional scene, directly. Each step is reported to the host app.
class SceneSwitchSession : public SceneSwitchSessionBase {
  RT_OBJECT(SceneSwitchSession)
 public:
  SceneSwitchSession(std::string appId, std::string targetScene, Facade::Tag tag);

  void SetAnimation(Facade::Animation animation) override { _anim = std::move(animation); }
  void SetSceneLoader(rt::Ref<Facade::ISceneLoader> sceneLoader) override { _loader = std::move(sceneLoader); }
  rt::Task<> Begin(rt::CancelToken token = {}) override;
  void Redirect(const std::string& appId, const std::string& sceneName, Facade::Tag sceneTag) override;
  rt::Task<rt::Ref<ISceneRes>> BeginAdditive() override;
  rt::Task<> End() override;
  // Ends it for good, without its last phase. A run that is under way is cancelled.
  void Dispose() override;

 private:
  using Phase = Facade::MiddlewareProcessPhase;
  using State = Facade::SwitchSessionState;
  using AnimationStep = rt::Task<> (Facade::ISwitchSceneAnimation::*)();

  rt::Task<rt::Ref<ISceneRes>> Run(rt::LoadSceneMode mode, rt::CancelToken callerToken);
  rt::Task<> GoToLoadingScene(rt::CancelToken token);
  rt::Task<rt::Ref<ISceneRes>> LoadTarget(rt::CancelToken token);
  rt::Task<> ShowTarget(rt::Ref<Facade::ISceneActivator> activator, std::string loadAppId, rt::CancelToken token);
  static rt::Task<> Activate(rt::Ref<Facade::ISceneActivator> activator);
  rt::Task<> ForceActivate(rt::Ref<Facade::ISceneActivator> activator);
  rt::Task<> RunPhase(Phase phase, rt::CancelToken token);
  rt::Task<> Animate(AnimationStep step, rt::CancelToken token);
  rt::Task<> DoEnd(rt::CancelToken token);
  // "20.070.0100 SceneSwitch.BeginTask | app=hall target=room"
  void Report(const char* milestone) const;

  Facade::Animation _anim;
  rt::Ref<Facade::ISceneLoader> _loader;
  rt::Ref<rt::CancelSource> _run;
  bool _isRunning = false;  // also in the first phase, while the state is still Ready
  bool _isEnding = false;   // while the last animation plays
  bool _endSignalSent = false;
  bool _targetSceneChosen = false;
  bool _targetSceneActivated = false;
  rt::Ref<ISceneRes> _added;  // a scene beside the others, until the caller gets it
  std::string _redirectAppId;
};

}  // namespace ZQV::Impl::Scene::Nimbo
