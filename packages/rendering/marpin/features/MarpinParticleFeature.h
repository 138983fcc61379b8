#pragma once
#include "rendering/corvane/animation/ParticleFeature.h"

namespace Marpin::Rendering {

// The particle feature under the name by which the app's pipeline assets list it.
class MarpinParticleFeature : public ::Corvane::Particles::ParticleFeature {
  RT_OBJECT(MarpinParticleFeature)
};

}  // namespace Marpin::Rendering
