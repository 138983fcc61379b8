#pragma once
#include "engine/animation/TextureCurve.h"
#include "engine/core/Describe.h"
#include "rendering/corvane/core/Enumerations.h"

// The settings of post effects. Each has an authored value, a default, and a flag that says which of them applies. In
// an asset's text the flag comes first:
//
//   m_Intensity: true 0.4
namespace Corvane::Data {

class StateParameter {
 public:
  RT_RECORD(StateParameter)
  virtual ~StateParameter() = default;
  virtual bool GetState() const { return m_State; }
  virtual void SetState(bool state) { m_State = state; }
  virtual void Dispose() {}

 protected:
  bool m_State = true;
};

template <class T>
class StateParameterOf : public StateParameter {
 public:
  using Value = T;
  StateParameterOf(const T& value, bool state) : StateParameterOf(value, value, state) {}
  StateParameterOf(const T& value, const T& defaultValue, bool state) : m_Value(value), m_Default(defaultValue) {
    m_State = state;
  }

  // Returns the authored value while the flag and the state of the parameter's group are set, else the default.
  const T& GetValue(bool state = true) const { return m_State && state ? m_Value : m_Default; }
  // The flag stays as it is, so the value may not show yet.
  virtual void SetValue(const T& value) { m_Value = value; }
  const T& GetDefault() const { return m_Default; }

 protected:
  T m_Value, m_Default;

 public:
  RT_TEMPLATE_RECORD(StateParameterOf, RT_BASES(StateParameter), RT_FIELD(m_Value))
};

using FloatStateParameter = StateParameterOf<float>;
using IntStateParameter = StateParameterOf<int>;
using UIntStateParameter = StateParameterOf<uint32_t>;
using RenderingLayersStateParameter = UIntStateParameter;
using QualityTypeStateParameter = StateParameterOf<QUALITY_TYPES>;
using TextureStateParameter = StateParameterOf<rt::Ref<rt::Texture>>;
using Texture2DStateParameter = StateParameterOf<rt::Ref<rt::Texture2D>>;
using Vector2StateParameter = StateParameterOf<rt::Vector2>;
using Vector4StateParameter = StateParameterOf<rt::Vector4>;
using ColorStateParameter = StateParameterOf<rt::Color>;

// Returns the value within the limits. What is not a number gives the minimum.
template <class T>
T Limited(T value, std::type_identity_t<T> minimum, std::type_identity_t<T> maximum = std::numeric_limits<T>::max()) {
  return value > minimum ? std::min(value, maximum) : minimum;
}

class BooleanStateParameter : public StateParameterOf<bool> {
 public:
  RT_RECORD(BooleanStateParameter)
  explicit BooleanStateParameter(bool value) : StateParameterOf(value, false) {}
};

class MinimumFloatStateParameter : public FloatStateParameter {
 public:
  RT_RECORD(MinimumFloatStateParameter)
  MinimumFloatStateParameter(float value, float minimum, bool state)
      : StateParameterOf(Limited(value, minimum), state), m_Minimum(minimum) {}
  void SetValue(const float& value) override { m_Value = Limited(value, m_Minimum); }

 private:
  float m_Minimum;
};

// The constructor's value is taken as it is.
class ClampedFloatStateParameter : public FloatStateParameter {
 public:
  RT_RECORD(ClampedFloatStateParameter)
  ClampedFloatStateParameter(float value, float minimum, float maximum, bool state)
      : StateParameterOf(value, state), m_Minimum(minimum), m_Maximum(maximum) {}
  void SetValue(const float& value) override { m_Value = Limited(value, m_Minimum, m_Maximum); }

 private:
  float m_Minimum, m_Maximum;
};

class ClampedIntStateParameter : public IntStateParameter {
 public:
  RT_RECORD(ClampedIntStateParameter)
  ClampedIntStateParameter(int value, int minimum, int maximum, bool state)
      : StateParameterOf(Limited(value, minimum, maximum), state), m_Minimum(minimum), m_Maximum(maximum) {}
  void SetValue(const int& value) override { m_Value = Limited(value, m_Minimum, m_Maximum); }

 private:
  int m_Minimum, m_Maximum;
};

// The value and the default start as two curves with the same keys.
class TextureCurveStateParameter : public StateParameterOf<rt::Ref<rt::TextureCurve>> {
 public:
  RT_RECORD(TextureCurveStateParameter)
  TextureCurveStateParameter(const std::vector<rt::Keyframe>& keys, float zeroValue, bool loop, rt::Vector2 bounds,
                             bool state);
  // Makes the value a new curve with the default's keys, unless it is the default curve itself.
  void Reset();
  // Frees the textures of both curves.
  void Dispose() override;

 private:
  float m_ZeroValue;
  bool m_Loop;
  rt::Vector2 m_Bounds;
};

}  // namespace Corvane::Data
