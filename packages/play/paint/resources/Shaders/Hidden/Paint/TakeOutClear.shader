# _MainTex is a painting with new stamps, and _Before the same without them. Where it was clear, the device has blended
# its colour into the stamps: that share is taken out.
shader "Hidden/Paint/TakeOutClear"
property texture _MainTex clear
property texture _Before clear
pass "Draw"
depth Always off
cull Off
vertex:
void main() { gl_Position = vec4(inPosition.xy, 0.0, 1.0); }
fragment:
uniform sampler2D _MainTex, _Before;
out vec4 color;
// What can be seen of a pixel: its colour times its alpha, and its alpha.
vec4 Seen(ivec2 texel) {
  texel = clamp(texel, ivec2(0), textureSize(_MainTex, 0) - 1);
  vec4 after = texelFetch(_MainTex, texel, 0);
  return vec4(after.rgb - texelFetch(_Before, texel, 0).rgb * (1.0 - after.a), after.a);
}
void main() {
  ivec2 texel = ivec2(gl_FragCoord.xy);
  vec4 seen = Seen(texel);
  float alpha = seen.a;
  // A clear pixel takes the colour beside it, since filtering mixes it into the edge there.
  for (int i = 0; i < 9 && alpha == 0.0; ++i) seen += Seen(texel + ivec2(i % 3, i / 3) - 1);
  if (seen.a == 0.0) discard;
  color = vec4(seen.rgb / seen.a, alpha);
}
