# Draws the picture out in streaks away from a point. _RadialBlurParams: that point; the step between two reads as a
# share of the picture's height in w, and that times the picture's aspect in z.
shader "Hidden/Corvane/Radial Blur"

pass "Radial Blur"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
uniform vec4 _RadialBlurParams;
uniform sampler2D _RadialBlurIntensity;
void main() {
  const float taps = 12.0;
  vec2 inwards = _RadialBlurParams.xy - uv;
  float heights = max(length(inwards * vec2(_RadialBlurParams.z / _RadialBlurParams.w, 1.0)), 1e-6);
  float strength = Curve(_RadialBlurIntensity, min(2.0 * heights, 1.0));
  vec2 stride = inwards * min(_RadialBlurParams.w * strength / heights, 1.0 / taps);
  color = vec4(0.0);
  for (float i = 0.0; i < taps; ++i) color += textureLod(_SourceTexture, uv + stride * i, 0.0) / taps;
}
