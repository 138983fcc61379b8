# The picture with its own alpha, in the shape of the brush.
shader "Kestrum/Glowparlor/TextureBrushWithAlpha"
property texture _Brush white
include "Paint/Stamp.pass"
fragment:
uniform sampler2D _MainTex, _Brush;
in vec2 uv, pictureUV;
out vec4 color;
void main() { color = texture(_MainTex, pictureUV) * vec4(1.0, 1.0, 1.0, texture(_Brush, uv).a); }
