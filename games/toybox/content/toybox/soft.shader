# Toys in soft light: round shading, a warm sun, a bright edge, and haze in the distance.
# A corner's alpha says how much light it needs; below 1 it glows by itself.
shader "Toybox/Soft"
queue Geometry
property color _Tint 1 1 1 1
property color _Sky 0.75 0.86 1 1
property color _Ground 0.86 0.72 0.6 1
property color _Haze 1 0.9 0.8 1
property float _HazeStart 14
property float _HazeEnd 70
pass "Forward"
tag LightMode Forward
vertex:
uniform vec4 _Tint;
out vec3 normal, position;
out vec4 tint;
void main() {
  tint = inColor * _Tint;
  normal = NormalToWorld(inNormal);
  position = ObjectToWorld(inPosition.xyz);
  gl_Position = engine_MatrixVP * vec4(position, 1.0);
}
fragment:
uniform vec4 _Sky, _Ground, _Haze;
uniform float _HazeStart, _HazeEnd;
uniform vec4 engine_LightPosition[8], engine_LightColor[8];
uniform int engine_LightCount;
uniform mat4 engine_MatrixInvV;
in vec3 normal, position;
in vec4 tint;
out vec4 color;
void main() {
  vec3 n = normalize(normal), eye = engine_MatrixInvV[3].xyz - position, v = normalize(eye);
  vec3 light = mix(_Ground.rgb, _Sky.rgb, n.y * 0.5 + 0.5) * 0.52, shine = vec3(0.0);
  for (int i = 0; i < engine_LightCount; ++i) {
    vec3 to = engine_LightPosition[i].xyz - position * engine_LightPosition[i].w;
    float fade = max(1.0 - dot(to, to) * engine_LightColor[i].a * engine_LightPosition[i].w, 0.0);
    to = normalize(to);
    float around = dot(n, to) * 0.5 + 0.5;
    light += engine_LightColor[i].rgb * around * around * fade * fade;
    shine += engine_LightColor[i].rgb * pow(max(dot(n, normalize(to + v)), 0.0), 40.0) * 0.12 * fade;
  }
  float edge = pow(1.0 - max(dot(n, v), 0.0), 3.0);
  vec3 lit = tint.rgb * light + shine + _Sky.rgb * edge * 0.22;
  lit = mix(tint.rgb, lit, tint.a);
  float haze = clamp((length(eye) - _HazeStart) / (_HazeEnd - _HazeStart), 0.0, 1.0);
  color = vec4(mix(lit, _Haze.rgb, haze * haze * (3.0 - 2.0 * haze) * tint.a), 1.0);
}
