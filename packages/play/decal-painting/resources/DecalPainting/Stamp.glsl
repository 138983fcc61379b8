// The mesh as a decal's projector sees it, with _MainTex in the middle of the projector's picture.
#ifdef VERTEX_STAGE
uniform mat4 _TempVPMatrix;
out vec2 uv;
void Project() {
  uv = inUV0.xy;
  gl_Position = _TempVPMatrix * vec4(ObjectToWorld(inPosition.xyz), 1.0);
}
#else
#include "Paint/Fit.glsl"
#include "Paint/Once.glsl"
uniform sampler2D _MainTex;
uniform vec4 _Color, _TempResolution;
in vec2 uv;
vec4 Picture() {
  vec2 place = Fit(gl_FragCoord.xy * _TempResolution.xy, _TempResolution.zw, vec2(textureSize(_MainTex, 0)));
  return place == clamp(place, 0.0, 1.0) ? Once(_MainTex, place) : vec4(0.0);
}
#endif
