shader "Hidden/Corvane/Voxel"

pass "Cut"
# The near plane cuts the mesh open: where the nearest face is seen from behind, the plane lies inside.
cull Off
vertex:
uniform mat4 _MVPMatrix;
void main() { gl_Position = _MVPMatrix * vec4(inPosition.xyz, 1.0); }
fragment:
out vec4 inside;
void main() { inside = vec4(gl_FrontFacing ? 0.0 : 1.0); }

pass "Store"
# Writes the cut into the slice's red channel and leaves the others.
depth Always off
cull Off
colors R
vertex:
#include "Corvane/FullScreen.glsl"
fragment:
#include "Corvane/FullScreen.glsl"
uniform sampler2D _SourceTexture;
out vec4 voxel;
void main() { voxel = texture(_SourceTexture, uv); }
