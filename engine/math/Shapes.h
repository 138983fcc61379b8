#pragma once
#include "engine/math/Vector.h"

namespace rt {

// A rectangle by its lower left corner and size.
struct Rect {
  RT_RECORD(Rect)
  float x = 0, y = 0, width = 0, height = 0;
  bool operator==(const Rect&) const = default;
  Vector2 Min() const { return {x, y}; }
  Vector2 Max() const { return {x + width, y + height}; }
  Vector2 Center() const { return {x + width / 2, y + height / 2}; }
  Vector2 Size() const { return {width, height}; }
  // The left and lower edges belong to it, the others do not.
  bool Contains(Vector2 p) const { return p.x >= x && p.x < x + width && p.y >= y && p.y < y + height; }
  bool Overlaps(const Rect& o) const {
    return o.x + o.width > x && o.x < x + width && o.y + o.height > y && o.y < y + height;
  }
};

struct RectInt {
  RT_RECORD(RectInt)
  int x = 0, y = 0, width = 0, height = 0;
  bool operator==(const RectInt&) const = default;
};

// A box along the axes by its middle and half size.
struct Bounds {
  RT_RECORD(Bounds)
  Vector3 center, extents;
  bool operator==(const Bounds&) const = default;
  static Bounds FromMinMax(Vector3 min, Vector3 max) { return {(min + max) * 0.5f, (max - min) * 0.5f}; }
  static Bounds FromSize(Vector3 center, Vector3 size) { return {center, size * 0.5f}; }
  Vector3 GetSize() const { return extents * 2; }
  void SetSize(Vector3 size) { extents = size * 0.5f; }
  Vector3 Min() const { return center - extents; }
  Vector3 Max() const { return center + extents; }
  bool Contains(Vector3 point) const;
  bool Intersects(const Bounds& other) const;
  Vector3 ClosestPoint(Vector3 point) const;
  void Encapsulate(Vector3 point);
  void Encapsulate(const Bounds& other);
};

struct BoundsInt {
  RT_RECORD(BoundsInt)
  Vector3Int position, size;
  bool operator==(const BoundsInt&) const = default;
};

// A half line; the direction has length 1.
struct Ray {
  RT_RECORD(Ray)
  Vector3 origin, direction;
  static Ray Towards(Vector3 origin, Vector3 direction) { return {origin, direction.Normalized()}; }
  Vector3 GetPoint(float distance) const { return origin + direction * distance; }
};

// All points p with Dot(normal, p) + distance == 0.
struct Plane {
  RT_RECORD(Plane)
  Vector3 normal;
  float distance = 0;
  static Plane Through(Vector3 normal, Vector3 point);
  float DistanceTo(Vector3 point) const { return Dot(normal, point) + distance; }
  // Sets `enter` to the distance at which the ray meets the plane. Returns false when the ray runs along the plane or
  // away from it; `enter` is then 0 or negative.
  bool Raycast(const Ray& ray, float& enter) const;
};
// The distance at which the ray enters the box; false when it misses.
bool Raycast(const Bounds& bounds, const Ray& ray, float& enter);

}  // namespace rt
