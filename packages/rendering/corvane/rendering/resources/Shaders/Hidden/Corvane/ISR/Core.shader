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
#define DEPTH(x, y) textureOffset(_SourceTexture, uv, ivec2(x, y)).r
// The two steps are those from the pixel before and to the next one. On a cable that hangs in front there is no slope.
float Slope(float a, float b) { return a * b > 0.0 ? min(abs(a), abs(b)) : 0.0; }
void main() {
  float depth = DEPTH(0, 0);
  gl_FragDepth = depth + Slope(depth - DEPTH(-1, 0), DEPTH(1, 0) - depth) +
                 Slope(depth - DEPTH(0, -1), DEPTH(0, 1) - depth);
}
