// Lays ink over the painting, of which _Below is a copy. The device's own blending would mix in the colour that clear
// places have, and soft edges would come out dark.
uniform sampler2D _Below;
vec4 Over(vec4 ink) {
  vec4 below = texelFetch(_Below, ivec2(gl_FragCoord.xy), 0);
  float alpha = ink.a + below.a * (1.0 - ink.a);
  return alpha == 0.0 ? below : vec4(mix(below.rgb, ink.rgb, ink.a / alpha), alpha);
}
