# Composes the picture of a painting board. _ColorST: where the viewport lies on the board.
shader "TinyModule/Painting/Copy"

include "Painting/Blend.pass"

pass "Add"
blend One One
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
void main() { color = texture(_SourceTexture, uv); }

pass "BlendAdd"
blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
uniform sampler2D _ColorTexture, _AlphaTexture;
uniform vec4 _ColorST;
void main() {
  color = texture(_ColorTexture, uv * _ColorST.xy + _ColorST.zw);
  color.a *= texture(_AlphaTexture, uv).a;
}

include "Corvane/CopyColor.pass"

include "Corvane/FastApproximateAntiAliasing.pass"
