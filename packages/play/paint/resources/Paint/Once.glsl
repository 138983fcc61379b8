// Reads a picture that is drawn once, at a place from 0 to 1. Its one side does not show along the other, as it would in
// textures that repeat.
vec4 Once(sampler2D picture, vec2 place) {
  vec2 border = 0.5 / vec2(textureSize(picture, 0));
  return texture(picture, clamp(place, border, 1.0 - border));
}
