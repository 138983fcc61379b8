shader "Kestrum/Art/Graffiti"
# Shows the picture where the mask has dark strokes.
queue Transparent
property texture _MainTex white
property texture _MaskTex white
property color _Color 1 1 1 1

pass "Draw"
blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
depth LessEqual off
vertex:
out vec2 uv;
void main() { uv = inUV0.xy; gl_Position = ObjectToClip(inPosition.xyz); }
fragment:
uniform sampler2D _MainTex, _MaskTex;
uniform vec4 _Color;
in vec2 uv;
out vec4 color;
void main() { color = texture(_MainTex, uv) * _Color * vec4(1.0, 1.0, 1.0, 1.0 - texture(_MaskTex, uv).r); }
