#include "engine/graphics/CameraTexture.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"

namespace rt {

RT_CLASS(CameraTexture, RT_BASES(Texture2D), RT_METHOD(Play), RT_METHOD(Stop));

namespace {

const std::vector<DeviceCamera> kUsual{{"Back Camera", false}, {"Front Camera", true}};
std::vector<DeviceCamera> cameras = kUsual;
std::vector<CameraTexture*> playing;
const StateReset reset(Until::ProcessEnds, [] { cameras = kUsual; });

// Returns as much of the picture's middle as has that shape, in that size.
std::vector<Color32> Cut(const Image& picture, int width, int height) {
  const double step = std::min(double(picture.width) / width, double(picture.height) / height);
  const double left = (picture.width - width * step) / 2, bottom = (picture.height - height * step) / 2;
  std::vector<Color32> pixels;
  pixels.reserve(size_t(width) * size_t(height));
  for (int y = 0; y < height; ++y) {
    const Color32* row = &picture.pixels[size_t(bottom + (y + 0.5) * step) * size_t(picture.width)];
    for (int x = 0; x < width; ++x) pixels.push_back(row[size_t(left + (x + 0.5) * step)]);
  }
  return pixels;
}

}  // namespace

std::vector<DeviceCamera>& DeviceCamera::GetAll() { return cameras; }

void DeviceCamera::Show(const Image& picture) const {
  if (picture.pixels.empty()) return;
  for (CameraTexture* texture : playing) {
    if (texture->GetDeviceName() != name) continue;
    if (texture->showsAll && (texture->GetWidth() != picture.width || texture->GetHeight() != picture.height))
      texture->Resize(picture.width, picture.height, texture->GetFormat());
    const int width = texture->GetWidth(), height = texture->GetHeight();
    if (picture.width == width && picture.height == height)
      texture->SetPixels(picture.pixels);
    else
      texture->SetPixels(Cut(picture, width, height));
  }
}

void CameraTexture::Play() {
  if (!IsPlaying()) playing.push_back(this);
}
void CameraTexture::Stop() { std::erase(playing, this); }
bool CameraTexture::IsPlaying() const { return std::ranges::find(playing, this) != playing.end(); }

const DeviceCamera* CameraTexture::FindDevice() const {
  auto found = std::ranges::find(cameras, _deviceName, &DeviceCamera::name);
  return found == cameras.end() ? nullptr : &*found;
}
int CameraTexture::GetVideoRotationAngle() const {
  const DeviceCamera* device = FindDevice();
  return device ? device->rotation : 0;
}
bool CameraTexture::GetVideoVerticallyMirrored() const {
  const DeviceCamera* device = FindDevice();
  return device && device->isMirrored;
}

}  // namespace rt
