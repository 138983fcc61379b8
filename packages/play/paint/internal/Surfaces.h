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

// Lays stamps of one colour or picture over what the target holds. Where that may be clear, the shader has the passes
// for it, see Over.passes.
inline void Draw(const rt::Ref<rt::RenderTexture>& target, std::span<const rt::Immediate::Corner> quads,
                 const rt::Ref<rt::Material>& material) {
  if (!target) return;  // none would stand for the screen
  const auto draw = [&](const rt::Ref<rt::RenderTexture>& onto, const char* pass) {
    const rt::Immediate::ActiveTarget scope(onto);
    rt::Immediate::DrawQuads(quads, material, material->GetShader()->FindPass(pass));
  };
  if (material->GetShader()->FindPass("Over") < 0) return draw(target, "Stamp");
  const auto borrow = [&](rt::TextureFormat format) {
    return rt::RenderTexture::GetTemporary(
        {.width = target->GetWidth(), .height = target->GetHeight(), .color = format});
  };
  const auto ink = borrow(rt::TextureFormat::RGBA16F), below = borrow(target->GetFormat());
  Fill(ink, rt::Color());
  draw(ink, "Ink");
  material->SetTexture("_Below", target);
  draw(below, "Keep");
  material->SetTexture("_Below", below);
  material->SetTexture("_Ink", ink);
  draw(target, "Over");
  for (const char* name : {"_Ink", "_Below"}) material->SetTexture(name, nullptr);
  for (const auto& texture : {ink, below}) rt::RenderTexture::ReleaseTemporary(texture);
}

}  // namespace Kestrum::Nimbo::Paint::Surfaces
