#include "engine/net/DownloadTexture.h"

#include "engine/core/Describe.h"
#include "engine/graphics/Texture2D.h"

RT_CLASS(rt::DownloadTexture, RT_BASES(rt::DownloadBuffer));

namespace rt {

void DownloadTexture::Finish() { _image = DecodeImage(GetBytes(), GetUrl()); }

Ref<Texture2D> DownloadTexture::GetTexture() {
  if (_texture.IsNull() && _image.width > 0) _texture = New<Texture2D>(std::exchange(_image, {}));
  return _texture;
}

}  // namespace rt
