# The share of the ambient light that the surroundings of a pixel let through, from the prepass's depth and normals.
shader "Hidden/Corvane/ScreenSpaceAmbientOcclusion"
shared:
#include "Corvane/Common.glsl"
#include "Corvane/FullScreen.glsl"
uniform sampler2D _CameraDepthTexture, _CameraNormalTexture;
float DepthAt(vec2 at) { return textureLod(_CameraDepthTexture, at, 0.0).r; }
vec3 NormalAt(vec2 at) { return DecodeNormal(textureLod(_CameraNormalTexture, at, 0.0).xy); }

// Looks along a spiral around the pixel for surfaces that rise above its own plane within the radius.
pass "Occlusion"
depth Always off
cull Off
vertex:
fragment:
uniform vec4 _SSAOParams0;  // radius, intensity, where the fading starts, 1 / its length
uniform vec4 _SSAOParams1;  // radius and intensity after the fading; the density of the samples
out vec4 color;
const float kGoldenAngle = 2.399963, kFlat = 0.1;
void main() {
  float depth = DepthAt(uv);
  vec3 here = ViewPosition(uv, depth), normal = mat3(engine_MatrixV) * NormalAt(uv);
  vec2 faded = mix(_SSAOParams0.xy, _SSAOParams1.xy, clamp((-here.z - _SSAOParams0.z) * _SSAOParams0.w, 0.0, 1.0));
  float radius = max(faded.x, 1e-4), count = round(mix(4.0, 16.0, _SSAOParams1.z)), sum = 0.0;
  vec2 reach = radius / (_RebuildParams.xy * mix(-here.z, 1.0, engine_OrthoParams.w));
  // One step of the 16-bit depth is no rise.
  float rounding = 2.0 * (EyeDepth(depth + 1.0 / 65535.0) + here.z);
  float turn = 6.283185 * fract(dot(floor(gl_FragCoord.xy), vec2(0.754878, 0.569840)));
  for (float i = 0.5; i < count; ++i) {
    float angle = turn + i * kGoldenAngle;
    vec2 at = (floor((uv + vec2(cos(angle), sin(angle)) * reach * i / count) * _ScreenParams.xy) + 0.5) / _ScreenParams.xy;
    vec3 to = ViewPosition(at, DepthAt(at)) - here;
    float away = length(to) + 1e-5, rise = max((dot(to, normal) - rounding) / away - kFlat, 0.0);
    if (at == clamp(at, 0.0, 1.0)) sum += rise * (1.0 - smoothstep(radius, 2.0 * radius, away));
  }
  color = vec4(depth < 1.0 ? 1.0 - faded.y * min(3.0 * sum / count, 1.0) : 1.0);
}

// Blurs along one direction. Unless SSAO_LOW_FILTER is on, it stays on surfaces that face the same way.
pass "Blur"
depth Always off
cull Off
variants _ SSAO_LOW_FILTER
vertex:
fragment:
uniform sampler2D _SourceTexture;
uniform vec4 _GaussianParams;
out vec4 color;
void main() {
  vec2 sum = vec2(0.0);
  for (float i = -3.0; i <= 3.0; ++i) {
    vec2 at = uv + _GaussianParams.xy * i;
    float weight = exp(-i * i / 8.0);
#ifndef SSAO_LOW_FILTER
    weight *= smoothstep(0.7, 0.95, dot(NormalAt(uv), NormalAt(at)));
#endif
    sum += vec2(textureLod(_SourceTexture, at, 0.0).r, 1.0) * weight;
  }
  color = vec4(sum.x / sum.y);
}
