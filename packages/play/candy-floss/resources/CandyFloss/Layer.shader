# A layer of floss: fine threads around the axis, where the corners say that it has been wound. Its colour changes from
# its foot to its top.
shader "CandyFloss/Layer"
queue Transparent
property vector _CFS_UVRange 0 1 0 1
property color _CFS_StartColor 1 1 1 1
property color _CFS_EndColor 1 1 1 1
property vector _CFS_Params0 -0.5 0.5 1 0
pass "Draw"
blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
depth LessEqual off
vertex:
uniform vec4 _CFS_UVRange, _CFS_StartColor, _CFS_EndColor, _CFS_Params0;
out vec2 place;
out vec4 tint;
void main() {
  float height = (inPosition.y - _CFS_Params0.x) / (_CFS_Params0.y - _CFS_Params0.x);
  place = mix(_CFS_UVRange.xz, _CFS_UVRange.yw, vec2(height, inUV0.y));
  tint = mix(_CFS_StartColor, _CFS_EndColor, 1.0 / (1.0 + exp(-_CFS_Params0.z * (height - 0.5))));
  tint *= vec4(vec3(0.9 + 0.1 * normalize(NormalToWorld(inNormal)).y), inPosition.w);
  gl_Position = ObjectToClip(inPosition.xyz);
}
fragment:
in vec2 place;
in vec4 tint;
out vec4 color;
void main() {
  float threads = sin(place.x * 130.0 + 4.0 * sin(place.y * 7.0 + place.x * 23.0));
  color = vec4(tint.rgb + 0.04 * threads, tint.a * (0.8 + 0.15 * threads));
}
