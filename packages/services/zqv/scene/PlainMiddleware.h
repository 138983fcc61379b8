#pragma once
#include "services/zqv/scene/Scene.h"

namespace ZQV {

// The base of a step of scene switches that does its work at once, in Process().
template <Scene::MiddlewareProcessPhase phase, class Refusal = rt::NotSupportedException>
class PlainMiddleware : public rt::Object, public Scene::ISwitchSceneMiddleware {
 public:
  using Session = rt::Ref<Scene::ISwitchSession>;
  Scene::MiddlewareProcessPhase GetProcessPhase() const final { return phase; }
  bool IsAsyncProcess() const final { return false; }
  rt::Task<> ProcessAsync(Session, rt::CancelToken) final { throw Refusal(); }
};

}  // namespace ZQV
