shader "DecalPainting/Painter"
# Stamps the picture, tinted by the colour.
property texture _MainTex white
property color _Color 1 1 1 1
shared:
#include "DecalPainting/Stamp.glsl"
#define STAMP Picture() * _Color
include "DecalPainting/Stamp.passes"
