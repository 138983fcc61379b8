shader "Corvane/Unlit Transparent"
queue Transparent
property texture _MainTex white
property color _Color 1 1 1 1

pass "Draw"
blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
depth LessEqual off
vertex:
#include "Corvane/Unlit.glsl"
fragment:
#include "Corvane/Unlit.glsl"
