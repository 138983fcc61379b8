// What the lighting pass publishes. A light is known by its slot; slot 0 holds the main light.
#include "Corvane/Common.glsl"

#if defined(ENGINE_LEGACY_PROPERTY)
#define MAX_LIGHTS_COUNT 16
#elif defined(LARGE_LIGHT_TABLES)
#define MAX_LIGHTS_COUNT 64
#else
#define MAX_LIGHTS_COUNT 32
#endif

uniform vec4 _LightingParams;  // the number of lights; the scale and offset of the shadows' fading

#ifndef ENGINE_LEGACY_PROPERTY
layout(std140) uniform LIGHTING_SHADOW_BUFFER {
#endif
  uniform vec4 _LightingBufferData[MAX_LIGHTS_COUNT * 6];
  uniform mat4 _ShadowMatrices[MAX_LIGHTS_COUNT];
  uniform vec4 _ShadowSpheres[MAX_LIGHTS_COUNT];
  uniform vec4 _ShadowParams[MAX_LIGHTS_COUNT];  // atlas, depth bias, normal bias, strength
  uniform mat4 _LightCookieMatrices[MAX_LIGHTS_COUNT];
  uniform vec4 _LightCoookieParams[MAX_LIGHTS_COUNT];  // atlas, the tile's offset and its scale
#ifndef ENGINE_LEGACY_PROPERTY
};
#endif

// LightPosition: the place and the range, or the direction towards a directional light and 0.
// LightAttenuation: 1 / range squared, a constant, and the scale and offset from the cosine of the angle to the cone's
// fading.
#ifdef SIMPLE_LIGHTS
// The engine's simple renderer draws this for a mirror, and tells the lights in its own way.
#define EVERY_LIGHT
uniform vec4 engine_LightPosition[8], engine_LightColor[8], engine_LightCone[8];
uniform int engine_LightCount;
vec4 LightPosition(int slot) { return engine_LightPosition[slot]; }
vec3 LightBackwards(int slot) { return -engine_LightCone[slot].xyz; }
vec3 LightColor(int slot) { return slot < engine_LightCount ? engine_LightColor[slot].rgb : vec3(0.0); }
vec4 LightAttenuation(int slot) {
  float rim = engine_LightCone[slot].w, scale = rim < -1.0 ? 0.0 : 5.0 / (1.0 - rim);
  return vec4(engine_LightColor[slot].a * engine_LightPosition[slot].w, 0.0, scale, -rim * scale);
}
int LightCookieIndex(int slot) { return MAX_LIGHTS_COUNT; }
#else
vec4 LightPosition(int slot) { return _LightingBufferData[slot * 6]; }
vec3 LightBackwards(int slot) { return DecodeNormal(_LightingBufferData[slot * 6 + 1].zw * 0.5 + 0.5); }
vec3 LightColor(int slot) { return _LightingBufferData[slot * 6 + 2].rgb; }
vec4 LightAttenuation(int slot) { return _LightingBufferData[slot * 6 + 3]; }
int LightCookieIndex(int slot) { return int(_LightingBufferData[slot * 6 + 4].x); }
#endif
int LightFirstShadow(int slot) { return int(_LightingBufferData[slot * 6 + 4].y); }
int LightShadowCount(int slot) { return int(_LightingBufferData[slot * 6 + 4].z); }
uint LightLayers(int slot) { return floatBitsToUint(_LightingBufferData[slot * 6 + 4].w); }

float Square(float x) { return x * x; }
float SquaredDistance(vec3 a, vec3 b) { return dot(a - b, a - b); }
