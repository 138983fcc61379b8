#pragma once
#include "engine/math/Quaternion.h"
#include "engine/math/Shapes.h"

namespace rt {

// Stored by columns: m[column * 4 + row]. Points are columns to the right of it.
struct Matrix4x4 {
  RT_RECORD(Matrix4x4)
  std::array<float, 16> m{};
  bool operator==(const Matrix4x4&) const = default;

  static Matrix4x4 Identity();
  static Matrix4x4 TRS(Vector3 position, Quaternion rotation, Vector3 scale);
  // View space looks along -z; clip z runs from -1 (near) to 1 (far). The field of view is vertical, in degrees.
  static Matrix4x4 Perspective(float fieldOfView, float aspect, float near, float far);
  static Matrix4x4 Ortho(float left, float right, float bottom, float top, float near, float far);
  static Matrix4x4 Frustum(float left, float right, float bottom, float top, float near, float far);

  float& At(int row, int column) { return m[column * 4 + row]; }
  float At(int row, int column) const { return m[column * 4 + row]; }
  Vector4 GetColumn(int i) const { return {m[i * 4], m[i * 4 + 1], m[i * 4 + 2], m[i * 4 + 3]}; }
  Vector4 GetRow(int i) const { return {m[i], m[4 + i], m[8 + i], m[12 + i]}; }
  void SetRow(int i, Vector4 row);

  Matrix4x4 operator*(const Matrix4x4& b) const;
  Vector4 operator*(Vector4 v) const;
  Vector3 MultiplyPoint(Vector3 point) const;      // with the division by w
  Vector3 MultiplyPoint3x4(Vector3 point) const;   // of a matrix without projection
  Vector3 MultiplyVector(Vector3 direction) const;
  // All zero for a matrix that has none.
  Matrix4x4 Inverse() const;
  Matrix4x4 Transposed() const;
  float Determinant() const;
  Vector3 GetPosition() const { return {m[12], m[13], m[14]}; }
  Quaternion GetRotation() const;
  Vector3 GetLossyScale() const;
};

// The box along the axes around a moved box.
Bounds TransformBounds(const Matrix4x4& matrix, const Bounds& bounds);

}  // namespace rt
