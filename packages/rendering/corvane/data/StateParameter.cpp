/*
 * Describes the parameter classes to the engine and handles the curve parameter's life: two
 * separate curves at first, a rebuilt value on Reset, and textures freed on Dispose.
 */
#include "rendering/corvane/data/StateParameter.h"

namespace Corvane::Data {

RT_CLASS(StateParameter, RT_FIELD(m_State));
RT_CLASS(BooleanStateParameter, RT_BASES(StateParameterOf<bool>));
RT_CLASS(MinimumFloatStateParameter, RT_BASES(FloatStateParameter));
RT_CLASS(ClampedFloatStateParameter, RT_BASES(FloatStateParameter));
RT_CLASS(ClampedIntStateParameter, RT_BASES(IntStateParameter));
RT_CLASS(TextureCurveStateParameter, RT_BASES(StateParameterOf<rt::Ref<rt::TextureCurve>>));

TextureCurveStateParameter::TextureCurveStateParameter(const std::vector<rt::Keyframe>& keys, float zeroValue,
                                                       bool loop, rt::Vector2 bounds, bool state)
    : StateParameterOf(rt::New<rt::TextureCurve>(keys, zeroValue, loop, bounds),
                       rt::New<rt::TextureCurve>(keys, zeroValue, loop, bounds), state),
      m_ZeroValue(zeroValue),
      m_Loop(loop),
      m_Bounds(bounds) {}

void TextureCurveStateParameter::Reset() {
  // Releasing the value here would free the default's textures too, as both are one curve.
  if (m_Value == m_Default) return;
  if (m_Value) m_Value->Release();
  // Only the keys are asked of the default; the other settings come from the copies kept by the
  // constructor.
  m_Value = rt::New<rt::TextureCurve>(m_Default->GetKeys(), m_ZeroValue, m_Loop, m_Bounds);
}

void TextureCurveStateParameter::Dispose() {
  if (m_Value) m_Value->Release();
  m_Default->Release();
}

}  // namespace Corvane::Data
