// The whole vertex stage of a full-screen draw, and what the fragment stage gets from it: `uv` runs from 0 to 1 across
// the whole draw, and `bufferUV` is the same place in the rectangle that the draw was given.
#ifdef VERTEX_STAGE
uniform mat4 _FSProjectionMatrix;
uniform vec4 _FSGlobalST, _FSLocalST;
out vec2 uv, bufferUV;
void main() {
  uv = inUV0.xy * _FSLocalST.xy + _FSLocalST.zw;
  bufferUV = inUV0.xy * _FSGlobalST.xy + _FSGlobalST.zw;
  gl_Position = _FSProjectionMatrix * vec4(inPosition.xyz, 1.0);
}
#else
in vec2 uv, bufferUV;
#endif
