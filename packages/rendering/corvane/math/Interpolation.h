#pragma once
#include <span>

#include "engine/math/Vector.h"
#include "rendering/corvane/core/Core.h"

// The formulas under the curves, for floats and vectors alike, and look-ups in grids.
namespace Corvane::Math {

namespace Interpolation {

// The cubic from p0 at t = 0 to p1 at t = 1 with the tangents t0 and t1 there.
template <class V>
V CalculateHermitePosition(V p0, V p1, V t0, V t1, float t) {
  float square = t * t, cube = square * t;
  return p0 * (2 * cube - 3 * square + 1) + t0 * (cube - 2 * square + t) + p1 * (3 * square - 2 * cube) +
         t1 * (cube - square);
}
template <class V>
V CalculateHermiteDerivative(V p0, V p1, V t0, V t1, float t) {
  float square = t * t;
  return p0 * (6 * square - 6 * t) + t0 * (3 * square - 4 * t + 1) + p1 * (6 * t - 6 * square) +
         t1 * (3 * square - 2 * t);
}

// Points each tangent from one neighbour to the other. Strides and offsets are in bytes, so both may share a buffer.
template <class V>
void CalculateCatmullRomTangents(V* points, int point_stride, int point_byte_offset, V* tangents, int tangent_stride,
                                 int tangent_byte_offset, int count, float tension) {
  auto point = [&](int i) { return Core::Reinterpret<V>(points, point_stride, point_byte_offset, i); };
  for (int i = 0; i < count; ++i) {
    int before = std::max(i - 1, 0), after = std::min(i + 1, count - 1);
    Core::Reinterpret<V>(tangents, tangent_stride, tangent_byte_offset, i) =
        (point(after) - point(before)) * (after - before == 2 ? tension / 2 : tension);
  }
}
template <class V>
void CalculateCatmullRomTangents(V* points, V* tangents, int count, float tension) {
  CalculateCatmullRomTangents(points, sizeof(V), 0, tangents, sizeof(V), 0, count, tension);
}

}  // namespace Interpolation

namespace Calculus {

// The five-point rule for integrals from -1 to 1 samples at 0, at plus and minus P1 and at plus and minus P2.
constexpr float GaussianLegendre5_P0 = 0, GaussianLegendre5_P1 = 0.5384693f, GaussianLegendre5_P2 = 0.9061798f;
constexpr float GaussianLegendre5_W0 = 0.5688889f, GaussianLegendre5_W1 = 0.47862867f,
                GaussianLegendre5_W2 = 0.23692688f;

// Writes (node, weight) of the rule with so many points, by falling node; `quality` counts the steps that refine each.
void GaussianLegendre(rt::Vector2* samples, int sample_count, int quality);
// Returns the polynomial of degree n at x, its derivative, and the polynomial of degree n - 1.
rt::Vector3 LegendrePolynomial(int n, float x);

}  // namespace Calculus

namespace Sampler {
// Blends the four values around (u, v) of a grid stored by rows. Outside 0 to 1 it takes the grid's edge.
rt::Vector2 SampleLinear(std::span<const rt::Vector2> data, int width, int height, float u, float v);
}  // namespace Sampler

// Converts between a cell and its place in a flat array, x running fastest. The layer and the place are kept in range.
namespace IndexHelper {
rt::Vector3Int Remapping(int index, rt::Vector3Int dimensions);
int Remapping(rt::Vector3Int index, rt::Vector3Int dimensions);
}  // namespace IndexHelper

}  // namespace Corvane::Math
