#include "rendering/marpin/features/MarpinParticleFeature.h"

#include "engine/core/Describe.h"

RT_CLASS(Marpin::Rendering::MarpinParticleFeature, RT_BASES(Corvane::Particles::ParticleFeature));
