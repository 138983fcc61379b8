# The picture, as if it were opaque, in the shape of the brush.
shader "Kestrum/Glowparlor/TextureBrushNoAlpha"
property texture _Brush white
property vector _Tiles 1 1 0 0
include "Paint/Stamp.pass"
fragment:
#include "Paint/Once.glsl"
uniform sampler2D _MainTex, _Brush;
uniform vec4 _Tiles;
in vec2 uv, pictureUV;
out vec4 color;
void main() { color = vec4(Tiled(_MainTex, pictureUV, _Tiles.xy).rgb, Once(_Brush, uv).a); }
