#pragma once
#include "rendering/corvane/image-processing/effects/Effect.h"

// Grading and tone mapping. All settings are baked into a small table in each frame, through which the picture goes.
namespace Corvane::Rendering {

struct ColorToneValues {
  // The edge of the table.
  enum class LUTQuality { Low = 16, Middle = 32, High = 64 };
  RT_NESTED_ENUM(LUTQuality, Low, Middle, High)
  enum class ToneType { None, Reinhard, Neutral, ACES };
  RT_NESTED_ENUM(ToneType, None, Reinhard, Neutral, ACES)
  using Curve = rt::Ref<rt::TextureCurve>;

  CORVANE_VALUE(LUTQuality, Quality, LUTQuality::Middle)
  CORVANE_VALUE(ToneType, Tone, ToneType::None)
  CORVANE_LIMITED(float, Exposure, 0, -1, 1)
  CORVANE_LIMITED(float, Contrast, 0, -1, 1)
  CORVANE_LIMITED(float, Saturation, 0, -1, 1)
  CORVANE_LIMITED(float, HueShift, 0, -1, 1)
  CORVANE_VALUE(rt::Color, ColorFilter, 1, 1, 1, 1)
  CORVANE_LIMITED(float, Temperature, 0, -1, 1)
  CORVANE_LIMITED(float, Tint, 0, -1, 1)
  CORVANE_VALUE(rt::Color, Shadow, 0.5f, 0.5f, 0.5f, 1)
  CORVANE_VALUE(rt::Color, HighLight, 0.5f, 0.5f, 0.5f, 1)
  CORVANE_LIMITED(float, Balance, 0, -1, 1)
  CORVANE_LIMITED(float, RedChannelR, 1, -1, 1)
  CORVANE_LIMITED(float, RedChannelG, 0, -1, 1)
  CORVANE_LIMITED(float, RedChannelB, 0, -1, 1)
  CORVANE_LIMITED(float, GreenChannelR, 0, -1, 1)
  CORVANE_LIMITED(float, GreenChannelG, 1, -1, 1)
  CORVANE_LIMITED(float, GreenChannelB, 0, -1, 1)
  CORVANE_LIMITED(float, BlueChannelR, 0, -1, 1)
  CORVANE_LIMITED(float, BlueChannelG, 0, -1, 1)
  CORVANE_LIMITED(float, BlueChannelB, 1, -1, 1)
  // The curves apply only when all six are there. The last two are read at a colour's hue, and 0.5 changes nothing.
  CORVANE_VALUE(Curve, LuminanceCurve)
  CORVANE_VALUE(Curve, RedCurve)
  CORVANE_VALUE(Curve, GreenCurve)
  CORVANE_VALUE(Curve, BlueCurve)
  CORVANE_VALUE(Curve, HueCurve)
  CORVANE_VALUE(Curve, SatCurve)
  CORVANE_VALUE(rt::Vector4, Lift, 1, 1, 1, 0)
  CORVANE_VALUE(rt::Vector4, Gamma, 1, 1, 1, 0)
  CORVANE_VALUE(rt::Vector4, Gain, 1, 1, 1, 0)
};

class ColorToneImplement final : public EffectImplement, public ColorToneValues {
 public:
  enum ShaderPass { Apply, LUT };
  ColorToneImplement()
      : EffectImplement({PRIORITYS::COLOR_TONE, "Hidden/Corvane/Color Tone", "color tone shader asset is missing."}) {}
  void Execute(Graphics& graphics, const rt::TargetId& source, const rt::TargetId& destination,
               rt::RenderTextureDescriptor descriptor) override;

 private:
  void SetGrading(Graphics& graphics) const;
  void SetCurves(Graphics& graphics) const;
};

class ColorToneProcessing final : public EffectComponent<ColorToneImplement, ColorToneValues> {
  RT_OBJECT(ColorToneProcessing)
  ColorToneProcessing();
  void CopySettings(ColorToneImplement& to) const override;
};

// Declares GetName and SetName for a parameter of a group.
#define CORVANE_GROUPED(Name, group, parameter)                                        \
  const auto& Get##Name() const { return group.parameter.GetValue(group.GetState()); } \
  void Set##Name(const decltype(group.parameter)::Value& value) { group.parameter.SetValue(value); }

class ColorTone final : public EffectAsset<ColorToneImplement> {
  RT_OBJECT(ColorTone)
  enum class ToneType { None, Reinhard, Neutral, ACES };
  RT_NESTED_ENUM(ToneType, None, Reinhard, Neutral, ACES)
  using LUTQualityStateParameter = Data::StateParameterOf<ColorToneImplement::LUTQuality>;
  using ToneTypeStateParameter = Data::StateParameterOf<ToneType>;

  struct ToneMapping : SubConfig {
    RT_RECORD(ToneMapping)
    ToneTypeStateParameter type{ToneType::None, true};
  };
  struct ColorAdjustments : SubConfig {
    RT_RECORD(ColorAdjustments)
    Data::FloatStateParameter exposure{0, false};
    Data::ClampedFloatStateParameter contrast = Signed(0), saturation = Signed(0), hueShift = Signed(0);
    Data::ColorStateParameter colorFilter{{1, 1, 1, 1}, false};
  };
  struct WhiteBalance : SubConfig {
    RT_RECORD(WhiteBalance)
    Data::ClampedFloatStateParameter temperature = Signed(0), tint = Signed(0);
  };
  struct SplitToning : SubConfig {
    RT_RECORD(SplitToning)
    Data::ColorStateParameter shadow{{0.5f, 0.5f, 0.5f, 1}, false}, highLight{{0.5f, 0.5f, 0.5f, 1}, false};
    Data::ClampedFloatStateParameter balance = Signed(0);
  };
  struct ChannelMixer : SubConfig {
    RT_RECORD(ChannelMixer)
    Data::ClampedFloatStateParameter redChannelR = Signed(1), redChannelG = Signed(0), redChannelB = Signed(0);
    Data::ClampedFloatStateParameter greenChannelR = Signed(0), greenChannelG = Signed(1), greenChannelB = Signed(0);
    Data::ClampedFloatStateParameter blueChannelR = Signed(0), blueChannelG = Signed(0), blueChannelB = Signed(1);
  };
  struct ColorCurves : SubConfig {
    RT_RECORD(ColorCurves)
    Data::TextureCurveStateParameter luminance = Rising(), red = Rising(), green = Rising(), blue = Rising();
    Data::TextureCurveStateParameter hue = Flat(), saturation = Flat();
    void Dispose() override;
  };
  struct LiftGammaGain : SubConfig {
    RT_RECORD(LiftGammaGain)
    Data::Vector4StateParameter lift{{1, 1, 1, 0}, true}, gamma{{1, 1, 1, 0}, true}, gain{{1, 1, 1, 0}, true};
  };

  LUTQualityStateParameter m_Quality{ColorToneImplement::LUTQuality::Low, false};
  ToneMapping m_ToneMapping;
  ColorAdjustments m_ColorAdjustments;
  WhiteBalance m_WhiteBalance;
  SplitToning m_SplitToning;
  ChannelMixer m_ChannelMixer;
  ColorCurves m_ColorCurves;
  LiftGammaGain m_LiftGammaGain;

  ColorToneImplement::LUTQuality GetQuality() const { return m_Quality.GetValue(); }
  void SetQuality(ColorToneImplement::LUTQuality quality) { m_Quality.SetValue(quality); }
  CORVANE_GROUPED(Tone, m_ToneMapping, type)
  CORVANE_GROUPED(Exposure, m_ColorAdjustments, exposure)
  CORVANE_GROUPED(Contrast, m_ColorAdjustments, contrast)
  CORVANE_GROUPED(Saturation, m_ColorAdjustments, saturation)
  CORVANE_GROUPED(HueShift, m_ColorAdjustments, hueShift)
  CORVANE_GROUPED(ColorFilter, m_ColorAdjustments, colorFilter)
  CORVANE_GROUPED(Temperature, m_WhiteBalance, temperature)
  CORVANE_GROUPED(Tint, m_WhiteBalance, tint)
  CORVANE_GROUPED(SplitShadow, m_SplitToning, shadow)
  CORVANE_GROUPED(SplitHighLight, m_SplitToning, highLight)
  CORVANE_GROUPED(SplitBalance, m_SplitToning, balance)
  CORVANE_GROUPED(RedChannelR, m_ChannelMixer, redChannelR)
  CORVANE_GROUPED(RedChannelG, m_ChannelMixer, redChannelG)
  CORVANE_GROUPED(RedChannelB, m_ChannelMixer, redChannelB)
  CORVANE_GROUPED(GreenChannelR, m_ChannelMixer, greenChannelR)
  CORVANE_GROUPED(GreenChannelG, m_ChannelMixer, greenChannelG)
  CORVANE_GROUPED(GreenChannelB, m_ChannelMixer, greenChannelB)
  CORVANE_GROUPED(BlueChannelR, m_ChannelMixer, blueChannelR)
  CORVANE_GROUPED(BlueChannelG, m_ChannelMixer, blueChannelG)
  CORVANE_GROUPED(BlueChannelB, m_ChannelMixer, blueChannelB)
  CORVANE_GROUPED(Lift, m_LiftGammaGain, lift)
  CORVANE_GROUPED(Gamma, m_LiftGammaGain, gamma)
  CORVANE_GROUPED(Gain, m_LiftGammaGain, gain)
  ColorCurves& GetCurves() { return m_ColorCurves; }
  const auto& GetLuminanceCurve() const { return m_ColorCurves.luminance.GetValue(m_ColorCurves.GetState()); }
  const auto& GetRedCurve() const { return m_ColorCurves.red.GetValue(m_ColorCurves.GetState()); }
  const auto& GetGreenCurve() const { return m_ColorCurves.green.GetValue(m_ColorCurves.GetState()); }
  const auto& GetBlueCurve() const { return m_ColorCurves.blue.GetValue(m_ColorCurves.GetState()); }
  const auto& GetHueCurve() const { return m_ColorCurves.hue.GetValue(m_ColorCurves.GetState()); }
  const auto& GetSatCurve() const { return m_ColorCurves.saturation.GetValue(m_ColorCurves.GetState()); }
  void CopySettings(ColorToneImplement& to) const override;

 private:
  static Data::ClampedFloatStateParameter Signed(float value) { return {value, -1, 1, false}; }
  static Data::TextureCurveStateParameter Rising() { return {RisingKeys(), 0, false, {0, 1}, false}; }
  static Data::TextureCurveStateParameter Flat() { return {{{0, 0.5f}, {1, 0.5f}}, 0, true, {0, 1}, false}; }
  void OnDestroyed() override { m_ColorCurves.Dispose(); }
};

#undef CORVANE_GROUPED

}  // namespace Corvane::Rendering
