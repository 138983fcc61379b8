# The picture, as if it were opaque, in the shape of the brush.
shader "Kestrum/Glowparlor/TextureBrushNoAlpha"
property texture _Brush white
include "Paint/Stamp.pass"
fragment:
uniform sampler2D _MainTex, _Brush;
in vec2 uv, pictureUV;
out vec4 color;
void main() { color = vec4(texture(_MainTex, pictureUV).rgb, texture(_Brush, uv).a); }
