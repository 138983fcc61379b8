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

// Copies the depth "_SourceTexture", a little farther: on a slope, the samples of smooth edges lie before and behind
// the one depth that a pixel has, and the object must not hide itself.
pass "Depth"
depth Always on
cull Off
colors 0
vertex:
#include "Corvane/FullScreen.glsl"
fragment:
#include "Corvane/FullScreen.glsl"
uniform sampler2D _SourceTexture;
void main() {
  float depth = texture(_SourceTexture, uv).r;
  gl_FragDepth = depth + fwidth(depth);
}
