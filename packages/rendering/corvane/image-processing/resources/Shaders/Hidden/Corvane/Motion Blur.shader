# Smears each pixel along the way that the camera's movement has carried it. _MotionBlurParams: the longest smear, and
# the share of the movement.
shader "Hidden/Corvane/Motion Blur"

pass "Motion Blur"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
#include "Corvane/Reprojection.glsl"
uniform vec4 _MotionBlurParams;
void main() {
  const float taps = 12.0;
  vec2 smear = CameraMotion(uv, texture(_CameraDepthTexture, uv).r) * _MotionBlurParams.y;
  smear *= min(_MotionBlurParams.x / max(length(smear), 1e-6), 1.0);
  color = vec4(0.0);
  for (float i = 0.5; i < taps; ++i) color += textureLod(_SourceTexture, uv + smear * (i / taps - 0.5), 0.0) / taps;
}
