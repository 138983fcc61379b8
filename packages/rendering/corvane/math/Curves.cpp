/*
 * Copies the keys of animation curves and gradients into persistent arrays and samples them there,
 * and builds smooth curves through points. Keyed curves find the two keys around a time and blend
 * between them. For a curve through points, positions come first, then tangents, then the segment
 * lengths integrated from both, and a lookup by length reads those totals. Changing positions or
 * tangents does not renew the lengths, so they have to be calculated again before the next lookup.
 */
#include "rendering/corvane/math/Curves.h"

#include "rendering/corvane/math/Interpolation.h"

namespace Corvane::Math {
namespace {

// An equal count returns at once, with memory and contents kept. A count of 0 leaves the array
// disposed and empty, which is how InterpolatingArrayOf::Dispose frees its memory.
template <class T>
void Resize(rt::NativeArray<T>& array, int count) {
  if (count == array.GetLength()) return;
  array.Dispose();
  if (count > 0) array = {count, rt::Allocator::Persistent};
}

template <class T>
void Assign(rt::NativeArray<T>& array, const std::vector<T>& keys) {
  Resize(array, int(keys.size()));
  std::ranges::copy(keys, array.begin());
}

// The keys around a time, and how far it is from the one to the other. Outside the keys it is the outer one twice.
template <class Key>
std::tuple<Key, Key, float> FindAround(rt::NativeArray<Key> keys, float time) {
  // Needs at least one key, which both callers check, and keys sorted by time. A time that lies on
  // a key belongs to the stretch ending there.
  Key* next = std::find_if(keys.begin(), keys.end(), [=](const Key& key) { return time <= key.time; });
  if (next == keys.begin()) return {*next, *next, 0};
  Key before = next[-1];
  if (next == keys.end()) return {before, before, 0};
  // With keys at 0 and 2, time 0.5 gives about 0.25. The small addend keeps the part just below 1
  // even on the later key.
  return {before, *next, rt::Clamp01((time - before.time) / (next->time - before.time + 1e-6f))};
}

// A float keeps the sign of its derivative, so a falling segment lowers the running total, whereas
// a vector's speed is never negative.
float Speed(float derivative) { return derivative; }
float Speed(rt::Vector3 derivative) { return derivative.Magnitude(); }

}  // namespace

HermiteSingle HermiteSingle::Constructor(const rt::AnimationCurve& curve) {
  HermiteSingle copy;
  copy.Reset(curve);
  return copy;
}

void HermiteSingle::Reset(const rt::AnimationCurve& curve) { Assign(m_Values, curve.keys); }

float HermiteSingle::Evaluate(float time) const {
  if (GetCount() == 0) return 0;
  // Outside the keys the part is 0, so the outer key's value is held and its tangents are not
  // used.
  auto [a, b, part] = FindAround(m_Values, time);
  // An infinite tangent is a step, as in the curve that was copied.
  if (part == 0 || std::isinf(a.outTangent) || std::isinf(b.inTangent)) return a.value;
  return Interpolation::CalculateHermitePosition(a.value, b.value, a.outTangent, b.inTangent, part);
}

ColorGradient ColorGradient::Constructor(const rt::Gradient& gradient) {
  ColorGradient copy;
  Assign(copy.m_ColorKeys, gradient.colorKeys);
  Assign(copy.m_AlphaKeys, gradient.alphaKeys);
  return copy;
}

void ColorGradient::Dispose() {
  m_ColorKeys.Dispose();
  m_AlphaKeys.Dispose();
}

// Colour and alpha have keys of their own at separate times, so each is looked up by itself.
rt::Color ColorGradient::Evaluate(float time) const {
  rt::Color color = rt::Color::White();
  if (GetColorKeyCount() > 0) {
    auto [a, b, part] = FindAround(m_ColorKeys, time);
    color = rt::Lerp(a.color, b.color, part);
    // Drops whatever alpha the colour keys carry, so that without alpha keys the result is opaque.
    color.a = 1;
  }
  if (GetAlphaKeyCount() > 0) {
    auto [a, b, part] = FindAround(m_AlphaKeys, time);
    color.a = rt::Lerp(a.alpha, b.alpha, part);
  }
  return color;
}

// The order matters: the tangents are derived from the points, and the lengths from both.
template <class V>
InterpolatingArrayOf<V> InterpolatingArrayOf<V>::Constructor(std::span<const V> positions, int count) {
  InterpolatingArrayOf curve;
  curve.SetPositions(positions, count);
  curve.CatmullRom(0.5f);
  curve.CalculateSegmentsLength();
  return curve;
}

template <class V>
void InterpolatingArrayOf<V>::Dispose() {
  SetPositions({}, 0);
}

template <class V>
void InterpolatingArrayOf<V>::SetPositions(std::span<const V> positions, int count) {
  // A negative count is taken as 0. The check comes before the first Resize, so a count that it
  // rejects leaves the curve as it was.
  count = std::max(count, 0);
  rt::CheckRange(0, count, positions.size());
  Resize(m_Points, count);
  Resize(m_Tangents, count);
  Resize(m_CumulativeLengths, count);
  std::copy_n(positions.begin(), count, m_Points.begin());
}

template <class V>
void InterpolatingArrayOf<V>::SetTangents(std::span<const V> tangents, int count) {
  if (count != GetCount()) return;
  rt::CheckRange(0, count, tangents.size());
  std::copy_n(tangents.begin(), count, m_Tangents.begin());
}

template <class V>
void InterpolatingArrayOf<V>::CatmullRom(float tension) {
  Interpolation::CalculateCatmullRomTangents(m_Points.data(), m_Tangents.data(), GetCount(), tension);
}

template <class V>
void InterpolatingArrayOf<V>::CalculateSegmentsLength() {
  // Five-point Gauss-Legendre nodes lie between -1 and 1 and their weights add up to 2. Hence each
  // node is moved to 0 to 1 below, and the sum is halved.
  constexpr rt::Vector2 kRule[] = {{-Calculus::GaussianLegendre5_P2, Calculus::GaussianLegendre5_W2},
                                   {-Calculus::GaussianLegendre5_P1, Calculus::GaussianLegendre5_W1},
                                   {Calculus::GaussianLegendre5_P0, Calculus::GaussianLegendre5_W0},
                                   {Calculus::GaussianLegendre5_P1, Calculus::GaussianLegendre5_W1},
                                   {Calculus::GaussianLegendre5_P2, Calculus::GaussianLegendre5_W2}};
  float total = 0;
  for (int k = 0; k + 1 < GetCount(); ++k) {
    float sum = 0;
    for (auto [node, weight] : kRule) {
      V position, tangent;
      Evaluate(k, 0.5f * node + 0.5f, position, tangent);
      sum += weight * Speed(tangent);
    }
    // Stores a running total: segments of lengths 2 and 3 give the entries 2 and 5. The entry of
    // the last point is not written, as no segment starts there.
    m_CumulativeLengths[k] = total += sum / 2;
  }
}

// The tangent is the derivative by segment time, so its size depends on the segment and is not 1.
template <class V>
void InterpolatingArrayOf<V>::Evaluate(int segment_index, float segment_time, V& position, V& tangent) const {
  position = tangent = V{};
  if (segment_index < 0 || segment_index >= GetCount() - 1) return;
  const V *p = &m_Points[segment_index], *t = &m_Tangents[segment_index];
  position = Interpolation::CalculateHermitePosition(p[0], p[1], t[0], t[1], segment_time);
  tangent = Interpolation::CalculateHermiteDerivative(p[0], p[1], t[0], t[1], segment_time);
}

template <class V>
float InterpolatingArrayOf<V>::GetLength() const requires kIsSpatial {
  return GetCount() < 2 ? 0 : m_CumulativeLengths[GetCount() - 2];
}

// With lengths 2 and 3, the entries are 2 and 5. Time 0.6 lies 3 along, which passes segment 0 and
// gives segment 1 at (3 - 2) / 3, a third. Within a segment, time is taken as proportional to
// length, which is approximate. Fewer than two points give segment -1, for which Evaluate returns
// zeros.
template <class V>
void InterpolatingArrayOf<V>::CalculateSegmentInterpolation(float time, int& segment_index,
                                                            float& segment_time) const requires kIsSpatial {
  segment_index = GetCount() < 2 ? -1 : 0;
  segment_time = GetCount() == 2 ? time : 0;
  if (GetCount() <= 2) return;
  float along = rt::Clamp01(time) * GetLength(), start = 0;
  // Equality moves on, so segments without length are skipped, but the walk stops at the last
  // segment, where time 1 gives a segment time of 1.
  while (segment_index < GetCount() - 2 && m_CumulativeLengths[segment_index] <= along)
    start = m_CumulativeLengths[segment_index++];
  float length = m_CumulativeLengths[segment_index] - start;
  if (length >= 1e-6f) segment_time = (along - start) / length;
}

template <class V>
void InterpolatingArrayOf<V>::Evaluate(float t, V& position, V& tangent) const requires kIsSpatial {
  int segment;
  float time;
  CalculateSegmentInterpolation(t, segment, time);
  Evaluate(segment, time, position, tangent);
}

// The bodies are in this file, so another element type has to be instantiated here to link.
template class InterpolatingArrayOf<float>;
template class InterpolatingArrayOf<rt::Vector3>;

}  // namespace Corvane::Math
