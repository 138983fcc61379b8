#include "engine/graphics/Shader.h"

namespace rt {
namespace {

// One colour, for shapes without light or texture.
constexpr const char* kSolid = R"(
shader "Solid/Color"
property color _Color 1 1 1 1
pass "Draw"
blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
vertex:
void main() { gl_Position = ObjectToClip(inPosition.xyz); }
fragment:
uniform vec4 _Color;
out vec4 color;
void main() { color = _Color; }
)";

// For a texture, and the colour times the corners' colours.
#define TINTED_CORNERS R"(vertex:
uniform vec4 _MainTex_ST, _Color;
out vec2 uv;
out vec4 tint;
void main() {
  uv = inUV0.xy * _MainTex_ST.xy + _MainTex_ST.zw;
  tint = inColor * _Color;
  gl_Position = ObjectToClip(inPosition.xyz);
}
)"

#define TEXTURED(NAME, QUEUE, STATE)                       \
  "shader \"" NAME "\"\nqueue " QUEUE "\n"                 \
  "property texture _MainTex white\n"                      \
  "property color _Color 1 1 1 1\n"                        \
  "pass \"Draw\"\n" STATE TINTED_CORNERS                   \
  R"(fragment:
uniform sampler2D _MainTex;
in vec2 uv;
in vec4 tint;
out vec4 color;
void main() { color = texture(_MainTex, uv) * tint; }
)"
#define OVER "blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha\ndepth LessEqual off\n"
constexpr const char* kUnlit = TEXTURED("Unlit/Texture", "Geometry", "");
constexpr const char* kUnlitTransparent = TEXTURED("Unlit/Transparent", "Transparent", OVER);
constexpr const char* kSprite = TEXTURED("Sprites/Default", "Transparent", OVER "cull Off\n");
constexpr const char* kUI = TEXTURED("UI/Default", "Transparent", OVER "cull Off\n");

// Corners that begin at one place are moved apart by the second coordinates, on the plane of the camera.
constexpr const char* kParticles = R"(
shader "Particles/Default"
queue Transparent
property texture _MainTex white
property color _Color 1 1 1 1
pass "Draw"
blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
depth LessEqual off
cull Off
vertex:
uniform mat4 engine_MatrixV, glstate_matrix_projection;
uniform vec4 _Color;
out vec2 uv;
out vec4 tint;
void main() {
  uv = inUV0.xy;
  tint = inColor * _Color;
  vec4 place = engine_MatrixV * vec4(ObjectToWorld(inPosition.xyz), 1.0);
  gl_Position = glstate_matrix_projection * (place + vec4(inUV1.xy, 0.0, 0.0));
}
fragment:
uniform sampler2D _MainTex;
in vec2 uv;
in vec4 tint;
out vec4 color;
void main() { color = texture(_MainTex, uv) * tint; }
)";

// What of a surface's light is not worked out: the light that was baked for it, or that from all around. And the fog in
// front of it.
#define SURROUNDINGS R"(
uniform sampler2D engine_Lightmap;
uniform vec4 engine_LightmapST, engine_LightmapDecode, engine_AmbientColor, engine_Fog, _WorldSpaceCameraPos;
vec3 IndirectLight(vec2 lightmapUV) {
  if (engine_LightmapST.x == 0.0) return engine_AmbientColor.rgb;
  vec4 baked = texture(engine_Lightmap, lightmapUV * engine_LightmapST.xy + engine_LightmapST.zw);
  return baked.rgb * engine_LightmapDecode.x * pow(max(baked.a, 0.0001), engine_LightmapDecode.y);
}
vec3 InFog(vec3 color, vec3 position) {
  float depth = engine_Fog.w * distance(position, _WorldSpaceCameraPos.xyz);
  return mix(engine_Fog.rgb, color, exp2(-depth * depth));
}
)"

// The renderer gives up to eight lights: a position (w 1, with the inverse square of the range in the colour's alpha)
// or the direction towards the light (w 0). A cone has the direction that it shines in, and the cosine of half its
// angle; that is -2 for all others. The last engine_VertexLightCount of them are worked out at the corners alone.
#define LIGHT_AT R"(
uniform vec4 engine_LightPosition[8], engine_LightColor[8], engine_LightCone[8];
uniform int engine_LightCount, engine_VertexLightCount;
vec3 LightAt(vec3 position, vec3 normal, int first, int end) {
  vec3 n = normalize(normal), light = vec3(0.0);
  for (int i = first; i < end; ++i) {
    vec3 to = engine_LightPosition[i].xyz - position * engine_LightPosition[i].w;
    float distanceSquared = dot(to, to);
    float fade = max(1.0 - distanceSquared * engine_LightColor[i].a * engine_LightPosition[i].w, 0.0);
    to *= inversesqrt(distanceSquared);
    vec4 cone = engine_LightCone[i];
    float inside = cone.w < -1.0 ? 1.0 : smoothstep(cone.w, mix(cone.w, 1.0, 0.2), dot(-to, cone.xyz));
    light += engine_LightColor[i].rgb * max(dot(n, to), 0.0) * fade * fade * inside;
  }
  return light;
}
)"
#define LIT(NAME, QUEUE, STATE)                            \
  "shader \"" NAME "\"\nqueue " QUEUE "\n"                 \
  "property texture _MainTex white\n"                      \
  "property color _Color 1 1 1 1\n"                        \
  "property color _EmissionColor 0 0 0 1\n"                \
  "shared:\n" LIGHT_AT                                     \
  "pass \"Forward\"\ntag LightMode Forward\n" STATE        \
  R"(
vertex:
uniform vec4 _MainTex_ST;
out vec2 uv, lightmapUV;
out vec3 normal, position, cornerLight;
out vec4 tint;
void main() {
  uv = inUV0.xy * _MainTex_ST.xy + _MainTex_ST.zw;
  lightmapUV = inUV1.xy;
  tint = inColor;
  normal = NormalToWorld(inNormal);
  position = ObjectToWorld(inPosition.xyz);
  cornerLight = LightAt(position, normal, engine_LightCount - engine_VertexLightCount, engine_LightCount);
  gl_Position = ObjectToClip(inPosition.xyz);
}
fragment:
)" SURROUNDINGS R"(
uniform sampler2D _MainTex;
uniform vec4 _Color, _EmissionColor;
in vec2 uv, lightmapUV;
in vec3 normal, position, cornerLight;
in vec4 tint;
out vec4 color;
void main() {
  vec4 surface = texture(_MainTex, uv) * _Color * tint;
  vec3 light = cornerLight + LightAt(position, normal, 0, engine_LightCount - engine_VertexLightCount);
  light += IndirectLight(lightmapUV);
  color = vec4(InFog(surface.rgb * light + _EmissionColor.rgb, position), surface.a);
}
)"
constexpr const char* kLit = LIT("Lit/Simple", "Geometry", "");
constexpr const char* kLitTransparent = LIT("Lit/Transparent", "Transparent", OVER);

// Letters out of an atlas whose red channel holds how much of a pixel is covered or, with DISTANCE_FIELD, how far it
// lies inside the outline (0.5 on it). Widths are in those units.
constexpr const char* kText = R"(
shader "Text/Default"
queue Transparent
property texture _MainTex clear
property color _Color 1 1 1 1
property color _OutlineColor 0 0 0 1
property float _OutlineWidth 0
property color _GlowColor 0 0 0 0
pass "Draw"
blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
depth LessEqual off
cull Off
variants _ DISTANCE_FIELD
)" TINTED_CORNERS R"(fragment:
uniform sampler2D _MainTex;
uniform vec4 _OutlineColor, _GlowColor;
uniform float _OutlineWidth;
in vec2 uv;
in vec4 tint;
out vec4 color;
#ifdef DISTANCE_FIELD
vec4 Over(vec4 top, vec4 below) {
  float a = top.a + below.a * (1.0 - top.a);
  return vec4((top.rgb * top.a + below.rgb * below.a * (1.0 - top.a)) / max(a, 0.0001), a);
}
void main() {
  float inside = texture(_MainTex, uv).r, soft = max(fwidth(inside) * 0.7, 0.0001);
  float face = smoothstep(0.5 - soft, 0.5 + soft, inside);
  float edge = 0.5 - _OutlineWidth;
  float outline = _OutlineWidth > 0.0 ? smoothstep(edge - soft, edge + soft, inside) : 0.0;
  float glow = clamp(inside / max(edge, 0.0001), 0.0, 1.0);
  color = Over(vec4(tint.rgb, tint.a * face),
               Over(vec4(_OutlineColor.rgb, _OutlineColor.a * tint.a * outline),
                    vec4(_GlowColor.rgb, _GlowColor.a * tint.a * glow * glow)));
}
#else
void main() { color = vec4(tint.rgb, tint.a * texture(_MainTex, uv).r); }
#endif
)";

// Copies a picture over the whole target.
constexpr const char* kBlit = R"(
shader "Hidden/Blit"
property texture _MainTex black
pass "Copy"
depth Always off
cull Off
vertex:
out vec2 uv;
void main() { uv = inUV0.xy; gl_Position = vec4(inPosition.xy, 0.0, 1.0); }
fragment:
uniform sampler2D _MainTex;
in vec2 uv;
out vec4 color;
// The one side of a small picture must not show along the other, as it would in textures that repeat.
void main() {
  vec2 border = 0.5 / vec2(textureSize(_MainTex, 0));
  color = texture(_MainTex, clamp(uv, border, 1.0 - border));
}
)";

// What lies behind everything, by the direction of view: three colours from above to below.
constexpr const char* kSkybox = R"(
shader "Skybox/Gradient"
queue Background
property color _SkyColor 0.35 0.55 0.85 1
property color _HorizonColor 0.8 0.88 0.95 1
property color _GroundColor 0.4 0.38 0.35 1
pass "Draw"
depth LessEqual off
cull Off
vertex:
uniform mat4 glstate_matrix_projection, engine_MatrixInvV;
out vec3 direction;
void main() {
  vec4 view = inverse(glstate_matrix_projection) * vec4(inPosition.xy, 1.0, 1.0);
  // Where a mirror has tilted the far plane, that may lie behind the eye.
  direction = mat3(engine_MatrixInvV) * (view.xyz / -view.z);
  gl_Position = vec4(inPosition.xy, 1.0, 1.0);
}
fragment:
uniform vec4 _SkyColor, _HorizonColor, _GroundColor;
in vec3 direction;
out vec4 color;
void main() {
  float height = normalize(direction).y;
  color = mix(_HorizonColor, height > 0.0 ? _SkyColor : _GroundColor, pow(abs(height), 0.6));
}
)";

// A film across the whole target. _Place holds its width and height as shares of the target's, and its depth.
constexpr const char* kFilm = R"(
shader "Hidden/Film"
property texture _MainTex black
property vector _Place 1 1 1 0
pass "Draw"
depth LessEqual off
cull Off
vertex:
uniform vec4 _Place;
out vec2 uv;
void main() { uv = inUV0.xy; gl_Position = vec4(inPosition.xy * _Place.xy, _Place.z, 1.0); }
fragment:
uniform sampler2D _MainTex;
in vec2 uv;
out vec4 color;
void main() {
  if (max(uv.x, uv.y) > 1.0) discard;
  color = texture(_MainTex, uv);
}
)";

// The coordinates lie in the picture's left half; the right half holds the alpha.
constexpr const char* kPackedAlpha = R"(
shader "UI/PackedAlpha"
queue Transparent
property texture _MainTex clear
property color _Color 1 1 1 1
pass "Draw"
blend SrcAlpha OneMinusSrcAlpha One OneMinusSrcAlpha
depth LessEqual off
cull Off
)" TINTED_CORNERS R"(fragment:
uniform sampler2D _MainTex;
in vec2 uv;
in vec4 tint;
out vec4 color;
void main() {
  float edge = 0.5 / float(textureSize(_MainTex, 0).x);
  vec2 left = vec2(clamp(uv.x, edge, 0.5 - edge), uv.y);
  color = vec4(texture(_MainTex, left).rgb, texture(_MainTex, left + vec2(0.5, 0.0)).g) * tint;
}
)";

constexpr const char* kAll[] = {kSolid, kUnlit,          kUnlitTransparent, kSprite, kUI,    kParticles,
                                   kLit,   kLitTransparent, kText,             kBlit,   kSkybox, kFilm, kPackedAlpha};

}  // namespace

std::span<const char* const> GetBuiltInShaders() { return kAll; }

}  // namespace rt
