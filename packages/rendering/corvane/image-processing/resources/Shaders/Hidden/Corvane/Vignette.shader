# _VignetteParams0: the colour and the strength. _VignetteParams1: the centre, the factor for x, the smoothness.
shader "Hidden/Corvane/Vignette"

pass "Vignette"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
uniform sampler2D _Input;
uniform vec4 _VignetteParams0, _VignetteParams1;
void main() {
  float reach = length((uv - _VignetteParams1.xy) * vec2(_VignetteParams1.z, 1.0)) * _VignetteParams0.w;
  // The fade is half done at the reach 1; the smoothest starts at the centre.
  float halfWidth = max(sqrt(_VignetteParams1.w / 5.0), 1e-3);
  color = texture(_Input, uv);
  color.rgb = mix(color.rgb, _VignetteParams0.rgb, smoothstep(1.0 - halfWidth, 1.0 + halfWidth, reach));
}
