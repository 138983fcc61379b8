// Lays ink over a colour that may be clear. What stays clear takes the ink's colour, since filtering mixes it into the
// edge beside it.
vec4 Over(vec4 ink, vec4 below) {
  float left = below.a * (1.0 - ink.a), alpha = ink.a + left;
  return vec4(mix(ink.rgb, below.rgb, left / max(alpha, 1e-6)), alpha);
}
