// What both passes of the fur share. Hair is a few pixels wide, so it is lit at its vertices.
#ifdef VERTEX_STAGE
#define EVERY_LIGHT
#include "Corvane/Lighting.glsl"
uniform vec4 _Color, _MainTex_ST;
uniform float _RootShade, _Softness, _Wrap;
out vec2 uv;
out vec3 lit;

vec3 Scattered(Light light, vec3 normal) {
  return light.color * light.shadow * max((dot(normal, light.direction) + _Wrap) / (1.0 + _Wrap), 0.0);
}

// `side` is the strand's own normal, `up` the direction in which it grows; the height runs from 0 to 1.
void PlaceVertex(vec3 position, vec3 side, vec3 up, float height, vec3 ownColor, vec3 bakedLight) {
  vec3 normal = normalize(mix(side, up, _Softness) + up * 1e-4);
  vec3 sum = bakedLight + AmbientLight() + Scattered(MainLight(position, up), normal);
  for (int i = 0, count = AdditionalLightCount(); i < count; ++i)
    sum += Scattered(AdditionalLight(i, position, up), normal);
  lit = sum * _Color.rgb * (ownColor == vec3(0.0) ? vec3(1.0) : ownColor) * mix(_RootShade, 1.0, height);
  uv = inUV0.xy * _MainTex_ST.xy + _MainTex_ST.zw;
  gl_Position = engine_MatrixVP * vec4(position, 1.0);
}
#else
uniform sampler2D _MainTex;
uniform float _Cutoff;
in vec2 uv;
in vec3 lit;
out vec4 color;
void main() {
  vec4 texel = texture(_MainTex, uv);
  if (texel.a < _Cutoff) discard;
  color = vec4(texel.rgb * lit, 1.0);
}
#endif
