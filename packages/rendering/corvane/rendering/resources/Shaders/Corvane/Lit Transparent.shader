shader "Corvane/Lit Transparent"
queue Transparent
property texture _MainTex white
property color _Color 1 1 1 1
property color _SpecularColor 0 0 0 1
property float _Shininess 32
property color _EmissionColor 0 0 0 1

pass "Draw"
blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
depth LessEqual off
include "Corvane/Lighting.variants"
vertex:
#include "Corvane/Lit.glsl"
fragment:
// The occlusion on the screen is that of whatever lies behind.
#undef SCREEN_AMBIENT_OCCLUSION
#include "Corvane/Lit.glsl"
