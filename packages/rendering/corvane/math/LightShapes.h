#pragma once
#include <span>

#include "rendering/corvane/core/Volumes.h"

namespace rt {
class Light;
struct VisibleLight;
}  // namespace rt

// The spaces that spot lights reach.
namespace Corvane::Math {

// A spot light's cone. Angles are those of the whole cone, in radians.
class Spot {
 public:
  Spot() = default;
  Spot(rt::Vector3 position, rt::Vector3 direction, float range, float angle);
  explicit Spot(const rt::VisibleLight& light);
  explicit Spot(const rt::Light& light);

  rt::Vector3 GetPosition() const { return m_Position.XYZ(); }
  void SetPosition(rt::Vector3 v) { m_Position = {v.x, v.y, v.z, m_Position.w}; }
  rt::Vector3 GetDirection() const { return m_Direction.XYZ(); }
  void SetDirection(rt::Vector3 v) { m_Direction = {v.x, v.y, v.z, m_Direction.w}; }
  float GetRange() const { return m_Position.w; }
  void SetRange(float range) { m_Position.w = range > 0 ? range : 0; }
  float GetAngle() const { return m_Direction.w; }
  void SetAngle(float angle) { m_Direction.w = std::clamp(angle, 0.f, 3.1241f); }

  // Returns the centre and radius of the smallest sphere around the cone.
  rt::Vector4 GetSphere() const;

 private:
  void Take(const rt::VisibleLight& light);

  rt::Vector4 m_Position, m_Direction;
};

// A cone cut off between two discs.
struct CappedCone {
  rt::Vector3 bottom;
  float bottom_radius = 0;
  rt::Vector3 top;
  float top_radius = 0;

  CappedCone() = default;
  CappedCone(rt::Vector3 bottom, float bottom_radius, rt::Vector3 top, float top_radius)
      : bottom(bottom), bottom_radius(bottom_radius), top(top), top_radius(top_radius) {}
  // All is zero unless it is a spot light.
  CappedCone(const rt::Light& light, float bottom_radius);

  // Forgives rounding in the centres.
  bool operator==(const CappedCone& other) const;
  bool Equals(const CappedCone& other) const { return *this == other; }
  int GetHashCode() const;

  Box3D GetBox() const;
  // Returns how often the ray crosses the surface, and writes two rising distances; a single crossing reads (0, s).
  // `up` is a unit vector across the axis.
  int RayTest(rt::Vector3 ro, rt::Vector3 rd, rt::Vector3 up, float* hits) const;
  // Writes a closed mesh of 2 * sides + 4 vertices and 12 * sides indices, with its axis along +z from the origin.
  // With `intangent` the rings are widened, so that the flat sides come to lie around the round ones.
  void CreateMesh(std::span<rt::Vector3> vertices, std::span<int> indices, int sides, bool intangent) const;
};

}  // namespace Corvane::Math
