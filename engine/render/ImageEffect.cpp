#include "engine/render/ImageEffect.h"

#include "engine/core/Describe.h"
#include "engine/graphics/GraphicsDevice.h"

RT_CLASS(rt::IImageEffect);

namespace rt {
namespace {

bool IsOn(const Ref<IImageEffect>& effect) { return effect && Cast<Component>(effect)->IsActiveAndEnabled(); }

void Copy(RenderContext& context, const TargetId& from, RectInt area, const TargetId& to, Vector2Int position) {
  auto commands = New<CommandBuffer>();
  commands->CopyTexture(from, area, to, position);
  context.Execute(*commands);
  context.Submit();
}

}  // namespace

void ApplyImageEffects(RenderContext& context, const Ref<Camera>& camera) {
  if (!camera || !GraphicsDevice::Exists()) return;
  const std::vector<Ref<IImageEffect>> effects = camera->GetComponents<IImageEffect>();
  if (std::ranges::none_of(effects, IsOn)) return;

  const Rect pixels = camera->GetPixelRect();
  const RectInt area{RoundToInt(pixels.x), RoundToInt(pixels.y), int(pixels.width), int(pixels.height)};
  const Ref<RenderTexture> texture = camera->GetTargetTexture();
  const TargetId target = texture ? TargetId(texture) : TargetId::CameraTarget();
  RenderTextureDescriptor descriptor{.width = area.width, .height = area.height};
  if (texture) descriptor.color = texture->GetDescriptor().color;

  Ref<RenderTexture> picture = RenderTexture::GetTemporary(descriptor), spare = RenderTexture::GetTemporary(descriptor);
  Copy(context, target, area, picture, {});
  for (const Ref<IImageEffect>& effect : effects) {
    if (!IsOn(effect)) continue;
    Guarded(
        [&] {
          effect->OnRenderImage(picture, spare);
          std::swap(picture, spare);
        },
        effect.GetObject());
  }
  Copy(context, picture, {0, 0, area.width, area.height}, target, {area.x, area.y});
  RenderTexture::ReleaseTemporary(picture);
  RenderTexture::ReleaseTemporary(spare);
}

}  // namespace rt
