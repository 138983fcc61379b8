/*
 * Holds the size and format that derived textures set through one checked method.
 */
#include "engine/graphics/Texture.h"

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace rt {

void Texture::SetSize(int width, int height, TextureFormat format, int mipCount) {
  constexpr int kLargest = 16384;
  // Both sides are checked before anything is stored, so a refused size leaves the texture as it
  // was.
  if (width < 1 || width > kLargest) throw ArgumentOutOfRangeException("width");
  if (height < 1 || height > kLargest) throw ArgumentOutOfRangeException("height");
  _width = width;
  _height = height;
  _format = format;
  _mipCount = mipCount;
  // Comes last, when all the new values are in place.
  MarkChanged();
}

RT_CLASS(Texture, RT_BASES(GraphicsResource), RT_GETTER(Width), RT_GETTER(Height), RT_GETTER(MipCount),
         RT_PROPERTY(FilterMode), RT_PROPERTY(WrapMode));

}  // namespace rt
