#include "scripting/quilox/lib/instructions/CameraInstructions.h"

#include "scripting/quilox/lib/instructions/internal/Fields.h"

namespace Quillfox::Lib {

RT_CLASS(IN_CameraBase, RT_BASES(IN_ComponentBase));
RT_CLASS(IN_CameraScreenToWorldPoint, RT_BASES(IN_CameraBase), RT_FIELD(position), RT_FIELD(eye), RT_FIELD(result));
RT_CLASS(IN_CameraWorldToScreenPoint, RT_BASES(IN_CameraBase), RT_FIELD(position), RT_FIELD(eye), RT_FIELD(result));
RT_CLASS(IN_SetMainCamera, RT_BASES(BasicInstruction), RT_FIELD(result));

EvalResult IN_CameraScreenToWorldPoint::OnExecute(rt::Camera& camera) {
  result->SetValue(camera.ScreenToWorldPoint(Require(position, "position"), eye));
  return EvalResult::Success;
}

EvalResult IN_CameraWorldToScreenPoint::OnExecute(rt::Camera& camera) {
  result->SetValue(camera.WorldToScreenPoint(Require(position, "position"), eye));
  return EvalResult::Success;
}

EvalResult IN_SetMainCamera::OnEvaluate(const TimeSession&) {
  rt::Ref<rt::Camera> camera = rt::Camera::GetMain();
  if (camera) result->SetValue(camera);
  return Fields::SuccessIf(bool(camera));
}

}  // namespace Quillfox::Lib
