# A wisp of floss in its corners' colours, soft at its edges. It fades as the last of it is wound up.
shader "CandyFloss/Strand"
queue Transparent
property float _FlossLength 1
pass "Draw"
blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
depth LessEqual off
cull Off
vertex:
out vec2 uv;
out vec4 tint;
void main() {
  uv = inUV0.xy;
  tint = inColor;
  gl_Position = ObjectToClip(inPosition.xyz);
}
fragment:
uniform float _FlossLength;
in vec2 uv;
in vec4 tint;
out vec4 color;
void main() {
  vec2 inside = sin(uv * 3.14159);
  float threads = 0.75 + 0.25 * sin(uv.x * 30.0 + 3.0 * sin(uv.y * 9.0));
  color = vec4(tint.rgb, tint.a * sqrt(max(inside.x * inside.y, 0.0)) * threads * min(_FlossLength * 64.0, 1.0));
}
