# _BloomThreshold: the brightness in linear light from which paint glows, and how softly it begins to.
# _BloomParams0: the intensity, and the blur's steps across and upwards in texels.
shader "TinyModule/Painting/Bloom"
shared:
uniform sampler2D _BloomBaseTexture, _BloomAddTexture;
uniform vec4 _BloomThreshold, _BloomParams0;

pass "Blit"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
void main() { color = texture(_BloomBaseTexture, uv); }

pass "PreFilter"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
void main() {
  color = texture(_BloomBaseTexture, uv);
  float knee = _BloomThreshold.x * _BloomThreshold.y + 1e-4;
  color *= smoothstep(-knee, knee, Largest(GammaToLinear(color.rgb)) - _BloomThreshold.x);
}

pass "Blur"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
void main() {
  const float weights[5] = float[](1.0, 4.0, 6.0, 4.0, 1.0);
  vec2 stride = _BloomParams0.yz / vec2(textureSize(_BloomBaseTexture, 0));
  color = vec4(0.0);
  for (int i = 0; i < 5; ++i) color += texture(_BloomBaseTexture, uv + stride * float(i - 2)) * weights[i] / 16.0;
}

pass "Combine"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
void main() { color = texture(_BloomAddTexture, uv) + texture(_BloomBaseTexture, uv) * _BloomParams0.x; }
