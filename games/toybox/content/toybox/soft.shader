# Toys in soft light: round shading, a warm sun, a bright edge, and haze in the distance.
# A corner's alpha says how much light it needs; below 1 it glows by itself.
shader "Toybox/Soft"
queue Geometry
property color _Tint 1 1 1 1
property color _Sky 0.75 0.86 1 1
property color _Ground 0.86 0.72 0.6 1
property color _Haze 1 0.9 0.8 1
property float _HazeStart 14
property float _HazeEnd 70
shared:
#ifdef VERTEX_STAGE
uniform vec4 _Tint;
out vec3 facing, position;
out vec4 tint;
void PlaceCorner() {
  tint = inColor * _Tint;
  facing = NormalToWorld(inNormal);
  position = ObjectToWorld(inPosition.xyz);
  gl_Position = ObjectToClip(inPosition.xyz);
}
#else
#include "Corvane/Common.glsl"
uniform vec4 _Sky, _Ground, _Haze;
uniform float _HazeStart, _HazeEnd;
in vec3 facing, position;
in vec4 tint;

// What one light adds; it wraps around the toy.
vec3 Shine(vec3 light, vec3 to, vec3 n, vec3 v) {
  float around = dot(n, to) * 0.5 + 0.5;
  return light * (tint.rgb * around * around + pow(max(dot(n, normalize(to + v)), 0.0), 40.0) * 0.12);
}
// What comes from all around.
vec3 SoftLight(vec3 n) { return tint.rgb * mix(_Ground.rgb, _Sky.rgb, n.y * 0.5 + 0.5) * 0.52; }
vec4 Finish(vec3 lit, vec3 n, vec3 toEye) {
  float edge = 1.0 - max(dot(n, normalize(toEye)), 0.0);
  lit += _Sky.rgb * edge * edge * edge * 0.22;
  float haze = smoothstep(_HazeStart, _HazeEnd, length(toEye));
  return vec4(InFog(mix(mix(tint.rgb, lit, tint.a), _Haze.rgb, haze * tint.a), position), 1.0);
}
#endif

// For a game with the app's pipeline, whose main light casts shadows. The simple pipeline does not know this tag. What
// draws a single thing takes a shader's first pass, and only that pipeline has such effects.
pass "With Shadows"
tag LightMode Additional0
include "Corvane/Lighting.variants"
vertex:
void main() { PlaceCorner(); }
fragment:
#include "Corvane/Lighting.glsl"
out vec4 color;
void main() {
  vec3 n = normalize(facing), toEye = _WorldSpaceCameraPos.xyz - position, v = normalize(toEye);
  Light sun = MainLight(position, n);
  // A toy's far side is as dark as its shadow, so that no line shows where the two meet.
  float inSun = sun.shadow * smoothstep(-0.05, 0.4, dot(n, sun.direction));
  vec3 lit = SoftLight(n) * AmbientOcclusion() + Shine(sun.color * mix(0.5, 1.0, inSun), sun.direction, n, v);
  for (int i = 0, count = AdditionalLightCount(); i < count; ++i) {
    Light lamp = AdditionalLight(i, position, n);
    lit += Shine(lamp.color * lamp.shadow, lamp.direction, n, v);
  }
  color = Finish(lit, n, toEye);
}

// For one that the engine's simple pipeline draws.
pass "Forward"
tag LightMode Forward
vertex:
void main() { PlaceCorner(); }
fragment:
uniform vec4 engine_LightPosition[8], engine_LightColor[8];
uniform int engine_LightCount;
out vec4 color;
void main() {
  vec3 n = normalize(facing), toEye = _WorldSpaceCameraPos.xyz - position, lit = SoftLight(n);
  for (int i = 0; i < engine_LightCount; ++i) {
    vec3 to = engine_LightPosition[i].xyz - position * engine_LightPosition[i].w;
    float fade = max(1.0 - dot(to, to) * engine_LightColor[i].a * engine_LightPosition[i].w, 0.0);
    lit += Shine(engine_LightColor[i].rgb * fade * fade, normalize(to), n, normalize(toEye));
  }
  color = Finish(lit, n, toEye);
}

include "Corvane/PreRendering.pass"
include "Corvane/ShadowCaster.pass"
