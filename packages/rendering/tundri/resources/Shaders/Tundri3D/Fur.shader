# Fur, as Tundri3DRenderPass draws it. A tuft whose own colour is black has the material's alone.
shader "Tundri3D/Fur"
property texture _MainTex white
property color _Color 1 1 1 1
# Pixels of the texture with less alpha are left out.
property float _Cutoff 0.5
# The brightness of the roots, which the hair around them shades, and the height of a static strand's tip.
property float _RootShade 0.7
property float _StaticHeight 1
# How much of the light is taken as the ground below the tuft takes it, and how far it reaches around to the dark side.
property float _Softness 0.8
property float _Wrap 0.5
# The way of a tip for a bend of 1, and in the strongest gust.
property float _BendScale 1
property float _WindStrength 0
property float _WindSpeed 2

pass "Instanced"
tag LightMode Tundri3D
cull Off
variants _ TUNDRI3D_LARGE_BATCHES
include "Corvane/Lighting.variants"
vertex:
#include "Tundri3D/Fur.glsl"
#ifdef TUNDRI3D_LARGE_BATCHES
const int BATCH_SIZE = 256;
#else
const int BATCH_SIZE = 128;
#endif
#ifdef ENGINE_LEGACY_PROPERTY
uniform vec4 _TundriInstances[BATCH_SIZE * 4];
#else
layout(std140) uniform TUNDRI3D { vec4 _TundriInstances[BATCH_SIZE * 4]; };
#endif
vec4 Instance(int vector) { return _TundriInstances[gl_InstanceID * 4 + vector]; }
uniform float _BendScale, _WindStrength, _WindSpeed;

vec3 Rotate(vec4 q, vec3 v) { return v + 2.0 * cross(q.xyz, cross(q.xyz, v) + q.w * v); }

void main() {
  mat3 axes = mat3(engine_ObjectToWorld);
  vec4 bend = Instance(0);
  // The wind's rotation comes with the tuft's own taken out, so it turns the tuft's forward into the wind's.
  vec3 wind = Rotate(Instance(3), normalize(axes[2])) * _WindStrength * (0.6 + 0.4 * sin(_Time.y * _WindSpeed + bend.w));
  vec3 straight = axes * inPosition.xyz;
  vec3 pushed = straight + (axes * vec3(bend.x, 0.0, bend.y) * _BendScale + wind) * inPosition.w;
  // Hair bends; it does not grow.
  vec3 position = engine_ObjectToWorld[3].xyz + pushed * (length(straight) / max(length(pushed), 1e-6));
  vec3 side = normalize(NormalToWorld(DecodeNormal(inUV0.zw * 0.5 + 0.5)));
  PlaceVertex(position, side, normalize(axes[1]), sqrt(inPosition.w), Instance(1).rgb, Instance(2).rgb);
}
fragment:
#include "Tundri3D/Fur.glsl"

pass "Static"
tag LightMode Tundri3D
cull Off
include "Corvane/Lighting.variants"
vertex:
#include "Tundri3D/Fur.glsl"
uniform float _StaticHeight;
void main() {
  float height = clamp(inPosition.w / _StaticHeight, 0.0, 1.0);
  PlaceVertex(inPosition.xyz, inNormal, vec3(0.0, 1.0, 0.0), height, inColor.rgb, vec3(inUV1.xy, inColor.a));
}
fragment:
#include "Tundri3D/Fur.glsl"
