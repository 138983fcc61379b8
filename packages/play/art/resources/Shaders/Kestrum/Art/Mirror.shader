shader "Kestrum/Art/Mirror"
property texture _Ref black
property color _Color 1 1 1 1

pass "Draw"
vertex:
out vec4 clip;
void main() { gl_Position = clip = ObjectToClip(inPosition.xyz); }
fragment:
uniform sampler2D _Ref;
uniform vec4 _Color;
in vec4 clip;
out vec4 color;
void main() { color = vec4(texture(_Ref, clip.xy / clip.w * 0.5 + 0.5).rgb, 1.0) * _Color; }
