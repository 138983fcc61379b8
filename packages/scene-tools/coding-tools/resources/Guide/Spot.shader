# A shade with a small soft hole in its middle. It fades away as the hole grows towards the size of the screen, so that
# the whole screen is clear wherever the hole is.
shader "Guide/Spot"
queue Transparent
property float _Radius 0.008
pass "Draw"
blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
depth LessEqual off
cull Off
vertex:
out vec2 uv, onScreen;
out vec4 tint;
void main() {
  uv = inUV0.xy - 0.5;
  tint = inColor;
  gl_Position = ObjectToClip(inPosition.xyz);
  onScreen = gl_Position.xy;
}
fragment:
uniform float _Radius;
in vec2 uv, onScreen;
in vec4 tint;
out vec4 color;
void main() {
  vec2 share = _Radius * fwidth(onScreen) / fwidth(uv);
  float shade = smoothstep(0.85, 1.1, length(uv) / _Radius) * (1.0 - smoothstep(0.6, 1.2, max(share.x, share.y)));
  color = vec4(tint.rgb, tint.a * shade);
}
