#pragma once
#include <optional>

#include "engine/animation/AnimationCurve.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/Behaviour.h"

namespace QMRT::Tween {

// A Bezier curve of any degree. It is sampled once, and then read in straight lines between the samples.
class BezierCurve {
 public:
  void Reset() { *this = {}; }
  void AddPoint(rt::Vector3 point) { points.push_back(point); }
  int GetPointCount() const { return int(points.size()); }
  // Fewer than two points are logged as an error. A second call without Reset throws ArgumentException.
  void GenerateCache(int segmentCount);
  // Outside 0 to 1 it logs an error and gives none. Without the cache it throws KeyNotFoundException.
  std::optional<rt::Vector3> Evaluate(float t) const;
  // Returns the binomial coefficient; one beyond 64 bits throws OverflowException.
  static int64_t GetCombination(int m, int n);

 private:
  rt::Vector3 InternalEvaluate(int cacheIndex) const;

  std::vector<rt::Vector3> points, cachedPoints;
  int precision = 0;
};

// Puts 31 children along a curve of one segment.
class BezierDemo : public rt::Behaviour {
  RT_OBJECT(BezierDemo)
 protected:
  void OnStarted() override;
};

}  // namespace QMRT::Tween

namespace QMRT::Path {

// A smooth path through positions, each at its share of the way.
struct QMRTPath {
  rt::AnimationCurve xValueCurve, yValueCurve, zValueCurve;

  void Reset() { *this = {}; }
  // The percentage is limited to 0 to 1.
  void AddKeyFrame(rt::Vector3 position, float percentage);
  rt::Vector3 Evaluate(float percentage) const;
};

}  // namespace QMRT::Path

namespace QMRT::Tools {

// A flat ribbon through the positions of objects, which faces the camera along z and can be revealed bit by bit.
class LineRenderer : public rt::Behaviour {
  RT_OBJECT(LineRenderer)
  std::optional<std::vector<rt::Ref<rt::Transform>>> pathPoints;
  float lineWidth = 1;
  int lineSegmentCount = 10;
  rt::Ref<rt::Transform> referenceCamera;  // the main camera, unless it is set

  // Moves the object to the origin and builds the ribbon, still hidden. Its inner vertices get `initUV` as their u, or
  // for -1 their share of the way. A path that is missing or has no length is logged, and the old ribbon stays.
  void InitWithRespectToXYPlane(float initUV = -1);
  // Shows that share of the ribbon from its beginning, in whole triangles.
  void DisplayLine(float percentage);
  // Reveals the ribbon by a hundredth in each frame.
  void Test() { StartRoutine(Reveal()); }

 protected:
  void OnCreated() override;

 private:
  std::optional<Path::QMRTPath> MakePath() const;
  rt::Vector3 GetFacing() const;
  rt::Routine Reveal();

  rt::Ref<rt::Mesh> mesh;
  std::vector<int> triangles;
};

}  // namespace QMRT::Tools
