/*
 * Decides how a camera takes part in the pipeline: which overlays follow it, at what scale it
 * renders and whether it needs intermediate targets. Of leads from an engine camera to its
 * component, and AsActiveOverlay uses it to filter the listed cameras for both GetCameraStack and
 * GetReadableBuffer.
 */
#include "rendering/marpin/pipeline/MarpinRenderCamera.h"

#include "engine/core/Describe.h"

namespace Marpin::Rendering {

RT_CLASS(MarpinRenderCamera, RT_BASES(Corvane::Rendering::EngineCamera), RT_FIELD(m_RenderType),
         RT_FIELD(m_MaximumResolution), RT_FIELD(m_MinimumResolution), RT_FIELD(m_ShadowClipPlane),
         RT_FIELD(m_Overlays), RT_FIELD(m_OverrideShader), RT_FIELD(m_AmbientType), RT_FIELD(m_SSAO));

namespace {

// Returns the component of a camera that is active and an overlay, else none.
rt::Ref<MarpinRenderCamera> AsActiveOverlay(const rt::Ref<rt::Camera>& camera) {
  if (!camera || !camera->IsActiveAndEnabled()) return nullptr;
  rt::Ref<MarpinRenderCamera> component = MarpinRenderCamera::Of(*camera);
  return component->GetRenderType() == RenderType::Overlay ? component : nullptr;
}

}  // namespace

rt::Ref<MarpinRenderCamera> MarpinRenderCamera::Of(const rt::Camera& camera) {
  return camera.GetSceneObject()->GetOrAddComponent<MarpinRenderCamera>();
}

void MarpinRenderCamera::SetRenderType(RenderType type) {
  // The new type is stored before either test, so it is kept even when there is no camera yet
  // whose flags could be set.
  if (std::exchange(m_RenderType, type) == type || !GetPointer()) return;
  GetPointer()->SetClearFlags(type == RenderType::Overlay ? rt::CameraClear::Depth : rt::CameraClear::Skybox);
}

void MarpinRenderCamera::GetCameraStack(std::vector<rt::Ref<rt::Camera>>& cameras) {
  // An overlay's own list is not followed here, so a stack is one level deep.
  if (m_RenderType != RenderType::Base) return;
  for (const rt::Ref<rt::Camera>& camera : m_Overlays) {
    const rt::Ref<MarpinRenderCamera> overlay = AsActiveOverlay(camera);
    if (!overlay) continue;
    overlay->SetViewport(GetViewport());
    overlay->SetHDR(GetHDR());
    cameras.push_back(camera);
  }
}

float MarpinRenderCamera::GetRenderScale() const {
  const rt::Rect pixels = GetViewport();
  const float side = std::min(pixels.width, pixels.height);
  // This avoids a division by zero for an empty rectangle.
  if (!(side > 0)) return 1;
  // With the defaults of 0 and 1080, a side of 1440 gives 0.75 and a side of 720 gives 1. A
  // minimum of 720 scales a side of 360 by 2. The maximum is applied last, so it wins over a
  // larger minimum.
  return std::min(std::max(side, float(m_MinimumResolution)), float(m_MaximumResolution)) / side;
}

bool MarpinRenderCamera::GetReadableBuffer() const {
  if (EngineCamera::GetReadableBuffer()) return true;
  // A flag that is already set means an overlay has led back to this camera. The answer false adds
  // nothing, and the outer call goes on to decide.
  if (std::exchange(m_IsAskingOverlays, true)) return false;
  const bool isNeeded = std::ranges::any_of(m_Overlays, [](const rt::Ref<rt::Camera>& camera) {
    const rt::Ref<MarpinRenderCamera> overlay = AsActiveOverlay(camera);
    return overlay && overlay->GetReadableBuffer();
  });
  // Without this reset, later calls would stop at the flag and never ask the overlays.
  m_IsAskingOverlays = false;
  return isNeeded;
}

}  // namespace Marpin::Rendering
