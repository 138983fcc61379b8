/*
 * Builds a frame of axes around one direction, finds points and the perimeter of a turned ellipse,
 * and steps a spiral whose state advances with each call.
 */
#include "rendering/corvane/math/Frames.h"

#include "engine/core/Describe.h"
#include "rendering/corvane/core/VectorExtensions.h"

namespace Corvane::Math {

Coordinates Coordinates::Constructor(rt::Vector3 z) {
  // Cross with an axis nearly parallel to z would almost vanish and could not be normalized
  // reliably, so a steep z uses Right.
  rt::Vector3 y = Cross(z, std::abs(z.y) < 0.99f ? rt::Vector3::Up() : rt::Vector3::Right()).Normalized();
  return {Cross(z, y), y, z};
}

rt::Matrix4x4 Coordinates::GetLocalToWorldMatrix() const {
  return {{x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, 0, 0, 0, 1}};
}

rt::Vector2 Ellipse::GetPoint(float t) const {
  float angle = 2 * rt::kPi * t;
  return GetPoint(rt::Vector2{std::sin(angle), std::cos(angle)});
}

rt::Vector2 Ellipse::GetPoint(rt::Vector2 unit_circle_point) const {
  return Vector2Extension::Rotate(unit_circle_point * radius, rad);
}

// Ramanujan's second approximation.
float Ellipse::GetPerimeter() const {
  float sum = radius.x + radius.y;
  if (sum == 0) return 0;
  float ratio = (radius.x - radius.y) / sum, h = ratio * ratio;
  return rt::kPi * sum * (1 + 3 * h / (10 + std::sqrt(4 - 3 * h)));
}

rt::Vector2 Sprial::Next() {
  // The square of m_Radius grows by about 2 per call, which keeps the density even. The first two
  // calls give 2 and 2.5, so distances of 1 and 1.5 times the starting radius.
  m_Radius += 1 / m_Radius;
  m_Direction = Rotate * m_Direction;
  return m_Direction * (m_Radius - 1);
}

RT_CLASS(Coordinates, RT_FIELD(x), RT_FIELD(y), RT_FIELD(z));
RT_CLASS(Ellipse, RT_FIELD(radius), RT_FIELD(rad));

}  // namespace Corvane::Math
