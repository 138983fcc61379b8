#pragma once
#include "engine/graphics/GraphicsTypes.h"
#include "engine/math/Shapes.h"
#include "rendering/corvane/math/Segment.h"

// Triangles in space and in the plane. Their local coordinates (u, v) are the weights of B and C; A has the rest.
// An index outside 0 to 2 is an IndexOutOfRangeException.
namespace Corvane::Math {

struct Triangle {
  rt::Vector3 A, B, C;

  rt::Vector3 operator[](int index) const;
  Triangle operator*(float value) const { return {A * value, B * value, C * value}; }
  // Returns the first (0) or second (1) corner after `indexSelf`.
  static int GetOppositePointIndex(int indexSelf, int indexOpp) { return (indexSelf + 1 + indexOpp) % 3; }

  Segment GetAB() const { return {A, B}; }
  Segment GetBC() const { return {B, C}; }
  Segment GetCA() const { return {C, A}; }
  // The normal's length is twice the area.
  rt::Vector3 GetNormal() const { return Cross(B - A, C - A); }
  float GetArea() const { return GetNormal().Magnitude() / 2; }
  rt::Vector3 GetBaryCenter() const { return (A + B + C) / 3; }
  rt::Bounds GetBox() const;
  rt::Plane GetPlane() const;

  // Returns (u, v) of the point's foot on the plane, or (-1, -1) for a triangle without area.
  rt::Vector2 ToLocal(rt::Vector3 point) const;
  // Returns (u, v) and the height above the plane.
  rt::Vector3 ToLocalPlus(rt::Vector3 point) const;
  rt::Vector3 ToParent(rt::Vector2 point) const { return Lerp(A, B, C, point); }
  rt::Vector3 ToParent(rt::Vector3 point) const { return ToParent(point.XY()) + GetNormal().Normalized() * point.z; }
  // Blends data of the three corners by local coordinates.
  template <class V>
  static V Lerp(V data0, V data1, V data2, rt::Vector2 barycentric) {
    return data0 * (1 - barycentric.x - barycentric.y) + data1 * barycentric.x + data2 * barycentric.y;
  }

  // The point's height above the plane does not matter.
  bool Contain(rt::Vector3 point) const;
  rt::Vector3 GetClosestPoint(rt::Vector3 point) const;
  float GetDistance(rt::Vector3 point) const { return Distance(point, GetClosestPoint(point)); }
  // Front passes over a triangle whose normal points along the ray, Back over one whose normal points against it.
  // On a miss `enter` is -1 for a culled triangle, 0 for a parallel one, and else the distance to the plane.
  bool Raycast(const rt::Ray& ray, float& enter, rt::Vector2& localPosition, rt::CullMode cull) const;
  bool Raycast(const rt::Ray& ray, float& enter) const;

  // Cuts at the middles of the edges: one triangle at each corner, and the new one between them.
  void SubDivision(Triangle& triangle0, Triangle& triangle1, Triangle& triangle2, Triangle& newTriangle) const;
};

struct Triangle2D {
  rt::Vector2 A, B, C;

  rt::Vector2 operator[](int index) const;

  Segment2D GetAB() const { return {A, B}; }
  Segment2D GetBC() const { return {B, C}; }
  Segment2D GetCA() const { return {C, A}; }
  rt::Vector3 GetNormal() const { return {0, 0, Cross2(B - A, C - A)}; }
  float GetArea() const { return std::abs(GetNormal().z) / 2; }
  // Tells whether the corners run clockwise, with y upwards.
  bool GetFacing() const { return GetNormal().z < 0; }
  rt::Vector2 GetBaryCenter() const { return (A + B + C) / 3; }
  // Returns the centre and the radius, or zero for corners on one line.
  rt::Vector3 GetCircumcircle() const;

  // The result is not finite for a triangle without area.
  rt::Vector2 ToLocal(rt::Vector2 point) const;
  rt::Vector2 ToParent(rt::Vector2 point) const { return Triangle::Lerp(A, B, C, point); }

  bool Contain(rt::Vector2 point) const;
  rt::Vector2 GetClosestPoint(rt::Vector2 point) const;
  float GetDistance(rt::Vector2 point) const { return Distance(point, GetClosestPoint(point)); }
  float GetSqrDistance(rt::Vector2 point) const { return (point - GetClosestPoint(point)).SqrMagnitude(); }

  void SubDivision(Triangle2D& triangle0, Triangle2D& triangle1, Triangle2D& triangle2, Triangle2D& newTriangle) const;

  // Makes one step of a constraint towards the area; weights and alpha are those of Segment::ToLength.
  void ToArea(float area, float weightA, float weightB, float weightC, float alpha, float deltaTime);
  // The same, but every corner moves only on the line through itself and the target.
  void ToArea(float area, float weightA, float weightB, float weightC, float alpha, float deltaTime,
              rt::Vector2 target);
};

}  // namespace Corvane::Math
