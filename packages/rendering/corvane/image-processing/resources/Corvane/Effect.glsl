// What the fragment stages of the post effects share.
#include "Corvane/FullScreen.glsl"
uniform sampler2D _SourceTexture;
out vec4 color;

float Luminance(vec3 c) { return dot(c, vec3(0.2126, 0.7152, 0.0722)); }
float Largest(vec3 c) { return max(c.r, max(c.g, c.b)); }
vec3 GammaToLinear(vec3 c) {
  return mix(pow(max(c + 0.055, 1e-6) / 1.055, vec3(2.4)), c / 12.92, lessThan(c, vec3(0.04045)));
}
vec3 LinearToGamma(vec3 c) {
  return mix(1.055 * pow(max(c, 1e-6), vec3(1.0 / 2.4)) - 0.055, c * 12.92, lessThan(c, vec3(0.0031308)));
}

// One texel; beyond the border it is the nearest.
vec4 Texel(sampler2D image, ivec2 place) {
  return texelFetch(image, clamp(place, ivec2(0), textureSize(image, 0) - 1), 0);
}
// A bilinear read, whatever the texture's filter. Every second effect reads a texture with point filtering.
vec4 Bilinear(sampler2D image, vec2 at) {
  vec2 place = at * vec2(textureSize(image, 0)) - 0.5, share = fract(place);
  ivec2 low = ivec2(floor(place));
  return mix(mix(Texel(image, low), Texel(image, low + ivec2(1, 0)), share.x),
             mix(Texel(image, low + ivec2(0, 1)), Texel(image, low + 1), share.x), share.y);
}
// Reads the texture of a TextureCurve at a time from 0 to 1.
float Curve(sampler2D curve, float time) {
  float texels = float(textureSize(curve, 0).x);
  return textureLod(curve, vec2((time * (texels - 1.0) + 0.5) / texels, 0.5), 0.0).r;
}
