#pragma once
#include "engine/scene/loading/SceneOperation.h"
#include "services/zqv/scene/internal/MiddlewareSet.h"

namespace ZQV::Impl::Scene::Nimbo {

// What sessions of every kind have in common: what they switch to, and their middlewares.
class SceneSwitchSessionBase : public rt::Object, public ::ZQV::Scene::ISwitchSession {
  RT_OBJECT(SceneSwitchSessionBase)
 protected:
  using Facade = ::ZQV::Scene;
  using Middleware = MiddlewareSet::Middleware;

 public:
  // Stands between the old scene and the new one.
  static constexpr const char* kLoadingScene = "__Loading__";

  const std::string& GetAppId() const final { return _appId; }
  const std::string& GetTargetScene() const final { return _targetScene; }
  Facade::Tag GetTag() const final { return _tag; }
  float GetMinLoadingSceneStayTime() const final { return _minLoadingSceneStayTime; }
  void SetMinLoadingSceneStayTime(float value) final { _minLoadingSceneStayTime = value; }
  Facade::LeaveLoadingMode GetLeaveLoadingMode() const final { return _leaveLoadingMode; }
  void SetLeaveLoadingMode(Facade::LeaveLoadingMode value) final { _leaveLoadingMode = value; }
  rt::LoadSceneMode GetLoadSceneMode() const final { return _loadSceneMode; }
  Facade::SwitchSessionState GetState() const final { return _state; }
  void AddMiddleware(const Middleware& middleware) final { _middlewares.Add(middleware); }
  void AddMiddlewares(const std::vector<Middleware>& middlewares) final {
    for (const Middleware& middleware : middlewares) AddMiddleware(middleware);
  }
  void RemoveMiddleware(const rt::Type& t, bool exactMatch = false) final;
  // Those of its classes do not run any more, not even in the present phase.
  void LetGoOf(const rt::Module& module);

  // Another target, as long as that can still be.
  virtual void Redirect(const std::string& appId, const std::string& sceneName, Facade::Tag tag) = 0;

 protected:
  SceneSwitchSessionBase(std::string appId, std::string targetScene, Facade::Tag tag)
      : _appId(std::move(appId)), _targetScene(std::move(targetScene)), _tag(tag) {}
  virtual void LogError(const std::string& str);

  const std::string _appId;
  std::string _targetScene;
  Facade::Tag _tag;
  rt::LoadSceneMode _loadSceneMode = rt::LoadSceneMode::Single;
  Facade::SwitchSessionState _state = Facade::SwitchSessionState::Ready;
  MiddlewareSet _middlewares;
  std::vector<Middleware> _ofPhase;  // those there were when the present phase began

 private:
  float _minLoadingSceneStayTime = 0;
  Facade::LeaveLoadingMode _leaveLoadingMode = Facade::LeaveLoadingMode::AfterSceneLoaded;
};

}  // namespace ZQV::Impl::Scene::Nimbo
