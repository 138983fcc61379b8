/*
 * Builds transforms and projections, applies them to points, and takes matrices apart again. The
 * projection builders start from an all-zero matrix and set just the elements that differ.
 * Determinant and Inverse share one set of 2x2 determinants. GetRotation needs GetLossyScale,
 * which in turn takes the sign of the determinant to find mirroring.
 */
#include "engine/math/Matrix.h"

#include "engine/core/Describe.h"

namespace rt {

Matrix4x4 Matrix4x4::Identity() { return {{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1}}; }

// The scaled and then rotated axes become the first three columns and the position the fourth, so
// a point is scaled first, then turned, then moved.
Matrix4x4 Matrix4x4::TRS(Vector3 p, Quaternion q, Vector3 s) {
  Vector3 x = q * Vector3{s.x, 0, 0}, y = q * Vector3{0, s.y, 0}, z = q * Vector3{0, 0, s.z};
  return {{x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, p.x, p.y, p.z, 1}};
}

// The -1 in the last row puts -z into w, so the result needs MultiplyPoint with its division. With
// near 1 and far 3, z = -1 gives -1 / 1 = -1 and z = -3 gives 3 / 3 = 1.
Matrix4x4 Matrix4x4::Frustum(float left, float right, float bottom, float top, float near, float far) {
  Matrix4x4 r;
  r.At(0, 0) = 2 * near / (right - left);
  r.At(1, 1) = 2 * near / (top - bottom);
  r.At(0, 2) = (right + left) / (right - left);
  r.At(1, 2) = (top + bottom) / (top - bottom);
  r.At(2, 2) = -(far + near) / (far - near);
  r.At(2, 3) = -2 * far * near / (far - near);
  r.At(3, 2) = -1;
  return r;
}
// Half the angle reaches from the middle to the top edge: 90 degrees with near 1 gives a top of 1.
// The aspect is width over height.
Matrix4x4 Matrix4x4::Perspective(float fieldOfView, float aspect, float near, float far) {
  float top = near * std::tan(fieldOfView * kDegToRad / 2), right = top * aspect;
  return Frustum(-right, right, -top, top, near, far);
}
// Here w stays 1, so depth is linear: with near 1 and far 3, clip z is -z - 2, which gives -1 at z
// = -1 and 1 at z = -3.
Matrix4x4 Matrix4x4::Ortho(float left, float right, float bottom, float top, float near, float far) {
  Matrix4x4 r;
  r.At(0, 0) = 2 / (right - left);
  r.At(1, 1) = 2 / (top - bottom);
  r.At(2, 2) = -2 / (far - near);
  r.At(0, 3) = -(right + left) / (right - left);
  r.At(1, 3) = -(top + bottom) / (top - bottom);
  r.At(2, 3) = -(far + near) / (far - near);
  r.At(3, 3) = 1;
  return r;
}

void Matrix4x4::SetRow(int i, Vector4 row) {
  m[i] = row.x;
  m[4 + i] = row.y;
  m[8 + i] = row.z;
  m[12 + i] = row.w;
}

// Applied to a point, the product does b first and then this matrix.
Matrix4x4 Matrix4x4::operator*(const Matrix4x4& b) const {
  Matrix4x4 r;
  for (int column = 0; column < 4; ++column) {
    for (int row = 0; row < 4; ++row) {
      float sum = 0;
      for (int i = 0; i < 4; ++i) sum += At(row, i) * b.At(i, column);
      r.At(row, column) = sum;
    }
  }
  return r;
}
Vector4 Matrix4x4::operator*(Vector4 v) const {
  return {Dot(GetRow(0), v), Dot(GetRow(1), v), Dot(GetRow(2), v), Dot(GetRow(3), v)};
}
Vector3 Matrix4x4::MultiplyPoint(Vector3 p) const {
  Vector4 r = *this * Vector4{p.x, p.y, p.z, 1};
  return r.XYZ() / r.w;
}
Vector3 Matrix4x4::MultiplyPoint3x4(Vector3 p) const { return (*this * Vector4{p.x, p.y, p.z, 1}).XYZ(); }
// A w of 0 leaves the translation out, as a direction has no place.
Vector3 Matrix4x4::MultiplyVector(Vector3 v) const { return (*this * Vector4{v.x, v.y, v.z, 0}).XYZ(); }

// The 2x2 determinants of the upper and lower rows serve both the determinant and the inverse.
struct Minors {
  // Each entry of `pairs` names two columns; s takes them from rows 0 and 1, c from rows 2 and 3.
  explicit Minors(const Matrix4x4& a) {
    static constexpr int pairs[6][2] = {{0, 1}, {0, 2}, {0, 3}, {1, 2}, {1, 3}, {2, 3}};
    for (int i = 0; i < 6; ++i) {
      auto [p, q] = pairs[i];
      s[i] = a.At(0, p) * a.At(1, q) - a.At(1, p) * a.At(0, q);
      c[i] = a.At(2, p) * a.At(3, q) - a.At(3, p) * a.At(2, q);
    }
    // Each term joins a pair of columns with the two columns left over, such as {0, 1} with {2,
    // 3}, hence s[i] with c[5 - i]. The order of `pairs` therefore fixes the signs here and in
    // Inverse.
    determinant = s[0] * c[5] - s[1] * c[4] + s[2] * c[3] + s[3] * c[2] - s[4] * c[1] + s[5] * c[0];
  }
  double s[6], c[6], determinant;
};
float Matrix4x4::Determinant() const { return static_cast<float>(Minors(*this).determinant); }

Matrix4x4 Matrix4x4::Inverse() const {
  Minors n(*this);
  if (n.determinant == 0) return {};
  double f = 1 / n.determinant;
  auto a = [&](int row, int column) { return static_cast<double>(At(row, column)); };
  auto &s = n.s, &c = n.c;
  // The transposed cofactors, still to be divided by the determinant. The left two columns use c
  // and the right two use s. Sums stay in double and are narrowed once, at the end.
  double rows[4][4] = {
      {a(1, 1) * c[5] - a(1, 2) * c[4] + a(1, 3) * c[3], -a(0, 1) * c[5] + a(0, 2) * c[4] - a(0, 3) * c[3],
       a(3, 1) * s[5] - a(3, 2) * s[4] + a(3, 3) * s[3], -a(2, 1) * s[5] + a(2, 2) * s[4] - a(2, 3) * s[3]},
      {-a(1, 0) * c[5] + a(1, 2) * c[2] - a(1, 3) * c[1], a(0, 0) * c[5] - a(0, 2) * c[2] + a(0, 3) * c[1],
       -a(3, 0) * s[5] + a(3, 2) * s[2] - a(3, 3) * s[1], a(2, 0) * s[5] - a(2, 2) * s[2] + a(2, 3) * s[1]},
      {a(1, 0) * c[4] - a(1, 1) * c[2] + a(1, 3) * c[0], -a(0, 0) * c[4] + a(0, 1) * c[2] - a(0, 3) * c[0],
       a(3, 0) * s[4] - a(3, 1) * s[2] + a(3, 3) * s[0], -a(2, 0) * s[4] + a(2, 1) * s[2] - a(2, 3) * s[0]},
      {-a(1, 0) * c[3] + a(1, 1) * c[1] - a(1, 2) * c[0], a(0, 0) * c[3] - a(0, 1) * c[1] + a(0, 2) * c[0],
       -a(3, 0) * s[3] + a(3, 1) * s[1] - a(3, 2) * s[0], a(2, 0) * s[3] - a(2, 1) * s[1] + a(2, 2) * s[0]}};
  Matrix4x4 r;
  for (int row = 0; row < 4; ++row) {
    for (int column = 0; column < 4; ++column) r.At(row, column) = static_cast<float>(rows[row][column] * f);
  }
  return r;
}

Matrix4x4 Matrix4x4::Transposed() const {
  Matrix4x4 r;
  for (int i = 0; i < 4; ++i) r.SetRow(i, GetColumn(i));
  return r;
}

// Lengths cannot show a mirrored axis, so a negative determinant is always booked on x. A scale of
// (1, 1, -1) comes back as (-1, 1, 1), and GetRotation makes up for it with a half turn about y.
Vector3 Matrix4x4::GetLossyScale() const {
  Vector3 scale{GetColumn(0).XYZ().Magnitude(), GetColumn(1).XYZ().Magnitude(), GetColumn(2).XYZ().Magnitude()};
  if (Determinant() < 0) scale.x = -scale.x;
  return scale;
}

Quaternion Matrix4x4::GetRotation() const {
  Vector3 scale = GetLossyScale();
  // A column of length zero is left as it is, since dividing it would give NaN. Dividing x by its
  // signed scale takes the mirroring out, so that a pure rotation remains.
  auto over = [](Vector3 v, float length) { return length == 0 ? v : v / length; };
  Vector3 x = over(GetColumn(0).XYZ(), scale.x), y = over(GetColumn(1).XYZ(), scale.y), z = over(GetColumn(2).XYZ(), scale.z);
  // From the largest component, so that no small number is divided by.
  float trace = x.x + y.y + z.z;
  Quaternion q;
  // Each case yields the quaternion times four times its largest component, and Normalized removes
  // that factor. The identity has trace 3 and gives (0, 0, 0, 4), then (0, 0, 0, 1).
  if (trace > 0) q = {y.z - z.y, z.x - x.z, x.y - y.x, 1 + trace};
  else if (x.x > y.y && x.x > z.z) q = {1 + x.x - y.y - z.z, x.y + y.x, z.x + x.z, y.z - z.y};
  else if (y.y > z.z) q = {x.y + y.x, 1 + y.y - x.x - z.z, y.z + z.y, z.x - x.z};
  else q = {z.x + x.z, y.z + z.y, 1 + z.z - x.x - y.y, x.y - y.x};
  return q.Normalized();
}

// The absolute values add up the farthest reach of the three edges on each axis. Extents of (1, 1,
// 1) turned by 45 degrees about z grow to about (1.41, 1.41, 1).
Bounds TransformBounds(const Matrix4x4& matrix, const Bounds& b) {
  Bounds result{matrix.MultiplyPoint3x4(b.center), {}};
  for (int row = 0; row < 3; ++row) {
    (&result.extents.x)[row] = std::abs(matrix.At(row, 0)) * b.extents.x + std::abs(matrix.At(row, 1)) * b.extents.y +
                               std::abs(matrix.At(row, 2)) * b.extents.z;
  }
  return result;
}

RT_CLASS(Matrix4x4, RT_FIELD(m));

}  // namespace rt
