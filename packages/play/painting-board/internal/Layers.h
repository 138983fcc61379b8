#pragma once
#include "engine/math/Shapes.h"
#include "rendering/corvane/rendering/generators/ExecuteAtOnce.h"
#include "rendering/corvane/rendering/graphics/CommandBufferExtension.h"
#include "scene-tools/scene-helpers/Drawing.h"

// The steps of drawing that the board and its compositors share.
namespace App::Main::TinyModule::Painting {

using ::Corvane::CommandBufferExtension::SetViewport;
using ::Corvane::Rendering::ExecuteAtOnce;

// Both set the viewport to the whole target.
inline void BindKeeping(rt::CommandBuffer& command, const rt::TargetId& target) {
  ::Corvane::CommandBufferExtension::SetColorTarget(command, target, true);
}
inline void BindDiscarding(rt::CommandBuffer& command, const rt::TargetId& target) {
  ::Corvane::CommandBufferExtension::SetColorTarget(command, target, false);
}
inline void BindCleared(rt::CommandBuffer& command, const rt::TargetId& target, rt::Color color = {}) {
  BindDiscarding(command, target);
  command.ClearRenderTarget(false, true, color);
}

// Draws the pass over the viewport, with the source as "_SourceTexture".
inline void DrawSource(rt::CommandBuffer& command, const rt::TargetId& source, const rt::Ref<rt::Material>& material,
                       int pass) {
  command.SetGlobalTexture("_SourceTexture", source);
  FullScreenUtils::Draw(command, material, pass);
}

// Returns the size (x, y) and the place (z, w) of a rectangle of pixels, as shares of the layer's size.
inline rt::Vector4 GetScaleOffset(rt::Rect area, const rt::Texture& layer) {
  const auto width = float(layer.GetWidth()), height = float(layer.GetHeight());
  return {area.width / width, area.height / height, area.x / width, area.y / height};
}

inline void GiveBack(rt::Ref<rt::RenderTexture>& temporary) {
  rt::RenderTexture::ReleaseUnlessHeld(std::exchange(temporary, nullptr));
}

}  // namespace App::Main::TinyModule::Painting
