/*
 * Keeps one particle of the liquid through repeated lives. Its components are looked up first,
 * then SetOption configures it while it is inactive, and each launch places it, resets its age and
 * activates it. From then on every frame ages it until its lifetime is over, and it can be
 * launched again without new settings.
 */
#include "play/water/Water.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"

namespace Kestrum::Nimbo::Water2D {

RT_CLASS(Trail, RT_FIELD(startSize), RT_FIELD(endSize), RT_FIELD(lifeTime));
RT_CLASS(Physics, RT_FIELD(physicMat), RT_FIELD(colliderSize), RT_FIELD(linearDrag), RT_FIELD(angularDrag),
         RT_FIELD(gravityScale), RT_FIELD(constraints));
RT_CLASS(WaterParticle, RT_FIELD(layerStr), RT_FIELD(lifeTime), RT_FIELD(localScale), RT_FIELD(speed), RT_FIELD(trail),
         RT_FIELD(physics));
RT_CLASS(Refracting, RT_FIELD(tintColor), RT_FIELD(fresnelColor), RT_FIELD(intensity), RT_FIELD(cutAlpha));
RT_CLASS(WaterSetting, RT_FIELD(mode), RT_FIELD(playOnAwake), RT_FIELD(intervalTime), RT_FIELD(particleCount),
         RT_FIELD(particle), RT_FIELD(refracting));
RT_CLASS(WaterBase, RT_BASES(rt::Behaviour));
RT_CLASS(Water, RT_BASES(WaterBase), RT_PROPERTY(Active));

void WaterBase::Inital() {
  rigidbody = GetComponent<rt::RigidBody2D>();
  spriteRenderer = GetComponent<rt::SpriteRenderer>();
  circleCollider2D = GetComponent<rt::CircleCollider2D>();
  trailRenderer = GetComponent<rt::TrailRenderer>();
}

void Water::SetActive(bool active) {
  GetSceneObject()->SetActive(active);
  // The trail is cleared on each change, or a relaunched particle would draw a streak from its old
  // place to the new one.
  trailRenderer->Clear();
}

// The move comes before the activation, which clears the trail at the new place. A particle that
// is still alive may be launched too: its age starts again from 0.
void Water::Inital(rt::Vector3 position, rt::Vector3 speed) {
  GetTransform()->SetPosition(position);
  delta = 0;
  SetActive(true);
  rigidbody->velocity = speed.XY();
}

void Water::SetOption(const rt::Ref<rt::Transform>& parent, const WaterParticle& particle, ITrailRenderer renderer,
                      int layer) {
  SetActive(false);
  GetTransform()->SetParent(parent);
  // This is a copy, so a lifetime that is changed in the controller's setting takes effect only
  // with the next SetOption.
  _particleSetting = particle;
  GetSceneObject()->SetLayer(layer);
  GetTransform()->SetLocalScale(rt::Vector3::One() * particle.localScale);

  spriteRenderer->color = trailRenderer->startColor = renderer.startColor;
  trailRenderer->endColor = renderer.endColor;
  trailRenderer->SetEnabled(particle.trail.startSize >= 0);
  if (trailRenderer->GetEnabled()) {
    trailRenderer->startWidth = particle.trail.startSize;
    trailRenderer->endWidth = particle.trail.endSize;
    trailRenderer->time = particle.trail.lifeTime;
  }

  const Physics& physics = particle.physics;
  rigidbody->material = circleCollider2D->material = physics.physicMat;
  rigidbody->linearDrag = physics.linearDrag;
  rigidbody->angularDrag = physics.angularDrag;
  rigidbody->gravityScale = physics.gravityScale;
  rigidbody->constraints = physics.constraints;
  circleCollider2D->radius = physics.colliderSize;
}

// The age is compared before the frame is added, and must exceed the lifetime. With a lifetime of
// 1 and frames of 0.25 seconds, the age is 1.25 after the fifth frame, and the sixth deactivates
// the particle.
void Water::UpdateLifeTime() {
  if (_particleSetting.lifeTime <= 0) return;
  if (_particleSetting.lifeTime < delta) {
    delta = 0;
    SetActive(false);
  } else {
    delta += rt::Time::GetDeltaTime();
  }
}

}  // namespace Kestrum::Nimbo::Water2D
