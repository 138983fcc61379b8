# Three colours from above to below, a glow around the sun or the moon, and stars at night.
shader "Toybox/Sky"
queue Background
property color _SkyColor 0.4 0.7 0.95 1
property color _MiddleColor 0.8 0.9 1 1
property color _HorizonColor 1 0.9 0.8 1
property color _GlowColor 1 0.9 0.7 1
property vector _GlowFrom -0.4 0.3 1 0
property float _Stars 0
pass "Draw"
depth LessEqual off
cull Off
vertex:
uniform mat4 glstate_matrix_projection, engine_MatrixInvV;
out vec3 direction;
void main() {
  vec4 view = inverse(glstate_matrix_projection) * vec4(inPosition.xy, 1.0, 1.0);
  direction = mat3(engine_MatrixInvV) * (view.xyz / view.w);
  gl_Position = vec4(inPosition.xy, 1.0, 1.0);
}
fragment:
uniform vec4 _SkyColor, _MiddleColor, _HorizonColor, _GlowColor, _GlowFrom;
uniform float _Stars;
in vec3 direction;
out vec4 color;
float Random(vec2 cell) { return fract(sin(dot(cell, vec2(12.9898, 78.233))) * 43758.5453); }
void main() {
  vec3 d = normalize(direction);
  float height = clamp(d.y * 1.9 + 0.05, 0.0, 1.0);
  vec3 sky = mix(mix(_HorizonColor.rgb, _MiddleColor.rgb, smoothstep(0.0, 0.45, height)), _SkyColor.rgb, smoothstep(0.3, 1.0, height));
  float glow = max(dot(d, normalize(_GlowFrom.xyz)), 0.0);
  sky = mix(sky, _GlowColor.rgb, pow(glow, 14.0) * 0.45 + pow(glow, 120.0) * 0.3);
  if (_Stars > 0.0) {
    vec2 at = vec2(d.x / d.z, d.y / d.z) * 26.0, cell = floor(at);
    vec2 star = vec2(Random(cell), Random(cell + 7.0)) * 0.7 + 0.15;
    float size = 0.03 + 0.07 * Random(cell + 3.0);
    float is = step(0.62, Random(cell + 11.0)) * smoothstep(size, size * 0.3, length(at - cell - star));
    sky += vec3(1.0, 0.95, 0.8) * is * _Stars * smoothstep(0.1, 0.35, height);
  }
  color = vec4(sky, 1.0);
}
