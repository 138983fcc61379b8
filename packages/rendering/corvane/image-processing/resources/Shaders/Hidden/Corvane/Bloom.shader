# _BloomParams: the intensity; the blur's steps, or in "Combine" the dirt's intensity and the opacity; 1 when realistic.
# _BloomParams2: the threshold in linear light, the knee and the scatter; in "Combine" the dirt's scale and offset.
shader "Hidden/Corvane/Bloom"
shared:
uniform vec4 _BloomParams, _BloomParams2;

pass "PreFilter"
variants _ _FADE_FIRE_FILES
variants _ GAMMA_SPACE
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
// The part of a pixel that lies above the threshold. A parabola rounds the corner there.
vec3 BrightPart(ivec2 place) {
  vec3 source = clamp(Texel(_SourceTexture, place).rgb, 0.0, 60000.0);
  float brightness = Largest(source);
#ifdef GAMMA_SPACE
  brightness = GammaToLinear(vec3(brightness)).r;
#endif
  float above = brightness - _BloomParams2.x, knee = _BloomParams2.x * _BloomParams2.y;
  float inKnee = clamp(above + knee, 0.0, 2.0 * knee);
  return source * max(above, inKnee * inKnee / (4.0 * knee + 1e-5)) / max(brightness, 1e-5);
}
void main() {
  ivec2 place = ivec2(uv * vec2(textureSize(_SourceTexture, 0)));
#ifdef _FADE_FIRE_FILES
  // An average in which bright pixels count less.
  vec4 sum = vec4(0.0);
  for (int i = 0; i < 9; ++i) {
    vec3 part = BrightPart(place + ivec2(i % 3, i / 3) - 1);
    sum += vec4(part, 1.0) / (1.0 + Luminance(part));
  }
  color = vec4(sum.rgb / sum.w, 1.0);
#else
  color = vec4(BrightPart(place), 1.0);
#endif
}

pass "Blur"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Gaussian.glsl"
void main() { color = GaussianBlur(_BloomParams.yz * vec2(textureSize(_SourceTexture, 0))); }

pass "Scatter"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
uniform sampler2D _BloomTexture;
void main() { color = mix(texture(_BloomTexture, uv), texture(_SourceTexture, uv), _BloomParams2.z); }

pass "Combine"
variants _ SKIP_BASE_COLOR
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
uniform sampler2D _BloomTexture, _DirtTexture, _Brightness;
void main() {
  // Realistic light is only moved: what glows around a place is missing there.
  float moved = min(_BloomParams.x, 1.0), intensity = mix(_BloomParams.x, moved, _BloomParams.w);
  vec3 dirt = texture(_DirtTexture, uv * _BloomParams2.xy + _BloomParams2.zw).rgb * _BloomParams.y;
  color = vec4(texture(_BloomTexture, uv).rgb * intensity * (1.0 + dirt), 0.0);
#ifndef SKIP_BASE_COLOR
  vec4 base = texture(_SourceTexture, uv);
  base.rgb -= texture(_Brightness, uv).rgb * moved * _BloomParams.w;
  color += base * _BloomParams.z;
#endif
}
