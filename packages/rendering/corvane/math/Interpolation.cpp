/*
 * Computes Gauss-Legendre quadrature points and looks up values and places in flat grids.
 * GaussianLegendre refines the roots of a polynomial by Newton's method, taking value and slope
 * together from LegendrePolynomial. The grid functions first pass their sizes through CountCells,
 * so a bad size throws before an index is formed.
 */
#include "rendering/corvane/math/Interpolation.h"

#include "engine/core/Exception.h"

namespace Corvane::Math {
namespace {

int CountCells(rt::Vector3Int dimensions) {
  auto [x, y, z] = dimensions;
  // The product is tested as a double because it may not fit an int. No side is below 1, so once
  // it passes, x * y fits as well.
  if (x < 1 || y < 1 || z < 1 || double(x) * y * z > INT32_MAX) throw rt::ArgumentOutOfRangeException("dimensions");
  return x * y * z;
}

}  // namespace

void Calculus::GaussianLegendre(rt::Vector2* samples, int sample_count, int quality) {
  for (int i = 0; i < sample_count; ++i) {
    // The guess lies close enough to root i for the steps to settle there: with two points it
    // starts at 0.5878, and one step gives 0.5774.
    float x = sample_count == 1 ? 0 : std::cos(rt::kPi * (4 * i + 3) / (4 * sample_count + 2));
    rt::Vector3 p = LegendrePolynomial(sample_count, x);
    for (int step = 0; step < quality; ++step) {
      x -= p.x / p.y;
      p = LegendrePolynomial(sample_count, x);
    }
    samples[i] = {x, 2 / ((1 - x * x) * p.y * p.y)};
  }
}

rt::Vector3 Calculus::LegendrePolynomial(int n, float x) {
  if (n == 0) return {1, 0, 0};
  rt::Vector3 p{x, 1, 1};
  float earlierSlope = 0;
  for (int k = 2; k <= n; ++k) {
    // The slope follows P'(k) = P'(k - 2) + (2k - 1) * P(k - 1), which needs no division by 1 - x
    // * x and so also holds at x = 1 and -1.
    rt::Vector3 next{((2 * k - 1) * x * p.x - (k - 1) * p.z) / k, earlierSlope + (2 * k - 1) * p.x, p.x};
    earlierSlope = p.y;
    p = next;
  }
  return p;
}

rt::Vector2 Sampler::SampleLinear(std::span<const rt::Vector2> data, int width, int height, float u, float v) {
  rt::CheckRange(0, CountCells({width, height, 1}), data.size());
  float x = width * rt::Clamp01(u), y = height * rt::Clamp01(v);
  // Value i sits at u = i / width, so with a width of 4 everything from u = 0.75 on is the last
  // column.
  int i = std::clamp(rt::ToInt(x), 0, width - 1), j = std::clamp(rt::ToInt(y), 0, height - 1);
  auto inRow = [&](int row) {
    return rt::Lerp(data[row * width + i], data[row * width + std::min(i + 1, width - 1)], x - i);
  };
  return rt::Lerp(inRow(j), inRow(std::min(j + 1, height - 1)), y - j);
}

rt::Vector3Int IndexHelper::Remapping(int index, rt::Vector3Int dimensions) {
  int layer = CountCells(dimensions) / dimensions.z;
  // In a 4 x 3 x 2 grid a layer has 12 cells, and 17 becomes (1, 1, 1).
  return {index % dimensions.x, index % layer / dimensions.x, std::clamp(index / layer, 0, dimensions.z - 1)};
}

int IndexHelper::Remapping(rt::Vector3Int index, rt::Vector3Int dimensions) {
  int last = CountCells(dimensions) - 1;
  // Only the finished place is clamped, and it is summed in 64 bits so that far-off cells do not
  // overflow first.
  return int(std::clamp<int64_t>(index.x + dimensions.x * (index.y + int64_t(dimensions.y) * index.z), 0, last));
}

}  // namespace Corvane::Math
