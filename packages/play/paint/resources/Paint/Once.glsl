// Reads a picture that is laid `times` over an area which begins at 0. Its one side does not show along the other at
// the area's edges, as it would in textures that repeat.
vec4 Tiled(sampler2D picture, vec2 place, vec2 times) {
  vec2 border = 0.5 / vec2(textureSize(picture, 0));
  return texture(picture, clamp(place, min(times, 0.0) + border, max(times, 0.0) - border));
}
vec4 Once(sampler2D picture, vec2 place) { return Tiled(picture, place, vec2(1.0)); }
