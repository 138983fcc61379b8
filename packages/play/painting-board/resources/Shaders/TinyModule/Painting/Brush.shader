# Copies a piece into the image of a brush.
shader "TinyModule/Painting/Brush"
pass "Copy"
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
#include "Paint/Once.glsl"
#include "Painting/ReadPicture.glsl"
void main() { color = ReadPicture(_SourceTexture, uv); }
