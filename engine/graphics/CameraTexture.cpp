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

}  // namespace

std::vector<DeviceCamera>& DeviceCamera::GetAll() { return cameras; }

void DeviceCamera::Show(const Image& picture) const {
  for (CameraTexture* texture : playing) {
    if (texture->GetDeviceName() != name) continue;
    const int width = texture->GetWidth(), height = texture->GetHeight();
    std::vector<Color32> pixels;
    pixels.reserve(size_t(width) * size_t(height));
    for (int y = 0; y < height; ++y) {
      const size_t row = size_t(y) * size_t(picture.height) / size_t(height) * size_t(picture.width);
      for (int x = 0; x < width; ++x)
        pixels.push_back(picture.pixels[row + size_t(x) * size_t(picture.width) / size_t(width)]);
    }
    texture->SetPixels(pixels);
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
