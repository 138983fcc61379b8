# Lays a layer over the picture. Its colours are multiplied by its alpha already, so a glow around it is added.
shader "Corvane/ISR/Over"
property color _Color 1 1 1 1

pass "Combine"
blend One OneMinusSrcAlpha
include "Corvane/Combine.pass"
