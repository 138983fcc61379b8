# Composes the picture of a painting board. _ColorST: where the viewport lies on the board.
# Layers are composed in colours that are multiplied by their alpha, which those of the background and of the result are
# not. While _ConvertAlpha.x is 1, "Add" multiplies and "Save" divides.
shader "TinyModule/Painting/Copy"

include "Painting/Blend.pass"

pass "Add"
blend One One
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
uniform vec4 _ConvertAlpha;
void main() {
  color = texture(_SourceTexture, uv);
  if (_ConvertAlpha.x > 0.0) color.rgb *= color.a;
}

pass "BlendAdd"
blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
#include "Paint/Once.glsl"
uniform sampler2D _ColorTexture, _AlphaTexture;
uniform vec4 _ColorST;
void main() {
  color = Once(_ColorTexture, uv * _ColorST.xy + _ColorST.zw);
  color.a *= Once(_AlphaTexture, uv).a;
}

pass "Save"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
uniform vec4 _ConvertAlpha;
void main() {
  color = texture(_SourceTexture, uv);
  if (_ConvertAlpha.x > 0.0 && color.a > 0.0) color.rgb /= color.a;
}

include "Corvane/FastApproximateAntiAliasing.pass"
