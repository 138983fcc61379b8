shader "Corvane/Lit"
property texture _MainTex white
property color _Color 1 1 1 1
property color _SpecularColor 0 0 0 1
property float _Shininess 32
property color _EmissionColor 0 0 0 1

pass "Draw"
include "Corvane/Lighting.variants"
vertex:
#include "Corvane/Lit.glsl"
fragment:
#include "Corvane/Lit.glsl"

include "Corvane/PreRendering.pass"
include "Corvane/ShadowCaster.pass"
