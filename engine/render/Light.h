#pragma once
#include "engine/math/Color.h"
#include "engine/scene/Component.h"

namespace rt {

enum class LightType { Spot, Directional, Point };
RT_ENUM(LightType, Spot, Directional, Point)

// Lights the scene along its object's forward axis, or from its place in all directions.
class Light : public Component {
  RT_OBJECT(Light)
 public:
  static const std::vector<Light*>& GetActive();

  LightType type = LightType::Point;
  Color color = Color::White();
  float intensity = 1;
  float range = 10;
  float spotAngle = 30;  // of the whole cone, in degrees

 protected:
  void Enter() override;
  void Leave() override;
};

}  // namespace rt
