// The mesh as a decal's projector sees it, with _MainTex across the projector's whole picture.
#ifdef VERTEX_STAGE
uniform mat4 _TempVPMatrix;
out vec2 uv;
void Project() {
  uv = inUV0.xy;
  gl_Position = _TempVPMatrix * vec4(ObjectToWorld(inPosition.xyz), 1.0);
}
#else
#include "Paint/Once.glsl"
uniform sampler2D _MainTex;
uniform vec4 _Color, _TempResolution;
in vec2 uv;
vec4 Picture() { return Once(_MainTex, gl_FragCoord.xy * _TempResolution.xy); }
#endif
