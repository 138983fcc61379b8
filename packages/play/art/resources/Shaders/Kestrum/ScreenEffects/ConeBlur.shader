shader "Kestrum/ScreenEffects/ConeBlur"
property texture _MainTex black

pass "FourTaps"
depth Always off
cull Off
vertex:
out vec4 first, second;
void main() {
  first = vec4(inUV0.xy, inUV1.xy);
  second = vec4(inUV2.xy, inUV3.xy);
  gl_Position = ObjectToClip(inPosition.xyz);
}
fragment:
uniform sampler2D _MainTex;
in vec4 first, second;
out vec4 color;
vec4 Pair(vec4 places) { return texture(_MainTex, places.xy) + texture(_MainTex, places.zw); }
void main() { color = (Pair(first) + Pair(second)) / 4.0; }
