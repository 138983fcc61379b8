# A page that is lifted from the right, with a dark fold at its edge, and shows what lies under it.
shader "Fable/Page"
queue Geometry
property float _PageAngle 0
property texture _MainPage1 white
property texture _MainPage2 white
pass "Draw"
cull Off
vertex:
out vec2 place;
void main() {
  place = inPosition.xy + 0.5;
  gl_Position = engine_MatrixVP * vec4(ObjectToWorld(inPosition.xyz), 1.0);
}
fragment:
uniform sampler2D _MainPage1, _MainPage2;
uniform float _PageAngle;
in vec2 place;
out vec4 color;
void main() {
  float edge = 1.0 - _PageAngle;
  vec3 page = place.x < edge ? texture(_MainPage1, vec2(place.x / edge, place.y)).rgb : texture(_MainPage2, place).rgb;
  color = vec4(page * smoothstep(0.0, 0.04, abs(place.x - edge)), 1.0);
}
