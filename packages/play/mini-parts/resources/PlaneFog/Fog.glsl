// For passes with "variants _ _PLANE_FOG".
uniform sampler2D _PlaneFogTexture;
uniform vec4 _PlaneFogColor, _PlaneFogParams;

// The fog's colour at a place of the world, with how much it covers as the alpha.
vec4 PlaneFogAt(vec3 world) {
#ifdef _PLANE_FOG
  vec2 uv = (world.xz - _PlaneFogParams.yz) * _PlaneFogParams.x * 0.5 + 0.5;
  // The texture's edge must not go on beyond the map.
  float covers = uv == clamp(uv, 0.0, 1.0) ? texture(_PlaneFogTexture, uv).r : 1.0;
  return vec4(_PlaneFogColor.rgb, _PlaneFogColor.a * covers);
#else
  return vec4(0.0);
#endif
}
