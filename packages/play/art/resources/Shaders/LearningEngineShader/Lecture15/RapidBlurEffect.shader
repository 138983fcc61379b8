shader "LearningEngineShader/Lecture15/RapidBlurEffect"
property texture _MainTex black
shared:
#include "Art/Screen.glsl"
uniform float _DownSampleValue;
#define SPREAD _DownSampleValue

pass "Down"
depth Always off
cull Off
vertex:
void main() { CoverTarget(); }
fragment:
void main() { color = (BothSides(vec2(1.0, 1.0)) + BothSides(vec2(1.0, -1.0))) / 4.0; }

include "Art/MaskBlur.passes"
