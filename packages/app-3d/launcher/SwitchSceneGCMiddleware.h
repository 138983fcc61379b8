#pragma once
#include "services/zqv/scene/Scene.h"

namespace App::Main {

// Frees the last scene's assets before the next scene is loaded.
class SwitchSceneGCMiddleware : public rt::Object, public ::ZQV::Scene::ISwitchSceneMiddleware {
  RT_OBJECT(SwitchSceneGCMiddleware)
  ::ZQV::Scene::MiddlewareProcessPhase GetProcessPhase() const override {
    return ::ZQV::Scene::MiddlewareProcessPhase::BeforeLoadTarget;
  }
  bool IsAsyncProcess() const override { return true; }
  void Process(const rt::Ref<::ZQV::Scene::ISwitchSession>& session) override;
  rt::Task<> ProcessAsync(rt::Ref<::ZQV::Scene::ISwitchSession> session, rt::CancelToken token) override;
};

}  // namespace App::Main
