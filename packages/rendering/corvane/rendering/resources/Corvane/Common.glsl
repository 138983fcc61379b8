// What the pipeline tells every shader about the camera and the frame, for both stages. View space looks along -z.
uniform vec4 _WorldSpaceCameraPos;
uniform vec4 _ScreenParams;       // the render size, and 1 + 1 / that
uniform vec4 _ZBufferParams;
uniform vec4 _ProjectionParams;   // -1 where the picture is upside down, the near plane, the far plane
uniform vec4 engine_OrthoParams;  // half the width and height; w is 1 for an orthographic camera
uniform vec4 _RebuildParams;
uniform mat4 _CameraProjection, _CameraInvProjection, engine_MatrixV, engine_MatrixInvV;
uniform mat4 glstate_matrix_projection, engine_MatrixInvP, engine_MatrixInvVP;
uniform mat4 engine_PreviousMatrixVP, engine_PreviousMatrixInvVP, engine_NoJitterMatrixVP, engine_NoJitterMatrixInvVP;
#ifndef VERTEX_STAGE
uniform mat4 engine_MatrixVP;
#endif

uniform vec4 _Time, _SinTime, _CosTime, engine_DeltaTime;
uniform vec4 _SubtractiveShadowColor, _EnvironmentColor, _EnvironmentCubeMapHDR, engine_FogColor, engine_FogParams;
uniform vec4 engine_Fog;  // the colour and the density, which is 0 in a scene without fog

// What is left of a surface's colour behind the scene's fog.
vec3 InFog(vec3 color, vec3 position) {
  float depth = engine_Fog.w * distance(position, _WorldSpaceCameraPos.xyz);
  return mix(engine_Fog.rgb, color, exp2(-depth * depth));
}

// The distance in front of the camera of a value that a depth texture holds.
float EyeDepth(float depth) {
  if (engine_OrthoParams.w > 0.5) return mix(_ProjectionParams.y, _ProjectionParams.z, depth);
  return 1.0 / (_ZBufferParams.z * depth + _ZBufferParams.w);
}

// The place that is seen at these texture coordinates with this value of a depth texture.
vec3 ViewPosition(vec2 uv, float depth) {
  float eyeDepth = EyeDepth(depth);
  return vec3((uv * _RebuildParams.xy + _RebuildParams.zw) * mix(eyeDepth, 1.0, engine_OrthoParams.w), -eyeDepth);
}
vec3 WorldPosition(vec2 uv, float depth) { return (engine_MatrixInvV * vec4(ViewPosition(uv, depth), 1.0)).xyz; }

// The texture coordinates on the screen of a place in clip space.
vec2 ScreenUV(vec4 clip) { return clip.xy / clip.w * 0.5 + 0.5; }

// A direction as two numbers from 0 to 1, by way of an octahedron. "_CameraNormalTexture" holds world normals so.
vec2 FoldOctahedron(vec2 p) { return (1.0 - abs(p.yx)) * mix(vec2(-1.0), vec2(1.0), greaterThanEqual(p, vec2(0.0))); }
vec2 EncodeNormal(vec3 n) {
  n /= abs(n.x) + abs(n.y) + abs(n.z);
  return (n.z >= 0.0 ? n.xy : FoldOctahedron(n.xy)) * 0.5 + 0.5;
}
vec3 DecodeNormal(vec2 encoded) {
  vec2 p = encoded * 2.0 - 1.0;
  float z = 1.0 - abs(p.x) - abs(p.y);
  return normalize(vec3(z >= 0.0 ? p : FoldOctahedron(p), z));
}
