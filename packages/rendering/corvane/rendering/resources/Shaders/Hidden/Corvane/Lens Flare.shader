# Adds one round flare. Where the camera has a depth texture, what stands in front of the flare's middle hides it.
shader "Hidden/Corvane/Lens Flare"

pass "Flare"
blend One One Zero One
depth Always off
cull Off
vertex:
uniform vec4 _FlareData0;
out vec2 place;
void main() {
  place = (inPosition.xy - _FlareData0.xy) / _FlareData0.zw;
  gl_Position = vec4(inPosition.xy, 0.0, 1.0);
}
fragment:
uniform sampler2D _FlareTex, _CameraDepthTexture;
uniform vec4 _FlareColorValue, _FlareData0, _FlareData1;
in vec2 place;
out vec4 color;
void main() {
  float seen = step(min(_FlareData1.x, 1.0), texture(_CameraDepthTexture, _FlareData0.xy * 0.5 + 0.5).r);
  float glow = max(1.0 - length(place), 0.0);
  color = texture(_FlareTex, place * 0.5 + 0.5) * _FlareColorValue * (glow * glow * seen);
}
