#pragma once
#include "engine/render/Camera.h"
#include "engine/scene/Behaviour.h"
#include "world/simworld/Processors.h"

namespace Kestrum::Nimbo::SimWorld {

// Knows the cameras of a scene by their tags. A game that uses tags registers it with the world.
class CameraManProcessor : public SingletonProcessor<CameraManProcessor> {
  RT_OBJECT(CameraManProcessor)
  // ArgumentNullException for a missing camera, ArgumentException for a tag that is taken.
  void Register(const std::string& tag, const rt::Ref<rt::Camera>& cam);
  // Another camera than the registered one is logged, and nothing changes.
  void Unregister(const std::string& tag, const rt::Ref<rt::Camera>& cam);
  // Returns the main camera or none for a tag that no camera has.
  rt::Ref<rt::Camera> GetCamera(const std::string& tag, bool useMainCamIfNull) const;

 protected:
  void OnDispose() override;

 private:
  std::unordered_map<std::string, rt::Ref<rt::Camera>> _cameras;
};

// Registers the camera on its object, for as long as both live. With `setupOnAwake`, it waits while another one, as that
// of the room before, has its tag.
class RegisterCamera : public rt::Component {
  RT_OBJECT(RegisterCamera)
  std::string cameraTag;
  bool setupOnAwake = false;
  // InvalidOperationException for the second time, NullReferenceException without a CameraManProcessor.
  void Setup(const std::string& tag);

 protected:
  void OnCreated() override;
  void OnDestroyed() override;

 private:
  bool _isSetup = false;
  std::string _registeredTag;
};

}  // namespace Kestrum::Nimbo::SimWorld
