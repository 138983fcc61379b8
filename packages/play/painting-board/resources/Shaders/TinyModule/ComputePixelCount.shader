# The red byte of a texel is a count. It begins as 0 or 1, so that 64 texels can be added up in one.
# _CPParams: the share of the target that the source fills, the colour's threshold and the invalid value of the mask.
# _CPParams1: the mask's threshold.
shader "TinyModule/ComputePixelCount"
shared:
#ifdef FRAGMENT_STAGE
uniform sampler2D _MainTex, _CPMaskTexture;
uniform vec4 _CPSourceBackgroundColor, _CPColorFilter, _CPMaskChannelMixer, _CPParams, _CPParams1;
in vec2 uv;
out vec4 color;

// Looks at the lower left pixel of the block of 2 x 2 that this texel stands for.
vec4 Classify(bool isMasked) {
  ivec2 size = textureSize(_MainTex, 0), pixel = ivec2(uv / _CPParams.xy * vec2(size) - 0.5);
  if (any(greaterThanEqual(pixel + 1, size))) return vec4(0.0);
  vec4 seen = texelFetch(_MainTex, pixel, 0), difference = abs(seen - _CPSourceBackgroundColor) * _CPColorFilter;
  // Whatever colours they hold, pixels that are clear or nearly so are alike.
  bool counts = max(seen.a, _CPSourceBackgroundColor.a) > _CPParams.z && any(greaterThan(difference, _CPParams.zzzz));
  if (isMasked) {
    float mask = dot(textureLod(_CPMaskTexture, (vec2(pixel) + 0.5) / vec2(size), 0.0), _CPMaskChannelMixer);
    counts = counts && abs(mask - _CPParams.w) > _CPParams1.x;
  }
  return vec4(float(counts) / 255.0);
}
#endif

pass "Masked"
include "Painting/Count.pass"
fragment:
void main() { color = Classify(true); }

pass "Plain"
include "Painting/Count.pass"
fragment:
void main() { color = Classify(false); }

pass "Reduce"
include "Painting/Count.pass"
fragment:
void main() {
  color = vec4(0.0);
  for (int i = 0; i < 4; ++i) color += texelFetch(_MainTex, 2 * ivec2(gl_FragCoord.xy) + ivec2(i % 2, i / 2), 0);
}
