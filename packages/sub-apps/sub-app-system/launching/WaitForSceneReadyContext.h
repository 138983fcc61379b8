#pragma once
#include "services/zqv/cast/Cast.h"

namespace Kestrum::Nimbo::SubAppSys {

// Waits in a game's code until its scene has sent "SceneReady":
//
//   co_await rt::New<WaitForSceneReadyContext>(caster)->WaitForCompletion();
class WaitForSceneReadyContext : public rt::Object {
  RT_OBJECT(WaitForSceneReadyContext)
  explicit WaitForSceneReadyContext(rt::Ref<ZQV::Cast::ICaster> caster) : _caster(std::move(caster)) {}
  rt::Task<> WaitForCompletion();
  void OnSceneReady();

 private:
  const rt::Ref<ZQV::Cast::ICaster> _caster;
  bool _sceneReady = false;
};

}  // namespace Kestrum::Nimbo::SubAppSys
