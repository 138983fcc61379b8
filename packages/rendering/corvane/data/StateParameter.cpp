#include "rendering/corvane/data/StateParameter.h"

RT_CLASS(Corvane::Data::StateParameter, RT_FIELD(m_State));
RT_CLASS(Corvane::Data::BooleanStateParameter, RT_BASES(Corvane::Data::StateParameterOf<bool>));
RT_CLASS(Corvane::Data::MinimumFloatStateParameter, RT_BASES(Corvane::Data::FloatStateParameter));
RT_CLASS(Corvane::Data::ClampedFloatStateParameter, RT_BASES(Corvane::Data::FloatStateParameter));
RT_CLASS(Corvane::Data::ClampedIntStateParameter, RT_BASES(Corvane::Data::IntStateParameter));
RT_CLASS(Corvane::Data::TextureCurveStateParameter,
         RT_BASES(Corvane::Data::StateParameterOf<rt::Ref<rt::TextureCurve>>));

namespace Corvane::Data {

TextureCurveStateParameter::TextureCurveStateParameter(const std::vector<rt::Keyframe>& keys, float zeroValue,
                                                       bool loop, rt::Vector2 bounds, bool state)
    : StateParameterOf(rt::New<rt::TextureCurve>(keys, zeroValue, loop, bounds),
                       rt::New<rt::TextureCurve>(keys, zeroValue, loop, bounds), state),
      m_ZeroValue(zeroValue),
      m_Loop(loop),
      m_Bounds(bounds) {}

void TextureCurveStateParameter::Reset() {
  if (m_Value == m_Default) return;
  if (m_Value) m_Value->Release();
  m_Value = rt::New<rt::TextureCurve>(m_Default->GetKeys(), m_ZeroValue, m_Loop, m_Bounds);
}

void TextureCurveStateParameter::Dispose() {
  if (m_Value) m_Value->Release();
  m_Default->Release();
}

}  // namespace Corvane::Data
