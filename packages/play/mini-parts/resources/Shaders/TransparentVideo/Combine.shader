# Takes the colours from one area of a frame, and the alpha from the green of another.
shader "TransparentVideo/Combine"
property texture _MainTex white
pass "Draw"
depth Always off
cull Off
vertex:
out vec2 uv;
void main() { uv = inUV0.xy; gl_Position = vec4(inPosition.xy, 0.0, 1.0); }
fragment:
uniform sampler2D _MainTex;
in vec2 uv;
out vec4 color;
uniform vec4 _ColorArea, _AlphaArea;
void main() {
  color = vec4(texture(_MainTex, _ColorArea.xy + uv * _ColorArea.zw).rgb,
               texture(_MainTex, _AlphaArea.xy + uv * _AlphaArea.zw).g);
}
