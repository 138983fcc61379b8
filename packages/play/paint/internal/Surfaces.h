#pragma once
#include "engine/graphics/Immediate.h"
#include "rendering/corvane/rendering/generators/ExecuteAtOnce.h"

// The few things that the paint managers do to their render textures.
namespace Kestrum::Nimbo::Paint::Surfaces {

// Clears the depth, and the colour if one is given; then draws the source, if there is one, over the whole target.
inline void Fill(const rt::Ref<rt::RenderTexture>& target, std::optional<rt::Color> color,
                 const rt::Ref<rt::Texture>& source = nullptr, const rt::Ref<rt::Material>& material = nullptr) {
  if (!target) return;
  ::Corvane::Rendering::ExecuteAtOnce([&](rt::CommandBuffer& command) {
    command.SetRenderTarget(target);
    command.ClearRenderTarget(true, color.has_value(), color.value_or(rt::Color()));
    if (source) command.Blit(source, target, material);
  });
}

// Lays quads that do not overlap over what the target holds, see Stamp.passes.
inline void Draw(const rt::Ref<rt::RenderTexture>& target, std::span<const rt::Immediate::Corner> quads,
                 const rt::Ref<rt::Material>& material) {
  constexpr int kStamp = 0, kGround = 1;
  if (!target) return;  // none would stand for the screen
  const rt::Immediate::ActiveTarget scope(target);
  for (int pass : {kGround, kStamp}) rt::Immediate::DrawQuads(quads, material, pass);
}

}  // namespace Kestrum::Nimbo::Paint::Surfaces
