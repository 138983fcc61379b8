# _CoCParams: the distance of the focus, the depth of the sharp zone, the distance from it at which the confusion is 1,
# and the confusion from which only the blurred picture is seen.
shader "Hidden/Corvane/Depth Of Field"
shared:
uniform vec4 _CoCParams, _BlurParams;
uniform sampler2D _CoCTexture;

pass "COC"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Common.glsl"
#include "Corvane/Effect.glsl"
uniform sampler2D _CameraDepthTexture;
void main() {
  float fromFocus = abs(EyeDepth(texture(_CameraDepthTexture, uv).r) - _CoCParams.x);
  color = vec4(clamp((fromFocus - 0.5 * _CoCParams.y) / _CoCParams.z, 0.0, 1.0));
}

pass "GAUSSIAN_ACC"
include "Corvane/Effect.pass"
fragment:
// What is in focus hardly counts, or it would get a halo.
#define BLUR_WEIGHT(at) (textureLod(_CoCTexture, at, 0.0).r + 0.001)
#include "Corvane/Gaussian.glsl"
void main() { color = GaussianBlur(_BlurParams.xy * vec2(textureSize(_SourceTexture, 0))); }

pass "GAUSSIAN_COMPOSITE"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
uniform sampler2D _DOFTexture;
void main() {
  float blurred = min(texture(_CoCTexture, uv).r / max(_CoCParams.w, 1e-3), 1.0);
  color = texture(_SourceTexture, uv);
  color.rgb = mix(color.rgb, texture(_DOFTexture, uv).rgb, blurred);
}
