#include "scene-tools/screen-adapter/VirtualCamera.h"

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::ScreenAdapter {

RT_CLASS(LensSettings, RT_FIELD(FieldOfView), RT_FIELD(OrthographicSize), RT_FIELD(Aspect), RT_FIELD(Orthographic));
RT_CLASS(VirtualCamera, RT_BASES(rt::Behaviour), RT_FIELD(lens));

void VirtualCamera::OnLateFrame() {
  rt::Ref<rt::Camera> camera = GetComponent<rt::Camera>();
  if (!camera) camera = rt::Camera::GetMain();
  if (!camera) return;
  camera->SetFieldOfView(lens.FieldOfView);
  camera->SetOrthographicSize(lens.OrthographicSize);
  camera->SetIsOrthographic(lens.Orthographic);
  lens.Aspect > 0 ? camera->SetAspect(lens.Aspect) : camera->ResetAspect();
}

}  // namespace Kestrum::Nimbo::ScreenAdapter
