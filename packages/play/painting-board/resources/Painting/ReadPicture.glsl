// Reads a picture between its texels. Clear ones, which mostly are black, do not darken those beside them.
vec4 ReadPicture(sampler2D picture, vec2 place) {
  vec2 across = dFdx(place), upwards = dFdy(place);
  vec4 color = Once(picture, place);
  if (color.a == 0.0 || color.a == 1.0) return color;
  vec2 size = vec2(textureSize(picture, 0)), low = floor(place * size - 0.5);
  vec2 share = place * size - 0.5 - low;
  vec4 sum = vec4(0.0);
  for (int i = 0; i < 4; ++i) {
    vec2 corner = vec2(i % 2, i / 2), weight = mix(1.0 - share, share, corner);
    vec2 centre = clamp(low + corner + 0.5, vec2(0.5), size - 0.5) / size;
    vec4 texel = textureGrad(picture, centre, across, upwards);
    sum += vec4(texel.rgb, 1.0) * texel.a * weight.x * weight.y;
  }
  return vec4(sum.rgb / max(sum.a, 1e-6), color.a);
}
