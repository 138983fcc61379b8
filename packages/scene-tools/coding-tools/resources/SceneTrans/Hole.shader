# Covers a square with its colour and pattern, but for a round hole. At the scale 1 the hole is as wide as the square.
shader "SceneTrans/Hole"
queue Transparent
property texture _MaskTex white
property float _MaskScale 0
property vector _MaskCenter 0.5 0.5 0 0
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
uniform sampler2D _MaskTex;
uniform float _MaskScale;
uniform vec4 _MaskCenter;
in vec2 uv;
in vec4 tint;
out vec4 color;
void main() {
  float outside = distance(uv, _MaskCenter.xy) - 0.5 * _MaskScale;
  color = tint * texture(_MaskTex, uv);
  color.a *= clamp(outside / fwidth(uv.x) + 1.0, 0.0, 1.0);
}
