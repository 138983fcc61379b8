# Shows a sprite's place filled with a drawing surface in place of the sprite's own picture. The surface holds colours
# that are multiplied by their alpha.
shader "Kestrum/DrawTexture"
queue Transparent
property color _Color 1 1 1 1
property texture render_texture clear
property texture _MainTex white
pass "Draw"
blend One OneMinusSrcAlpha One OneMinusSrcAlpha
cull Off
depth LessEqual off
vertex:
out vec2 place;
void main() {
  place = inUV0.xy;
  gl_Position = ObjectToClip(inPosition.xyz);
}
fragment:
uniform vec4 _Color;
uniform sampler2D render_texture;
in vec2 place;
out vec4 color;
void main() { color = texture(render_texture, place) * vec4(_Color.rgb * _Color.a, _Color.a); }
