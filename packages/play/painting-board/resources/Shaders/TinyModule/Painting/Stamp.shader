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
uniform sampler2D _PaintBrushTexture, _BoardMask;
uniform vec4 _PaintRotateMatrix, _PaintUVScale, _PaintColor, _BoardST, _BoardMaskColor;

// Returns the brush's colour between its texels. Clear ones, which mostly are black, do not darken those beside them.
vec3 GetColor(vec2 place, vec2 across, vec2 upwards) {
  vec2 size = vec2(textureSize(_PaintBrushTexture, 0)), low = floor(place * size - 0.5);
  vec2 share = place * size - 0.5 - low;
  vec4 sum = vec4(0.0);
  for (int i = 0; i < 4; ++i) {
    vec2 corner = vec2(i % 2, i / 2), weight = mix(1.0 - share, share, corner);
    vec2 centre = clamp(low + corner + 0.5, vec2(0.5), size - 0.5) / size;
    vec4 texel = textureGrad(_PaintBrushTexture, centre, across, upwards);
    sum += vec4(texel.rgb, 1.0) * texel.a * weight.x * weight.y;
  }
  return sum.rgb / max(sum.a, 1e-6);
}

void main() {
  vec2 place = (uv - 0.5) * _PaintUVScale.x;
  vec2 onBrush = vec2(dot(_PaintRotateMatrix.xy, place), dot(_PaintRotateMatrix.zw, place)) * _PaintUVScale.yz;
  vec2 across = dFdx(onBrush), upwards = dFdy(onBrush);
  color = Once(_PaintBrushTexture, onBrush + 0.5);
  if (color.a > 0.0 && color.a < 1.0) color.rgb = GetColor(onBrush + 0.5, across, upwards);
  color *= _PaintColor;
  color.a *= clamp(dot(Once(_BoardMask, uv * _BoardST.xy + _BoardST.zw), _BoardMaskColor), 0.0, 1.0);
  if (max(abs(onBrush.x), abs(onBrush.y)) > 0.5) discard;
}
