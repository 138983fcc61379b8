# Shows the fog on a mesh that lies over the map, and hides ponds and shadows below it. What stands out of it is seen.
shader "PlaneFog/Cover"
queue 2999
shared:
#ifdef VERTEX_STAGE
out vec3 world;
void Place() {
  world = ObjectToWorld(inPosition.xyz);
  gl_Position = ObjectToClip(inPosition.xyz);
}
#else
#include "PlaneFog/Fog.glsl"
in vec3 world;
#endif

pass "Draw"
blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
depth LessEqual off
cull Off
variants _ _PLANE_FOG
vertex:
void main() { Place(); }
fragment:
out vec4 color;
void main() { color = PlaneFogAt(world); }

pass "Hide"
# Keeps off the transparent things below that are drawn later. Where the fog fades, they do so grain by grain; with a
# queue before this one they do it smoothly.
colors 0
cull Off
variants _ _PLANE_FOG
vertex:
void main() { Place(); }
fragment:
void main() {
  float grain = fract(dot(floor(gl_FragCoord.xy), vec2(0.7549, 0.5698)));
  if (PlaneFogAt(world).a <= grain * _PlaneFogColor.a) discard;
}
