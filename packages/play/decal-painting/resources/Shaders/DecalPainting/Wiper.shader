shader "DecalPainting/Wiper"
# Rubs off by the picture's alpha. What is left of a decal fades towards the colour, or what lay beneath. The painter
# sets that, and then brings its alpha back.
property texture _MainTex white
property texture _Beneath white
property float _BringsBack 0
property color _Color 1 1 1 1
shared:
#include "DecalPainting/Stamp.glsl"
uniform sampler2D _Beneath;
uniform float _BringsBack;
#ifndef VERTEX_STAGE
vec4 Wipe() {
  vec4 beneath = texture(_Beneath, uv);
  float share = Picture().a * _Color.a * mix(1.0, beneath.a, _BringsBack);
  return vec4(_Color.rgb * (beneath.a > 0.0 ? beneath.rgb : vec3(1.0)), share);
}
#endif
#define STAMP Wipe()
include "DecalPainting/Stamp.passes"
