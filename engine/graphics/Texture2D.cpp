/*
 * Keeps a texture's pixels in memory and converts them between the format's bytes and colours.
 * Writes go to level 0, note the changed area and mark the smaller levels as outdated.
 * PrepareLevels rebuilds those when they are asked for, and OnUploaded then forgets the noted
 * areas and drops what need not stay in memory. Access to pixels requires a readable texture.
 */
#include "engine/graphics/Texture2D.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"

namespace rt {
namespace {

// Where each channel lies in a pixel of 8-bit or 32-bit channels; -1 for a channel that the format lacks.
struct Channels {
  // Counted in channels, not bytes: for floats the byte offset is four times the index.
  int red = -1, green = -1, blue = -1, alpha = -1;
  int count = 0;
  bool floats = false;
};
Channels ChannelsOf(TextureFormat format) {
  switch (format) {
    case TextureFormat::R8:
      return {0, -1, -1, -1, 1};
    case TextureFormat::RG8:
      return {0, 1, -1, -1, 2};
    case TextureFormat::RGB24:
      return {0, 1, 2, -1, 3};
    case TextureFormat::RGBA8:
    case TextureFormat::RGBA8Srgb:
      return {0, 1, 2, 3, 4};
    // Alpha comes first in memory, so red is byte 1 and alpha byte 0.
    case TextureFormat::ARGB32:
      return {1, 2, 3, 0, 4};
    case TextureFormat::R32F:
      return {0, -1, -1, -1, 1, true};
    case TextureFormat::RGBA32F:
      return {0, 1, 2, 3, 4, true};
    default:
      // A count of 0 marks a format whose pixels can't be taken apart; such a texture gets no
      // smaller levels either.
      return {};
  }
}
Channels NeedChannels(TextureFormat format) {
  Channels channels = ChannelsOf(format);
  if (!channels.count) throw NotSupportedException("Pixels of the format " + EnumName(format) + " are raw bytes only");
  return channels;
}

Color Read(const uint8_t* pixel, const Channels& c) {
  // A missing colour channel reads as 0 and a missing alpha as 1, so an R8 pixel of 255 becomes an
  // opaque (1, 0, 0, 1).
  auto channel = [&](int index, float missing) {
    if (index < 0) return missing;
    if (!c.floats) return pixel[index] / 255.0f;
    float value;
    // Copied because the bytes need not be aligned for a float.
    std::memcpy(&value, pixel + index * 4, 4);
    return value;
  };
  return {channel(c.red, 0), channel(c.green, 0), channel(c.blue, 0), channel(c.alpha, 1)};
}

template <class T>
std::vector<uint8_t> Halve(const std::vector<uint8_t>& source, int width, int height, int channels) {
  // Each result pixel is the mean of a block of two by two. A side of 1 stays 1, and its single
  // row or column is then counted twice.
  int halfWidth = std::max(width / 2, 1), halfHeight = std::max(height / 2, 1);
  std::vector<uint8_t> result(static_cast<size_t>(halfWidth) * halfHeight * channels * sizeof(T));
  auto from = reinterpret_cast<const T*>(source.data());
  auto to = reinterpret_cast<T*>(result.data());
  for (int y = 0; y < halfHeight; ++y) {
    const T* row0 = from + static_cast<size_t>(y * 2) * width * channels;
    const T* row1 = height > 1 ? row0 + static_cast<size_t>(width) * channels : row0;
    for (int x = 0; x < halfWidth; ++x) {
      int left = x * 2 * channels, right = width > 1 ? left + channels : left;
      for (int c = 0; c < channels; ++c) {
        // Whole numbers add 2 to round to the nearest: 0, 0, 1 and 1 give (2 + 2) / 4 = 1. The sum
        // is an int, so four times 255 doesn't overflow.
        if constexpr (std::is_floating_point_v<T>) {
          *to++ = (row0[left + c] + row0[right + c] + row1[left + c] + row1[right + c]) / 4;
        } else {
          *to++ = static_cast<T>((row0[left + c] + row0[right + c] + row1[left + c] + row1[right + c] + 2) / 4);
        }
      }
    }
  }
  return result;
}

Ref<Texture2D> SinglePixel(Ref<Texture2D>& kept, const char* name, Color32 color) {
  // The caller's static variable is filled on the first call; later calls share that texture, so a
  // change to it shows everywhere.
  if (!kept) {
    kept = New<Texture2D>(Image{1, 1, {color}});
    kept->SetName(name);
  }
  return kept;
}

}  // namespace

Texture2D::Texture2D(int width, int height, TextureFormat format, bool mipMaps) : _mipMaps(mipMaps) {
  // Formats without known channels are allowed here, but can be filled with raw bytes only.
  if (format == TextureFormat::None || IsDepthFormat(format)) throw ArgumentException("No colour format", "format");
  Resize(width, height, format);
}
Texture2D::Texture2D(const Image& image, bool mipMaps)
    : Texture2D(image.width, image.height, TextureFormat::RGBA8, mipMaps) {
  SetPixels(image.pixels);
}

void Texture2D::Resize(int width, int height, TextureFormat format) {
  // The bit width of the longer side counts the halvings down to 1: 256 by 64 gives 9 levels, 5 by
  // 3 gives 3 (5, 2, 1).
  int mipCount =
      _mipMaps && ChannelsOf(format).count ? std::bit_width(static_cast<unsigned>(std::max(width, height))) : 1;
  SetSize(width, height, format, mipCount);
  // The old pixels are lost and all bytes start as 0.
  _levels.assign(1, std::vector<uint8_t>(static_cast<size_t>(width) * height * GetBytesPerPixel(format)));
  _levelsCurrent = false;
  _isResized = true;
}

void Texture2D::NoteWritten(RectInt area) {
  constexpr size_t kMostAreas = 1024;
  const RectInt whole{0, 0, GetWidth(), GetHeight()};
  // A full list is replaced by one area for the whole texture, which bounds its length. A write to
  // everything makes the earlier areas needless in the same way.
  if (_written.size() == kMostAreas) area = whole;
  if (area == whole) _written.clear();
  _written.push_back(area);
  _levelsCurrent = false;
  MarkChanged();
}

bool Texture2D::LoadImage(std::span<const uint8_t> bytes, bool makeNonReadable) {
  Image image;
  try {
    // Decoding comes before any change, so damaged data leaves the old picture in place.
    image = DecodeImage(bytes, GetName(), kLargestLoadedArea);
  } catch (const InvalidDataException& error) {
    LogWarning(error.GetMessage(), this);
    return false;
  }
  Channels channels = ChannelsOf(GetFormat());
  // A format with 8-bit channels is kept, so an R8 texture stays R8 and takes only the red.
  // Others, such as R32F, turn into RGBA8.
  Resize(image.width, image.height, channels.count && !channels.floats ? GetFormat() : TextureFormat::RGBA8);
  // SetPixels refuses a texture that is not readable, so this is set before it, and readability is
  // given up only after it.
  _readable = true;
  SetPixels(image.pixels);
  if (makeNonReadable) MakeNonReadable();
  return true;
}

void Texture2D::CheckReadable() const {
  if (!_readable) throw InvalidOperationException("The texture '" + GetName() + "' is not readable");
}
void Texture2D::CheckArea(const RectInt& a, const char* parameter) const {
  // Subtracting from the size, rather than adding x and width, can't overflow for large values.
  // Empty areas pass.
  bool inside = a.x >= 0 && a.y >= 0 && a.width >= 0 && a.height >= 0 && a.width <= GetWidth() - a.x &&
                a.height <= GetHeight() - a.y;
  if (!inside) throw ArgumentOutOfRangeException(parameter);
}

Color Texture2D::GetPixel(int x, int y) const {
  CheckReadable();
  CheckArea({x, y, 1, 1}, "x");
  Channels channels = NeedChannels(GetFormat());
  // Rows lie one after another without gaps: in an RGBA8 texture 4 wide, pixel (1, 2) starts at
  // byte (2 * 4 + 1) * 4 = 36.
  return Read(&_levels[0][(static_cast<size_t>(y) * GetWidth() + x) * GetBytesPerPixel(GetFormat())], channels);
}

std::vector<Color32> Texture2D::GetPixels(RectInt area) const {
  CheckReadable();
  CheckArea(area, "area");
  Channels channels = NeedChannels(GetFormat());
  int size = GetBytesPerPixel(GetFormat());
  std::vector<Color32> pixels(static_cast<size_t>(area.width) * area.height);
  Color32* to = pixels.data();
  for (int y = 0; y < area.height; ++y) {
    const uint8_t* from = _levels[0].data() + (static_cast<size_t>(area.y + y) * GetWidth() + area.x) * size;
    // Here the bytes already lie as in Color32, so whole rows are copied; other formats go pixel
    // by pixel.
    if (GetFormat() == TextureFormat::RGBA8) {
      std::memcpy(to, from, static_cast<size_t>(area.width) * size);
      to += area.width;
      continue;
    }
    for (int x = 0; x < area.width; ++x, from += size) *to++ = Read(from, channels).To32();
  }
  return pixels;
}

std::vector<Color> Texture2D::GetColors() const {
  const Channels channels = NeedChannels(GetFormat());
  // Also checks that the texture is readable.
  const std::span<const uint8_t> bytes = GetRawData();
  std::vector<Color> colors;
  for (size_t at = 0; at < bytes.size(); at += GetBytesPerPixel(GetFormat()))
    colors.push_back(Read(&bytes[at], channels));
  return colors;
}

void Texture2D::SetPixels(RectInt area, std::span<const Color32> pixels) {
  CheckReadable();
  CheckArea(area, "area");
  // Checked before writing, since the loops read exactly this many pixels.
  if (pixels.size() != static_cast<size_t>(area.width) * area.height)
    throw ArgumentException("The number of pixels does not fit the area", "pixels");
  Channels channels = NeedChannels(GetFormat());
  int size = GetBytesPerPixel(GetFormat());
  const Color32* from = pixels.data();
  for (int y = 0; y < area.height; ++y) {
    uint8_t* to = _levels[0].data() + (static_cast<size_t>(area.y + y) * GetWidth() + area.x) * size;
    if (GetFormat() == TextureFormat::RGBA8) {
      std::memcpy(to, from, static_cast<size_t>(area.width) * size);
      from += area.width;
      continue;
    }
    for (int x = 0; x < area.width; ++x, to += size, ++from) {
      auto put = [&](int index, uint8_t value) {
        // What the format has no channel for is dropped.
        if (index < 0) return;
        if (!channels.floats)
          to[index] = value;
        else {
          // Float channels get the range 0 to 1, so 255 is stored as 1.
          float real = value / 255.0f;
          std::memcpy(to + index * 4, &real, 4);
        }
      };
      put(channels.red, from->r);
      put(channels.green, from->g);
      put(channels.blue, from->b);
      put(channels.alpha, from->a);
    }
  }
  NoteWritten(area);
}

std::span<const uint8_t> Texture2D::GetRawData() const {
  CheckReadable();
  return _levels[0];
}
void Texture2D::CheckRawSize(size_t size) const {
  // GetRawData refuses an unreadable texture, so both callers are covered by this one check.
  if (size != GetRawData().size()) throw ArgumentException("The number of bytes does not fit the texture", "bytes");
}
void Texture2D::SetRawData(std::span<const uint8_t> bytes) {
  CheckRawSize(bytes.size());
  _levels[0].assign(bytes.begin(), bytes.end());
  NoteWritten({0, 0, GetWidth(), GetHeight()});
}
void Texture2D::SwapRawData(std::vector<uint8_t>& bytes) {
  CheckRawSize(bytes.size());
  // Nothing is copied: the caller gets the former pixels back in its vector and can fill them
  // again for the next frame.
  _levels[0].swap(bytes);
  NoteWritten({0, 0, GetWidth(), GetHeight()});
}

const std::vector<std::vector<uint8_t>>& Texture2D::PrepareLevels() {
  if (_levelsCurrent) return _levels;
  Channels channels = ChannelsOf(GetFormat());
  // Smaller levels from before the last write are dropped; level 0 is the source of the new ones.
  _levels.resize(1);
  for (int level = 1; level < GetMipCount(); ++level) {
    // The size of the level above, which is the one being halved: for level 1 the full size, for
    // level 3 a quarter of each side, but at least 1.
    int width = std::max(GetWidth() >> (level - 1), 1), height = std::max(GetHeight() >> (level - 1), 1);
    _levels.push_back(channels.floats ? Halve<float>(_levels.back(), width, height, channels.count)
                                      : Halve<uint8_t>(_levels.back(), width, height, channels.count));
  }
  _levelsCurrent = true;
  return _levels;
}
void Texture2D::OnUploaded() {
  _written.clear();
  _isResized = false;
  if (_readable)
    _levels.resize(1);
  else
    _levels = {{}};
  // With a single level there is nothing to rebuild; otherwise the next PrepareLevels has to make
  // the smaller ones anew.
  _levelsCurrent = GetMipCount() == 1;
}

Ref<Texture2D> Texture2D::White() {
  static Ref<Texture2D> white;
  return SinglePixel(white, "white", {255, 255, 255, 255});
}
Ref<Texture2D> Texture2D::Black() {
  static Ref<Texture2D> black;
  // Opaque, unlike the clear texture below, whose alpha is 0.
  return SinglePixel(black, "black", {0, 0, 0, 255});
}
Ref<Texture2D> Texture2D::Clear() {
  static Ref<Texture2D> clear;
  return SinglePixel(clear, "clear", {0, 0, 0, 0});
}

RT_CLASS(Texture2D, RT_BASES(Texture), RT_GETTER(Format));

}  // namespace rt
