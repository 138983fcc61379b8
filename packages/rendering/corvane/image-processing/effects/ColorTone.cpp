/*
 * Grades colours and maps tones through a lookup table that is drawn anew in each Execute and then
 * applied to the picture. The settings sit in an asset or a component, and the CopySettings
 * overrides hand them to ColorToneImplement, which does the drawing. Execute sets the keywords,
 * lets SetGrading and SetCurves fill the shader globals, draws the table and only then the
 * picture. Settings that are to shape the table must therefore be in place before its draw.
 */
#include "rendering/corvane/image-processing/effects/ColorTone.h"

#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/render/ColorGrading.h"
#include "engine/scene/content/Authored.h"

namespace Corvane::Rendering {

RT_CLASS(ColorTone, RT_BASES(ImageProcessor), RT_FIELD(m_CoreShader), RT_FIELD(m_Quality), RT_FIELD(m_ToneMapping),
         RT_FIELD(m_ColorAdjustments), RT_FIELD(m_WhiteBalance), RT_FIELD(m_SplitToning), RT_FIELD(m_ChannelMixer),
         RT_FIELD(m_ColorCurves), RT_FIELD(m_LiftGammaGain));
#define TONE_GROUP(Name, ...) RT_CLASS(ColorTone::Name, RT_BASES(ImageProcessor::SubConfig), __VA_ARGS__)
TONE_GROUP(ToneMapping, RT_FIELD(type));
TONE_GROUP(ColorAdjustments, RT_FIELD(exposure), RT_FIELD(contrast), RT_FIELD(saturation), RT_FIELD(hueShift),
           RT_FIELD(colorFilter));
TONE_GROUP(WhiteBalance, RT_FIELD(temperature), RT_FIELD(tint));
TONE_GROUP(SplitToning, RT_FIELD(shadow), RT_FIELD(highLight), RT_FIELD(balance));
TONE_GROUP(ChannelMixer, RT_FIELD(redChannelR), RT_FIELD(redChannelG), RT_FIELD(redChannelB), RT_FIELD(greenChannelR),
           RT_FIELD(greenChannelG), RT_FIELD(greenChannelB), RT_FIELD(blueChannelR), RT_FIELD(blueChannelG),
           RT_FIELD(blueChannelB));
TONE_GROUP(ColorCurves, RT_FIELD(luminance), RT_FIELD(red), RT_FIELD(green), RT_FIELD(blue), RT_FIELD(hue),
           RT_FIELD(saturation));
TONE_GROUP(LiftGammaGain, RT_FIELD(lift), RT_FIELD(gamma), RT_FIELD(gain));
RT_CLASS(ColorToneProcessing, RT_BASES(ImageProcessing), RT_FIELD(m_CoreShader), RT_FIELD(m_Quality), RT_FIELD(m_Tone),
         RT_FIELD(m_Exposure), RT_FIELD(m_Contrast), RT_FIELD(m_Saturation), RT_FIELD(m_HueShift),
         RT_FIELD(m_ColorFilter), RT_FIELD(m_Temperature), RT_FIELD(m_Tint), RT_FIELD(m_Shadow), RT_FIELD(m_HighLight),
         RT_FIELD(m_Balance), RT_FIELD(m_RedChannelR), RT_FIELD(m_RedChannelG), RT_FIELD(m_RedChannelB),
         RT_FIELD(m_GreenChannelR), RT_FIELD(m_GreenChannelG), RT_FIELD(m_GreenChannelB), RT_FIELD(m_BlueChannelR),
         RT_FIELD(m_BlueChannelG), RT_FIELD(m_BlueChannelB), RT_FIELD(m_LuminanceCurve).With(rt::ByReference),
         RT_FIELD(m_RedCurve).With(rt::ByReference), RT_FIELD(m_GreenCurve).With(rt::ByReference),
         RT_FIELD(m_BlueCurve).With(rt::ByReference), RT_FIELD(m_HueCurve).With(rt::ByReference),
         RT_FIELD(m_SatCurve).With(rt::ByReference), RT_FIELD(m_Lift), RT_FIELD(m_Gamma), RT_FIELD(m_Gain));

namespace {

const rt::PropertyId LUTId("_ToneMappingLUT"), LUTParamsId("_LUTParams"), ColorParamsId("_ColorParams"),
    ColorFilterId("_ColorFilter"), WhiteBalanceParamsId("_WhiteBalanceParams"), SplitShadowId("_SplitShadow"),
    SplitHighLightId("_SplitHighLight"), RedChannelId("_RedChannel"), GreenChannelId("_GreenChannel"),
    BlueChannelId("_BlueChannel"), LiftId("_Lift"), GammaId("_Gamma"), GainId("_Gain");
// SetCurves walks this array and its own list of curves with one index, so both must keep the same
// order.
const rt::PropertyId kCurveIds[] = {"_LuminanceCurve", "_RedCurve", "_GreenCurve",
                                    "_BlueCurve",      "_HueCurve", "_SatCurve"};
const rt::PropertyId kReinhard("REINHARD"), kNeutral("NEUTRAL"), kAces("ACES"), kColorCurves("COLOR_CURVES"),
    kHdrTable("HDR_TABLE"), kGammaSpace("GAMMA_SPACE");

}  // namespace

// Takes the starting curves from a newly built ColorCurves, so the component begins with the
// asset's defaults and the keys are defined in one place. A curve left null here would make
// SetCurves switch off all six.
ColorToneProcessing::ColorToneProcessing() {
  const ColorTone::ColorCurves fresh;
  m_LuminanceCurve = fresh.luminance.GetDefault();
  m_RedCurve = fresh.red.GetDefault();
  m_GreenCurve = fresh.green.GetDefault();
  m_BlueCurve = fresh.blue.GetDefault();
  m_HueCurve = fresh.hue.GetDefault();
  m_SatCurve = fresh.saturation.GetDefault();
}

void ColorTone::ColorCurves::Dispose() {
  // A curve added to the group must be added to this list too, or it is not disposed with the
  // others.
  for (auto* curve : {&luminance, &red, &green, &blue, &hue, &saturation}) curve->Dispose();
}

// Copies the settings for which the asset and the component have the same names.
template <class Owner>
static void CopyCommon(const Owner& from, ColorToneImplement& to) {
// Exposure, for example, becomes to.SetExposure(from.GetExposure()). A setting missing from the
// list below, and from the CopySettings overrides, would leave the implement with its previous
// value without any error.
#define TONE_COPY(Name) to.Set##Name(from.Get##Name());
  RT_EACH(TONE_COPY, Quality, Exposure, Contrast, Saturation, HueShift, ColorFilter, Temperature, Tint, RedChannelR,
          RedChannelG, RedChannelB, GreenChannelR, GreenChannelG, GreenChannelB, BlueChannelR, BlueChannelG,
          BlueChannelB, LuminanceCurve, RedCurve, GreenCurve, BlueCurve, HueCurve, SatCurve, Lift, Gamma, Gain)
}

// The split toning getters have longer names here than in the component, so they are copied by
// hand. The tone is cast by value, not matched by name, so the numbers of both enumerations must
// agree.
void ColorTone::CopySettings(ColorToneImplement& to) const {
  CopyCommon(*this, to);
  to.SetTone(ColorToneImplement::ToneType(GetTone()));
  to.SetShadow(GetSplitShadow());
  to.SetHighLight(GetSplitHighLight());
  to.SetBalance(GetSplitBalance());
}

void ColorToneProcessing::CopySettings(ColorToneImplement& to) const {
  CopyCommon(*this, to);
  to.SetTone(GetTone());
  to.SetShadow(GetShadow());
  to.SetHighLight(GetHighLight());
  to.SetBalance(GetBalance());
}

void ColorToneImplement::SetGrading(Graphics& graphics) const {
  // Temperature and tint are scaled up for the engine function: a setting of 0.25 is passed as 25.
  const rt::Vector3 white = rt::ColorGrading::GetWhiteBalance(m_Temperature * 100, m_Tint * 100);
  const auto wheels = rt::ColorGrading::PrepareLiftGammaGain(m_Lift, m_Gamma, m_Gain);
  // Neutral settings of 0 turn into neutral factors: exposure 0 gives 2^0 = 1, exposure 1 doubles
  // and -1 halves, while contrast and saturation of 0 become 1 and a saturation of -1 becomes 0.
  // The w of the shadow vector carries the split balance, so the alpha of the shadow colour is
  // dropped; the highlight colour keeps its own.
  const std::pair<rt::PropertyId, rt::Vector4> vectors[] = {
      {ColorParamsId, {std::exp2(m_Exposure), m_Contrast + 1, m_HueShift * 0.5f, m_Saturation + 1}},
      {ColorFilterId, {m_ColorFilter.r, m_ColorFilter.g, m_ColorFilter.b, m_ColorFilter.a}},
      {WhiteBalanceParamsId, {white.x, white.y, white.z, 0}},
      {SplitShadowId, {m_Shadow.r, m_Shadow.g, m_Shadow.b, m_Balance}},
      {SplitHighLightId, {m_HighLight.r, m_HighLight.g, m_HighLight.b, m_HighLight.a}},
      {RedChannelId, {m_RedChannelR, m_RedChannelG, m_RedChannelB, 0}},
      {GreenChannelId, {m_GreenChannelR, m_GreenChannelG, m_GreenChannelB, 0}},
      {BlueChannelId, {m_BlueChannelR, m_BlueChannelG, m_BlueChannelB, 0}},
      {LiftId, wheels.lift},
      {GammaId, wheels.gamma},
      {GainId, wheels.gain},
  };
  for (auto& [id, value] : vectors) graphics.SetGlobalVector(id, value);
}

void ColorToneImplement::SetCurves(Graphics& graphics) const {
  const Curve curves[] = {m_LuminanceCurve, m_RedCurve, m_GreenCurve, m_BlueCurve, m_HueCurve, m_SatCurve};
  // The curves work all together or not at all, because one keyword covers the six. With one
  // missing, the keyword is turned off and the return keeps the loop from using a null curve.
  const bool hasAll = std::ranges::all_of(curves, [](const Curve& curve) { return bool(curve); });
  graphics.SetShaderKeyword(kColorCurves, hasAll);
  if (!hasAll) return;
  for (size_t i = 0; i < std::size(curves); ++i) graphics.SetGlobalTexture(kCurveIds[i], curves[i]->GetTexture());
}

void ColorToneImplement::Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
                                 rt::RenderTextureDescriptor descriptor) {
  const EffectRecorder recorder(graphics, m_CoreMaterial, "Tone Mapping");
  if (m_Tone == ToneType::ACES) graphics.SetShaderKeyword(kAces, true);
  if (m_Tone == ToneType::Neutral) graphics.SetShaderKeyword(kNeutral, true);
  if (m_Tone == ToneType::Reinhard) graphics.SetShaderKeyword(kReinhard, true);
  const bool isHdr = graphics.GetCurrentCamera()->GetHDR();
  // The same flag picks the table's format below, so the shader variant and the storage change
  // together.
  graphics.SetShaderKeyword(kHdrTable, isHdr);
  graphics.SetShaderKeyword(kGammaSpace, rt::GraphicsCapabilities::Get().colorSpace == rt::ColorSpace::Gamma);

  const float edge = float(m_Quality);
  // The table is a cube laid out flat, as a row of square slices: a quality of 32 gives 32 slices
  // of 32x32, or 1024x32 pixels. RGBA8 can hold only values from 0 to 1, so an HDR camera gets a
  // half-float table.
  const rt::RenderTextureDescriptor table{.width = rt::ToInt(edge * edge),
                                          .height = int(m_Quality),
                                          .color = isHdr ? rt::TextureFormat::RGBA16F : rt::TextureFormat::RGBA8};
  recorder.Take(LUTId, table);
  // The middle two are half a texel of the table's width and height. The last stretches 0 to (edge
  // - 1) / edge over the full range from 0 to 1: for 32 it is 32/31, and 31/32 times that is 1.
  // The quality must be above 1, since edge - 1 is a divisor.
  graphics.SetGlobalVector(LUTParamsId, {edge, 0.5f / (edge * edge), 0.5f / edge, edge / (edge - 1)});
  SetGrading(graphics);
  SetCurves(graphics);
  recorder.Draw(LUTId, table, LUT);
  // One name serves as the temporary target and as the shader property; this binds the finished
  // table for the Apply draw, so the release has to wait until after it.
  graphics.SetGlobalTexture(LUTId, LUTId);
  recorder.Draw(source, destination, descriptor, Apply);
  graphics.ReleaseTemporaryRT(LUTId);
}

}  // namespace Corvane::Rendering
