# Blends a pixel with the place that it came from in the frame before. That old colour is first held within the colours
# around the pixel, so that nothing leaves a trail. _TAAParams: the camera's jitter.
shader "Hidden/Corvane/TemporaryAntiAliasing"

pass "TAA"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
#include "Corvane/Reprojection.glsl"
uniform sampler2D _CurrentTexture, _PreviousTexture, _CameraMotionTexture;
uniform vec4 _TAAParams;
void main() {
  ivec2 place = ivec2(gl_FragCoord.xy), nearest = place;
  vec4 low = vec4(1e9), high = vec4(-1e9);
  float depth = 1.0;
  for (int i = 0; i < 9; ++i) {
    ivec2 beside = place + ivec2(i % 3, i / 3) - 1;
    vec4 neighbour = Texel(_CurrentTexture, beside);
    low = min(low, neighbour);
    high = max(high, neighbour);
    // An outline moves with what lies in front.
    float itsDepth = Texel(_CameraDepthTexture, beside).r;
    if (itsDepth < depth) nearest = beside;
    depth = min(depth, itsDepth);
  }
  vec2 before = uv - (depth < 1.0 ? Texel(_CameraMotionTexture, nearest).xy : CameraMotion(uv, 1.0));

  // The jitter has moved the picture by half its value in pixels, under a perspective the other way.
  vec2 moved = _TAAParams.xy * (engine_OrthoParams.w - 0.5) / _ScreenParams.xy;
  vec4 now = Bilinear(_CurrentTexture, uv + moved);
  bool wasSeen = before == clamp(before, 0.0, 1.0);
  color = mix(now, clamp(texture(_PreviousTexture, before), low, high), wasSeen ? 0.9 : 0.0);
}
