/*
 * Makes the GL textures behind the engine's textures and keeps them current. Prepare compares
 * versions: changed pixels of a Texture2D are patched by Renew where possible, and otherwise
 * Upload or Allocate builds a new device texture that takes the old one's place. All of it happens
 * on the unit kWorkUnit, which is left active, so the units that samplers read keep their
 * textures. One table of formats answers what GL calls a format, what kernels write in its stead
 * and under which layout.
 */
#include "engine/graphics/gl/Textures.h"

#include <GLES2/gl2ext.h>

#include "engine/core/Exception.h"
#include "engine/graphics/Cubemap.h"
#include "engine/graphics/Texture2D.h"

namespace rt::gl {

namespace {

using enum TextureFormat;

// Rows may stop early: without a written format a texture keeps its own, and without a layout
// kernels can't write it.
struct FormatRow {
  TextureFormat format;
  PixelFormat pixels{};
  TextureFormat written = None;       // by kernels, in its place
  const char* imageLayout = nullptr;  // of those that kernels can write
};
// Looked up by format, so the order is free. OpenGL ES lets shaders write few formats, so R8
// becomes R32F and RG16F becomes RGBA16F when kernels write to them. Whatever is named as a
// substitute needs a row with a layout of its own.
constexpr FormatRow kFormats[] = {{None},
                                  {R8, {GL_R8, GL_RED, GL_UNSIGNED_BYTE}, R32F},
                                  {RG8, {GL_RG8, GL_RG, GL_UNSIGNED_BYTE}, RGBA8},
                                  {RGB24, {GL_RGB8, GL_RGB, GL_UNSIGNED_BYTE}},
                                  {RGBA8, {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE}, RGBA8, "rgba8"},
                                  {RGBA8Srgb, {GL_SRGB8_ALPHA8, GL_RGBA, GL_UNSIGNED_BYTE}},
                                  {ARGB32, {GL_RGBA8, GL_RGBA, GL_UNSIGNED_BYTE}, RGBA8},
                                  {RGBA8Snorm, {GL_RGBA8_SNORM, GL_RGBA, GL_BYTE}, RGBA8Snorm, "rgba8_snorm"},
                                  {RGBA4, {GL_RGBA4, GL_RGBA, GL_UNSIGNED_SHORT_4_4_4_4}},
                                  {RG16, {GL_RG16_EXT, GL_RG, GL_UNSIGNED_SHORT}},
                                  {R16F, {GL_R16F, GL_RED, GL_HALF_FLOAT}, R32F},
                                  {RG16F, {GL_RG16F, GL_RG, GL_HALF_FLOAT}, RGBA16F},
                                  {RGBA16F, {GL_RGBA16F, GL_RGBA, GL_HALF_FLOAT}, RGBA16F, "rgba16f"},
                                  {R32F, {GL_R32F, GL_RED, GL_FLOAT}, R32F, "r32f"},
                                  {RGBA32F, {GL_RGBA32F, GL_RGBA, GL_FLOAT}, RGBA32F, "rgba32f"},
                                  {R11G11B10F, {GL_R11F_G11F_B10F, GL_RGB, GL_UNSIGNED_INT_10F_11F_11F_REV}, RGBA16F},
                                  {R32UInt, {GL_R32UI, GL_RED_INTEGER, GL_UNSIGNED_INT}, R32UInt, "r32ui"},
                                  {D16, {GL_DEPTH_COMPONENT16, GL_DEPTH_COMPONENT, GL_UNSIGNED_SHORT}},
                                  {D24, {GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, GL_UNSIGNED_INT}},
                                  {D24S8, {GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, GL_UNSIGNED_INT_24_8}}};
// The result isn't checked, so each TextureFormat that can get here must have a row.
const FormatRow& RowOf(TextureFormat format) { return *std::ranges::find(kFormats, format, &FormatRow::format); }

}  // namespace

PixelFormat GetPixelFormat(TextureFormat format) {
  if (format == None) throw ArgumentException("No format", "format");
  return RowOf(format).pixels;
}
TextureFormat GetRandomWriteFormat(TextureFormat format) {
  // R8 gives R32F. RGB24 has no substitute and comes back as it is, and GetImageLayout then
  // refuses it.
  const TextureFormat written = RowOf(format).written;
  return written == None ? format : written;
}
const char* GetImageLayout(TextureFormat format) {
  // Wants the format that the texture really has: for R8 it throws, while R32F, its substitute,
  // gives "r32f".
  if (const char* layout = RowOf(format).imageLayout) return layout;
  throw NotSupportedException("Kernels cannot write textures of the format " + EnumName(format));
}

namespace {

GLenum TargetOf(TextureDimension dimension) {
  // Indexed by the enum's value, in the order of TextureDimension.
  constexpr GLenum targets[] = {GL_TEXTURE_2D, GL_TEXTURE_2D_ARRAY, GL_TEXTURE_3D, GL_TEXTURE_CUBE_MAP};
  return targets[static_cast<int>(dimension)];
}

// Allocates all levels at once, with a size and format that can't change afterwards; other sizes
// need a new texture. It leaves the texture bound to its target, which the uploads and parameters
// that follow rely on. The slices are layers of an array or the depth of a volume, and are ignored
// for 2D and cubes.
Handle<Kind::Texture> MakeStorage(GLenum target, TextureFormat format, int mipCount, int width, int height,
                                  int slices) {
  auto texture = Handle<Kind::Texture>::Make();
  GLenum internal = GetPixelFormat(format).internal;
  glBindTexture(target, texture);
  if (target == GL_TEXTURE_2D || target == GL_TEXTURE_CUBE_MAP)
    glTexStorage2D(target, mipCount, internal, width, height);
  else
    glTexStorage3D(target, mipCount, internal, width, height, slices);
  return texture;
}

void Upload(Texture2D& source, DeviceTexture& own) {
  auto& levels = source.PrepareLevels();
  // Building anew needs the pixels, and there are none to be had at this point.
  if (levels[0].empty())
    throw InvalidOperationException("The content of the texture '" + source.GetName() + "' is lost");
  own.target = GL_TEXTURE_2D;
  own.texture =
      MakeStorage(own.target, source.GetFormat(), source.GetMipCount(), source.GetWidth(), source.GetHeight(), 1);
  PixelFormat format = GetPixelFormat(source.GetFormat());
  // Rows follow each other without padding. By default GL starts each row at a multiple of 4
  // bytes, and would take a row of three RGB24 pixels, 9 bytes, for 12.
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  for (int level = 0; level < source.GetMipCount(); ++level) {
    // Halves with each level but stops at 1: 8 x 2 is followed by 4 x 1, 2 x 1 and 1 x 1.
    int width = std::max(source.GetWidth() >> level, 1), height = std::max(source.GetHeight() >> level, 1);
    glTexSubImage2D(own.target, level, 0, 0, width, height, format.layout, format.type, levels[level].data());
  }
  // The bytes lie as alpha, red, green, blue but are loaded as if they were red, green, blue,
  // alpha. The swizzle puts them right when sampling: red is read from the green channel, and so
  // on, alpha from red.
  if (source.GetFormat() == ARGB32) {
    const std::pair<GLenum, GLint> swizzle[] = {{GL_TEXTURE_SWIZZLE_R, GL_GREEN},
                                                {GL_TEXTURE_SWIZZLE_G, GL_BLUE},
                                                {GL_TEXTURE_SWIZZLE_B, GL_ALPHA},
                                                {GL_TEXTURE_SWIZZLE_A, GL_RED}};
    for (auto [to, from] : swizzle) glTexParameteri(own.target, to, from);
  }
  source.OnUploaded();
}

void Upload(const Cubemap& source, DeviceTexture& own) {
  // One level and six square faces, in GL's own order from positive X to negative Z.
  const int side = source.GetWidth();
  own.target = GL_TEXTURE_CUBE_MAP;
  own.texture = MakeStorage(own.target, source.GetFormat(), 1, side, side, 1);
  PixelFormat format = GetPixelFormat(source.GetFormat());
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  for (int face = 0; face < 6; ++face)
    glTexSubImage2D(GL_TEXTURE_CUBE_MAP_POSITIVE_X + face, 0, 0, 0, side, side, format.layout, format.type,
                    source.GetRawData(face).data());
}

// Brings the device's texture up to date in place, where that is possible.
void Renew(Texture2D& source, DeviceTexture& own) {
  const std::vector<RectInt>* areas = source.GetWrittenAreas();
  // Without a list of areas the version stays old, and Prepare sees from that that it must build
  // the texture anew.
  if (!areas) return;
  // The areas are patched in level 0 alone.
  const uint8_t* pixels = source.PrepareLevels()[0].data();
  PixelFormat format = GetPixelFormat(source.GetFormat());
  glBindTexture(own.target, own.texture);
  glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
  // Tells GL how wide the whole picture is, so that it can pick an area's rows out of it without a
  // copy.
  glPixelStorei(GL_UNPACK_ROW_LENGTH, source.GetWidth());
  for (const RectInt& a : *areas) {
    // The byte at which the area begins. In an RGBA8 picture 256 wide, an area at (10, 2) starts
    // at (2 * 256 + 10) * 4 = 2088.
    size_t first = (static_cast<size_t>(a.y) * source.GetWidth() + a.x) * GetBytesPerPixel(source.GetFormat());
    glTexSubImage2D(own.target, 0, a.x, a.y, a.width, a.height, format.layout, format.type, pixels + first);
  }
  // Back to the default, which the other uploads count on.
  glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
  // Tells Prepare that the texture is current and needn't be replaced.
  own.version = source.GetVersion();
  source.OnUploaded();
}

// A multisampled buffer to draw into. It can't be sampled, so Targets resolves it into the
// texture.
Handle<Kind::Renderbuffer> MakeSamples(const RenderTextureDescriptor& d, TextureFormat format) {
  auto buffer = Handle<Kind::Renderbuffer>::Make();
  glBindRenderbuffer(GL_RENDERBUFFER, buffer);
  glRenderbufferStorageMultisample(GL_RENDERBUFFER, d.samples, GetPixelFormat(format).internal, d.width, d.height);
  return buffer;
}

// Sets up storage without any content: what a render texture held before is gone when it is
// allocated anew.
void Allocate(const RenderTexture& source, DeviceTexture& own) {
  const RenderTextureDescriptor& d = source.GetDescriptor();
  own.target = TargetOf(d.dimension);
  // Without colour, the depth becomes the main texture and can be sampled like any other.
  // Targets::AttachmentOf depends on this.
  bool colored = d.color != None;
  if (d.depth != None) {
    // Depth has no smaller versions, and a volume's depth is flat.
    bool flat = own.target == GL_TEXTURE_3D;
    GLenum target = flat ? GL_TEXTURE_2D : own.target;
    Handle<Kind::Texture> depth = MakeStorage(target, d.depth, 1, d.width, d.height, d.slices);
    // Set once here, because Prepare skips ApplySampling for pure depth, and for the others it
    // reaches just the colour. Depth may be filtered linearly only when it is compared; otherwise
    // the texture would count as incomplete and couldn't be read.
    glTexParameteri(target, GL_TEXTURE_MIN_FILTER, d.depthCompare ? GL_LINEAR : GL_NEAREST);
    glTexParameteri(target, GL_TEXTURE_MAG_FILTER, d.depthCompare ? GL_LINEAR : GL_NEAREST);
    glTexParameteri(target, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    glTexParameteri(target, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    if (d.depthCompare) glTexParameteri(target, GL_TEXTURE_COMPARE_MODE, GL_COMPARE_REF_TO_TEXTURE);
    if (d.samples > 1) own.depthSamples = MakeSamples(d, d.depth);
    (colored ? own.depth : own.texture) = std::move(depth);
  }
  if (!colored) return;
  // The multisampled buffer takes the substitute too, since a resolve needs the same format on
  // both sides.
  TextureFormat format = d.randomWrite ? GetRandomWriteFormat(d.color) : d.color;
  own.texture = MakeStorage(own.target, format, source.GetMipCount(), d.width, d.height, d.slices);
  if (d.samples > 1) own.samples = MakeSamples(d, format);
}

GLint WrapOf(WrapMode mode) {
  return mode == WrapMode::Repeat ? GL_REPEAT : mode == WrapMode::Clamp ? GL_CLAMP_TO_EDGE : GL_MIRRORED_REPEAT;
}

void ApplySampling(const Texture& source, DeviceTexture& own) {
  std::pair sampling(source.GetFilterMode(), source.GetWrapMode());
  // GL keeps these settings with the texture, so they are sent again only after a change.
  if (own.sampling == sampling) return;
  own.sampling = sampling;
  bool point = sampling.first == FilterMode::Point;
  GLint smaller = point ? GL_NEAREST : GL_LINEAR;
  if (source.GetMipCount() > 1) {
    // Point takes the nearest level, Bilinear filters inside the nearest level, and the remaining
    // mode blends two levels. Magnifying uses no smaller levels, so there the choice is between
    // nearest and linear.
    smaller = point                                    ? GL_NEAREST_MIPMAP_NEAREST
              : sampling.first == FilterMode::Bilinear ? GL_LINEAR_MIPMAP_NEAREST
                                                       : GL_LINEAR_MIPMAP_LINEAR;
  }
  glBindTexture(own.target, own.texture);
  glTexParameteri(own.target, GL_TEXTURE_MIN_FILTER, smaller);
  glTexParameteri(own.target, GL_TEXTURE_MAG_FILTER, point ? GL_NEAREST : GL_LINEAR);
  for (GLenum axis : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T, GL_TEXTURE_WRAP_R})
    glTexParameteri(own.target, axis, WrapOf(sampling.second));
}

}  // namespace

DeviceTexture& Prepare(Texture& texture) {
  // Comes first, as everything below binds textures to the active unit.
  glActiveTexture(GL_TEXTURE0 + kWorkUnit);
  auto own = static_cast<DeviceTexture*>(texture.deviceObject.get());
  // Cubemaps and render textures can't be patched; a new version of theirs leads straight to a new
  // device texture.
  if (own && own->version != texture.GetVersion()) {
    if (auto picture = Cast<Texture2D>(&texture)) Renew(*picture, *own);
  }
  // Still true after Renew if it couldn't patch the picture.
  if (!own || own->version != texture.GetVersion()) {
    auto made = std::make_unique<DeviceTexture>();
    if (auto picture = Cast<Texture2D>(&texture))
      Upload(*picture, *made);
    else if (auto cube = Cast<Cubemap>(&texture))
      Upload(*cube, *made);
    else if (auto target = Cast<RenderTexture>(&texture))
      Allocate(*target, *made);
    else
      throw NotSupportedException("Unknown kind of texture: " + texture.ToString());
    made->version = texture.GetVersion();
    own = made.get();
    // Replaced once the new one is complete, so an exception on the way leaves the old one in
    // place. Its names then go through DeleteLater, and framebuffers that refer to them are
    // dropped by Targets::Forget.
    texture.deviceObject = std::move(made);
  }
  if (!IsDepthFormat(texture.GetFormat())) ApplySampling(texture, *own);
  return *own;
}

// Gives a texture of one pixel for a sampler that has none, made on first use and then kept. The
// target is an output, as the caller needs it for binding.
GLuint GetMissingTexture(GLenum samplerType, GLenum& target) {
  const bool isShadow = samplerType == GL_SAMPLER_2D_SHADOW || samplerType == GL_SAMPLER_2D_ARRAY_SHADOW;
  const bool isArray = samplerType == GL_SAMPLER_2D_ARRAY || samplerType == GL_SAMPLER_2D_ARRAY_SHADOW;
  // Shadow samplers compare depths, so they need a depth format.
  const TextureFormat format = isShadow ? D16 : RGBA8;
  target = isArray                          ? GL_TEXTURE_2D_ARRAY
           : samplerType == GL_SAMPLER_3D   ? GL_TEXTURE_3D
           : samplerType == GL_SAMPLER_CUBE ? GL_TEXTURE_CUBE_MAP
                                            : GL_TEXTURE_2D;
  // Not destroyed at exit, like the list of pending names.
  static std::map<std::pair<GLenum, TextureFormat>, Handle<Kind::Texture>>& made =
      *new std::map<std::pair<GLenum, TextureFormat>, Handle<Kind::Texture>>;
  // The format is in the key because plain and shadow samplers can share a target.
  Handle<Kind::Texture>& texture = made[{target, format}];
  if (texture) return texture;
  glActiveTexture(GL_TEXTURE0 + kWorkUnit);
  texture = MakeStorage(target, format, 1, 1, 1, 1);
  // In little-endian order the bytes are 0, 0, 0, 255: opaque black for RGBA8. D16 reads the first
  // two, which is a depth of 0.
  const uint32_t pixel = 0xff000000;
  PixelFormat pixels = GetPixelFormat(format);
  if (target == GL_TEXTURE_2D) {
    glTexSubImage2D(target, 0, 0, 0, 1, 1, pixels.layout, pixels.type, &pixel);
  } else if (target == GL_TEXTURE_CUBE_MAP) {
    for (int face = 0; face < 6; ++face)
      glTexSubImage2D(GL_TEXTURE_CUBE_MAP_POSITIVE_X + face, 0, 0, 0, 1, 1, pixels.layout, pixels.type, &pixel);
  } else {
    glTexSubImage3D(target, 0, 0, 0, 0, 1, 1, 1, pixels.layout, pixels.type, &pixel);
  }
  return texture;
}

}  // namespace rt::gl
