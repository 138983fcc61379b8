# Lays "_MainTex" times "_Color" on the surfaces inside a DecalProjector's box. The box's far faces are drawn, so that
# the camera may stand inside it.
shader "Marpin/Decal"
property texture _MainTex white
property color _Color 1 1 1 1
shared:
#include "Corvane/Common.glsl"
uniform mat4 _CubeToWorld, _WorldToCube;

pass "Decal"
tag LightMode Decal
blend SrcAlpha OneMinusSrcAlpha Zero One
depth Always off
cull Front
variants _ DECAL_NORMAL_FADE
vertex:
out vec4 clip;
void main() {
  // A mirrored box would show its other faces; the cube turned inside out covers the same space.
  vec3 corner = inPosition.xyz * sign(determinant(mat3(_CubeToWorld)));
  clip = engine_MatrixVP * (_CubeToWorld * vec4(corner, 1.0));
  gl_Position = vec4(clip.xy, 0.0, clip.w);
}
fragment:
uniform sampler2D _MainTex, _CameraDepthTexture, _CameraNormalTexture;
uniform vec4 _MainTex_ST, _Color, _DecalParams;
in vec4 clip;
out vec4 color;
void main() {
  vec2 uv = ScreenUV(clip);
  float depth = texture(_CameraDepthTexture, uv).r;
  vec3 place = (_WorldToCube * vec4(WorldPosition(uv, depth), 1.0)).xyz;
  color = texture(_MainTex, (place.xy + 0.5) * _MainTex_ST.xy + _MainTex_ST.zw) * _Color;
  if (depth == 1.0 || any(greaterThan(abs(place), vec3(0.5)))) discard;
  color.a *= min((0.5 - abs(place.z)) / _DecalParams.x, 1.0);
#ifdef DECAL_NORMAL_FADE
  float facing = -dot(DecodeNormal(texture(_CameraNormalTexture, uv).xy), normalize(_CubeToWorld[2].xyz));
  color.a *= clamp((facing - _DecalParams.y) / _DecalParams.z, 0.0, 1.0);
#endif
}
