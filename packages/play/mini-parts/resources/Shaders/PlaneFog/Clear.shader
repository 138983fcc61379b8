# Takes eight circles out of the fog. Their radii are shares of half the map's side.
shader "PlaneFog/Clear"
property texture _MainTex white
pass "Draw"
depth Always off
cull Off
vertex:
out vec2 uv;
void main() { uv = inUV0.xy; gl_Position = vec4(inPosition.xy, 0.0, 1.0); }
fragment:
uniform sampler2D _MainTex;
in vec2 uv;
out vec4 color;
uniform vec4 _PFCenters[4], _PFRadiuses[4];
float Remains(vec2 center, vec2 radii) {
  return smoothstep(0.0, max(radii.y, 1e-5), 2.0 * distance(uv, center) - radii.x);
}
void main() {
  float fog = texture(_MainTex, uv).r;
  for (int i = 0; i < 4; ++i)
    fog = min(fog, min(Remains(_PFCenters[i].xy, _PFRadiuses[i].xy), Remains(_PFCenters[i].zw, _PFRadiuses[i].zw)));
  color = vec4(fog);
}
