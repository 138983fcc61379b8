# Lays _MainTex2 over _MainTex where the mask _ColorTex is white. What stays clear keeps the target's background.
shader "Kestrum/BlendColor"
property texture _MainTex clear
property texture _MainTex2 white
property texture _ColorTex black
pass "Blend"
depth Always off
cull Off
vertex:
out vec2 uv;
void main() { uv = inUV0.xy; gl_Position = vec4(inPosition.xy, 0.0, 1.0); }
fragment:
#include "Paint/Once.glsl"
#include "Paint/Over.glsl"
uniform sampler2D _MainTex, _MainTex2, _ColorTex;
uniform vec4 _MainTex2_ST;
in vec2 uv;
out vec4 color;
void main() {
  vec4 below = texture(_MainTex, uv), top = Tiled(_MainTex2, uv * _MainTex2_ST.xy, _MainTex2_ST.xy);
  top.a *= texture(_ColorTex, uv).r;
  color = Over(top, below);
  if (color.a == 0.0) discard;
}
