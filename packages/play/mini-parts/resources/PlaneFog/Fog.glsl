// For passes with "variants _ _PLANE_FOG".
uniform sampler2D _PlaneFogTexture;
uniform vec4 _PlaneFogColor, _PlaneFogParams;

// The fog's colour at a place of the world, with how much it covers as the alpha.
vec4 PlaneFogAt(vec3 world) {
#ifdef _PLANE_FOG
  vec2 uv = (world.xz - _PlaneFogParams.yz) * _PlaneFogParams.x * 0.5 + 0.5;
  return vec4(_PlaneFogColor.rgb, _PlaneFogColor.a * texture(_PlaneFogTexture, uv).r);
#else
  return vec4(0.0);
#endif
}
