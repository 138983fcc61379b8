#pragma once
#include "engine/scene/SceneObject.h"

namespace rt {

// A component that hears of particles: those that hit its object, and what its own object's particles hit.
class IParticleListener : public Interface {
 public:
  RT_INTERFACE(IParticleListener)
  virtual void OnParticleHit(const Ref<SceneObject>& other) = 0;
};

}  // namespace rt
