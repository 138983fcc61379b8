// For passes that rework _MainTex over their whole target.
#ifdef VERTEX_STAGE
out vec2 uv;
void CoverTarget() {
  uv = inUV0.xy;
  gl_Position = vec4(inPosition.xy, 0.0, 1.0);
}
#else
uniform sampler2D _MainTex, _BlurTex;
uniform vec4 _MainTex_TexelSize;
in vec2 uv;
out vec4 color;
// Adds the picture at `texels` to either side.
vec4 BothSides(vec2 texels) {
  vec2 way = texels * _MainTex_TexelSize.xy;
  return texture(_MainTex, uv + way) + texture(_MainTex, uv - way);
}
vec4 Bell(vec2 texels) { return (texture(_MainTex, uv) * 6.0 + BothSides(texels) * 4.0 + BothSides(texels * 2.0)) / 16.0; }
#endif
