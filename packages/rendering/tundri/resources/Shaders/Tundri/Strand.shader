# A strand of a TundriGroup: it leans along its own x by "_TundriStrength", the more the higher up.
shader "Tundri/Strand"
property texture _MainTex white
property color _Color 1 1 1 1
property float _TundriStrength 0
# The height of the tip, and its way for a strength of 1.
property float _Height 1
property float _Sway 0.2

pass "Draw"
cull Off
vertex:
uniform float _TundriStrength, _Height, _Sway;
out vec2 uv;
void main() {
  float share = clamp(inPosition.y / _Height, 0.0, 1.0);
  uv = inUV0.xy;
  gl_Position = ObjectToClip(inPosition.xyz + vec3(_TundriStrength * _Sway * share * share, 0.0, 0.0));
}
fragment:
uniform sampler2D _MainTex;
uniform vec4 _Color;
in vec2 uv;
out vec4 color;
void main() {
  color = texture(_MainTex, uv) * _Color;
  if (color.a < 0.5) discard;
}
