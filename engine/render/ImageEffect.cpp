#include "engine/render/ImageEffect.h"

#include "engine/core/Describe.h"
#include "engine/graphics/GraphicsDevice.h"

namespace rt {

RT_CLASS(IImageEffect);

namespace {

bool IsOn(const Ref<IImageEffect>& effect) { return effect && Cast<Component>(effect)->IsActiveAndEnabled(); }

// The part of the area that lies on a target of that size.
RectInt Cut(RectInt area, const Texture& target) {
  const int x = std::clamp(area.x, 0, target.GetWidth()), y = std::clamp(area.y, 0, target.GetHeight());
  return {x, y, std::clamp(area.x + area.width, x, target.GetWidth()) - x,
          std::clamp(area.y + area.height, y, target.GetHeight()) - y};
}

TargetId GetOwnTarget(const Camera& camera) {
  const Ref<RenderTexture> texture = camera.GetTargetTexture();
  return texture ? TargetId(texture) : TargetId::CameraTarget();
}

}  // namespace

void ApplyImageEffects(RenderContext& context, const Ref<Camera>& camera) {
  if (!camera) return;
  const Rect pixels = camera->GetPixelRect();
  ApplyImageEffects(context, camera, GetOwnTarget(*camera),
                    {RoundToInt(pixels.x), RoundToInt(pixels.y), int(pixels.width), int(pixels.height)});
}

void ApplyImageEffects(RenderContext& context, const Ref<Camera>& camera, const TargetId& target, RectInt area) {
  if (!camera || !GraphicsDevice::Exists()) return;
  const std::vector<Ref<IImageEffect>> effects = camera->GetComponents<IImageEffect>();
  if (std::ranges::none_of(effects, IsOn)) return;

  const Ref<RenderTexture> texture = camera->GetTargetTexture();
  const bool isOwn = target == GetOwnTarget(*camera);
  const RectInt seen = isOwn ? Cut(area, texture ? *texture : *GraphicsDevice::Get().GetScreen()) : area;
  if (seen.width == 0 || seen.height == 0) return;
  RenderTextureDescriptor descriptor{.width = area.width, .height = area.height};
  if (texture) descriptor.color = texture->GetDescriptor().color;

  Ref<RenderTexture> picture = RenderTexture::GetTemporary(descriptor), spare = RenderTexture::GetTemporary(descriptor);
  auto commands = New<CommandBuffer>();
  if (seen != area) {
    commands->SetRenderTarget(picture);
    commands->ClearRenderTarget(false, true, camera->GetBackgroundColor());
  }
  // Between two cameras the picture may have another format, which drawing converts.
  if (isOwn)
    commands->CopyTexture(target, seen, picture, {seen.x - area.x, seen.y - area.y});
  else
    commands->Blit(target, picture);
  context.Take(*commands);
  context.Submit();
  for (const Ref<IImageEffect>& effect : effects) {
    if (!IsOn(effect)) continue;
    Guarded(
        [&] {
          effect->OnRenderImage(picture, spare);
          std::swap(picture, spare);
        },
        effect.GetObject());
  }
  // Drawn, not copied: a target with several samples a pixel would show the old ones again after the next drawing.
  auto copy = New<Material>(Shader::Find("Hidden/Blit"));
  copy->SetTexture("_MainTex", picture);
  commands->SetRenderTarget(target);
  commands->SetViewport(area);
  commands->DrawFullScreen(copy);
  context.Take(*commands);
  context.Submit();
  RenderTexture::ReleaseTemporary(picture);
  RenderTexture::ReleaseTemporary(spare);
}

}  // namespace rt
