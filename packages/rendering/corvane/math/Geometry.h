#pragma once
#include <span>

#include "rendering/corvane/core/Volumes.h"

namespace Corvane::Math {

enum class CubemapFace { PositiveX, NegativeX, PositiveY, NegativeY, PositiveZ, NegativeZ };

namespace Geometry {

inline constexpr rt::Bounds EmptyBounds{};

float ComputeArea(rt::Vector3 point0, rt::Vector3 point1, rt::Vector3 point2);

// Returns the unit direction through a place of a face, u and v running from 0 to 1.
rt::Vector3 DirectionFromCubemapTexel(CubemapFace face, float u, float v);
// Ties go to z before x before y.
CubemapFace CubemapFaceFromDirection(rt::Vector3 direction);

// Does what Unsafe::SetupPlane does; fewer than 8 corners or 6 planes are an IndexOutOfRangeException.
void SetupPlane(std::span<const rt::Vector4> corners, std::span<rt::Plane> planes);

// Returns t, and the weights of a and b, where o + d * t meets the triangle's plane. The caller judges whether that is
// a hit; for a parallel ray they are not finite.
rt::Vector3 RayCast(rt::Vector3 o, rt::Vector3 d, rt::Vector3 a, rt::Vector3 b, rt::Vector3 c);

}  // namespace Geometry
}  // namespace Corvane::Math
