// What the vertex stage knows of the particle that it draws. The pass needs the two lines
// `variants _ ENGINE_LEGACY_PROPERTY` and `variants _ PARTICLES_LARGE_BATCH`.
#ifdef PARTICLES_LARGE_BATCH
const int BATCH_SIZE = 256;
#else
const int BATCH_SIZE = 128;
#endif
#ifdef ENGINE_LEGACY_PROPERTY
uniform vec4 _ParticleValues[2 * BATCH_SIZE];
#else
layout(std140) uniform CORVANE_PARTICLES { vec4 _ParticleValues[2 * BATCH_SIZE]; };
#endif

// The seconds that it has left.
float ParticleLifeTime() { return _ParticleValues[gl_InstanceID].x; }
vec4 ParticleColor() { return _ParticleValues[BATCH_SIZE + gl_InstanceID]; }
