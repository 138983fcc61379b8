shader "Kestrum/ScreenEffects/MaskBlurEffect"
property texture _MainTex black
shared:
#include "Art/Screen.glsl"
uniform float _BlurSize;
#define SPREAD _BlurSize
include "Art/MaskBlur.passes"
