#pragma once
#include "engine/animation/AnimationCurve.h"
#include "engine/jobs/NativeArray.h"
#include "engine/math/Gradient.h"

// Curves in raw memory, which any number of jobs may evaluate at once. Copies share the memory: exactly one is
// disposed, and is empty then. They are changed only while no job reads them.
namespace Corvane::Math {

// A copy of an animation curve's keys. Its tangents are not scaled by the time between keys: finished effects are tuned
// to that.
class HermiteSingle {
 public:
  static HermiteSingle Constructor(const rt::AnimationCurve& curve);
  // Keeps the memory when the number of keys is the same.
  void Reset(const rt::AnimationCurve& curve);
  void Dispose() { m_Values.Dispose(); }
  int GetCount() const { return m_Values.GetLength(); }
  // Returns 0 without keys.
  float Evaluate(float time) const;

 private:
  rt::NativeArray<rt::Keyframe> m_Values;
};

// A copy of a gradient's keys. Without any it is opaque white.
class ColorGradient {
 public:
  static ColorGradient Constructor(const rt::Gradient& gradient);
  void Dispose();
  int GetColorKeyCount() const { return m_ColorKeys.GetLength(); }
  int GetAlphaKeyCount() const { return m_AlphaKeys.GetLength(); }
  rt::Color Evaluate(float time) const;

 private:
  rt::NativeArray<rt::GradientColorKey> m_ColorKeys;
  rt::NativeArray<rt::GradientAlphaKey> m_AlphaKeys;
};

// A smooth curve through floats or points. Segment k runs from point k to the next as its time goes from 0 to 1.
template <class V>
class InterpolatingArrayOf {
  static constexpr bool kIsSpatial = std::is_same_v<V, rt::Vector3>;

 public:
  static InterpolatingArrayOf Constructor(std::span<const V> positions, int count);
  void Dispose();
  int GetCount() const { return m_Points.GetLength(); }

  // Leaves tangents and lengths to the caller; after a change of count they are zero.
  void SetPositions(std::span<const V> positions, int count);
  // Does nothing unless the count is that of the points.
  void SetTangents(std::span<const V> tangents, int count);
  void CatmullRom(float tension);
  void CalculateSegmentsLength();

  // Gives zeros for a segment that does not exist.
  void Evaluate(int segment_index, float segment_time, V& position, V& tangent) const;

  float GetLength() const requires kIsSpatial;
  // Finds the place at that part of the whole length. Only a curve of two points goes on outside 0 to 1.
  void CalculateSegmentInterpolation(float time, int& segment_index, float& segment_time) const requires kIsSpatial;
  void Evaluate(float t, V& position, V& tangent) const requires kIsSpatial;

 private:
  rt::NativeArray<V> m_Points, m_Tangents;
  // Entry k reaches to the end of segment k.
  rt::NativeArray<float> m_CumulativeLengths;
};

using InterpolatingArray = InterpolatingArrayOf<float>;
using InterpolatingArray3D = InterpolatingArrayOf<rt::Vector3>;

}  // namespace Corvane::Math
