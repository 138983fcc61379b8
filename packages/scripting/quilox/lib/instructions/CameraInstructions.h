#pragma once
#include "engine/render/Camera.h"
#include "scripting/quilox/lib/instructions/IN_ComponentBase.h"

// Points between a camera's screen and the world.
namespace Quillfox::Lib {

class IN_CameraBase : public IN_ComponentBase<rt::Camera> {
  RT_OBJECT(IN_CameraBase)
 protected:
  EvalResult Execute(rt::Camera& camera) final { return OnExecute(camera); }
  virtual EvalResult OnExecute(rt::Camera& camera) = 0;
};

class IN_CameraScreenToWorldPoint : public IN_CameraBase {
  RT_OBJECT(IN_CameraScreenToWorldPoint)
  rt::Ref<Vector3Ref> position;
  rt::Eye eye = rt::Eye::None;
  rt::Ref<Vector3Ref> result;

 protected:
  EvalResult OnExecute(rt::Camera& camera) override;
};

class IN_CameraWorldToScreenPoint : public IN_CameraBase {
  RT_OBJECT(IN_CameraWorldToScreenPoint)
  rt::Ref<Vector3Ref> position;
  rt::Eye eye = rt::Eye::None;
  rt::Ref<Vector3Ref> result;

 protected:
  EvalResult OnExecute(rt::Camera& camera) override;
};

// Writes the main camera into `result`, and fails when there is none.
class IN_SetMainCamera : public BasicInstruction {
  RT_OBJECT(IN_SetMainCamera)
  rt::Ref<ComponentRef> result;

 protected:
  EvalResult OnEvaluate(const TimeSession&) override;
};

}  // namespace Quillfox::Lib
