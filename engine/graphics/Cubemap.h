#pragma once
#include <array>
#include <span>
#include <vector>

#include "engine/graphics/Texture.h"

namespace rt {

// What is seen all around a place, as six square pictures in memory. Faces count +x, -x, +y, -y, +z, -z.
class Cubemap : public Texture {
  RT_OBJECT(Cubemap)
  explicit Cubemap(int side, TextureFormat format = TextureFormat::RGBA8);
  TextureDimension GetDimension() const override { return TextureDimension::Cube; }

  // A face's bytes have no padding between rows. An unknown face and a wrong size are ArgumentExceptions.
  std::span<const uint8_t> GetRawData(int face) const;
  void SetRawData(int face, std::span<const uint8_t> bytes);

 private:
  std::array<std::vector<uint8_t>, 6> _faces;
};

}  // namespace rt
