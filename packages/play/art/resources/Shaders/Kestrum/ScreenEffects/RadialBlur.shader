shader "Kestrum/ScreenEffects/RadialBlur"
property texture _MainTex black
shared:
#include "Art/Screen.glsl"
uniform vec4 _BlurCenter;

pass "Smear"
depth Always off
cull Off
vertex:
void main() { CoverTarget(); }
fragment:
uniform int _BlurIteration;
uniform float _BlurFactor;
void main() {
  int taps = max(_BlurIteration, 1);
  color = vec4(0.0);
  for (int i = 0; i < taps; ++i) color += texture(_MainTex, mix(uv, _BlurCenter.xy, _BlurFactor * float(i)));
  color /= float(taps);
}

pass "Mix"
depth Always off
cull Off
vertex:
void main() { CoverTarget(); }
fragment:
uniform float _LerpFactor;
void main() {
  color = mix(texture(_MainTex, uv), texture(_BlurTex, uv), clamp(distance(uv, _BlurCenter.xy) * _LerpFactor, 0.0, 1.0));
}
