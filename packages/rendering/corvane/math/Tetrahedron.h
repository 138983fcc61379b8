#pragma once
#include <array>

#include "engine/math/Shapes.h"

namespace Corvane::Math {

// Four corners in space. Barycentric coordinates are the weights of y, z and w; x has the rest. An index outside its
// range is an IndexOutOfRangeException.
struct Tetrahedron {
  rt::Vector3 x, y, z, w;

  // Three corners for each face, ordered so that normals point outwards when the volume is positive.
  static constexpr std::array<int, 12> PlaneIndices{2, 1, 0, 0, 1, 3, 1, 2, 3, 2, 0, 3};
  static int GetPlanePointIndex(int planeIndex, int pointIndex);
  // Returns one of the three other corners, `oppIndex` being 0 to 2.
  static int GetOppositePointIndex(int pointIndex, int oppIndex);

  rt::Vector3& operator[](int index);
  rt::Vector3 operator[](int index) const;

  rt::Vector3 GetCenter() const { return (x + y + z + w) * 0.25f; }
  // The volume has a sign.
  float GetVolume() const { return Dot(y - x, Cross(z - x, w - x)) / 6; }
  // Scales about the centre. Does nothing unless the present volume is positive.
  void SetVolume(float value);
  rt::Bounds GetBox() const;
  rt::Plane GetPlane(int index) const;
  // Returns the centre and the radius. A flat tetrahedron has its own centre there.
  rt::Vector4 GetCircumSphere() const;
  // Returns 1 for a regular tetrahedron, about 0 for a flat one, and less for a negative volume.
  float GetQuality() const;

  // The result is not finite without a volume.
  rt::Vector3 GetBarycentric(rt::Vector3 point) const;
  rt::Vector3 GetPoint(rt::Vector3 b) const { return x * (1 - b.x - b.y - b.z) + y * b.x + z * b.y + w * b.z; }

  // Makes one step of a constraint towards the volume. Weights are inverse masses; alpha is the compliance.
  void ToVolume(float volume, rt::Vector4 weights = {1, 1, 1, 1}, float alpha = 0, float deltaTime = 1);
};

}  // namespace Corvane::Math
