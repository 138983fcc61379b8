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

// Lays quads that do not overlap over what the target holds, of which the material gets a copy as "_Below".
inline void Draw(const rt::Ref<rt::RenderTexture>& target, std::span<const rt::Immediate::Corner> quads,
                 const rt::Ref<rt::Material>& material) {
  if (!target) return;  // none would stand for the screen
  const auto edges = [&](float rt::Vector2::*axis, int size) {
    const auto [least, most] =
        std::ranges::minmax(quads, {}, [&](const rt::Immediate::Corner& corner) { return corner.position.*axis; });
    const auto pixel = [&](float place) { return rt::Clamp01(place) * float(size); };
    const int first = int(std::floor(pixel(least.position.*axis)));
    return std::pair(first, int(std::ceil(pixel(most.position.*axis))) - first);
  };
  const auto [x, width] = edges(&rt::Vector2::x, target->GetWidth());
  const auto [y, height] = edges(&rt::Vector2::y, target->GetHeight());
  if (width <= 0 || height <= 0) return;
  const auto below = rt::RenderTexture::GetTemporary(
      {.width = target->GetWidth(), .height = target->GetHeight(), .color = target->GetFormat()});
  ::Corvane::Rendering::ExecuteAtOnce([&, area = rt::RectInt{x, y, width, height}](rt::CommandBuffer& command) {
    command.CopyTexture(target, area, below, {area.x, area.y});
  });
  material->SetTexture("_Below", below);
  const rt::Immediate::ActiveTarget scope(target);
  rt::Immediate::DrawQuads(quads, material);
  material->SetTexture("_Below", nullptr);
  rt::RenderTexture::ReleaseTemporary(below);
}

}  // namespace Kestrum::Nimbo::Paint::Surfaces
