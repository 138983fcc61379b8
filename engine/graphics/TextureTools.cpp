#include "engine/graphics/TextureTools.h"

#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"
#include "engine/graphics/GraphicsDevice.h"

namespace rt {
namespace {

TextureSettings settings;
const StateReset reset([] { settings = {}; });

}  // namespace

Ref<Texture2D> MakeScaledCopy(const Ref<Texture>& source, int width, int height, const Ref<Material>& material) {
  if (!source) throw ArgumentNullException("source");
  const auto target = New<RenderTexture>(width, height, TextureFormat::RGBA8, TextureFormat::None);
  const auto commands = New<CommandBuffer>();
  commands->SetRenderTarget(target);
  commands->ClearRenderTarget(false, true, {0, 0, 0, 0});
  commands->Blit(source, target, material);
  GraphicsDevice::Get().Execute(*commands);
  return New<Texture2D>(GraphicsDevice::Get().ReadPixels(target));
}

TextureSettings& TextureSettings::Get() { return settings; }

}  // namespace rt
