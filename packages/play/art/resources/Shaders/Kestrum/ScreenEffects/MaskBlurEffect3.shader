shader "Kestrum/ScreenEffects/MaskBlurEffect3"
property texture _MainTex black
shared:
#include "Art/Screen.glsl"
uniform float _BlurSize;
#define SPREAD _BlurSize
include "Art/MaskBlur.passes"
