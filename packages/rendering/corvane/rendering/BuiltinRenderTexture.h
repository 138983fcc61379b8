#pragma once
#include "engine/graphics/GraphicsBuffer.h"
#include "engine/graphics/RenderTexture.h"
#include "engine/math/Shapes.h"
#include "rendering/corvane/rendering/RenderTarget.h"

namespace Corvane::Rendering {

// The engine's own targets.
struct BuiltinRenderTexture {
  static rt::TargetId None() { return {}; }
  static rt::TargetId CameraTarget() { return rt::TargetId::CameraTarget(); }
  static rt::TargetId Depth() { return rt::PropertyId("_CameraDepthTexture"); }
  static rt::TargetId DepthNormals() { return rt::PropertyId("_CameraDepthNormalsTexture"); }
  static rt::TargetId MotionVectors() { return rt::PropertyId("_CameraMotionVectorsTexture"); }
};

// The names under which passes leave textures for all shaders.
struct CustomRenderTextures {
  static inline const rt::PropertyId Ambient{"_AmbientTexture"}, Color{"_CameraColorTexture"},
      Depth{"_CameraDepthTexture"}, Normal{"_CameraNormalTexture"};
  // What a full-screen copy or effect reads.
  static inline const rt::PropertyId Source{"_SourceTexture"};
};

struct GraphicsBufferDescriptor {
  int count = 0, stride = 0;
  rt::GraphicsBuffer::Target target = rt::GraphicsBuffer::Target::Constant;
  bool IsValid() const { return count >= 1 && stride >= 16; }
};

}  // namespace Corvane::Rendering

namespace Corvane::RenderTextureDescriptorExtension {
inline rt::Rect GetViewport(const rt::RenderTextureDescriptor& d) { return {0, 0, float(d.width), float(d.height)}; }
// Returns the width, the height, the bits of the depth buffer and the number of slices.
inline rt::Vector4 GetResolution(const rt::RenderTextureDescriptor& d) {
  float bits = d.depth == rt::TextureFormat::None ? 0 : d.depth == rt::TextureFormat::D16 ? 16 : 24;
  return {float(d.width), float(d.height), bits, float(d.slices)};
}
}  // namespace Corvane::RenderTextureDescriptorExtension

namespace Corvane::RenderTextureExtension {
// Returns the pixel at these coordinates; (1, 1) lies one past the last.
inline rt::Vector2Int GetPixelIndex(const rt::RenderTexture& texture, rt::Vector2 uv) {
  return {rt::ToInt(std::floor(uv.x * texture.GetWidth())), rt::ToInt(std::floor(uv.y * texture.GetHeight()))};
}
}  // namespace Corvane::RenderTextureExtension
