#include "rendering/corvane/core/GraphicsInfo.h"

#include "engine/core/StateReset.h"
#include "engine/device/Device.h"
#include "engine/graphics/Texture2D.h"

namespace Corvane {
namespace {

std::optional<GraphicsInfo> known;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { known.reset(); });

GraphicsInfo Query(const rt::Device& device, const rt::GraphicsCapabilities& can) {
  using enum rt::GraphicsDeviceType;
  rt::GraphicsDeviceType type = can.deviceType;
  bool isOpenGL = type == OpenGLES2 || type == OpenGLES3 || type == OpenGLCore;
  rt::TextureFormat hdr = can.blendsIntoRGBA16F ? rt::TextureFormat::RGBA16F : can.defaultHdrFormat;
  return {
      .GraphicsType = type,
      .IsDirectX = type == Direct3D11 || type == Direct3D12,
      .IsOpenGL = isOpenGL,
      .GraphicsLevel = can.shaderLevel,
      .MaxTextureSize = device.maxTextureSize,
      .MaxConstantBufferSize = can.maxConstantBufferSize,
      .MaxTextureArrayLength = can.maxTextureArraySlices,
      .EngineInstancedArraySize = can.usesMobileShaders ? 128 : 256,
      .ReversedZBuffer = can.usesReversedDepth,
      .UVStartsAtTop = can.uvStartsAtTop,
      .HasHiddenSurfaceRemovalOnGPU = can.hasHiddenSurfaceRemoval,
      .SupportsConstantBuffer = can.hasConstantBuffers,
      .SupportsStructuredBuffer = can.shaderLevel > 44,
      .SupportsComputeShaders = device.hasComputeShaders,
      .Supports3DTextures = device.has3DTextures,
      .SupportedCopyTexture = can.hasTextureCopies,
      .SupporedInstancing = can.hasInstancing,
      .Supported2DArrayTextures = can.hasTextureArrays,
      .SupportedShadowArrayTextures = can.hasTextureArrays && !isOpenGL,
      .ShadowmapFilterMode =
          type == Metal && can.usesPointShadowsOnMetal ? rt::FilterMode::Point : rt::FilterMode::Bilinear,
      .ShadowmapFormat = can.defaultShadowFormat,
      .LDRFormat = can.defaultLdrFormat,
      .HDRFormat = hdr,
      .HDRFormatNoAlpha = can.blendsIntoR11G11B10F ? rt::TextureFormat::R11G11B10F : hdr,
      .SingleRWFormat = type == OpenGLES3 ? rt::TextureFormat::R32F : rt::TextureFormat::R8,
  };
}

}  // namespace

const GraphicsInfo& GraphicsInfo::Get() {
  if (!known) known = Query(rt::Device::Get(), rt::GraphicsCapabilities::Get());
  return *known;
}

rt::Vector2 GraphicsInfo::GetLightmapDecodeValues() {
  const auto& settings = rt::GraphicsCapabilities::Get();
  return settings.lightmapEncoding == rt::LightmapEncoding::Full ? rt::Vector2() : settings.GetLightmapDecodeValues();
}

rt::Ref<rt::Texture2D> GraphicsInfo::GetFarthestDepth() {
  return Get().ReversedZBuffer ? rt::Texture2D::Black() : rt::Texture2D::White();
}

}  // namespace Corvane
