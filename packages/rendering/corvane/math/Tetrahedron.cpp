/*
 * Measures a tetrahedron and moves its corners towards a wanted volume. Numbered access goes
 * through a table of member pointers and a range check, which the faces use as well. The sign of
 * the volume carries through: GetQuality keeps it, GetBarycentric divides by it, and SetVolume
 * needs it positive. SetVolume scales the whole shape, while ToVolume shifts each corner by its
 * weight.
 */
#include "rendering/corvane/math/Tetrahedron.h"

#include <limits>

#include "engine/core/Exception.h"
#include "rendering/corvane/core/Volumes.h"

namespace Corvane::Math {
namespace {

constexpr rt::Vector3 Tetrahedron::*kCorners[] = {&Tetrahedron::x, &Tetrahedron::y, &Tetrahedron::z, &Tetrahedron::w};

int Checked(int index, int count) {
  if (index < 0 || index >= count) throw rt::IndexOutOfRangeException();
  return index;
}

}  // namespace

int Tetrahedron::GetPlanePointIndex(int planeIndex, int pointIndex) {
  return PlaneIndices[3 * Checked(planeIndex, 4) + Checked(pointIndex, 3)];
}

int Tetrahedron::GetOppositePointIndex(int pointIndex, int oppIndex) {
  constexpr int kOpposite[4][3] = {{1, 3, 2}, {0, 2, 3}, {0, 3, 1}, {0, 1, 2}};
  return kOpposite[Checked(pointIndex, 4)][Checked(oppIndex, 3)];
}

rt::Vector3& Tetrahedron::operator[](int index) { return this->*kCorners[Checked(index, 4)]; }
rt::Vector3 Tetrahedron::operator[](int index) const { return this->*kCorners[Checked(index, 4)]; }

void Tetrahedron::SetVolume(float value) {
  float current = GetVolume();
  // The negated test also returns for a volume that is NaN.
  if (!(current > std::numeric_limits<float>::denorm_min())) return;
  rt::Vector3 center = GetCenter();
  // Volume grows with the cube of length, so going from 1 to 8 gives a scale of 2.
  float scale = std::cbrt(value / current);
  for (auto corner : kCorners) this->*corner = rt::LerpUnclamped(center, this->*corner, scale);
}

rt::Bounds Tetrahedron::GetBox() const { return Box3D(Min(Min(x, y), Min(z, w)), Max(Max(x, y), Max(z, w))); }

rt::Plane Tetrahedron::GetPlane(int index) const {
  auto corner = [&](int i) { return (*this)[GetPlanePointIndex(index, i)]; };
  return Geometry::PlaneThrough(corner(0), corner(1), corner(2));
}

rt::Vector4 Tetrahedron::GetCircumSphere() const {
  rt::Vector3 a = w - x, b = z - x, c = y - x, center = GetCenter();
  // h is six times the signed volume. The offset from x has a dot product with each edge a, b and
  // c of half that edge's square, which puts the centre equally far from all four corners.
  if (float h = Dot(c, Cross(b, a)); h != 0)
    center = x + (Cross(c, b) * Dot(a, a) + Cross(a, c) * Dot(b, b) + Cross(b, a) * Dot(c, c)) / (2 * h);
  return Sphere(center, Distance(center, x));
}

float Tetrahedron::GetQuality() const {
  constexpr float kRegularVolume = 0.11785114f;  // for edges of length 1
  float squares = 0;
  for (rt::Vector3 edge : {y - x, z - x, w - x, z - y, w - y, w - z}) squares += edge.SqrMagnitude();
  // The root mean square of the six edges stands for the edge length, so the quality does not
  // depend on size.
  float length = std::sqrt(squares / 6);
  return GetVolume() / (kRegularVolume * length * length * length);
}

rt::Vector3 Tetrahedron::GetBarycentric(rt::Vector3 point) const {
  rt::Vector3 a = x - point, b = y - point, c = z - point, d = w - point;
  // Each product is six times the signed volume left when the point replaces y, z or w in turn. At
  // y itself this gives (1, 0, 0).
  return rt::Vector3{Dot(a, Cross(d, c)), Dot(a, Cross(b, d)), Dot(a, Cross(c, b))} / (6 * GetVolume());
}

void Tetrahedron::ToVolume(float volume, rt::Vector4 weights, float alpha, float deltaTime) {
  // These are the gradients of the volume for each corner. They add up to zero, because moving all
  // corners together changes nothing.
  rt::Vector3 dy = Cross(z - x, w - x) / 6, dz = Cross(w - x, y - x) / 6, dw = Cross(y - x, z - x) / 6;
  rt::Vector3 dx = -(dy + dz + dw);
  float sum = alpha / (deltaTime * deltaTime) + weights.w * Dot(dw, dw) + weights.z * Dot(dz, dz) +
              weights.y * Dot(dy, dy) + weights.x * Dot(dx, dx);
  if (sum == 0) return;  // No free corner has a way to change the volume.
  // The volume is linear in a single corner but not in several at once, so with more than one free
  // corner a step only approaches the goal.
  float lambda = (volume - GetVolume()) / sum;
  x += dx * weights.x * lambda;
  y += dy * weights.y * lambda;
  z += dz * weights.z * lambda;
  w += dw * weights.w * lambda;
}

}  // namespace Corvane::Math
