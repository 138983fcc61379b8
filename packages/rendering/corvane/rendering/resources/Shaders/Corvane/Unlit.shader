shader "Corvane/Unlit"
property texture _MainTex white
property color _Color 1 1 1 1

pass "Draw"
vertex:
#include "Corvane/Unlit.glsl"
fragment:
#include "Corvane/Unlit.glsl"

include "Corvane/PreRendering.pass"
