// A stamp of the paint managers. `uv` runs across it, `pictureUV` across the main texture.
#ifdef VERTEX_STAGE
uniform vec4 _MainTex_ST;
out vec2 uv, pictureUV;
void Place() {
  uv = inUV0.xy;
  pictureUV = uv * _MainTex_ST.xy + _MainTex_ST.zw;
  gl_Position = ObjectToClip(inPosition.xyz);
}
#else
#include "Paint/Once.glsl"
uniform sampler2D _MainTex, _Brush;
uniform vec4 _Color, _Tiles;
in vec2 uv, pictureUV;
vec4 Picture() { return Tiled(_MainTex, pictureUV, _Tiles.xy); }
float Shape() { return Once(_Brush, uv).a; }
#endif
