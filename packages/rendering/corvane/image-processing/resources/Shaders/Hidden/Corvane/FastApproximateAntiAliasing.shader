# Finds the edge that a pixel lies on from the brightness around it, and reads the pixel a little across that edge.
# _FXAAParams: the fixed and the relative threshold of contrast, and the strength for details smaller than a pixel.
# Despite its name, FXAA_DISABLE_EDGE_BLENDING is on when edges are to be blended.
shader "Hidden/Corvane/FastApproximateAntiAliasing"

pass "FXAA"
variants _ FXAA_DISABLE_EDGE_BLENDING
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
uniform sampler2D _AliasingTexture;
uniform vec4 _FXAAParams;

// Offsets are in pixels.
vec4 Read(vec2 offset) { return textureLod(_AliasingTexture, uv + offset / vec2(textureSize(_AliasingTexture, 0)), 0.0); }
float Luma(vec2 offset) { return Luminance(min(Read(offset).rgb, 1.0)); }

// Walks along the edge until its brightness changes. Returns the distance to its end, and that change.
vec2 FindEnd(vec2 onEdge, vec2 along, float edgeLuma, float tolerance) {
  float walked = 0.0, change = 0.0;
  for (int i = 0; i < 12 && abs(change) < tolerance; ++i) {
    walked += i < 8 ? 1.0 : 3.0;
    change = Luma(onEdge + along * walked) - edgeLuma;
  }
  return vec2(walked - 0.5, change);
}

// How much of the neighbour across the edge belongs into this pixel: up to a half, at the step where the edge ends.
float EdgeShare(vec2 across, float own, float other) {
  float edgeLuma = 0.5 * (own + other), tolerance = 0.25 * abs(own - other);
  vec2 ahead = FindEnd(0.5 * across, across.yx, edgeLuma, tolerance);
  vec2 behind = FindEnd(0.5 * across, -across.yx, edgeLuma, tolerance);
  vec2 nearer = ahead.x < behind.x ? ahead : behind;
  bool otherSideAdvances = abs(nearer.y) >= tolerance && nearer.y * (other - own) > 0.0;
  return otherSideAdvances ? 0.5 - nearer.x / (ahead.x + behind.x) : 0.0;
}

void main() {
  mat3 l;  // by column and row
  for (int i = 0; i < 9; ++i) l[i % 3][i / 3] = Luma(vec2(i % 3, i / 3) - 1.0);
  float own = l[1][1];
  vec3 row = vec3(l[0][1], own, l[2][1]);
  float top = Largest(max(row, l[1])), contrast = top + Largest(-min(row, l[1]));
  color = Read(vec2(0.0));
  if (contrast < max(_FXAAParams.x, _FXAAParams.y * top)) return;

  const vec3 weights = vec3(1.0, 2.0, 1.0), bend = vec3(1.0, -2.0, 1.0);
  bool isHorizontal = dot(abs(bend * l), weights) >= dot(abs(l * bend), weights);
  vec3 line = isHorizontal ? l[1] : row;
  bool isUpper = abs(line.z - own) >= abs(line.x - own);
  vec2 across = (isHorizontal ? vec2(0.0, 1.0) : vec2(1.0, 0.0)) * (isUpper ? 1.0 : -1.0);

  float around = (dot(weights * l, weights) - 4.0 * own) / 12.0;
  float detail = smoothstep(0.0, 1.0, abs(around - own) / contrast);
  float share = detail * detail * _FXAAParams.z;
#ifdef FXAA_DISABLE_EDGE_BLENDING
  share = max(share, EdgeShare(across, own, isUpper ? line.z : line.x));
#endif
  color = Read(across * share);
}
