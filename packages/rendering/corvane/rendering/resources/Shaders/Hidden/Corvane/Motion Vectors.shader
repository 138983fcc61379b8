# How far a surface has moved on the screen since the frame before: its texture coordinates now less those then.
shader "Hidden/Corvane/Motion Vectors"
shared:
#include "Corvane/Common.glsl"

pass "Motion Vectors"
tag LightMode MotionVectors
vertex:
uniform mat4 engine_PreviousObjectToWorld;
out vec4 now, before;
void main() {
  vec4 corner = vec4(inPosition.xyz, 1.0);
  now = engine_NoJitterMatrixVP * (engine_ObjectToWorld * corner);
  // What bones move brings its corners' former places along.
  vec4 formerPlace = inUV7.w == 2.0 ? vec4(inUV7.xyz, 1.0) : engine_PreviousObjectToWorld * corner;
  before = engine_PreviousMatrixVP * formerPlace;
  gl_Position = ObjectToClip(corner.xyz);
}
fragment:
in vec4 now, before;
out vec4 motion;
void main() { motion = vec4(before.w > 0.0 ? ScreenUV(now) - ScreenUV(before) : vec2(0.0), 0.0, 0.0); }
