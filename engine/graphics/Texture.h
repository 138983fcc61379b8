#pragma once
#include "engine/graphics/GraphicsResource.h"
#include "engine/graphics/GraphicsTypes.h"

namespace rt {

// Anything that a shader can sample. Rows count from the bottom, the first pixel is the lower left one.
class Texture : public GraphicsResource {
  RT_OBJECT(Texture)

  int GetWidth() const { return _width; }
  int GetHeight() const { return _height; }
  int GetMipCount() const { return _mipCount; }
  TextureFormat GetFormat() const { return _format; }
  virtual TextureDimension GetDimension() const { return TextureDimension::Tex2D; }

  FilterMode GetFilterMode() const { return _filterMode; }
  void SetFilterMode(FilterMode mode) { _filterMode = mode; }
  WrapMode GetWrapMode() const { return _wrapMode; }
  void SetWrapMode(WrapMode mode) { _wrapMode = mode; }

 protected:
  Texture() = default;
  void SetSize(int width, int height, TextureFormat format, int mipCount);

 private:
  int _width = 0, _height = 0, _mipCount = 1;
  TextureFormat _format = TextureFormat::None;
  FilterMode _filterMode = FilterMode::Bilinear;
  WrapMode _wrapMode = WrapMode::Repeat;
};

}  // namespace rt
