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
    if (texture->GetWidth() != picture.width || texture->GetHeight() != picture.height)
      texture->Resize(picture.width, picture.height, texture->GetFormat());
    texture->SetPixels(picture.pixels);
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
