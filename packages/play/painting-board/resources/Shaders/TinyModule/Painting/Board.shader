# What a painting board does to its layers.
shader "TinyModule/Painting/Board"

pass "Copy"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
#include "Paint/Once.glsl"
void main() { color = Once(_SourceTexture, uv); }

include "Painting/Blend.pass"

pass "Clean"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
#include "Paint/Once.glsl"
uniform sampler2D _AlphaTexture;
uniform vec4 _CleanColor;
void main() {
  // Read between texels, the paint around the finger would smear with each call.
  color = mix(Texel(_SourceTexture, ivec2(gl_FragCoord.xy)), _CleanColor, Once(_AlphaTexture, uv).a);
}
