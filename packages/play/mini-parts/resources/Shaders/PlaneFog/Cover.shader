# Shows the fog on a mesh that lies over the map, and over ponds and shadows on it.
shader "PlaneFog/Cover"
queue Overlay
pass "Draw"
blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
depth LessEqual off
cull Off
variants _ _PLANE_FOG
vertex:
out vec3 world;
void main() {
  world = ObjectToWorld(inPosition.xyz);
  gl_Position = ObjectToClip(inPosition.xyz);
}
fragment:
#include "PlaneFog/Fog.glsl"
in vec3 world;
out vec4 color;
void main() { color = PlaneFogAt(world); }
