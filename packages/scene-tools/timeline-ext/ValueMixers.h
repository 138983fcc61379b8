#pragma once
#include "engine/animation/AnimationCurve.h"
#include "engine/math/Color.h"
#include "engine/math/Quaternion.h"

// The sums of the tween tracks: each animated property has a mixer, which gathers what the clips give in one frame.
namespace Kestrum::Nimbo::Timeline {

struct TweenMathProxy {
  static constexpr rt::Quaternion QuaternionZero{};
  static constexpr float k_FloatMin = 1e-10f;

  // `curveSelect` 0 takes the curve, 1 to 31 that ease of Brio::Ease; others throw IndexOutOfRangeException. A curve
  // without keys gives a soft start and end, whatever is selected.
  static float GetCurve(const rt::AnimationCurve& curve, int curveSelect, float time, float from, float to);
  template <class V>
  static V BezierCurve(V start, V mid, V end, float t) {
    return start * ((1 - t) * (1 - t)) + mid * (2 * (1 - t) * t) + end * (t * t);
  }
  // Returns the unit vector across the segment on the side of `direction`; zero where there is no such side.
  static rt::Vector3 CalcNormalPoint(rt::Vector3 start, rt::Vector3 end, rt::Vector3 direction);
  static rt::Quaternion RotationBlend(rt::Quaternion startValue, rt::Quaternion endValue, rt::Quaternion accumRotation,
                                      float progress, float weight);
  // Returns q1 + q2 * weight, with q2 turned into the hemisphere of q1.
  static rt::Quaternion Blend(rt::Quaternion q1, rt::Quaternion q2, float weight);
};

// The result is the weighted sum of the clips' values; what their weights leave of 1 goes to the property's own value.
template <class T>
class ValueMixer {
 public:
  void SetupFrame() { *this = {}; }
  // Progress may overshoot. At 1 the value is exactly the end value, which the sum would miss by its rounding.
  void Blend(T startValue, T endValue, float progress, float inputWeight) {
    Add(progress == 1 ? endValue : startValue + (endValue - startValue) * progress, inputWeight);
  }
  void BlendBezier(T startValue, T midValue, T endValue, float progress, float inputWeight) {
    Add(TweenMathProxy::BezierCurve(startValue, midValue, endValue, progress), inputWeight);
  }
  bool HasWeight() const { return _totalWeight != 0; }
  T ApplyFrame(T value) { return HasWeight() ? _blendedValue = _blendedValue + value * (1 - _totalWeight) : value; }

 private:
  void Add(T value, float weight) {
    if (weight == 0) return;
    _totalWeight += weight;
    _blendedValue = _blendedValue + value * weight;
  }

  T _blendedValue{};
  float _totalWeight = 0;
};

using FloatMixer = ValueMixer<float>;
using ColorMixer = ValueMixer<rt::Color>;
using Vector2Mixer = ValueMixer<rt::Vector2>;
using Vector3Mixer = ValueMixer<rt::Vector3>;
using Vector4Mixer = ValueMixer<rt::Vector4>;

// Blends as floats, and rounds the result down.
class IntMixer : public FloatMixer {
 public:
  int ApplyFrame(int value) { return HasWeight() ? rt::ToInt(std::floor(FloatMixer::ApplyFrame(value))) : value; }
};

class QuaternionMixer {
 public:
  void SetupFrame() { *this = {}; }
  void Blend(rt::Quaternion startValue, rt::Quaternion endValue, float progress, float inputWeight);
  // Takes Euler angles in degrees.
  void Blend(rt::Vector3 startValue, rt::Vector3 endValue, float progress, float inputWeight);
  bool HasWeight() const { return _totalWeight != 0; }
  rt::Quaternion ApplyFrame(rt::Quaternion value);

 private:
  rt::Quaternion _blendedValue = TweenMathProxy::QuaternionZero;
  float _totalWeight = 0;
};

}  // namespace Kestrum::Nimbo::Timeline
