# The beams of spot lights in the air. "Marpin/VolumeLight.glsl" says what the properties hold.
shader "Hidden/VolumeLight/Core"

pass "Screen Ray Marching"
blend One One
depth Always off
cull Off
variants _ VOLUME_LIGHT_HIGH
include "Corvane/Lighting.variants"
vertex:
#include "Corvane/FullScreen.glsl"
fragment:
#include "Marpin/VolumeLight.glsl"

pass "Mesh Ray Marching"
blend One One
depth Always off
variants _ VOLUME_LIGHT_HIGH
include "Corvane/Lighting.variants"
vertex:
void main() { gl_Position = ObjectToClip(inPosition.xyz); }
fragment:
#include "Marpin/VolumeLight.glsl"

// Enlarges the beams from those of the four nearest texels that lie at the pixel's own depth, so that edges stay sharp.
pass "Apply"
blend One One Zero One
depth Always off
cull Off
vertex:
#include "Corvane/FullScreen.glsl"
fragment:
#include "Corvane/Common.glsl"
#include "Corvane/FullScreen.glsl"
uniform sampler2D _SourceTexture, _CameraDepthTexture;
uniform vec4 _VLightParams4;
out vec4 color;
float DistanceAt(vec2 at) { return EyeDepth(textureLod(_CameraDepthTexture, at, 0.0).r); }
void main() {
  vec2 texel = uv * _VLightParams4.xy - 0.5;
  float here = DistanceAt(uv);
  vec4 sum = vec4(0.0);
  for (int i = 0; i < 4; ++i) {
    vec2 corner = floor(texel) + vec2(i & 1, i >> 1), share = 1.0 - abs(corner - texel), at = (corner + 0.5) / _VLightParams4.xy;
    float weight = share.x * share.y / (0.01 + abs(DistanceAt(at) - here) / here);
    sum += vec4(textureLod(_SourceTexture, at, 0.0).rgb, 1.0) * weight;
  }
  color = vec4(sum.rgb / sum.a, 0.0);
}

pass "Blur"
depth Always off
cull Off
vertex:
#include "Corvane/FullScreen.glsl"
fragment:
#include "Corvane/FullScreen.glsl"
uniform sampler2D _SourceTexture;
uniform vec4 _GaussianParams, _VLightParams4;
out vec4 color;
vec4 At(float steps) { return textureLod(_SourceTexture, uv + _GaussianParams.xy * steps / _VLightParams4.xy, 0.0); }
void main() { color = At(0.0) * 0.6 + (At(-1.0) + At(1.0)) * 0.2; }

// Keeps part of what was seen at the same surface a frame ago, unless that was hidden or off the screen.
pass "Accumulate"
depth Always off
cull Off
vertex:
#include "Corvane/FullScreen.glsl"
fragment:
#include "Corvane/Common.glsl"
#include "Corvane/FullScreen.glsl"
uniform sampler2D _SourceTexture, _PreviousTexture, _CameraDepthTexture, _PreviousDepthTexture, _CameraMotionTexture;
out vec4 color;
void main() {
  float depth = textureLod(_CameraDepthTexture, uv, 0.0).r;
  // The sky has no motion vectors; it moves with the camera alone.
  vec2 before = depth < 1.0 ? uv - textureLod(_CameraMotionTexture, uv, 0.0).xy
                            : ScreenUV(engine_PreviousMatrixVP * vec4(WorldPosition(uv, depth), 1.0));
  float change = abs(EyeDepth(textureLod(_PreviousDepthTexture, before, 0.0).r) / EyeDepth(depth) - 1.0);
  color = textureLod(_SourceTexture, uv, 0.0);
  if (change < 0.1 && before == clamp(before, 0.0, 1.0)) color = mix(color, textureLod(_PreviousTexture, before, 0.0), 0.7);
}
