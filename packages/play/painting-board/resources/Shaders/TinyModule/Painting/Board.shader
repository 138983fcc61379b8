# What a painting board does to whole layers. _ColorST: where the viewport lies on the board.
shader "TinyModule/Painting/Board"

include "Corvane/CopyColor.pass"

include "Painting/Blend.pass"

pass "Clean"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
uniform sampler2D _AlphaTexture;
uniform vec4 _CleanColor, _ColorST;
void main() {
  color = mix(texture(_SourceTexture, uv * _ColorST.xy + _ColorST.zw), _CleanColor, texture(_AlphaTexture, uv).a);
}
