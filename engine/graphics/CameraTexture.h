#pragma once
#include "engine/graphics/Texture2D.h"

namespace rt {

// A camera of the device. The host hands in what the real ones see; tests do it in its place:
//
//   DeviceCamera::GetAll().front().Show(picture);
struct DeviceCamera {
  // They can be changed. At first there is one on the back and one on the front.
  static std::vector<DeviceCamera>& GetAll();

  std::string name;
  bool isFrontFacing = false;
  int rotation = 0;         // of its pictures, clockwise in degrees
  bool isMirrored = false;  // its pictures stand on their heads

  // Gives the picture to every texture that plays this camera.
  void Show(const Image& picture) const;
};

// Shows what a camera of the device sees, while it plays: the middle of each picture, in the size that was asked for.
class CameraTexture : public Texture2D {
  RT_OBJECT(CameraTexture)
  CameraTexture(std::string deviceName, int width, int height, int framesPerSecond)
      : Texture2D(width, height), _deviceName(std::move(deviceName)), _framesPerSecond(framesPerSecond) {}
  ~CameraTexture() override { Stop(); }

  // It shows whole pictures, and takes their size.
  bool showsAll = false;

  const std::string& GetDeviceName() const { return _deviceName; }
  int GetRequestedFramesPerSecond() const { return _framesPerSecond; }
  void Play();
  void Stop();
  bool IsPlaying() const;
  // These are the camera's; 0 and false when it is gone.
  int GetVideoRotationAngle() const;
  bool GetVideoVerticallyMirrored() const;

 private:
  friend struct DeviceCamera;
  const DeviceCamera* FindDevice() const;
  const std::string _deviceName;
  const int _framesPerSecond;
};

}  // namespace rt
