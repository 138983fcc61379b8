#pragma once
#include "engine/math/Color.h"
#include "engine/physics/Collider2D.h"
#include "engine/physics/RigidBody2D.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/render/TrailRenderer.h"
#include "engine/scene/Behaviour.h"

namespace Kestrum::Nimbo::Water2D {

enum class WaterMode { Refracting };
RT_ENUM(WaterMode, Refracting)

struct Trail {
  RT_RECORD(Trail)
  float startSize = 0.8f;  // Below 0 there is no trail.
  float endSize = 1.5f;
  float lifeTime = 0.574f;
};

struct Physics {
  RT_RECORD(Physics)
  rt::Ref<rt::PhysicsMaterial2D> physicMat;
  float colliderSize = 1.5f;  // the radius, before the particle's scale
  float linearDrag = 0, angularDrag = 0;
  float gravityScale = 1;
  rt::Constraints2D constraints = rt::Constraints2D::FreezeRotation;
};

struct WaterParticle {
  RT_RECORD(WaterParticle)
  std::string layerStr;  // the name of the layer that the water's camera sees
  float lifeTime = 0;    // With 0 or less it lives for ever.
  float localScale = 0;
  float speed = 0;  // at which it leaves the emitter
  Trail trail;
  Physics physics;
};

struct Refracting {
  RT_RECORD(Refracting)
  rt::Color tintColor, fresnelColor;  // of the liquid, and of its rim
  float intensity = 0;                // how much the tint covers the background, from 0 to 1
  float cutAlpha = 0.5f;              // Where the particles add up to less, there is no liquid.
};

struct WaterSetting {
  RT_RECORD(WaterSetting)
  WaterMode mode = WaterMode::Refracting;
  bool playOnAwake = true;
  float intervalTime = 0.05f;  // seconds between two particles
  int particleCount = 200;
  WaterParticle particle;
  Refracting refracting;

  rt::Color GetColor() const { return refracting.tintColor; }
};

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
