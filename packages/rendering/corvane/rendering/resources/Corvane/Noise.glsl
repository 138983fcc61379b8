// A kernel that fills a texture with the function NOISE on AXES axes. Flat noise lies in the plane z = 0.
// Each function takes a place in cells and the number of cells after which it repeats, and gives 0 to 1.
uniform vec4 _NoiseGenParams;   // the cells across the texture
uniform vec4 _NoiseGenParams1;  // dither, smoothness, Hurst exponent, layers
const vec3 USED = vec3(1.0, 1.0, float(AXES - 2));

// Three numbers from 0 to 1 that belong to the point of the lattice.
vec3 Hash(vec3 point) {
  uvec3 p = uvec3(ivec3(point));
  uint h = p.x * 0x9E3779B1u + p.y * 0x85EBCA77u + p.z * 0xC2B2AE3Du;
  uvec3 v = h + uvec3(0x1234567u, 0x89ABCDEu, 0xF0F1F2Fu);
  v = (v ^ (v >> 16)) * 0x7FEB352Du;
  v = (v ^ (v >> 15)) * 0x846CA68Bu;
  return vec3((v ^ (v >> 16)) >> 8) / 16777216.0;
}
// Each period has a pattern of its own, so that the layers of a sum differ.
vec3 Hash(vec3 point, vec3 period) { return Hash(floor(mod(point + 0.5, period)) + period * 7.0); }
vec3 ToDirection(vec3 hash) {
  float z = (hash.y * 2.0 - 1.0) * USED.z, angle = hash.x * 6.2831853;
  return vec3(vec2(cos(angle), sin(angle)) * sqrt(1.0 - z * z), z);
}

// Blends what the corners of the cell hold: a height each, or a slope.
float BlendCorners(vec3 p, vec3 period, bool slopes) {
  vec3 t = fract(p), eased = t * t * t * (t * (t * 6.0 - 15.0) + 10.0);
  float sum = 0.0;
  for (int i = 0; i < 1 << AXES; ++i) {
    vec3 corner = vec3(i & 1, (i >> 1) & 1, i >> 2), weight = mix(1.0 - eased, eased, corner);
    vec3 hash = Hash(floor(p) + corner, period);
    sum += weight.x * weight.y * weight.z * (slopes ? dot(ToDirection(hash), t - corner) : hash.x);
  }
  return sum;
}
float Value(vec3 p, vec3 period) { return BlendCorners(p, period, false); }
float Gradient(vec3 p, vec3 period) { return 0.5 + BlendCorners(p, period, true) / sqrt(float(AXES)); }

// The distance to the nearest of the points that lie one in each cell.
float Voronoi(vec3 p, vec3 period) {
  float nearest = 8.0, rounding = _NoiseGenParams1.y * 0.5;
  for (int i = 0; i < (AXES == 2 ? 9 : 27); ++i) {
    vec3 cell = floor(p) + vec3(i % 3 - 1, i / 3 % 3 - 1, i / 9 - 1) * USED;
    float away = distance(p, cell + Hash(cell, period) * USED);
    float tie = max(rounding - abs(away - nearest), 0.0) / rounding;
    nearest = min(nearest, away) - tie * tie * rounding * 0.25;
  }
  return clamp(nearest, 0.0, 1.0);
}

// Sums the slopes of the corners of the triangle or tetrahedron around the place.
float Simplex(vec3 p, vec3 period) {
  const float n = float(AXES), skew = (sqrt(n + 1.0) - 1.0) / n, unskew = (1.0 - inversesqrt(n + 1.0)) / n;
  vec3 skewed = p + dot(p, USED) * skew * USED, t = mix(vec3(-1.0), fract(skewed), USED);
  // The way through the corners takes the axes in the order of the place's share along them.
  vec3 ahead = step(t.yzx, t);
  ahead.z = float(t.z > t.x);
  vec3 turn = 1.0 - ahead + ahead.zxy;
  float sum = 0.0;
  for (int i = 0; i <= AXES; ++i) {
    vec3 corner = floor(skewed) + step(turn + 0.5, vec3(i)), offset = p - corner + dot(corner, USED) * unskew * USED;
    float reach = max(0.5 - dot(offset, offset), 0.0);
    sum += reach * reach * reach * reach * dot(ToDirection(Hash(corner + period * 7.0)), offset);
  }
  return 0.5 + sum * 49.0;
}

vec4 Shade(ivec3 texel, ivec3 size) {
  vec3 place = (vec3(texel) + 0.5) / vec3(size) * USED, cells = _NoiseGenParams.xyz;
  float sum = 0.0, total = 0.0, weight = 1.0;
  for (int layer = 0; layer < int(_NoiseGenParams1.w); ++layer) {
    sum += NOISE(place * cells, cells) * weight;
    total += weight;
    weight *= exp2(-_NoiseGenParams1.z);
    cells *= 2.0;
  }
  return vec4(vec3(mix(clamp(sum / total, 0.0, 1.0), Hash(vec3(texel)).z, _NoiseGenParams1.x)), 1.0);
}

#if AXES == 2
layout(binding = 0, _Output_FORMAT) writeonly uniform highp image2D _Output;
void main() {
  ivec2 texel = ivec2(gl_GlobalInvocationID.xy), size = imageSize(_Output);
  if (all(lessThan(texel, size))) imageStore(_Output, texel, Shade(ivec3(texel, 0), ivec3(size, 1)));
}
#else
layout(binding = 0, _Output3D_FORMAT) writeonly uniform highp image3D _Output3D;
void main() {
  int index = int(gl_GlobalInvocationID.x);
  ivec3 size = imageSize(_Output3D), texel = ivec3(index % size.x, index / size.x % size.y, index / (size.x * size.y));
  if (texel.z < size.z) imageStore(_Output3D, texel, Shade(texel, size));
}
#endif
