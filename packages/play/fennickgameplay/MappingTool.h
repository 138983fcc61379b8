#pragma once
#include "engine/math/Vector.h"

// Between texture coordinates, the cells of a grid, and their indices row after row. What lies outside under
// BoundsMode::Default is the cell (-1, -1) and the index -1.
namespace Kestrum::GamePlay::MappingTool {

using Cell = rt::Vector2Int;

enum class BoundsMode : int32_t { Default = 0, Clamp = 1, Repeat = 2 };
enum class NodeFilterMode : int32_t { Point = 0, Bilinear = 1 };

// A cell's value and those around it, by the points of the compass. North is y + 1.
template <class T>
struct NodeKernel3x3 {
  T m, n, e, s, w, ne, es, sw, wn;
};

template <class T>
struct BilinearKernel {
  T m, y, xy, x;
  Cell index0, index1, index2, index3;
  float weight0, weight1, weight2, weight3;
};

struct Kernel3x3Float {
  NodeKernel3x3<float> kernel;
  Kernel3x3Float(const NodeKernel3x3<float>& kernel = {}) : kernel(kernel) {}
  operator NodeKernel3x3<float>() const { return kernel; }
};
// Returns the sum of the products of the nine values.
float operator*(const Kernel3x3Float& left, const Kernel3x3Float& right);

rt::Vector2 ApplyUVMode(rt::Vector2 uv, BoundsMode mode);
inline rt::Vector2 ApplyUVMode(float u, float v, BoundsMode mode) { return ApplyUVMode(rt::Vector2{u, v}, mode); }
Cell ApplyUVMode(Cell xy, int32_t width, int32_t height, BoundsMode mode);
inline Cell ApplyUVMode(int32_t x, int32_t y, int32_t width, int32_t height, BoundsMode mode) {
  return ApplyUVMode({x, y}, width, height, mode);
}

int32_t TwoToOne(Cell xy, int32_t width, int32_t height, BoundsMode mode);
inline int32_t TwoToOne(int32_t x, int32_t y, int32_t width, int32_t height, BoundsMode mode) {
  return TwoToOne({x, y}, width, height, mode);
}
Cell OneToTwo(int32_t index, int32_t width);
// For cells that are numbered column after column.
Cell OneToTwoByHeight(int32_t index, int32_t height);

Cell UVMapping(rt::Vector2 uv, int32_t width, int32_t height, BoundsMode mode);
inline Cell UVMapping(float u, float v, int32_t width, int32_t height, BoundsMode mode) {
  return UVMapping({u, v}, width, height, mode);
}

// Bounds each of the nine cells by itself.
NodeKernel3x3<Cell> GetKernelIndex3(int32_t x, int32_t y, int32_t width, int32_t height, BoundsMode mode);
// Finds each diagonal cell from a neighbour that is bounded already.
NodeKernel3x3<Cell> GetKernelIndex3(Cell xy, int32_t width, int32_t height, BoundsMode mode);
inline NodeKernel3x3<Cell> GetKernelIndex(rt::Vector2 uv, int32_t width, int32_t height, BoundsMode mode) {
  return GetKernelIndex3(UVMapping(uv, width, height, mode), width, height, mode);
}
inline NodeKernel3x3<Cell> GetKernelIndex(float u, float v, int32_t width, int32_t height, BoundsMode mode) {
  return GetKernelIndex({u, v}, width, height, mode);
}

}  // namespace Kestrum::GamePlay::MappingTool
