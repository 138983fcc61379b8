# The Gaussian blur for FrameBlur, whose temporaries have point filtering.
shader "Marpin/Frame Blur"

pass "Blur"
include "Corvane/Effect.pass"
fragment:
#define BLUR_READ(at) Bilinear(_SourceTexture, at)
#include "Corvane/Gaussian.glsl"
uniform vec4 _GaussianParams;
void main() { color = GaussianBlur(_GaussianParams.xy); }

pass "Copy"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
void main() { color = Bilinear(_SourceTexture, uv); }
