#include "scene-tools/screen-adapter/VirtualCamera.h"

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"

namespace Kestrum::Nimbo::ScreenAdapter {

RT_CLASS(LensSettings, RT_FIELD(FieldOfView).With(rt::Serialized), RT_FIELD(OrthographicSize).With(rt::Serialized),
         RT_FIELD(Aspect), RT_FIELD(Orthographic).With(rt::Serialized));
RT_CLASS(VirtualCamera, RT_BASES(rt::Behaviour), RT_FIELD(lens));

rt::Ref<rt::Camera> VirtualCamera::FindCamera() const {
  const rt::Ref<rt::Camera> own = GetComponent<rt::Camera>();
  return own ? own : rt::Camera::GetMain();
}

void VirtualCamera::OnLateFrame() {
  const rt::Ref<rt::Camera> camera = FindCamera();
  if (!camera) return;
  if (lens.FieldOfView) camera->SetFieldOfView(*lens.FieldOfView);
  if (lens.OrthographicSize) camera->SetOrthographicSize(*lens.OrthographicSize);
  if (lens.Orthographic) camera->SetIsOrthographic(*lens.Orthographic);
  lens.Aspect > 0 ? camera->SetAspect(lens.Aspect) : camera->ResetAspect();
}

}  // namespace Kestrum::Nimbo::ScreenAdapter
