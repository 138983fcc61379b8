// A stamp of the paint managers. `uv` runs across it, `place` across the painting.
#ifdef VERTEX_STAGE
out vec2 uv, place;
void Place() {
  uv = inUV0.xy;
  place = inPosition.xy;
  gl_Position = ObjectToClip(inPosition.xyz);
}
#else
#include "Paint/Once.glsl"
uniform sampler2D _MainTex, _Brush;
uniform vec4 _Color, _Tiles;
in vec2 uv, place;
// The part of the picture that belongs where the stamp lands.
vec4 Picture() { return Tiled(_MainTex, place * _Tiles.xy, _Tiles.xy); }
float Shape() { return Once(_Brush, uv).a; }
#endif
