#pragma once
#include "engine/math/Matrix.h"
#include "rendering/corvane/math/Matrix2x2.h"

// What places things: a frame of three axes, and an ellipse and a spiral that lie in a plane.
namespace Corvane::Math {

struct Coordinates {
  RT_RECORD(Coordinates)
  rt::Vector3 x, y, z;
  static const Coordinates identity;
  bool operator==(const Coordinates&) const = default;

  static Coordinates Constructor(rt::Vector3 x, rt::Vector3 y, rt::Vector3 z) { return {x, y, z}; }
  // Makes some frame around z. Its y has the length 1, its x that of z.
  static Coordinates Constructor(rt::Vector3 z);
  rt::Matrix4x4 GetLocalToWorldMatrix() const;
  rt::Matrix4x4 GetWorldToLocalMatrix() const { return GetLocalToWorldMatrix().Inverse(); }
};
inline constexpr Coordinates Coordinates::identity{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

struct Ellipse {
  RT_RECORD(Ellipse)
  rt::Vector2 radius;
  float rad = 0;  // The counter-clockwise turn of the whole, in radians.
  static const Ellipse identity;
  bool operator==(const Ellipse&) const = default;

  // The angle is in degrees.
  static Ellipse Constructor(rt::Vector2 radius, float angle) { return {radius, angle * rt::kDegToRad}; }
  // Goes once round clockwise from the top as t goes from 0 to 1.
  rt::Vector2 GetPoint(float t) const;
  rt::Vector2 GetPoint(rt::Vector2 unit_circle_point) const;
  float GetPerimeter() const;
};
inline constexpr Ellipse Ellipse::identity{{1, 1}, 0};

// Hands out points that spread evenly over a growing disc, each turned from the last by the golden angle.
struct Sprial {
  static constexpr Matrix2x2 Rotate{-0.7373689f, 0.6754903f, -0.6754903f, -0.7373689f};

  // The radius is the distance of the first point, and scales all others.
  explicit Sprial(float radius) : m_Direction{0, radius} {}
  rt::Vector2 Next();

  float m_Radius = 1;
  rt::Vector2 m_Direction;
  float m_Padding = 0;
};

}  // namespace Corvane::Math
