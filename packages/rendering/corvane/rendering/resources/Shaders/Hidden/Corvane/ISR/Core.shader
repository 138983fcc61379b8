shader "Hidden/Corvane/ISR/Core"

# Copies the rectangle "_SourceST" of "_SourceTexture" over the viewport.
pass "Clip"
depth Always off
cull Off
vertex:
#include "Corvane/FullScreen.glsl"
fragment:
#include "Corvane/FullScreen.glsl"
uniform sampler2D _SourceTexture;
uniform vec4 _SourceST;
out vec4 color;
void main() { color = texture(_SourceTexture, uv * _SourceST.xy + _SourceST.zw); }

include "Corvane/CopyDepth.pass"
