#include "Corvane/Common.glsl"
uniform sampler2D _CameraDepthTexture;

// How far the camera's own movement has carried a place since the frame before, in texture coordinates.
vec2 CameraMotion(vec2 at, float depth) {
  vec4 world = vec4(WorldPosition(at, depth), 1.0), before = engine_PreviousMatrixVP * world;
  return before.w > 0.0 ? ScreenUV(engine_NoJitterMatrixVP * world) - ScreenUV(before) : vec2(0.0);
}
