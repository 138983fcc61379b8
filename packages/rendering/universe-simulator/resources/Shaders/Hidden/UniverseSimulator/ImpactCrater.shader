shader "Hidden/UniverseSimulator/ImpactCrater"
shared:
#include "Corvane/FullScreen.glsl"
uniform sampler2D _ImpactCraterTemp;

pass "Stamp"
# A new crater takes the place of older ones as far as its weight says.
depth Always off
cull Off
vertex:
fragment:
uniform sampler2D _ImpactCraterBrush, _ImpactCraterWeight;
out vec4 ground;
void main() {
  vec4 before = texelFetch(_ImpactCraterTemp, ivec2(gl_FragCoord.xy), 0);
  ground = mix(before, texture(_ImpactCraterBrush, uv), texture(_ImpactCraterWeight, uv).r);
}

pass "Fade"
depth Always off
cull Off
vertex:
fragment:
uniform float _ImpactFadeValue;
out vec4 ground;
void main() {
  vec4 before = texture(_ImpactCraterTemp, uv);
  ground = before - clamp(before, -_ImpactFadeValue, _ImpactFadeValue);
}
