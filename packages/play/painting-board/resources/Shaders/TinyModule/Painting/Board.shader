# What a painting board does to whole layers. _ColorST: where the viewport lies on the board.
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
uniform vec4 _CleanColor, _ColorST;
void main() {
  color = mix(texture(_SourceTexture, uv * _ColorST.xy + _ColorST.zw), _CleanColor, Once(_AlphaTexture, uv).a);
}
