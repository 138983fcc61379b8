/*
 * Gives the size of one pixel in bytes for each texture format.
 */
#include "engine/graphics/GraphicsTypes.h"

namespace rt {

int GetBytesPerPixel(TextureFormat format) {
  switch (format) {
    case TextureFormat::None:
      return 0;
    case TextureFormat::R8:
      return 1;
    case TextureFormat::RG8:
    case TextureFormat::RGBA4:
    case TextureFormat::R16F:
    case TextureFormat::D16:
      return 2;
    case TextureFormat::RGB24:
      return 3;
    case TextureFormat::RGBA16F:
      return 8;
    case TextureFormat::RGBA32F:
      return 16;
    // The formats not named above take 4 bytes, so a new format of another size needs its own
    // case.
    default:
      return 4;
  }
}

}  // namespace rt
