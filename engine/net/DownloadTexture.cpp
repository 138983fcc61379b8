/*
 * Decodes the picture in Finish, on the request's thread, and leaves making the texture to the
 * first GetTexture, which hands the image over and keeps the result.
 */
#include "engine/net/DownloadTexture.h"

#include "engine/core/Describe.h"
#include "engine/graphics/Texture2D.h"

namespace rt {

RT_CLASS(DownloadTexture, RT_BASES(DownloadBuffer));

void DownloadTexture::Finish() { _image = DecodeImage(GetBytes(), GetUrl(), kLargestLoadedArea); }

Ref<Texture2D> DownloadTexture::GetTexture() {
  if (_texture.IsNull() && _image.width > 0) _texture = New<Texture2D>(std::exchange(_image, {}));
  return _texture;
}

}  // namespace rt
