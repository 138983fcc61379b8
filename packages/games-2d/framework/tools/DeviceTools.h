#pragma once
#include <optional>

#include "engine/graphics/CameraTexture.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Behaviour.h"
#include "engine/tasks/AsyncOperation.h"
#include "engine/ui/Fitters.h"
#include "engine/ui/RawImage.h"
#include "services-2d/base/MonoSingleton.h"

// Rays, messages on the screen, and the device's cameras. Main thread only.
namespace Kestrum::Framework::Tools {

// Casts rays against the colliders of one layer, or of several by their bits. Those without an origin go through the
// pointer, as the main camera sees it.
class PhysicsTool : public rt::Behaviour {
  RT_OBJECT(PhysicsTool)
  using Hit = std::optional<rt::RayHit>;
  static bool Linecast(rt::Vector3 begin, rt::Vector3 end, rt::RayHit& hit);
  static Hit RayCastLayer(float distance, int layer);
  static Hit RayCastLayers(float distance, uint32_t layers);
  // Also draws the way as a red debug line.
  static Hit LineCastLayer(rt::Vector3 origin, rt::Vector3 direction, float distance, int layer);
  static Hit LineCastLayers(rt::Vector3 origin, rt::Vector3 direction, float distance, uint32_t layers);
};

class ToastSystem {
 public:
  // Shows a text that rises over everything, and is gone after that many seconds. It needs a root canvas.
  static void Show(const std::string& text, float duration);
};

enum class UserAuthorization { WebCam = 1, Microphone = 2 };
RT_ENUM(UserAuthorization, WebCam, Microphone)

class UserAuthorizationTool {
 public:
  static bool HasUserAuthorization(UserAuthorization mode);
  // The operation ends when the user has answered.
  static rt::Ref<rt::AsyncOperation> RequestUserAuthorization(UserAuthorization mode);
  // The texture does not play yet.
  static rt::Ref<rt::CameraTexture> OpenCamera(int deviceIndex, int width, int height, int fps);
};

// Shows a camera of the device in an image, upright and in its proportions.
//
//   WebCamTool::GetInstance()->StartWebCamera(image, true);      ...      WebCamTool::GetInstance()->Destroy();
class WebCamTool : public Base::Singleton::MonoSingleton<WebCamTool> {
  RT_OBJECT(WebCamTool)
  float Scale = 0.5f;

  const std::string& GetDeviceName() const { return DeviceName; }
  const rt::Ref<rt::CameraTexture>& GetWebCamera() const { return webCamera; }
  // Asks for the permission first. Nothing is shown without it, nor without a camera on that side.
  void StartWebCamera(const rt::Ref<rt::RawImage>& image, bool front);
  void StopWebCamera();
  // Stops the camera and destroys the tool's object.
  void Destroy();

 protected:
  void OnFrame() override;
  void OnDestroyed() override { StopWebCamera(); }

 private:
  rt::Routine CoLoadWebCamera();

  std::string DeviceName;
  bool isFront = false;
  rt::Ref<rt::CameraTexture> webCamera;
  rt::Ref<rt::AspectRatioFitter> fit;
  rt::Ref<rt::RawImage> background;
};

}  // namespace Kestrum::Framework::Tools
