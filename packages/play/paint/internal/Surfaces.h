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

// Lays quads that do not overlap over what the target holds. Where that may be clear, the shader has the passes for it,
// see Over.passes.
inline void Draw(const rt::Ref<rt::RenderTexture>& target, std::span<const rt::Immediate::Corner> quads,
                 const rt::Ref<rt::Material>& material) {
  if (!target) return;  // none would stand for the screen
  const auto draw = [&](const rt::Ref<rt::RenderTexture>& onto, const char* pass) {
    const rt::Immediate::ActiveTarget scope(onto);
    rt::Immediate::DrawQuads(quads, material, material->GetShader()->FindPass(pass));
  };
  if (material->GetShader()->FindPass("Over") < 0) return draw(target, "Stamp");
  const auto copy = rt::RenderTexture::GetTemporary(
      {.width = target->GetWidth(), .height = target->GetHeight(), .color = target->GetFormat()});
  material->SetTexture("_Below", target);
  draw(copy, "Keep");
  material->SetTexture("_Below", copy);
  draw(target, "Over");
  material->SetTexture("_Below", nullptr);
  rt::RenderTexture::ReleaseTemporary(copy);
}

}  // namespace Kestrum::Nimbo::Paint::Surfaces
