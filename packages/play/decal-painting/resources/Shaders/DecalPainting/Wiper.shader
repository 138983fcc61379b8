shader "DecalPainting/Wiper"
# Rubs off by the picture's alpha. What is left of a decal fades towards the colour. The painter sets what lay beneath.
property texture _MainTex white
property texture _Beneath white
property color _Color 1 1 1 1
shared:
#include "DecalPainting/Stamp.glsl"
uniform sampler2D _Beneath;
#define STAMP vec4(_Color.rgb, Picture().a * _Color.a) * texture(_Beneath, uv)
include "DecalPainting/Stamp.passes"
