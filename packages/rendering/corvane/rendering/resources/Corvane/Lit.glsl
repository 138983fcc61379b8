// Both stages of a surface in the pipeline's lights: its texture times its colour times the corners' colours, with a
// highlight and a glow of its own.
#ifdef VERTEX_STAGE
uniform vec4 _MainTex_ST, _Color;
out vec2 uv, lightmapUV;
out vec3 position, normal;
out vec4 tint;
void main() {
  uv = inUV0.xy * _MainTex_ST.xy + _MainTex_ST.zw;
  lightmapUV = inUV1.xy;
  tint = inColor * _Color;
  position = ObjectToWorld(inPosition.xyz);
  normal = NormalToWorld(inNormal);
  gl_Position = ObjectToClip(inPosition.xyz);
}
#else
#include "Corvane/Lighting.glsl"
uniform sampler2D _MainTex;
uniform vec4 _SpecularColor, _EmissionColor;
uniform float _Shininess;
in vec2 uv, lightmapUV;
in vec3 position, normal;
in vec4 tint;
out vec4 color;

vec3 Reflected(Light light, vec3 albedo, vec3 n, vec3 view) {
  float highlight = pow(max(dot(n, normalize(light.direction + view)), 1e-4), _Shininess);
  return Diffuse(light, n) * (albedo + _SpecularColor.rgb * highlight);
}

void main() {
  vec4 albedo = texture(_MainTex, uv) * tint;
  vec3 n = normalize(normal), view = ViewDirection(position);
  vec3 sum = _EmissionColor.rgb + albedo.rgb * IndirectLight(lightmapUV) + Reflected(MainLight(position, n), albedo.rgb, n, view);
  for (int i = 0, count = AdditionalLightCount(); i < count; ++i)
    sum += Reflected(AdditionalLight(i, position, n), albedo.rgb, n, view);
  color = vec4(InFog(sum, position), albedo.a);
}
#endif
