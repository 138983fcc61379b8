// Both stages of a surface that is its texture times its colour times the corners' colours.
#ifdef VERTEX_STAGE
uniform vec4 _MainTex_ST, _Color;
out vec2 uv;
out vec4 tint;
void main() {
  uv = inUV0.xy * _MainTex_ST.xy + _MainTex_ST.zw;
  tint = inColor * _Color;
  gl_Position = ObjectToClip(inPosition.xyz);
}
#else
uniform sampler2D _MainTex;
in vec2 uv;
in vec4 tint;
out vec4 color;
void main() { color = texture(_MainTex, uv) * tint; }
#endif
