/*
 * Picks columns from a 2x2 matrix and inverts it through its determinant, where only an exact 0
 * counts as having no inverse.
 */
#include "rendering/corvane/math/Matrix2x2.h"

#include "engine/core/Exception.h"

namespace Corvane::Math {

rt::Vector2 Matrix2x2::GetColumn(int index) const {
  if (index != 0 && index != 1) throw rt::IndexOutOfRangeException();
  return index == 0 ? rt::Vector2{m00, m10} : rt::Vector2{m01, m11};
}

Matrix2x2 Matrix2x2::GetInverse() const {
  float det = m00 * m11 - m01 * m10;
  // The constructor takes column after column, so -m10 comes before -m01.
  return det == 0 ? Zero : Matrix2x2(m11 / det, -m10 / det, -m01 / det, m00 / det);
}

}  // namespace Corvane::Math
