# A temporal upscaler. Each output pixel is rebuilt from the texels around it by a filter that follows edges, and mixed
# with what the same surface showed in the frame before, as far as that is still believable.
shader "Hidden/Corvane/SGSR"
shared:
#include "Corvane/Common.glsl"
#include "Corvane/FullScreen.glsl"
uniform vec4 _SGSRResolution;  // the sizes of the source and of the output
uniform vec4 _SGSRParams;      // the tangent of half the view's width, the leeway of a still history, the jitter
uniform sampler2D _CameraMotionTexture;
vec4 Texel(sampler2D source, ivec2 at) { return texelFetch(source, clamp(at, ivec2(0), ivec2(_SGSRResolution.xy) - 1), 0); }

pass "Convert"
# Writes 1 where a nearer surface moves over a farther one, whose history may show the wrong one of the two.
depth Always off
cull Off
vertex:
fragment:
uniform sampler2D _CameraDepthTexture;
out vec4 doubt;
void main() {
  ivec2 here = ivec2(uv * _SGSRResolution.xy), nearest = here, farthest = here;
  float least = Texel(_CameraDepthTexture, here).r, most = least;
  for (int i = 0; i < 4; ++i) {
    ivec2 at = here + ivec2(i & 1, i >> 1) * 2 - 1;
    float depth = Texel(_CameraDepthTexture, at).r;
    if (depth < least) least = depth, nearest = at;
    if (depth > most) most = depth, farthest = at;
  }
  // A slanted surface steps by some texel widths too.
  float texelWidth = 2.0 * _SGSRParams.x * EyeDepth(least) / _SGSRResolution.x;
  float apart = smoothstep(4.0, 8.0, (EyeDepth(most) - EyeDepth(least)) / texelWidth);
  vec2 sliding = (Texel(_CameraMotionTexture, nearest).xy - Texel(_CameraMotionTexture, farthest).xy) * _SGSRResolution.zw;
  doubt = vec4(apart * min(length(sliding), 1.0));
}

pass "Upscale"
depth Always off
cull Off
variants _ _SGSR_FULL
vertex:
fragment:
uniform sampler2D _SGSRCurrent, _SGSRPrevious, _SGSRDepthTexture;
out vec4 color;
vec4 texels[16];  // four rows of four around the pixel

bool IsRead(int i) {
#ifdef _SGSR_FULL
  return true;
#else
  return i != 0 && i != 3 && i != 12 && i != 15;
#endif
}

// Returns the direction across the edge among the texels. Its length says how clearly there is one, from 0 to 1.
vec2 FindEdge() {
  vec3 tensor = vec3(0.0);
  for (int k = 0; k < 4; ++k) {
    int i = 5 + (k & 1) + 4 * (k >> 1);
    vec3 x = texels[i + 1].rgb - texels[i - 1].rgb, y = texels[i + 4].rgb - texels[i - 4].rgb;
    tensor += vec3(dot(x, x), dot(y, y), dot(x, y));
  }
  vec2 doubled = vec2(tensor.x - tensor.y, 2.0 * tensor.z);
  float angle = 0.5 * atan(doubled.y, doubled.x + 1e-9);
  return vec2(cos(angle), sin(angle)) * length(doubled) / (tensor.x + tensor.y + 1e-4);
}

// A polynomial near the Lanczos window of two lobes, of the squared distance.
float Lanczos(float squared) {
  squared = min(squared, 4.0);
  float lobes = 0.4 * squared - 1.0, window = 0.25 * squared - 1.0;
  return (1.5625 * lobes * lobes - 0.5625) * window * window;
}

// `within` is the pixel's place between the four inner texels. Along an edge the filter reaches farther.
vec4 Rebuild(vec2 within) {
  vec2 edge = FindEdge(), along = vec2(-edge.y, edge.x);
  vec4 sum = vec4(0.0);
  float total = 0.0;
  for (int i = 0; i < 16; ++i) {
    if (!IsRead(i)) continue;
    vec2 offset = vec2(i & 3, i >> 2) - 1.0 - within;
    float weight = Lanczos(dot(offset, offset) - 0.8 * dot(offset, along) * dot(offset, along));
    sum += texels[i] * weight;
    total += weight;
  }
  return sum / total;
}

vec4 ReadHistory(vec2 at) {
#ifdef _SGSR_FULL
  // A Catmull-Rom filter from nine bilinear reads, since bilinear ones alone blur a little more in every frame.
  vec2 place = at * _SGSRResolution.zw - 0.5, t = fract(place), first = floor(place) + 0.5;
  vec2 before = -0.5 * t * (1.0 - t) * (1.0 - t), after = -0.5 * t * t * (1.0 - t), middle = 1.0 - before - after;
  vec2 weights[3] = vec2[](before, middle, after);
  vec2 places[3] = vec2[](first - 1.0, first + t * (0.5 + t * (2.0 - 1.5 * t)) / middle, first + 2.0);
  vec4 sum = vec4(0.0);
  for (int i = 0; i < 9; ++i) {
    vec2 read = vec2(places[i % 3].x, places[i / 3].y) / _SGSRResolution.zw;
    sum += textureLod(_SGSRPrevious, read, 0.0) * weights[i % 3].x * weights[i / 3].y;
  }
  return sum;
#else
  return textureLod(_SGSRPrevious, at, 0.0);
#endif
}

void main() {
  vec2 jitter = _SGSRParams.zw / _SGSRResolution.zw * (engine_OrthoParams.w - 0.5);
  vec2 place = (uv + jitter) * _SGSRResolution.xy - 0.5, within = fract(place);
  for (int i = 0; i < 16; ++i) {
    if (IsRead(i)) texels[i] = Texel(_SGSRCurrent, ivec2(floor(place)) + ivec2(i & 3, i >> 2) - 1);
  }
  vec4 least = min(min(texels[5], texels[6]), min(texels[9], texels[10]));
  vec4 most = max(max(texels[5], texels[6]), max(texels[9], texels[10]));
  vec4 now = clamp(Rebuild(within), least, most);

  // The history may differ from the new colour within what the texels around allow, and less where it is in doubt.
  vec2 before = uv - texture(_CameraMotionTexture, uv).xy;
  float doubt = before == clamp(before, 0.0, 1.0) ? texture(_SGSRDepthTexture, uv).r : 1.0;
  vec4 leeway = (most - least) * 0.25 * mix(_SGSRParams.y, 1.0, doubt);
  vec4 history = clamp(ReadHistory(before), max(least, now - leeway), min(most, now + leeway));

  // A pixel on which a texel falls learns most from this frame.
  vec2 miss = min(within, 1.0 - within) * _SGSRResolution.zw / _SGSRResolution.xy;
  float share = mix(0.1, 0.5, exp(-3.0 * dot(miss, miss)));
  color = mix(history, now, mix(share, 1.0, doubt));
}

include "Corvane/CopyColor.pass"
