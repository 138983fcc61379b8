# The brush, tinted.
shader "EasyPaint/Unlit/TransparentColorTexture"
property color _Color 1 1 1 1
include "Paint/Stamp.pass"
fragment:
uniform sampler2D _MainTex;
uniform vec4 _Color;
in vec2 uv, pictureUV;
out vec4 color;
void main() { color = texture(_MainTex, pictureUV) * _Color; }
