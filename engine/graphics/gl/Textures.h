#pragma once
#include "engine/graphics/RenderTexture.h"
#include "engine/graphics/gl/Handles.h"

namespace rt::gl {

// How OpenGL names a format: on the device, and of pixels on their way there.
struct PixelFormat {
  GLenum internal, layout, type;
};
PixelFormat GetPixelFormat(TextureFormat format);
// Kernels can write fewer formats; this is the next wider one, with its name in shader code.
TextureFormat GetRandomWriteFormat(TextureFormat format);
const char* GetImageLayout(TextureFormat format);

struct DeviceTexture : DeviceObject {
  GLenum target = GL_TEXTURE_2D;
  Handle<Kind::Texture> texture;                     // of a pure depth texture this is the depth
  Handle<Kind::Texture> depth;                       // that a render texture has besides its colours
  Handle<Kind::Renderbuffer> samples, depthSamples;  // drawn to in place of the textures when there are several a pixel
  uint32_t version = 0;
  std::optional<std::pair<FilterMode, WrapMode>> sampling;
};

// Textures are worked on at a unit that no shader uses.
constexpr GLuint kWorkUnit = 31;

// The device's own texture with the current content and sampling.
DeviceTexture& Prepare(Texture& texture);

// One pixel of black for a sampler that has no texture.
GLuint GetMissingTexture(GLenum samplerType, GLenum& target);

}  // namespace rt::gl
