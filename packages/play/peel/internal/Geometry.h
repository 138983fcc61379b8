#pragma once
#include <array>

#include "engine/math/Vector.h"

namespace App::Main::TinyModule::Peel::Internal {

struct Segment {
  rt::Vector3 Point0, Point1;

  rt::Vector3 GetVector() const { return Point1 - Point0; }
  rt::Vector3 GetDirection() const { return GetVector().Normalized(); }
  // These three are about the endless line.
  rt::Vector3 GetLinePoint(rt::Vector3 point) const {
    return Point0 + GetDirection() * Dot(GetDirection(), point - Point0);
  }
  bool GetLineCrossSphere(rt::Vector3 center, float radius, rt::Vector3& crossPoint0, rt::Vector3& crossPoint1) const;
  bool IsInLine(rt::Vector3 point) const;
  // The ends do not belong to the segment.
  bool IsInSegment(rt::Vector3 point) const;
  // Returns how often the sphere's surface crosses it.
  int32_t GetSegmentCrossSphere(rt::Vector3 center, float radius, rt::Vector3& crossPoint0,
                                rt::Vector3& crossPoint1) const;
};

struct Triangle {
  struct CrossSphereInfo {
    std::array<rt::Vector3, 6> CrossPoint;  // two for each edge
    std::array<int32_t, 3> ValidCrossCount{};
    rt::Vector3 Point;            // the centre, brought into the triangle's plane
    bool IsIncludePoint = false;  // that point lies in both the triangle and the sphere
    std::array<bool, 3> ContainPoint{};

    bool IsAnyContain() const { return ContainPoint[0] || ContainPoint[1] || ContainPoint[2]; }
    bool IsAllContain() const { return ContainPoint[0] && ContainPoint[1] && ContainPoint[2]; }
    bool IsCross() const { return IsIncludePoint || IsAnyContain() || ValidCrossCount != std::array<int32_t, 3>{}; }
  };
  rt::Vector3 Point0, Point1, Point2;

  rt::Vector3 GetNormal() const { return Cross(Point1 - Point0, Point2 - Point0); }
  bool Contains(rt::Vector3 point) const;
  CrossSphereInfo CrossSphere(rt::Vector3 center, float radius) const;
};

}  // namespace App::Main::TinyModule::Peel::Internal
