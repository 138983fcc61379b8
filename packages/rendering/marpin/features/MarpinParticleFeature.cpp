#include "engine/core/Describe.h"
#include "rendering/corvane/animation/ParticleFeature.h"

namespace Marpin::Rendering {

// The particle feature under the name by which the app's pipeline assets list it.
class MarpinParticleFeature : public ::Corvane::Particles::ParticleFeature {
  RT_OBJECT(MarpinParticleFeature)
};
RT_CLASS(MarpinParticleFeature, RT_BASES(Corvane::Particles::ParticleFeature));

}  // namespace Marpin::Rendering
