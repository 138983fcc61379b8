#pragma once
#include "engine/graphics/Image.h"
#include "engine/net/DownloadHandler.h"

namespace rt {

class Texture2D;

// Makes a texture of the body. What is no picture fails the request with a data-processing error.
//
//   auto picture = rt::New<rt::DownloadTexture>();
//   co_await rt::New<rt::WebRequest>(url, "GET", picture)->Send();
//   image->SetTexture(picture->GetTexture());
class DownloadTexture : public DownloadBuffer {
  RT_OBJECT(DownloadTexture)
  bool TakesFailures() const override { return false; }
  void Finish() override;

  // On the main thread, the same one each time. None before the request has succeeded.
  Ref<Texture2D> GetTexture();

 private:
  Image _image;
  Ref<Texture2D> _texture;
};

}  // namespace rt
