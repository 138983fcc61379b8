# The picture, as if it were opaque, in the shape of the brush.
shader "Kestrum/Glowparlor/TextureBrushNoAlpha"
property texture _Brush white
include "Paint/Stamp.pass"
fragment:
#include "Paint/Once.glsl"
uniform sampler2D _MainTex, _Brush;
in vec2 uv, pictureUV;
out vec4 color;
void main() { color = vec4(texture(_MainTex, pictureUV).rgb, Once(_Brush, uv).a); }
