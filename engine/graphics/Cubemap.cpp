/*
 * Keeps the pixels of six square faces in memory, sized once by the constructor and then replaced
 * a whole face at a time.
 */
#include "engine/graphics/Cubemap.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace rt {

RT_CLASS(Cubemap, RT_BASES(Texture));

Cubemap::Cubemap(int side, TextureFormat format) {
  SetSize(side, side, format, 1);
  SetWrapMode(WrapMode::Clamp);
  // A side of 4 in a format of 4 bytes per pixel makes 64 bytes.
  for (auto& face : _faces) face.resize(static_cast<size_t>(side) * side * GetBytesPerPixel(format));
}

std::span<const uint8_t> Cubemap::GetRawData(int face) const {
  if (face < 0 || face > 5) throw ArgumentOutOfRangeException("face");
  return _faces[face];
}

void Cubemap::SetRawData(int face, std::span<const uint8_t> bytes) {
  // GetRawData() also refuses an unknown face, before it is used as an index below.
  if (bytes.size() != GetRawData(face).size()) throw ArgumentException("The bytes do not fill one face", "bytes");
  _faces[face].assign(bytes.begin(), bytes.end());
  MarkChanged();
}

}  // namespace rt
