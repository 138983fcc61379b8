#pragma once
#include "engine/core/Exception.h"
#include "engine/math/Vector.h"

namespace Corvane::Math {

// Stored by columns: (m00, m10), then (m01, m11).
struct Matrix2x2 {
  float m00 = 0, m10 = 0, m01 = 0, m11 = 0;
  static const Matrix2x2 Zero;

  constexpr Matrix2x2() = default;
  constexpr Matrix2x2(float m00, float m10, float m01, float m11) : m00(m00), m10(m10), m01(m01), m11(m11) {}
  Matrix2x2(rt::Vector2 c0, rt::Vector2 c1) : Matrix2x2(c0.x, c0.y, c1.x, c1.y) {}
  Matrix2x2(rt::Vector4 v) : Matrix2x2(v.x, v.y, v.z, v.w) {}
  operator rt::Vector4() const { return {m00, m10, m01, m11}; }
  bool operator==(const Matrix2x2&) const = default;

  // An index other than 0 and 1 is an IndexOutOfRangeException.
  rt::Vector2 GetColumn(int index) const {
    if (index != 0 && index != 1) throw rt::IndexOutOfRangeException();
    return index == 0 ? rt::Vector2{m00, m10} : rt::Vector2{m01, m11};
  }
  Matrix2x2 GetTranspose() const { return {m00, m01, m10, m11}; }
  // Returns Zero for a matrix that has no inverse.
  Matrix2x2 GetInverse() const {
    float det = m00 * m11 - m01 * m10;
    return det == 0 ? Zero : Matrix2x2(m11 / det, -m10 / det, -m01 / det, m00 / det);
  }
  // Each component is a column times the vector, so it is the transpose that acts.
  rt::Vector2 operator*(rt::Vector2 v) const { return {m00 * v.x + m10 * v.y, m01 * v.x + m11 * v.y}; }
};
inline constexpr Matrix2x2 Matrix2x2::Zero{};

}  // namespace Corvane::Math
