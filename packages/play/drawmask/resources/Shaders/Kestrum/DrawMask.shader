# Paints a mask. A brush's alpha is its shape; _QuadST is the stamp's half size and its centre in clip space.
shader "Kestrum/DrawMask"

pass "Stamp"
blend One OneMinusSrcAlpha
depth Always off
cull Off
vertex:
uniform mat4 _FullScreenProj;
uniform vec4 _QuadST;
out vec2 uv;
void main() {
  uv = inUV0.xy;
  gl_Position = _FullScreenProj * vec4(inPosition.xy * _QuadST.xy + _QuadST.zw, 0.0, 1.0);
}
fragment:
#include "Paint/Once.glsl"
uniform sampler2D _MaskBurshTexture;
in vec2 uv;
out vec4 color;
void main() { color = Once(_MaskBurshTexture, uv).aaaa; }

pass "Add"
blend One One
depth Always off
cull Off
vertex:
uniform mat4 _FullScreenProj;
void main() { gl_Position = _FullScreenProj * vec4(inPosition.xy, 0.0, 1.0); }
fragment:
uniform vec4 _MaskTextureParams0;
out vec4 color;
void main() { color = _MaskTextureParams0.xxxx; }
