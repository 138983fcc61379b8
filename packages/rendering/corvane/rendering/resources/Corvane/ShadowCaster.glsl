// For the vertex stage of a pass tagged "ShadowCaster" that has `variants _ ENGINE_LEGACY_PROPERTY`.
#ifndef ENGINE_LEGACY_PROPERTY
layout(std140) uniform SHADOW_CAST_BUFFER {
#endif
  uniform vec4 _ShadowCastBufferData[6];  // the light's position, the biases, and the columns of the slice's matrix
#ifndef ENGINE_LEGACY_PROPERTY
};
#endif

// Returns the place in the shadow map of a place in the world, moved away from the light by the depth bias. The normal
// bias is left to the surface that receives the shadow, so that thin things keep their width.
vec4 WorldToShadowClip(vec3 position) {
  vec4 light = _ShadowCastBufferData[0];
  position -= (light.w == 0.0 ? light.xyz : normalize(light.xyz - position)) * abs(_ShadowCastBufferData[1].x);
  return mat4(_ShadowCastBufferData[2], _ShadowCastBufferData[3], _ShadowCastBufferData[4], _ShadowCastBufferData[5]) *
         vec4(position, 1.0);
}
