#pragma once
#include "engine/graphics/Texture.h"
#include "engine/scene/content/Authored.h"

namespace rt {

struct RenderTextureDescriptor {
  int width = 1, height = 1;
  TextureFormat color = TextureFormat::RGBA8;  // None for a pure depth texture
  TextureFormat depth = TextureFormat::None;
  int samples = 1;
  int mipCount = 1;
  TextureDimension dimension = TextureDimension::Tex2D;
  int slices = 1;
  bool autoMipMaps = false;   // made anew whenever another target is bound
  bool randomWrite = false;   // compute kernels may write any pixel
  bool depthCompare = false;  // the depth is sampled as the answer of a comparison
  FilterMode filterMode = FilterMode::Bilinear;
  WrapMode wrapMode = WrapMode::Clamp;
  bool operator==(const RenderTextureDescriptor&) const = default;
};

// A texture that the device draws into. Its content lives on the device alone. In an asset it has a width and a height:
// one camera draws into it, and a material shows it. Soft edges over a clear background keep their colour when the
// camera clears to that colour with alpha 0, or the material's shader has "blend One OneMinusSrcAlpha".
class RenderTexture : public Texture, public ISaveCallbacks {
  RT_OBJECT(RenderTexture)
  RenderTexture() : RenderTexture(256, 256) {}
  explicit RenderTexture(const RenderTextureDescriptor& descriptor);
  RenderTexture(int width, int height, TextureFormat color = TextureFormat::RGBA8,
                TextureFormat depth = TextureFormat::D24S8);

  const RenderTextureDescriptor& GetDescriptor() const { return _descriptor; }
  TextureDimension GetDimension() const override { return _descriptor.dimension; }
  // Frees the memory on the device, and with it the content; the next use starts with a new one.
  void Release() { deviceObject.reset(); }

  // Lends a texture of exactly this kind, with unknown content. What is given back is lent again, and freed after some
  // frames without use.
  static Ref<RenderTexture> GetTemporary(const RenderTextureDescriptor& descriptor);
  static void ReleaseTemporary(const Ref<RenderTexture>& texture);
  // The same for one that may still be shown, by a material for instance: whoever else holds it keeps it.
  static void ReleaseUnlessHeld(Ref<RenderTexture> texture);
  // Called by the device once a frame.
  static void AgeTemporaries();

  void BeforeSave() override {}
  void AfterLoad() override;

 private:
  RenderTextureDescriptor _descriptor;
};

}  // namespace rt
