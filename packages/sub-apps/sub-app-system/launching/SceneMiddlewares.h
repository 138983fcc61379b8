#pragma once
#include "services/zqv/scene/Scene.h"

// What every scene switch does for the scenes of games. Scenes that are added beside others concern none of them.
namespace Kestrum::Nimbo::SubAppSys {

// Stops what the present scenes do, before the engine's scene goes.
class FRWKPrepareDisposeCurrentSceneMiddleware : public rt::Object, public ZQV::Scene::ISwitchSceneMiddleware {
  RT_OBJECT(FRWKPrepareDisposeCurrentSceneMiddleware)
  ZQV::Scene::MiddlewareProcessPhase GetProcessPhase() const override;
  bool IsAsyncProcess() const override { return false; }
  void Process(const rt::Ref<ZQV::Scene::ISwitchSession>& session) override;
  rt::Task<> ProcessAsync(rt::Ref<ZQV::Scene::ISwitchSession> session, rt::CancelToken token) override;
};

// Ends them, once it is gone.
class FRWKDisposeCurrentSceneMiddleware : public rt::Object, public ZQV::Scene::ISwitchSceneMiddleware {
  RT_OBJECT(FRWKDisposeCurrentSceneMiddleware)
  ZQV::Scene::MiddlewareProcessPhase GetProcessPhase() const override;
  bool IsAsyncProcess() const override { return false; }
  void Process(const rt::Ref<ZQV::Scene::ISwitchSession>& session) override;
  rt::Task<> ProcessAsync(rt::Ref<ZQV::Scene::ISwitchSession> session, rt::CancelToken token) override;
};

// Launches the scene of a running sub-app that belongs to the new one, and waits until it is ready. The first scene of
// a sub-app is launched by its start.
class FRWKSceneSwitchingMiddleware : public rt::Object, public ZQV::Scene::ISwitchSceneMiddleware {
  RT_OBJECT(FRWKSceneSwitchingMiddleware)
  ZQV::Scene::MiddlewareProcessPhase GetProcessPhase() const override;
  bool IsAsyncProcess() const override { return true; }
  void Process(const rt::Ref<ZQV::Scene::ISwitchSession>& session) override;
  rt::Task<> ProcessAsync(rt::Ref<ZQV::Scene::ISwitchSession> session, rt::CancelToken token) override;
};

}  // namespace Kestrum::Nimbo::SubAppSys
