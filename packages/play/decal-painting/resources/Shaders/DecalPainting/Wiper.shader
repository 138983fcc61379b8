shader "DecalPainting/Wiper"
# Rubs off by the picture's alpha. What is left of a decal fades towards the colour.
property texture _MainTex white
property color _Color 1 1 1 1
shared:
#include "DecalPainting/Stamp.glsl"
#define STAMP vec4(_Color.rgb, Picture().a * _Color.a)
include "DecalPainting/Stamp.passes"
