# Params0: the offsets of red and green. Params1: the intensity, and in z and w the offset of blue.
shader "Hidden/Corvane/ChromaticAberration"

pass "Chromatic Aberration"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
uniform vec4 _ChromaticAberrationParams0, _ChromaticAberrationParams1;
vec4 Shifted(vec2 offset) { return Bilinear(_SourceTexture, uv + offset * _ChromaticAberrationParams1.x); }
void main() {
  color = Shifted(_ChromaticAberrationParams0.zw);
  color.r = Shifted(_ChromaticAberrationParams0.xy).r;
  color.b = Shifted(_ChromaticAberrationParams1.zw).b;
}
