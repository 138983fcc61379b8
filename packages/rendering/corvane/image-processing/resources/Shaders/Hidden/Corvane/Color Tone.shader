# The table is a cube of colours, its slices of equal blue side by side. It is looked up by gamma-encoded colours and
# holds such colours; _LUTParams.x is its edge.
shader "Hidden/Corvane/Color Tone"
shared:
uniform vec4 _LUTParams;
// The input that belongs to an entry of the table. For an HDR camera two thirds of the entries reach up to white, and
// the rest on to eight times that.
#ifdef HDR_TABLE
float WhiteEntry() { return floor((_LUTParams.x - 1.0) * 0.67); }
float EntriesPerDoubling() { return (_LUTParams.x - 1.0 - WhiteEntry()) / 3.0; }
vec3 InputOf(vec3 entry) {
  return min(entry / WhiteEntry(), 1.0) * exp2(max(entry - WhiteEntry(), 0.0) / EntriesPerDoubling());
}
// Linear between neighbours, as the table's filter is.
vec3 EntryOf(vec3 c) {
  vec3 below = floor(min(c, 1.0) * WhiteEntry() + log2(max(c, 1.0)) * EntriesPerDoubling());
  return below + (c - InputOf(below)) / (InputOf(below + 1.0) - InputOf(below));
}
#else
vec3 InputOf(vec3 entry) { return entry / (_LUTParams.x - 1.0); }
vec3 EntryOf(vec3 c) { return c * (_LUTParams.x - 1.0); }
#endif

pass "Apply"
variants _ HDR_TABLE
variants _ GAMMA_SPACE
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
uniform sampler2D _ToneMappingLUT;
vec3 LookUp(vec3 c) {
  vec3 entry = clamp(EntryOf(clamp(c, 0.0, 8.0)), 0.0, _LUTParams.x - 1.0);
  float slice = min(floor(entry.b), _LUTParams.x - 2.0);
  vec2 at = (2.0 * vec2(entry.r + slice * _LUTParams.x, entry.g) + 1.0) * _LUTParams.yz;
  return mix(texture(_ToneMappingLUT, at).rgb, texture(_ToneMappingLUT, at + vec2(2.0 * _LUTParams.z, 0.0)).rgb,
             entry.b - slice);
}
void main() {
  color = texture(_SourceTexture, uv);
#ifdef GAMMA_SPACE
  color.rgb = LookUp(color.rgb);
#else
  color.rgb = GammaToLinear(LookUp(LinearToGamma(color.rgb)));
#endif
}

pass "LUT"
variants _ HDR_TABLE
variants _ REINHARD NEUTRAL ACES
variants _ COLOR_CURVES
include "Corvane/Effect.pass"
fragment:
#include "Corvane/Effect.glsl"
uniform vec4 _ColorParams;  // the exposure's factor, the contrast, the turn of the hue, the saturation
uniform vec4 _ColorFilter, _WhiteBalanceParams, _SplitShadow, _SplitHighLight;
uniform vec4 _RedChannel, _GreenChannel, _BlueChannel, _Lift, _Gamma, _Gain;
uniform sampler2D _LuminanceCurve, _RedCurve, _GreenCurve, _BlueCurve, _HueCurve, _SatCurve;

vec3 BalanceWhite(vec3 c) {
  const mat3 toCones = mat3(0.3904, 0.0708, 0.0231, 0.5499, 0.9632, 0.1280, 0.0089, 0.0014, 0.9362);
  return inverse(toCones) * (toCones * c * _WhiteBalanceParams.xyz);
}

// Dark and bright colours are each tinted by how far their tone lies from grey.
vec3 SplitTones(vec3 c) {
  float bright = clamp(LinearToGamma(vec3(Luminance(c))).r + _SplitShadow.w, 0.0, 1.0);
  return c * 2.0 * mix(_SplitShadow.rgb, _SplitHighLight.rgb, bright);
}

// A hue runs from 0 to 1, from red over green and blue to red.
float HueOf(vec3 c) {
  float top = Largest(c), spread = max(top + Largest(-c), 1e-6);
  float sixths = top == c.r ? (c.g - c.b) / spread : top == c.g ? 2.0 + (c.b - c.r) / spread : 4.0 + (c.r - c.g) / spread;
  return fract(sixths / 6.0);
}
vec3 WithHue(vec3 c, float hue) {
  vec3 pure = clamp(abs(fract(hue + vec3(0.0, 2.0, 1.0) / 3.0) * 6.0 - 3.0) - 1.0, 0.0, 1.0);
  return mix(vec3(-Largest(-c)), vec3(Largest(c)), pure);
}

vec3 TurnAndSaturate(vec3 c) {
  float hue = HueOf(c), turn = _ColorParams.z, saturation = _ColorParams.w;
#ifdef COLOR_CURVES
  turn += Curve(_HueCurve, hue) - 0.5;
  saturation *= 2.0 * Curve(_SatCurve, hue);
#endif
  c = WithHue(c, hue + turn);
  return mix(vec3(Luminance(c)), c, saturation);
}

vec3 MapTones(vec3 c) {
#if defined(REINHARD)
  return c / (1.0 + c);
#elif defined(NEUTRAL)
  // The lower half stays as it is; above it the largest channel nears 1, and the others keep their share of it.
  float top = max(Largest(c), 0.5);
  return c * (1.0 - 0.25 / top) / top;
#elif defined(ACES)
  // The published rational fit of the film curve.
  return min(c * (2.51 * c + 0.03) / (c * (2.43 * c + 0.59) + 0.14), 1.0);
#else
  return c;
#endif
}

// What lies above white passes the curves by.
float Bend(sampler2D curve, float value) {
  return Curve(curve, Curve(_LuminanceCurve, min(value, 1.0))) + max(value - 1.0, 0.0);
}

void main() {
  vec2 texel = floor(uv * 0.5 / _LUTParams.yz);
  float slice = floor((texel.x + 0.5) / _LUTParams.x);
  vec3 c = GammaToLinear(InputOf(vec3(texel.x - slice * _LUTParams.x, texel.y, slice)));
  c = max(BalanceWhite(c * _ColorParams.x), 0.0);
  const float middleGrey = 0.18;
  c = middleGrey * pow(c / middleGrey + 1e-9, vec3(_ColorParams.y));
  c = SplitTones(c * _ColorFilter.rgb) * mat3(_RedChannel.xyz, _GreenChannel.xyz, _BlueChannel.xyz);
  c = min(pow(max(c * _Gain.rgb + _Lift.rgb, 1e-9), _Gamma.rgb), 60000.0);
  c = LinearToGamma(MapTones(max(TurnAndSaturate(c), 0.0)));
#ifdef COLOR_CURVES
  c = vec3(Bend(_RedCurve, c.r), Bend(_GreenCurve, c.g), Bend(_BlueCurve, c.b));
#endif
  color = vec4(c, 1.0);
}
