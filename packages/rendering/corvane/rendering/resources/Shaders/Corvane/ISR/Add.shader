# Adds a layer's light to the picture.
shader "Corvane/ISR/Add"
property color _Color 1 1 1 1

pass "Combine"
blend One One Zero One
include "Corvane/Combine.pass"
