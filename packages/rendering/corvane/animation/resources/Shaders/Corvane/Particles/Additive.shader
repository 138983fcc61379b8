# It writes no depth, so its renderer wants an event after the sky.
shader "Corvane/Particles/Additive"
property texture _MainTex white
property color _Color 1 1 1 1
property float _FadeTime 0
property float _Cutoff 0

pass "Particles"
blend SrcAlpha One Zero One
depth LessEqual off
cull Off
include "Corvane/Particles.pass"
