shader "Hidden/Corvane/GaussianBlur"

pass "Blur"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Gaussian.glsl"
uniform vec4 _GaussianParams;
void main() { color = GaussianBlur(_GaussianParams.xy); }

include "Corvane/CopyColor.pass"
