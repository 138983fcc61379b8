# The picture, as if it were opaque, in the shape of the brush.
shader "Kestrum/Glowparlor/TextureBrushNoAlpha"
shared:
#include "Paint/Stamp.glsl"
#define INK vec4(Picture().rgb, Shape())
include "Paint/Stamp.pass"
