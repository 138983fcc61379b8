// The light that arrives at a surface, for either stage of a pass that has `include "Corvane/Lighting.variants"`:
//
//   vec3 sum = AmbientLight() + Diffuse(MainLight(position, normal), normal);
//   for (int i = 0, count = AdditionalLightCount(); i < count; ++i)
//     sum += Diffuse(AdditionalLight(i, position, normal), normal);
//
// Places and directions are the world's. Only renderer lists tell an object its lights and layers; whatever is drawn
// otherwise defines EVERY_LIGHT before it includes this file.
#include "Corvane/Shadows.glsl"

struct Light {
  vec3 direction;  // towards the light
  vec3 color;      // after the distance, the cone and the cookie
  float shadow;    // 0 in full shadow, 1 outside it
};

uniform vec4 engine_LightData, engine_LightIndices0, engine_LightIndices1;

Light UnshadowedLight(int slot, vec3 position) {
  vec4 place = LightPosition(slot), attenuation = LightAttenuation(slot);
  vec3 to = place.w == 0.0 ? place.xyz : place.xyz - position;
  float squared = max(dot(to, to), 1e-8);
  to *= inversesqrt(squared);
  float share = Square(max(1.0 - squared * attenuation.x, 0.0));
  if (attenuation.z != 0.0) share *= Square(clamp(dot(LightBackwards(slot), to) * attenuation.z + attenuation.w, 0.0, 1.0));
#ifndef EVERY_LIGHT
  uint ownLayers = uint(engine_LightData.y) | uint(engine_LightData.z) << 24;
  if ((LightLayers(slot) & ownLayers) == 0u) share = 0.0;
#endif
  return Light(to, LightColor(slot) * share * LightCookie(slot, position), 1.0);
}

Light MainLight(vec3 position, vec3 normal) {
  Light light = UnshadowedLight(0, position);
#if defined(MAIN_SHADOW) || defined(MAIN_CASCADE_SHADOW)
  light.shadow = LightShadow(0, position, normal);
#endif
  return light;
}

#ifdef SIMPLE_LIGHTS
int AdditionalLightCount() { return engine_LightCount - 1; }
int AdditionalSlot(int i) { return i + 1; }
#elif !defined(MULTI_LIGHT) && !defined(MULTI_SHADOW_LIGHT)
int AdditionalLightCount() { return 0; }
int AdditionalSlot(int i) { return 0; }
#elif defined(_LIGHT_TILES) && defined(FRAGMENT_STAGE)
uniform usampler2D _LightTilesCount;
uniform highp usampler3D _LightTilesIndices;
ivec2 LightTile() {
  ivec2 tiles = textureSize(_LightTilesCount, 0);
  return min(ivec2(gl_FragCoord.xy / _ScreenParams.xy * vec2(tiles)), tiles - 1);
}
int AdditionalLightCount() { return int(texelFetch(_LightTilesCount, LightTile(), 0).x); }
int AdditionalSlot(int i) { return int(texelFetch(_LightTilesIndices, ivec3(LightTile(), i), 0).x); }
#elif defined(EVERY_LIGHT)
int AdditionalLightCount() { return int(_LightingParams.x) - 1; }
int AdditionalSlot(int i) { return i + 1; }
#else
int AdditionalLightCount() { return int(engine_LightData.x); }
int AdditionalSlot(int i) { return int((i < 4 ? engine_LightIndices0 : engine_LightIndices1)[i & 3]); }
#endif

Light AdditionalLight(int i, vec3 position, vec3 normal) {
  int slot = AdditionalSlot(i);
  Light light = UnshadowedLight(slot, position);
#ifdef MULTI_SHADOW_LIGHT
  light.shadow = LightShadow(slot, position, normal);
#endif
  return light;
}

// The share of the ambient light that reaches the opaque surface at this pixel.
#if defined(SCREEN_AMBIENT_OCCLUSION) && defined(FRAGMENT_STAGE)
uniform sampler2D _AmbientTexture;
float AmbientOcclusion() { return textureLod(_AmbientTexture, gl_FragCoord.xy / _ScreenParams.xy, 0.0).r; }
#else
float AmbientOcclusion() { return 1.0; }
#endif
vec3 AmbientLight() { return _EnvironmentColor.rgb * AmbientOcclusion(); }

// The light that was baked for the object, where it has some, in place of the ambient light.
uniform sampler2D engine_Lightmap;
uniform vec4 engine_LightmapST, engine_LightmapDecode;
vec3 IndirectLight(vec2 lightmapUV) {
  if (engine_LightmapST.x == 0.0) return AmbientLight();
  vec4 baked = texture(engine_Lightmap, lightmapUV * engine_LightmapST.xy + engine_LightmapST.zw);
  return baked.rgb * engine_LightmapDecode.x * pow(max(baked.a, 0.0001), engine_LightmapDecode.y) * AmbientOcclusion();
}

vec3 Diffuse(Light light, vec3 normal) { return light.color * light.shadow * max(dot(normal, light.direction), 0.0); }
// The unit direction towards the camera.
vec3 ViewDirection(vec3 position) {
  return engine_OrthoParams.w > 0.5 ? engine_MatrixInvV[2].xyz : normalize(_WorldSpaceCameraPos.xyz - position);
}
