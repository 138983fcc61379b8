#pragma once
#include "engine/physics/Collider2D.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/render/TrailRenderer.h"
#include "engine/scene/Behaviour.h"
#include "play/water/WaterSetting.h"

namespace Kestrum::Nimbo::Water2D {

struct ITrailRenderer {
  rt::Color startColor, endColor;
};

// Holds the four components that a particle's object must have.
class WaterBase : public rt::Behaviour {
  RT_OBJECT(WaterBase)
  rt::Ref<rt::RigidBody2D> rigidbody;
  rt::Ref<rt::SpriteRenderer> spriteRenderer;
  rt::Ref<rt::CircleCollider2D> circleCollider2D;
  rt::Ref<rt::TrailRenderer> trailRenderer;

  // Looks them up.
  void Inital();
};

// One particle of the liquid.
class Water : public WaterBase {
  RT_OBJECT(Water)
  float delta = 0;  // the seconds since its launch

  bool GetActive() const { return GetSceneObject()->GetActiveSelf(); }
  // Also clears its trail.
  void SetActive(bool active);
  using WaterBase::Inital;
  // Launches it from there with that velocity.
  void Inital(rt::Vector3 position, rt::Vector3 speed);
  // Deactivates it and gives it these settings.
  void SetOption(const rt::Ref<rt::Transform>& parent, const WaterParticle& particle, ITrailRenderer renderer,
                 int layer);
  // Ages it by a frame, and deactivates it at the end of its life.
  void UpdateLifeTime();

 protected:
  // It ages also while its tap is hidden.
  void OnFrame() override { UpdateLifeTime(); }

 private:
  WaterParticle _particleSetting;
};

}  // namespace Kestrum::Nimbo::Water2D
