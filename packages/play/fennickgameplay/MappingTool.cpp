#include "play/fennickgameplay/MappingTool.h"

#include "engine/core/Exception.h"

namespace Kestrum::GamePlay::MappingTool {

constexpr Cell kOutside{-1, -1};

float operator*(const Kernel3x3Float& left, const Kernel3x3Float& right) {
  const NodeKernel3x3<float>&a = left.kernel, &b = right.kernel;
  return a.m * b.m + a.n * b.n + a.e * b.e + a.s * b.s + a.w * b.w + a.ne * b.ne + a.es * b.es + a.sw * b.sw +
         a.wn * b.wn;
}

rt::Vector2 ApplyUVMode(rt::Vector2 uv, BoundsMode mode) {
  auto isInside = [](float c) { return c >= 0 && c <= 1; };
  auto wrap = [&](float c) { return isInside(c) ? c : c - std::floor(c); };
  if (mode == BoundsMode::Repeat) return {wrap(uv.x), wrap(uv.y)};
  if (mode == BoundsMode::Clamp) return {rt::Clamp01(uv.x), rt::Clamp01(uv.y)};
  return isInside(uv.x) && isInside(uv.y) ? uv : rt::Vector2{-1, -1};
}

Cell ApplyUVMode(Cell xy, int32_t width, int32_t height, BoundsMode mode) {
  auto wrap = [](int64_t c, int64_t size) { return size == 0 ? 0 : int32_t((c % size + size) % size); };
  auto clamp = [](int32_t c, int32_t size) { return c < 0 ? 0 : c >= size ? size - 1 : c; };
  if (mode == BoundsMode::Repeat) return {wrap(xy.x, width), wrap(xy.y, height)};
  if (mode == BoundsMode::Clamp) return {clamp(xy.x, width), clamp(xy.y, height)};
  return xy.x < 0 || xy.y < 0 || xy.x >= width || xy.y >= height ? kOutside : xy;
}

int32_t TwoToOne(Cell xy, int32_t width, int32_t height, BoundsMode mode) {
  const Cell cell = ApplyUVMode(xy, width, height, mode);
  return cell == kOutside ? -1 : cell.x + width * cell.y;
}

Cell OneToTwo(int32_t index, int32_t width) {
  if (width <= 0) throw rt::ArgumentOutOfRangeException("width");
  return {index % width, index / width};
}

Cell OneToTwoByHeight(int32_t index, int32_t height) {
  const Cell cell = OneToTwo(index, height);
  return {cell.y, cell.x};
}

Cell UVMapping(rt::Vector2 uv, int32_t width, int32_t height, BoundsMode mode) {
  uv = ApplyUVMode(uv, mode);
  auto toCell = [](float c, int32_t size) { return c == 1 ? size - 1 : rt::ToInt(std::floor(c * float(size))); };
  return uv.x < 0 ? kOutside : Cell{toCell(uv.x, width), toCell(uv.y, height)};
}

NodeKernel3x3<Cell> GetKernelIndex3(int32_t x, int32_t y, int32_t width, int32_t height, BoundsMode mode) {
  auto at = [&](int32_t east, int32_t north) { return ApplyUVMode(x + east, y + north, width, height, mode); };
  return {at(0, 0), at(0, 1), at(1, 0), at(0, -1), at(-1, 0), at(1, 1), at(1, -1), at(-1, -1), at(-1, 1)};
}

NodeKernel3x3<Cell> GetKernelIndex3(Cell xy, int32_t width, int32_t height, BoundsMode mode) {
  NodeKernel3x3<Cell> kernel = GetKernelIndex3(xy.x, xy.y, width, height, mode);
  kernel.ne = ApplyUVMode(kernel.n + Cell{1, 0}, width, height, mode);
  kernel.es = ApplyUVMode(kernel.e + Cell{0, -1}, width, height, mode);
  kernel.sw = ApplyUVMode(kernel.s + Cell{-1, 0}, width, height, mode);
  kernel.wn = ApplyUVMode(kernel.w + Cell{0, 1}, width, height, mode);
  return kernel;
}

}  // namespace Kestrum::GamePlay::MappingTool
