# One stamp in a square viewport around it. The layers hold colours that are multiplied by their alpha.
# _PaintUVScale: the viewport's side in lengths of the brush's longer side, and that length in widths and in heights of
# the brush. _BoardST: where the viewport lies on the board.
shader "TinyModule/Painting/Stamp"
pass "Stamp"
blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
#include "Paint/Once.glsl"
#include "Painting/ReadPicture.glsl"
uniform sampler2D _PaintBrushTexture, _BoardMask;
uniform vec4 _PaintRotateMatrix, _PaintUVScale, _PaintColor, _BoardST, _BoardMaskColor;

void main() {
  vec2 place = (uv - 0.5) * _PaintUVScale.x;
  vec2 onBrush = vec2(dot(_PaintRotateMatrix.xy, place), dot(_PaintRotateMatrix.zw, place)) * _PaintUVScale.yz;
  color = ReadPicture(_PaintBrushTexture, onBrush + 0.5) * _PaintColor;
  color.a *= clamp(dot(Once(_BoardMask, uv * _BoardST.xy + _BoardST.zw), _BoardMaskColor), 0.0, 1.0);
  if (max(abs(onBrush.x), abs(onBrush.y)) > 0.5) discard;
}
