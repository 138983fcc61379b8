shader "Corvane/Particles/Opaque"
property texture _MainTex white
property color _Color 1 1 1 1
property float _FadeTime 0
property float _Cutoff 0.5

pass "Particles"
include "Corvane/Particles.pass"
