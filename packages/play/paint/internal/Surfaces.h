#pragma once
#include "engine/graphics/Immediate.h"
#include "rendering/corvane/rendering/generators/ExecuteAtOnce.h"

// The few things that the paint managers do to their render textures.
namespace Kestrum::Nimbo::Paint::Surfaces {

// Clears the depth, and the colour if one is given; then draws the source, if there is one, over the whole target. With
// an area, only those pixels change.
inline void Fill(const rt::Ref<rt::RenderTexture>& target, std::optional<rt::Color> color,
                 const rt::Ref<rt::Texture>& source = nullptr, const rt::Ref<rt::Material>& material = nullptr,
                 std::optional<rt::RectInt> area = std::nullopt) {
  if (!target) return;
  ::Corvane::Rendering::ExecuteAtOnce([&](rt::CommandBuffer& command) {
    command.SetRenderTarget(target);
    command.EnableScissorRect(area.value_or(rt::RectInt{0, 0, target->GetWidth(), target->GetHeight()}));
    command.ClearRenderTarget(true, color.has_value(), color.value_or(rt::Color()));
    if (source) command.Blit(source, target, material);
    command.DisableScissorRect();
  });
}

// Has the material draw the quads onto what the target holds.
inline void Draw(const rt::Ref<rt::RenderTexture>& target, std::span<const rt::Immediate::Corner> quads,
                 const rt::Ref<rt::Material>& material) {
  if (!target) return;  // none would stand for the screen
  const rt::Immediate::ActiveTarget scope(target);
  rt::Immediate::DrawQuads(quads, material);
}

// Returns the rectangle of pixels that holds the quads, and so many more on each side.
inline rt::RectInt GetArea(std::span<const rt::Immediate::Corner> quads, const rt::Texture& target, int margin) {
  const auto getEdges = [&](float rt::Vector2::*axis, int size) {
    const auto [least, most] =
        std::ranges::minmax(quads, {}, [&](const rt::Immediate::Corner& corner) { return corner.position.*axis; });
    const auto pixel = [&](float place) { return std::floor(rt::Clamp01(place) * float(size)); };
    const float first = pixel(least.position.*axis) - float(margin), last = pixel(most.position.*axis) + float(margin);
    return std::pair(rt::ToInt(first), rt::ToInt(last - first) + 1);
  };
  const auto [x, width] = getEdges(&rt::Vector2::x, target.GetWidth());
  const auto [y, height] = getEdges(&rt::Vector2::y, target.GetHeight());
  return {x, y, width, height};
}

// Has `draw` draw the quads onto a painting that may be clear in places. The device's blending mixes in the colour that
// those have, and soft edges would be dark; so that colour is taken out again.
template <class Function>
void DrawOverClear(const rt::Ref<rt::RenderTexture>& painting, std::span<const rt::Immediate::Corner> quads,
                   Function draw) {
  if (!painting) return;
  const auto borrowCopy = [&] {
    const auto copy = rt::RenderTexture::GetTemporary(
        {.width = painting->GetWidth(), .height = painting->GetHeight(), .color = painting->GetFormat()});
    Fill(copy, std::nullopt, painting, nullptr, GetArea(quads, *painting, 2));
    return copy;
  };
  const auto before = borrowCopy();
  draw();
  const auto after = borrowCopy();
  const auto material = rt::New<rt::Material>(rt::Shader::Find("Hidden/Paint/TakeOutClear"));
  material->SetTexture("_Before", before);
  Fill(painting, std::nullopt, after, material, GetArea(quads, *painting, 1));
  for (const auto& copy : {before, after}) rt::RenderTexture::ReleaseTemporary(copy);
}

}  // namespace Kestrum::Nimbo::Paint::Surfaces
