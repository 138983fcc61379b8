// What stands in a light's way: its shadows and its cookie.
#include "Corvane/LightTables.glsl"

#if defined(HARD_SHADOW) || defined(SOFT_SHADOW)

#ifdef LEGACY_SHADOWMAPS
uniform sampler2DShadow _Shadowmaps;
float CompareShadow(vec2 uv, float atlas, float depth) { return texture(_Shadowmaps, vec3(uv, depth)); }
#else
uniform sampler2DArrayShadow _Shadowmaps;
float CompareShadow(vec2 uv, float atlas, float depth) { return texture(_Shadowmaps, vec4(uv, atlas, depth)); }
#endif
float ShadowAtlasSize() { return float(textureSize(_Shadowmaps, 0).x); }

#ifdef SOFT_SHADOW
const float kShadowSpread = 2.5;
// A cubic B-spline over 4 x 4 texels, from four bilinear comparisons.
float FilterShadow(vec3 place, float atlas) {
  float size = ShadowAtlasSize();
  vec2 texel = place.xy * size - 0.5, f = fract(texel), g = 1.0 - f, middle = texel - f + 0.5;
  vec2 w0 = g * g * g / 6.0, w1 = 2.0 / 3.0 - f * f * (1.0 - 0.5 * f), w3 = f * f * f / 6.0, upper = 1.0 - w0 - w1;
  vec2 a = (middle - w0 / (w0 + w1)) / size, b = (middle + 1.0 + w3 / upper) / size;
  return mix(mix(CompareShadow(a, atlas, place.z), CompareShadow(vec2(b.x, a.y), atlas, place.z), upper.x),
             mix(CompareShadow(vec2(a.x, b.y), atlas, place.z), CompareShadow(b, atlas, place.z), upper.x), upper.y);
}
#else
const float kShadowSpread = 1.0;
float FilterShadow(vec3 place, float atlas) { return CompareShadow(place.xy, atlas, place.z); }
#endif

// The pass gives the normal bias in units for a directional light, in half texels at its range for a spot light, and
// in texels for a point light.
float NormalOffset(int slot, int record, vec3 position) {
  vec4 light = LightPosition(slot);
  float bias = _ShadowParams[record].z, away = distance(position, light.xyz);
  if (light.w == 0.0) return bias;
  if (LightAttenuation(slot).z != 0.0) return bias * 2.0 * away / light.w * kShadowSpread;
  mat4 rows = transpose(_ShadowMatrices[record]);
  return bias * away / (length(cross(rows[0].xyz, rows[3].xyz)) * ShadowAtlasSize()) * kShadowSpread;
}

float RecordedShadow(int slot, int record, vec3 position, vec3 normal) {
  vec4 sphere = _ShadowSpheres[record], params = _ShadowParams[record];
  vec4 place = _ShadowMatrices[record] * vec4(position + normal * NormalOffset(slot, record, position), 1.0);
  float fade = clamp(SquaredDistance(position, _WorldSpaceCameraPos.xyz) * _LightingParams.y + _LightingParams.z, 0.0, 1.0);
  float lit = mix(1.0, FilterShadow(place.xyz / place.w, params.x), params.w * (1.0 - fade));
  return place.w > 0.0 && SquaredDistance(position, sphere.xyz) < Square(sphere.w) ? lit : 1.0;
}

int CubeFace(vec3 d) {
  vec3 size = abs(d);
  if (size.z >= size.x && size.z >= size.y) return d.z < 0.0 ? 5 : 4;
  return size.y > size.x ? (d.y < 0.0 ? 3 : 2) : (d.x < 0.0 ? 1 : 0);
}

// The first cascade that holds the place, with a margin for the filter; else the last.
int FindCascade(int first, int count, vec3 position) {
  int found = count - 1;
  for (int i = 2; i >= 0; --i) {
    vec4 sphere = _ShadowSpheres[min(first + i, MAX_LIGHTS_COUNT - 1)];
    if (i < found && SquaredDistance(position, sphere.xyz) < Square(sphere.w * 0.96)) found = i;
  }
  return found;
}

// From 0 in the light's full shadow to 1 outside it. The normal may be zero, as in the air.
float LightShadow(int slot, vec3 position, vec3 normal) {
  int record = LightFirstShadow(slot), count = LightShadowCount(slot);
  if (count == 0) return 1.0;
  vec4 light = LightPosition(slot);
  if (light.w == 0.0) record += FindCascade(record, count, position);
  else if (LightAttenuation(slot).z == 0.0) record += CubeFace(position - light.xyz);
  return RecordedShadow(slot, record, position, normal);
}

#else
float LightShadow(int slot, vec3 position, vec3 normal) { return 1.0; }
#endif

#ifdef LIGHT_COOKIE
uniform sampler2DArray _LightCookiesAltas;
// The colour that the light's cookie lets through. A directional light's repeats; all are upright as the light sees them.
vec3 LightCookie(int slot, vec3 position) {
  int cookie = LightCookieIndex(slot);
  if (cookie >= MAX_LIGHTS_COUNT) return vec3(1.0);
  vec4 place = _LightCookieMatrices[cookie] * vec4(position, 1.0), tile = _LightCoookieParams[cookie];
  vec2 uv = LightPosition(slot).w == 0.0 ? fract(place.xy) : vec2(1.0 - place.x / place.w, place.y / place.w);
  float margin = 0.5 / float(textureSize(_LightCookiesAltas, 0).x);
  return textureLod(_LightCookiesAltas, vec3(tile.yz + clamp(uv * tile.w, margin, tile.w - margin), tile.x), 0.0).rgb;
}
#else
vec3 LightCookie(int slot, vec3 position) { return vec3(1.0); }
#endif
