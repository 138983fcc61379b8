#pragma once
#include <span>
#include <vector>

#include "engine/graphics/Image.h"
#include "engine/graphics/Texture.h"
#include "engine/math/Shapes.h"

namespace rt {

// A picture in memory. What is written shows with the next draw; smaller versions (mip maps) follow by themselves.
//
//   auto texture = New<Texture2D>(1, 1);  texture->SetName(path);
//   if (!texture->LoadImage(bytes)) ...
class Texture2D : public Texture {
  RT_OBJECT(Texture2D)
  Texture2D(int width, int height, TextureFormat format = TextureFormat::RGBA8, bool mipMaps = false);
  explicit Texture2D(const Image& image, bool mipMaps = false);

  // Takes over the picture's size; the format stays where it has 8-bit colours. False, with a warning that names the
  // texture, for what is no picture; nothing has changed then.
  bool LoadImage(std::span<const uint8_t> bytes, bool makeNonReadable = false);

  // Blocks of pixels, rows from the bottom. Formats with other than 8-bit and 32-bit channels give and take raw bytes
  // only. InvalidOperationException for a texture that is not readable.
  Color GetPixel(int x, int y) const;
  std::vector<Color32> GetPixels(RectInt area) const;
  std::vector<Color32> GetPixels() const { return GetPixels({0, 0, GetWidth(), GetHeight()}); }
  // All pixels in their full range and precision, as light maps need them.
  std::vector<Color> GetColors() const;
  void SetPixels(RectInt area, std::span<const Color32> pixels);
  void SetPixels(std::span<const Color32> pixels) { SetPixels({0, 0, GetWidth(), GetHeight()}, pixels); }
  Image ToImage() const { return {GetWidth(), GetHeight(), GetPixels()}; }
  // The largest level alone, without padding between rows.
  std::span<const uint8_t> GetRawData() const;
  void SetRawData(std::span<const uint8_t> bytes);
  // The same without a copy: the caller gets the old bytes in exchange.
  void SwapRawData(std::vector<uint8_t>& bytes);

  bool IsReadable() const { return _readable; }
  // The pixels are given up as soon as the device has them.
  void MakeNonReadable() { _readable = false; }

  // For the device: the bytes of each level, largest first, and that it has taken them.
  const std::vector<std::vector<uint8_t>>& PrepareLevels();
  void OnUploaded();
  // For the device: the blocks that were written since. None when it has to make the whole texture anew. What it has
  // copied into other parts of the texture stays.
  const std::vector<RectInt>* GetWrittenAreas() const { return _isResized || GetMipCount() > 1 ? nullptr : &_written; }

  // Single pixels that stand in for missing textures.
  static Ref<Texture2D> White();
  static Ref<Texture2D> Black();
  static Ref<Texture2D> Clear();

 protected:
  // Its pixels are transparent then.
  void Resize(int width, int height, TextureFormat format);

 private:
  void NoteWritten(RectInt area);
  void CheckReadable() const;
  void CheckRawSize(size_t size) const;
  void CheckArea(const RectInt& area, const char* parameter) const;

  std::vector<std::vector<uint8_t>> _levels;
  std::vector<RectInt> _written;
  bool _isResized = true;
  bool _mipMaps;
  bool _readable = true;
  bool _levelsCurrent = false;
};

}  // namespace rt
