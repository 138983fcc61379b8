#pragma once
#include <span>

#include "engine/core/Exception.h"
#include "rendering/corvane/core/Volumes.h"

namespace Corvane::Math {

enum class CubemapFace { PositiveX, NegativeX, PositiveY, NegativeY, PositiveZ, NegativeZ };

namespace Geometry {

inline constexpr rt::Bounds EmptyBounds{};

inline float ComputeArea(rt::Vector3 point0, rt::Vector3 point1, rt::Vector3 point2) {
  return Cross(point0 - point1, point0 - point2).Magnitude() / 2;
}

// Returns the unit direction through a place of a face, u and v running from 0 to 1.
inline rt::Vector3 DirectionFromCubemapTexel(CubemapFace face, float u, float v) {
  float a = 2 * u - 1, b = 2 * v - 1;
  const rt::Vector3 directions[] = {{1, -b, -a}, {-1, -b, a}, {a, 1, b}, {a, -1, -b}, {a, -b, 1}, {-a, -b, -1}};
  return directions[std::min(unsigned(face), 5u)].Normalized();
}
// Ties go to z before x before y.
inline CubemapFace CubemapFaceFromDirection(rt::Vector3 direction) {
  rt::Vector3 size = Max(direction, -direction);
  if (size.z >= size.x && size.z >= size.y) return direction.z < 0 ? CubemapFace::NegativeZ : CubemapFace::PositiveZ;
  if (size.y > size.x) return direction.y < 0 ? CubemapFace::NegativeY : CubemapFace::PositiveY;
  return direction.x < 0 ? CubemapFace::NegativeX : CubemapFace::PositiveX;
}

// Does what Unsafe::SetupPlane does; fewer than 8 corners or 6 planes are an IndexOutOfRangeException.
inline void SetupPlane(std::span<const rt::Vector4> corners, std::span<rt::Plane> planes) {
  if (corners.size() < 8 || planes.size() < 6) throw rt::IndexOutOfRangeException();
  Unsafe::SetupPlane(corners.data(), planes.data());
}

// Returns t, and the weights of a and b, where o + d * t meets the triangle's plane. The caller judges whether that is
// a hit; for a parallel ray they are not finite.
inline rt::Vector3 RayCast(rt::Vector3 o, rt::Vector3 d, rt::Vector3 a, rt::Vector3 b, rt::Vector3 c) {
  rt::Vector3 e1 = a - c, e2 = b - c, from = o - c, p = Cross(d, e2), q = Cross(from, e1);
  return rt::Vector3{Dot(e2, q), Dot(from, p), Dot(d, q)} / Dot(e1, p);
}

}  // namespace Geometry
}  // namespace Corvane::Math
