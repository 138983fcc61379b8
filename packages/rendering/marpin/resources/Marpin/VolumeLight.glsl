// The fragment stage that walks along a pixel's ray through one beam, and adds up the light that the air sends back.
#include "Corvane/Shadows.glsl"
uniform sampler2D _CameraDepthTexture, _DensityNoise2D;
uniform vec4 _ConeBottom, _ConeTop;  // the centres and radii of the two ends
uniform vec4 _VLightParams0;         // brightness, density, how far the apex lies behind the lamp, forward scattering
uniform vec4 _VLightParams1;         // scale and offset from the angle's cosine to the rim's fading; x and y of up
uniform vec4 _VLightParams2;         // the noise's tiling and velocity
uniform vec4 _VLightParams3;         // the noise's strength, the frame's jitter, the light's slot, the fading share
uniform vec4 _VLightParams4;         // the target's size
uniform vec4 _VLightColor;           // the colour, and z of up
out vec4 color;

#ifdef VOLUME_LIGHT_HIGH
const float kSteps = 24.0;
#else
const float kSteps = 12.0;
#endif

// Cuts a stretch of the ray down to what lies inside the cone. Where there is none, it ends before it begins.
vec2 ClipToCone(vec2 stretch, vec3 origin, vec3 ray, vec3 axis, float reach) {
  float height = dot(origin, axis), rise = dot(ray, axis), widening = (_ConeTop.w - _ConeBottom.w) / reach;
  vec2 ends = (vec2(0.0, reach) - height) / (abs(rise) < 1e-6 ? 1e-6 : rise);
  stretch = vec2(max(stretch.x, min(ends.x, ends.y)), min(stretch.y, max(ends.x, ends.y)));

  // Inside, a t^2 + 2 b t + c is not above 0.
  float radius = _ConeBottom.w + widening * height, growth = widening * rise;
  float a = 1.0 - rise * rise - growth * growth, b = dot(origin, ray) - height * rise - radius * growth;
  float c = dot(origin, origin) - height * height - radius * radius, discriminant = b * b - a * c;
  if (discriminant < 0.0) return a < 0.0 ? stretch : vec2(0.0);
  vec2 roots = (vec2(-1.0, 1.0) * sqrt(discriminant) - b) / (abs(a) < 1e-6 ? 1e-6 : a);
  // A ray that is steeper than the wall crosses it once, and stays inside towards the wide end.
  if (a <= -1e-6) roots = growth > 0.0 ? vec2(roots.x, stretch.y) : vec2(stretch.x, roots.y);
  return vec2(max(stretch.x, roots.x), min(stretch.y, roots.y));
}

// Henyey and Greenstein's phase function, which is 1 for even scattering.
float Phase(float cosine) {
  float g = min(_VLightParams0.w, 0.95);
  return (1.0 - g * g) * pow(1.0 + g * g - 2.0 * g * cosine, -1.5);
}

float Noise(vec3 fromLamp, vec3 axis) {
  vec3 up = vec3(_VLightParams1.zw, _VLightColor.w);
  vec2 across = vec2(dot(fromLamp, cross(up, axis)), dot(fromLamp, up));
  return mix(1.0, textureLod(_DensityNoise2D, across * _VLightParams2.xy + _VLightParams2.zw * _Time.y, 0.0).r, _VLightParams3.x);
}

void main() {
  vec2 at = gl_FragCoord.xy / _VLightParams4.xy;
  vec3 eye = WorldPosition(at, 0.0), ray = WorldPosition(at, textureLod(_CameraDepthTexture, at, 0.0).r) - eye;
  float seen = length(ray) + 1e-6, reach = distance(_ConeTop.xyz, _ConeBottom.xyz) + 1e-6;
  vec3 axis = (_ConeTop.xyz - _ConeBottom.xyz) / reach, origin = eye - _ConeBottom.xyz;
  ray /= seen;
  vec2 inside = ClipToCone(vec2(0.0, seen), origin, ray, axis, reach);
  if (!(inside.y > inside.x)) discard;

  // Neighbouring pixels start their steps at different places; frames do too where they are gathered.
  float start = dot(floor(gl_FragCoord.xy), vec2(0.754878, 0.569840));
#ifdef VOLUME_LIGHT_HIGH
  start += _VLightParams3.y / 32.0;
#endif
  int slot = int(_VLightParams3.z);
  float stride = (inside.y - inside.x) / kSteps, clear = 1.0;
  vec3 sum = vec3(0.0);
  for (float i = 0.0; i < kSteps; ++i) {
    vec3 fromLamp = origin + ray * (inside.x + (i + fract(start)) * stride), place = fromLamp + _ConeBottom.xyz;
    vec3 shine = normalize(fromLamp + axis * _VLightParams0.z);
    float rim = 1.0 - clamp(dot(shine, axis) * _VLightParams1.x + _VLightParams1.y, 0.0, 1.0);
    float end = smoothstep(0.0, max(_VLightParams3.w, 1e-4), 1.0 - dot(fromLamp, axis) / reach);
    float caught = clear * (1.0 - exp(-_VLightParams0.y * Noise(fromLamp, axis) * stride));
    sum += caught * rim * end * Phase(dot(shine, -ray)) * LightShadow(slot, place, vec3(0.0)) * LightCookie(slot, place);
    clear -= caught;
  }
  color = vec4(sum * _VLightColor.rgb * _VLightParams0.x, 0.0);
}
