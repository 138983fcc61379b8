// One direction of a Gaussian blur of "_SourceTexture". Define BLUR_READ or BLUR_WEIGHT first to change how a place is
// read, or how much it counts.
#include "Corvane/Effect.glsl"
#ifndef BLUR_READ
#define BLUR_READ(at) textureLod(_SourceTexture, at, 0.0)
#endif
#ifndef BLUR_WEIGHT
#define BLUR_WEIGHT(at) 1.0
#endif

// `size` is (s, 0) or (0, s), for a deviation of 1.6 s pixels. They are the target's pixels, so the blur stays round
// when one of its directions halves the picture.
vec4 GaussianBlur(vec2 size) {
  vec2 pixel = sign(size) * vec2(dFdx(uv.x), dFdy(uv.y));
  float deviation = 1.6 * (size.x + size.y);
  float total = BLUR_WEIGHT(uv);
  vec4 sum = BLUR_READ(uv) * total;
  for (float i = 1.0; i < min(2.6 * deviation, 9.0); ++i) {
    vec2 ahead = uv + pixel * i, behind = uv - pixel * i;
    vec2 weights = exp(-0.5 * i * i / (deviation * deviation)) * vec2(BLUR_WEIGHT(ahead), BLUR_WEIGHT(behind));
    sum += BLUR_READ(ahead) * weights.x + BLUR_READ(behind) * weights.y;
    total += weights.x + weights.y;
  }
  return sum / total;
}
