# Red is the density of the clouds, green and blue the direction of a vortex, alpha its strength.
shader "Hidden/UniverseSimulator/Atmosphere"
shared:
#include "Corvane/FullScreen.glsl"
uniform sampler2D _AtmosphereTemp;
uniform vec4 _Params;

pass "In"
# "_Params" places the piece in the map and "_Params3" in the brush, whose red times alpha is its pressure.
depth Always off
cull Off
vertex:
fragment:
uniform sampler2D _Brush;
uniform vec4 _Params2, _Params3;
out vec4 air;
void main() {
  vec2 inBrush = uv * _Params3.xy + _Params3.zw;
  vec4 brush = texture(_Brush, inBrush), before = texture(_AtmosphereTemp, uv * _Params.xy + _Params.zw);
  float pressure = brush.r * brush.a;
  vec3 vortex = vec3(1.0 - 2.0 * inBrush.y, 2.0 * inBrush.x - 1.0, 1.0);
  air = vec4(max(before.r - pressure * _Params2.x, 0.0), mix(before.gba, vortex, min(pressure * _Params2.y, 1.0)));
}

pass "Out"
depth Always off
cull Off
vertex:
fragment:
out vec4 air;
void main() {
  vec4 before = texture(_AtmosphereTemp, uv);
  float left = max(before.a - _Params.y, 0.0) / max(before.a, 1e-6);
  air = vec4(min(before.r + _Params.x, 1.0), before.gba * left);
}
