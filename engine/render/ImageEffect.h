#pragma once
#include "engine/graphics/RenderTexture.h"
#include "engine/render/RenderContext.h"

namespace rt {

// Implemented by components beside a camera that rework its picture while they are enabled, in component order.
class IImageEffect : public Interface {
 public:
  RT_INTERFACE(IImageEffect)
  // Fills `destination` from `source`, by commands that it gives to the graphics device itself. Both textures are of
  // the camera's size and only lent for the call. One that throws is logged and leaves the picture as it was.
  // Where a material copies the picture, ObjectToClip fills the target, and engine_MatrixVP is still the camera's.
  virtual void OnRenderImage(const Ref<RenderTexture>& source, const Ref<RenderTexture>& destination) = 0;
};

// For a pipeline that has submitted all that the camera draws. Nothing happens while there is no graphics device. The
// finished picture lies in that area of the target, or else where the camera shows it.
void ApplyImageEffects(RenderContext& context, const Ref<Camera>& camera, const TargetId& target, RectInt area);
void ApplyImageEffects(RenderContext& context, const Ref<Camera>& camera);

}  // namespace rt
