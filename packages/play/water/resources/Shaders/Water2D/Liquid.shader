# Turns the picture of the drops into one liquid, through which the background is seen bent. It covers the whole view,
# whatever the size of its quad, in whose plane the water lies, and leaves alone where there is no liquid.
shader "Water2D/Liquid"
queue Transparent
property texture _MainTex clear
property texture _BackgroundTex black
pass "Draw"
blend One OneMinusSrcAlpha
depth LessEqual off
cull Off
vertex:
out vec2 uv;
void main() {
  uv = inUV0.xy;
  vec4 middle = ObjectToClip(vec3(0.0));
  vec4 right = ObjectToClip(vec3(1.0, 0.0, 0.0)) - middle, up = ObjectToClip(vec3(0.0, 1.0, 0.0)) - middle;
  // The depth of the quad's plane, from its place in the view.
  vec3 plane = vec3(middle.z, right.z, up.z) * inverse(mat3(middle.xyw, right.xyw, up.xyw));
  gl_Position = vec4(uv * 2.0 - 1.0, dot(plane, vec3(uv * 2.0 - 1.0, 1.0)), 1.0);
}
fragment:
uniform sampler2D _MainTex, _BackgroundTex;
uniform vec4 _fresnels[10];
uniform float _cutoffs[10], _multipliers[10];
in vec2 uv;
out vec4 color;
void main() {
  vec2 texel = 0.75 / vec2(textureSize(_MainTex, 0));
  vec4 left = texture(_MainTex, uv - vec2(texel.x, 0.0)), right = texture(_MainTex, uv + vec2(texel.x, 0.0));
  vec4 below = texture(_MainTex, uv - vec2(0.0, texel.y)), above = texture(_MainTex, uv + vec2(0.0, texel.y));
  vec4 drops = (left + right + below + above) * 0.25;
  float depth = drops.a - _cutoffs[0];
  if (depth <= 0.0) discard;
  vec2 slope = vec2(right.a - left.a, above.a - below.a);
  vec3 tint = drops.rgb / max(drops.a, 0.01) * _multipliers[0];
  float clearness = 1.0 - _multipliers[0];
  // What is seen through the water may have moved since that picture was taken, which tells only how slopes bend it.
  vec3 bending = texture(_BackgroundTex, uv + slope * 0.03).rgb - texture(_BackgroundTex, uv).rgb;
  float rim = (1.0 - smoothstep(0.1, 0.3, depth)) * _fresnels[0].a;
  color = vec4(mix(tint + bending * clearness, _fresnels[0].rgb, rim), 1.0 - clearness * (1.0 - rim)) *
          smoothstep(0.0, 0.06, depth);
}
