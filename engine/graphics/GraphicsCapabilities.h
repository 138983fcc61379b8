#pragma once
#include "engine/graphics/GraphicsTypes.h"
#include "engine/math/Vector.h"

namespace rt {

enum class GraphicsDeviceType { Null, Direct3D11, Direct3D12, OpenGLES2, OpenGLES3, OpenGLCore, Metal, Vulkan };
enum class ColorSpace { Gamma, Linear };
enum class LightmapEncoding { Full, DoubleLDR, RGBM };

// What the graphics device says that it can do, beyond the facts in Device, and how shaders are set up for it. Asking
// makes no device. The defaults describe ours; a test may describe another one, which changes nothing in how we draw.
struct GraphicsCapabilities {
  static GraphicsCapabilities& Get();

  GraphicsDeviceType deviceType = GraphicsDeviceType::OpenGLES3;
  int shaderLevel = 50;
  int maxConstantBufferSize = 16384;  // bytes
  int maxTextureArraySlices = 256;
  bool usesReversedDepth = false;  // 1 near, 0 far
  bool uvStartsAtTop = false;
  bool hasConstantBuffers = true;
  bool hasTextureArrays = true;
  bool hasInstancing = true;
  bool hasTextureCopies = true;
  bool hasHiddenSurfaceRemoval = false;
  bool drawsIntoR8 = true;
  bool blendsIntoRGBA16F = true;
  bool blendsIntoR11G11B10F = true;
  TextureFormat defaultLdrFormat = TextureFormat::RGBA8;
  TextureFormat defaultHdrFormat = TextureFormat::RGBA16F;
  TextureFormat defaultShadowFormat = TextureFormat::D16;

  ColorSpace colorSpace = ColorSpace::Gamma;
  LightmapEncoding lightmapEncoding = LightmapEncoding::DoubleLDR;
  bool usesMobileShaders = true;
  bool usesPointShadowsOnMetal = false;

  // The factor and the exponent that turn a light map's texel into light: rgb * factor * a ^ exponent.
  Vector2 GetLightmapDecodeValues() const;
};

}  // namespace rt
