// The values of Common.glsl as two constant blocks. They are filled unless ENGINE_LEGACY_PROPERTY is on.
layout(std140) uniform CameraProperties {
  vec4 position, screenParams, zBufferParams, projectionParams, orthoParams, rebuildParams;
  mat4 cameraProjection, cameraInvProjection, view, invView, projection, invProjection;
  mat4 viewProjection, invViewProjection, previousViewProjection, previousInvViewProjection;
  mat4 noJitterViewProjection, noJitterInvViewProjection;
} cameraBlock;

layout(std140) uniform GlobalProperties {
  vec4 time, sinTime, cosTime, deltaTime, subtractiveShadowColor, environmentColor, environmentCubeMapHDR;
  vec4 fogColor, fogParams;
} frameBlock;
