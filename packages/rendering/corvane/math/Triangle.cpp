/*
 * Answers questions of position about triangles in space and in the plane, and moves a plane
 * triangle towards a wanted area. Containment, closest points and ray hits rest on local
 * coordinates: ToLocal finds the weights of B and C, and IsInside judges them. Templates hold what
 * both kinds share: corner access, the search along the edges and the cut into four. Both forms of
 * ToArea end in StepToArea, which changes the corners in place.
 */
#include "rendering/corvane/math/Triangle.h"

#include <optional>

#include "engine/core/Exception.h"
#include "rendering/corvane/core/Volumes.h"

namespace Corvane::Math {
namespace {

constexpr float kTiny = 1e-11f;

// Edges and corners count as inside. NaN fails the comparisons, so a plane triangle without area
// contains no point.
bool IsInside(rt::Vector2 local) { return local.x >= 0 && local.y >= 0 && local.x + local.y <= 1; }

template <class T>
auto Corner(const T& t, int index) {
  if (index < 0 || index > 2) throw rt::IndexOutOfRangeException();
  return index == 0 ? t.A : index == 1 ? t.B : t.C;
}

// Ties go to the later edge. An edge without length is its one point.
template <class T, class V>
V ClosestOnEdges(const T& t, V point) {
  auto closest = [&](auto edge) { return edge.A == edge.B ? edge.A : edge.GetPointOnSegment(point); };
  V best = closest(t.GetAB());
  for (V other : {closest(t.GetBC()), closest(t.GetCA())}) {
    if ((other - point).SqrMagnitude() <= (best - point).SqrMagnitude()) best = other;
  }
  return best;
}

// Takes a copy, because the triangle may be one of its own results.
template <class T>
void Divide(T t, T& atA, T& atB, T& atC, T& middle) {
  auto ab = t.GetAB().GetCenter(), bc = t.GetBC().GetCenter(), ca = t.GetCA().GetCenter();
  // Each part lists its corners in the winding of the whole, so normals keep their direction.
  atA = {t.A, ab, ca};
  atB = {t.B, bc, ab};
  atC = {t.C, ca, bc};
  middle = {ab, bc, ca};
}

std::optional<rt::Vector2> FindLocal(const Triangle& t, rt::Vector3 point) {
  rt::Vector3 e0 = t.B - t.A, e1 = t.C - t.A;
  // Solves the two equations that the dot products with the edges give; a height above the plane
  // drops out of them. With A at the origin, B (2, 0, 0), C (0, 2, 0) and the point (1, 0.5, 5),
  // det is 16, p0 is 2 and p1 is 1, which gives (0.5, 0.25).
  float d00 = Dot(e0, e0), d11 = Dot(e1, e1), d01 = Dot(e0, e1), det = d00 * d11 - d01 * d01;
  // The determinant is four times the squared area and the limit is absolute: a right angle with
  // legs of 0.001 gives 1e-12 and counts as having no area.
  if (std::abs(det) < kTiny) return std::nullopt;
  float p0 = Dot(point - t.A, e0), p1 = Dot(point - t.A, e1);
  return rt::Vector2{p0 * d11 - d01 * p1, d00 * p1 - p0 * d01} / det;
}

void StepToArea(Triangle2D& t, float area, std::array<float, 3> weights, float compliance,
                std::optional<rt::Vector2> target) {
  float cross = t.GetNormal().z, missing = area - t.GetArea();
  if (weights[0] + weights[1] + weights[2] < kTiny || std::abs(missing) < kTiny) return;
  // The area is unsigned, so its gradient must follow the winding. A nearly flat triangle has no
  // clear winding; its gradients become zero and no corner moves.
  float half = std::abs(cross) <= 1e-5f ? 0 : std::copysign(0.5f, cross);
  rt::Vector2* corners[] = {&t.A, &t.B, &t.C};
  rt::Vector2 gradients[3];
  float sum = compliance;
  for (int i = 0; i < 3; ++i) {
    rt::Vector2 opposite = *corners[(i + 2) % 3] - *corners[(i + 1) % 3];
    // The area grows fastest when a corner moves at right angles to the opposite edge, hence the
    // quarter turn.
    gradients[i] = rt::Vector2{-opposite.y, opposite.x} * half;
    if (target) {
      rt::Vector2 direction = (*target - *corners[i]).Normalized();
      // Keeps just the part of the gradient that lies along the line to the target.
      gradients[i] = direction * Dot(direction, gradients[i]);
    }
    sum += weights[i] * gradients[i].SqrMagnitude();
  }
  if (sum == 0) return;  // No free corner has a way to change the area.
  // Corners move only after all gradients are known, since each gradient reads the other two
  // corners. For A (0, 0), B (1, 0), C (0, 1), area 1, no compliance and only C free, the gradient
  // is (0, 0.5), sum is 0.25 and missing is 0.5, so C goes to (0, 2).
  for (int i = 0; i < 3; ++i) *corners[i] += gradients[i] * (missing / sum) * weights[i];
}

}  // namespace

rt::Vector3 Triangle::operator[](int index) const { return Corner(*this, index); }
rt::Bounds Triangle::GetBox() const { return Box3D(Min(Min(A, B), C), Max(Max(A, B), C)); }
rt::Plane Triangle::GetPlane() const { return Geometry::PlaneThrough(A, B, C); }

// The fallback (-1, -1) fails IsInside, so Contain and Raycast reject a triangle without area.
rt::Vector2 Triangle::ToLocal(rt::Vector3 point) const { return FindLocal(*this, point).value_or(rt::Vector2{-1, -1}); }

rt::Vector3 Triangle::ToLocalPlus(rt::Vector3 point) const {
  std::optional<rt::Vector2> local = FindLocal(*this, point);
  if (!local) return {-1, -1, 0};
  return {local->x, local->y, Dot(point - A, GetNormal().Normalized())};
}

bool Triangle::Contain(rt::Vector3 point) const { return IsInside(ToLocal(point)); }

rt::Vector3 Triangle::GetClosestPoint(rt::Vector3 point) const {
  rt::Vector3 normal = GetNormal().Normalized(), foot = point - normal * Dot(point - A, normal);
  // When the foot lies outside, or the triangle has no area, the nearest point must be on an edge.
  return Contain(foot) ? foot : ClosestOnEdges(*this, point);
}

bool Triangle::Raycast(const rt::Ray& ray, float& enter, rt::Vector2& localPosition, rt::CullMode cull) const {
  localPosition = {};
  enter = -1;
  rt::Vector3 normal = GetNormal();
  // Culling needs only the sign, so the normal can wait to be normalized. The parallel test below
  // needs unit length, or it would depend on the triangle's size.
  float along = Dot(normal, ray.direction);
  if ((cull == rt::CullMode::Front && along > 0) || (cull == rt::CullMode::Back && along < 0)) return false;
  normal = normal.Normalized();
  along = Dot(normal, ray.direction);
  enter = rt::Approximately(along, 0) ? 0 : (Dot(normal, A) - Dot(normal, ray.origin)) / along;
  // Drops planes behind the origin, parallel rays, and rays that start on the plane itself.
  if (enter <= 0) return false;
  localPosition = ToLocal(ray.GetPoint(enter));
  return IsInside(localPosition);
}

bool Triangle::Raycast(const rt::Ray& ray, float& enter) const {
  rt::Vector2 localPosition;
  return Raycast(ray, enter, localPosition, rt::CullMode::Off);
}

void Triangle::SubDivision(Triangle& triangle0, Triangle& triangle1, Triangle& triangle2, Triangle& newTriangle) const {
  Divide(*this, triangle0, triangle1, triangle2, newTriangle);
}

rt::Vector2 Triangle2D::operator[](int index) const { return Corner(*this, index); }

// Worked out around A: squares of coordinates far from the origin would drown a small triangle in rounding.
rt::Vector3 Triangle2D::GetCircumcircle() const {
  rt::Vector2 b = B - A, c = C - A;
  float divisor = 2 * Cross2(b, c), bb = b.SqrMagnitude(), cc = c.SqrMagnitude();
  if (std::abs(divisor) < kTiny) return {};
  // The divisor has the sign of the winding, which cancels that of the numerator. For A (1, 1), B
  // (3, 1), C (1, 3) it is 8 and the offset (1, 1), so the centre is (2, 2).
  rt::Vector2 offset = rt::Vector2{bb * c.y - cc * b.y, cc * b.x - bb * c.x} / divisor;
  return {A.x + offset.x, A.y + offset.y, offset.Magnitude()};
}

rt::Vector2 Triangle2D::ToLocal(rt::Vector2 point) const {
  // Each cross product is twice the signed area of the part opposite B or C. Dividing by the
  // signed whole makes the weights the same for either winding.
  return rt::Vector2{Cross2(A - C, point - C), Cross2(B - A, point - A)} / GetNormal().z;
}

bool Triangle2D::Contain(rt::Vector2 point) const { return IsInside(ToLocal(point)); }

rt::Vector2 Triangle2D::GetClosestPoint(rt::Vector2 point) const {
  return Contain(point) ? point : ClosestOnEdges(*this, point);
}

void Triangle2D::SubDivision(Triangle2D& triangle0, Triangle2D& triangle1, Triangle2D& triangle2,
                             Triangle2D& newTriangle) const {
  Divide(*this, triangle0, triangle1, triangle2, newTriangle);
}

void Triangle2D::ToArea(float area, float weightA, float weightB, float weightC, float alpha, float deltaTime) {
  StepToArea(*this, area, {weightA, weightB, weightC}, alpha / (deltaTime * deltaTime), std::nullopt);
}

void Triangle2D::ToArea(float area, float weightA, float weightB, float weightC, float alpha, float deltaTime,
                        rt::Vector2 target) {
  StepToArea(*this, area, {weightA, weightB, weightC}, alpha / (deltaTime * deltaTime), target);
}

}  // namespace Corvane::Math
