# Composes the picture of a painting board. _ColorST: where the viewport lies on the board.
# Layers are composed in colours that are multiplied by their alpha, which those of the background and of the result are
# not. While _ConvertAlpha.x is 1, "Add" multiplies and "Save" divides.
shader "TinyModule/Painting/Copy"
shared:
#define FXAA_CLEAR_IS_BLACK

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
  if (_ConvertAlpha.x == 0.0) return;
  vec4 paint = color;
  // A clear pixel gets the colour of the paint around it: whoever shows the picture larger or smaller mixes the two.
  for (int i = 0; i < 9 && color.a == 0.0; ++i)
    paint += Texel(_SourceTexture, ivec2(gl_FragCoord.xy) + ivec2(i % 3, i / 3) - 1);
  if (paint.a > 0.0) color.rgb = paint.rgb / paint.a;
}

include "Corvane/FastApproximateAntiAliasing.pass"
