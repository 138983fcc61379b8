/*
 * Builds outlines from corner points and sends them line by line to the shared Gizmos object.
 * Frustums and boxes are two rectangles joined corner to corner; ellipses and spheres are chains
 * of short segments. Colour is state of that shared object: the frustum and the sphere set it,
 * while the other shapes use whatever was set before.
 */
#include "rendering/corvane/debug/GizmosHelper.h"

#include "engine/render/Gizmos.h"

namespace Corvane::GizmosHelper {
namespace {

using Corners = std::array<rt::Vector3, 4>;

// `right` and `up` are half sides. The corners run around the edge, so DrawLoop draws no diagonal
// and Connect joins matching corners.
Corners Rectangle(rt::Vector3 center, rt::Vector3 right, rt::Vector3 up) {
  return {center - right - up, center - right + up, center + right + up, center + right - up};
}
void DrawLoop(std::span<const rt::Vector3> points) {
  for (size_t i = 0; i < points.size(); ++i) rt::Gizmos::Get().DrawLine(points[i], points[(i + 1) % points.size()]);
}
void Connect(const Corners& from, const Corners& to) {
  for (int i = 0; i < 4; ++i) rt::Gizmos::Get().DrawLine(from[i], to[i]);
}

}  // namespace

void Draw(rt::Vector3 position, rt::Vector3 direction, rt::Vector3 up, bool ortho, float fovSize,
          float nearClipDistance, float farClipDistance, float aspect) {
  auto rectangleAt = [&](float distance) {
    // In perspective the half height grows with distance: 90 degrees at distance 3 gives 3 *
    // tan(45) = 3, and an aspect of 2 makes the half width 6.
    float height = ortho ? fovSize : distance * std::tan(fovSize / 2 * rt::kDegToRad);
    // `up` and `direction` need unit length and a right angle between them, or the rectangle
    // changes size.
    return Rectangle(position + direction * distance, Cross(up, direction) * (height * aspect), up * height);
  };
  Corners near = rectangleAt(nearClipDistance), far = rectangleAt(farClipDistance);
  rt::Gizmos::Get().color = {1, 0, 0, 1};
  DrawLoop(near);
  rt::Gizmos::Get().color = {0, 1, 0, 1};
  Connect(near, far);
  rt::Gizmos::Get().color = {0, 0, 1, 1};
  DrawLoop(far);
}

void Draw(const Math::Triangle2D& t) {
  const rt::Vector3 corners[] = {{t.A.x, t.A.y, 0}, {t.B.x, t.B.y, 0}, {t.C.x, t.C.y, 0}};
  DrawLoop(corners);
}

void Draw(const rt::Bounds& box, const rt::Matrix4x4& transform) {
  // The columns carry rotation and scale; the translation enters through the centre alone.
  rt::Vector3 center = transform.MultiplyPoint3x4(box.center), x = transform.GetColumn(0).XYZ() * box.extents.x,
              y = transform.GetColumn(1).XYZ() * box.extents.y, z = transform.GetColumn(2).XYZ() * box.extents.z;
  Corners back = Rectangle(center - z, x, y), front = Rectangle(center + z, x, y);
  DrawLoop(back);
  DrawLoop(front);
  Connect(back, front);
}

void Draw(rt::Vector3 center, const Math::Coordinates& coordinates, const Math::Ellipse& ellipse, int samples) {
  auto pointAt = [&](int i) {
    // Called only with two samples or more, so the divisor is at least 1. Nine samples give eight
    // lines, from parameter 0 to 1.
    rt::Vector2 point = ellipse.GetPoint(i * (1.f / (samples - 1)));
    return center + coordinates.x * point.x + coordinates.y * point.y;
  };
  for (int i = 1; i < samples; ++i) rt::Gizmos::Get().DrawLine(pointAt(i - 1), pointAt(i));
}

void DrawSphere(rt::Vector3 center, float radius, rt::Color color) {
  rt::Gizmos::Get().color = color;
  const rt::Vector3 x = rt::Vector3::Right(), y = rt::Vector3::Up(), z = rt::Vector3::Forward();
  for (const Math::Coordinates& plane : {Math::Coordinates{x, y, z}, {y, z, x}, {z, x, y}})
    Draw(center, plane, {{radius, radius}}, 32);
}

}  // namespace Corvane::GizmosHelper
