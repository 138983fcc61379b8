#pragma once
#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/math/Matrix.h"
#include "engine/render/RenderContext.h"

namespace rt {
class Texture2D;
}

namespace Corvane {

// What the graphics device can do, and which formats the pipeline uses on it:  GraphicsInfo::Get().HDRFormat.
struct GraphicsInfo {
  // The device is asked once, on the first call, which the main thread makes.
  static const GraphicsInfo& Get();
  // Returns the factor and the exponent that turn a lightmap's texel into light.
  static rt::Vector2 GetLightmapDecodeValues();
  // Returns what shaders read in place of a depth texture where nothing was drawn.
  static rt::Ref<rt::Texture2D> GetFarthestDepth();

  static constexpr int ShadowmapDepthBit = 16;
  static constexpr int NoDistanceSortOpaque = rt::SortOpaque & ~rt::SortFrontToBack;
  static constexpr rt::Matrix4x4 VulkanRotate{{0, -1, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}};

  rt::GraphicsDeviceType GraphicsType;
  bool IsDirectX, IsOpenGL;
  int GraphicsLevel;
  int MaxTextureSize, MaxConstantBufferSize, MaxTextureArrayLength, EngineInstancedArraySize;
  bool ReversedZBuffer, UVStartsAtTop, HasHiddenSurfaceRemovalOnGPU;
  bool SupportsConstantBuffer, SupportsStructuredBuffer, SupportsComputeShaders, Supports3DTextures;
  bool SupportedCopyTexture, SupporedInstancing, Supported2DArrayTextures, SupportedShadowArrayTextures;
  rt::FilterMode ShadowmapFilterMode;
  rt::TextureFormat ShadowmapFormat, LDRFormat, HDRFormat, HDRFormatNoAlpha;
  // The format of one channel that compute kernels can write.
  rt::TextureFormat SingleRWFormat;
};

}  // namespace Corvane
