#pragma once
#include "engine/math/Vector.h"
#include "world/simworld/Fwd.h"
#include "world/simworld/settings/SimWorldSettings.h"

namespace Kestrum::Nimbo::SimWorld {
namespace Settings {

// How bodies fall and what rays meet in the world. While it is in force, the engine has its gravity. A layer's number
// stands for a bit of a mask, modulo 32.
class PhysicsSettings : public SettingsSectionBase<PhysicsSettings>, public IRequireSetup {
  RT_OBJECT(PhysicsSettings)
  using Layers = std::optional<std::vector<int32_t>>;
  static constexpr int LAYER_COUNT = 32;

  rt::Vector3 gravity{0, -20, 0};
  float commonDropDistance = 0.2f;
  // The first of three layers, for entities of the priorities Low, Normal and High.
  int32_t startLayerInteractable = 10;
  int32_t layerIgnoreRaycast = 2;
  // How far below an object a change of its layer reaches.
  int32_t depthOfSetLayer = 3;
  bool limitVelocity = false;
  float maxVelocity = 100;
  float popVelocity = 3.5f;
  // A dropped body falls when there is no ground this near, for that many seconds.
  float fallDetectionDistance = 1.5f;
  float fallDetectTimeSpan = 0.1f;
  float landTolerantAngles = 30;
  // Seconds after the last contact. Below 0, lifelike bodies have no work in each frame.
  float rigidbodyForceSleepTime = 1;
  float maxRaycastDistance = 30;
  // Whether the following lists count.
  bool useComplexInteractiveLayers = false;
  Layers priorityLowLayers = std::vector<int32_t>();
  Layers priorityNormalLayers = std::vector<int32_t>();
  Layers priorityHighLayers = std::vector<int32_t>();
  Layers additionalIgnoreLayers = std::vector<int32_t>();

  void Setup() override;
  void Teardown() override;

  // Returns the layers that an ordinary ray meets.
  int GetLayerMask() const;
  // Returns the layers of entities that can be touched.
  int GetInteractableLayerMask() const;
  // Returns Low for a layer of no priority.
  EntityRaycastPriority GetLayerPriority(int layer) const;
  // Returns the mask with the layers added.
  static int BuildMask(const Layers& layers, int mask);

 private:
  rt::Vector3 _lastGravity;
};

}  // namespace Settings

using Settings::PhysicsSettings;

}  // namespace Kestrum::Nimbo::SimWorld
