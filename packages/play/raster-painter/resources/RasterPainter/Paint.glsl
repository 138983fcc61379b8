// The two pixel programs. The brush times _Color is laid over the target, and a wipe brings back _Ground, by the share
// of its alpha. A ground without any keeps the colours that fade. On a single channel that fills or empties the
// red channel alone.
#include "Paint/Fit.glsl"
#include "Paint/Over.glsl"
uniform sampler2D _PositionBuffer, _ColorBuffer, _PreviousColorBuffer, _ClipedResult;
uniform vec4 _Ground;
layout(binding = 0, rgba8) writeonly uniform image2D _RWColorBuffer;

vec4 Wipe(vec4 below, float share) {
  float alpha = mix(below.a, _Ground.a, share);
  return vec4(mix(below.rgb, _Ground.rgb, share * max(_Ground.a / max(alpha, 1e-6), sign(_Ground.a))), alpha);
}

vec4 Blend(vec4 below, vec4 ink) {
  bool isSingle = _Params.z == 0.0, isWipe = _Params.w != 0.0;
  if (isSingle) return vec4(mix(below.r, isWipe ? 0.0 : 1.0, ink.a), below.gba);
  return isWipe ? Wipe(below, ink.a) : Over(ink, below);
}

void main() {
  if (IsOutside() || texelFetch(_ClipedResult, Texel() / 8, 0).r == 0.0) return;
  vec4 position = texelFetch(_PositionBuffer, Texel(), 0), clip = _MVPMatrix * position;
  if (position.w == 0.0 || !all(lessThanEqual(abs(clip.xyz), vec3(clip.w)))) return;
  vec2 uv = clip.xy / clip.w * 0.5 + 0.5, place = Fit(uv, _Params.xy, _Params2.xy);
  if (place != clamp(place, 0.0, 1.0)) return;
  vec4 ink = textureLod(_ColorBuffer, place, 0.0) * _Color;
  if (ink.a <= 0.0 || IsHidden(uv, Flatten(clip).z)) return;
  imageStore(_RWColorBuffer, Texel(), Blend(texelFetch(_PreviousColorBuffer, Texel(), 0), ink));
}
