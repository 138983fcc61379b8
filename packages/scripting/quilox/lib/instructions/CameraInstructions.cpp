/*
 * Steps that convert a point between screen and world through a camera, and one that looks up the
 * main camera. The conversions are handed their camera in Execute, write the point to `result` and
 * succeed; the lookup needs no camera component and can fail.
 */
#include "engine/render/Camera.h"
#include "scripting/quilox/lib/instructions/IN_ComponentBase.h"
#include "scripting/quilox/lib/instructions/internal/Fields.h"

// Points between a camera's screen and the world.
namespace Quillfox::Lib {

class IN_CameraBase : public IN_ComponentBase<rt::Camera> {
  RT_OBJECT(IN_CameraBase)
};
RT_CLASS(IN_CameraBase, RT_BASES(IN_ComponentBase));

class IN_CameraScreenToWorldPoint : public IN_CameraBase {
  RT_OBJECT(IN_CameraScreenToWorldPoint)
  rt::Ref<Vector3Ref> position;
  // A plain setting of the instruction, not a variable reference, so it is not read from a
  // variable at run time as the position is.
  rt::Eye eye = rt::Eye::None;
  rt::Ref<Vector3Ref> result;

  EvalResult Execute(rt::Camera& camera) override {
    result->SetValue(camera.ScreenToWorldPoint(Require(position, "position"), eye));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_CameraScreenToWorldPoint, RT_BASES(IN_CameraBase), RT_FIELD(position), RT_FIELD(eye), RT_FIELD(result));

class IN_CameraWorldToScreenPoint : public IN_CameraBase {
  RT_OBJECT(IN_CameraWorldToScreenPoint)
  rt::Ref<Vector3Ref> position;
  rt::Eye eye = rt::Eye::None;
  rt::Ref<Vector3Ref> result;

  EvalResult Execute(rt::Camera& camera) override {
    // The counterpart of the step above; to get back to the same point, both need the same camera
    // and the same eye.
    result->SetValue(camera.WorldToScreenPoint(Require(position, "position"), eye));
    return EvalResult::Success;
  }
};
RT_CLASS(IN_CameraWorldToScreenPoint, RT_BASES(IN_CameraBase), RT_FIELD(position), RT_FIELD(eye), RT_FIELD(result));

// Writes the main camera into `result`, and fails when there is none.
class IN_SetMainCamera : public BasicInstruction {
  RT_OBJECT(IN_SetMainCamera)
  rt::Ref<ComponentRef> result;

  EvalResult OnEvaluate(const TimeSession&) override {
    rt::Ref<rt::Camera> camera = rt::Camera::GetMain();
    // With no main camera the variable keeps what it held, perhaps an earlier camera, so check the
    // outcome before relying on it.
    if (camera) result->SetValue(camera);
    return Fields::SuccessIf(bool(camera));
  }
};
RT_CLASS(IN_SetMainCamera, RT_BASES(BasicInstruction), RT_FIELD(result));

}  // namespace Quillfox::Lib
