#pragma once
#include <array>

#include "engine/math/Color.h"
#include "engine/scene/Behaviour.h"
#include "engine/scene/content/DataAsset.h"

namespace Kestrum::Nimbo::Math {

// A path through nodes with optional handles, placed by its object. Lengths are measured once after each change made
// through this class; whoever changes a node in place, or scales the object, calls UpdateCurveData. Queries allocate
// nothing.
class BezierCurve : public rt::Behaviour {
  RT_OBJECT(BezierCurve)
  // A node of type None has no handles; the other two differ only for authoring tools.
  enum class ConnectionType { None, Linked, UnLinked };
  RT_NESTED_ENUM(ConnectionType, None, Linked, UnLinked)
  // Samples per unit of length.
  enum class ResFactor { VeryPoor = 3, Poor = 5, Normal = 10, High = 20, VeryHigh = 30 };
  RT_NESTED_ENUM(ResFactor, VeryPoor, Poor, Normal, High, VeryHigh)

  class BezierCurveNode : public rt::Object {
    RT_OBJECT(BezierCurveNode)
    ConnectionType type = ConnectionType::None;
    rt::Vector3 origin;            // in the curve's own space
    float angle = 0;               // degrees by which the normal is twisted here
    rt::Vector3 handle0, handle1;  // the arriving and the leaving one, from the origin
    void UpdateNode(const BezierCurveNode& node);
  };
  using Node = BezierCurveNode;

  ResFactor GetResolutionFactor() const { return resolutionFactor; }
  void SetResolutionFactor(ResFactor value) { Change(resolutionFactor, value); }
  // Returns the custom resolution factor, which from 1 on counts in place of the usual one.
  int GetCustomResolutionFactor() const { return customResolutionFactor; }
  void SetCustomResolutionFactor(int value) { Change(customResolutionFactor, value); }
  bool GetIsClosedLoop() const { return isClosedLoop; }
  void SetIsClosedLoop(bool value) { Change(isClosedLoop, value); }
  // Without it the object's position alone places the curve, not its rotation and scale.
  bool GetApplyRootTransform() const { return applyRootTransform; }
  void SetApplyRootTransform(bool value) { Change(applyRootTransform, value); }
  // Returns the custom size of the linear mode's table. Below 1 the size follows from the length.
  int GetCustomLinearModeRes() const { return customLinearModeRes; }
  void SetCustomLinearModeRes(int value) { Change(customLinearModeRes, value); }
  // Degrees that are added to the twist of all nodes.
  float GetGlobalAngle() const { return globalAngle; }
  void SetGlobalAngle(float value) { Change(globalAngle, value); }

  // A wrong index, or a node of another curve, throws ArgumentOutOfRangeException; in UpdateNode, ArgumentException.
  int GetNodeCount() const { return int(nodes.size()); }
  const rt::Ref<Node>& operator[](int index) const;
  // Returns -1 for a node of another curve.
  int IndexOf(const rt::Ref<Node>& node) const;
  // Appends the node, or a new one for none, and returns it.
  rt::Ref<Node> AddNode(rt::Ref<Node> node = nullptr);
  void RemoveNode(int index);
  void RemoveNode(const rt::Ref<Node>& node) { RemoveNode(IndexOf(node)); }
  void UpdateNode(int index, const rt::Ref<Node>& node);

  void UpdateCurveData();
  void UpdateCurveDataIfNecessary();
  void UpdateLinearData();
  float GetCurveLength();
  // Measures anew at that density, and keeps nothing of it.
  float CalculateCurveLength(int res) const;
  float CalculateCurveLength(ResFactor res) const { return CalculateCurveLength(int(res)); }

  // Return the world point at the share t of the length, which wraps in a loop and is limited otherwise. Within a
  // segment the pace is that of its Bezier curve. A curve without length gives its object's placement.
  rt::Vector3 GetVector(float t);
  // `forward` is zero at the very end of a segment that has fewer than two handles.
  rt::Vector3 GetVector(float t, rt::Vector3& normal, rt::Vector3& forward);
  // Looks ahead also there.
  rt::Vector3 GetVector(float t, rt::Quaternion& rotation);
  // Takes the same arguments; equal steps of t cover equal ways, as finely as the table is.
  template <class... Results>
  rt::Vector3 GetVectorLinearMode(float t, Results&... results) {
    return GetVector(MapLinear(t), results...);
  }
  // Returns -1 for a curve without length.
  int GetSegmentIndex(float t) { return Locate(t).segment; }
  // Returns the control points from that node to the next, or from the last to the first; the end fills what is left.
  std::array<rt::Vector3, 4> GetPointsInSegment(int index) const;

  rt::Matrix4x4 GetCurveMatrix() const;
  rt::Vector3 ActualPositionByNodeOrigin(rt::Vector3 origin) const { return GetCurveMatrix().MultiplyPoint3x4(origin); }
  // Measure in the nodes' own space; with a curve that applies its root transform, in the world. `resFactor` is a
  // number or a ResFactor.
  static float GetLengthBetweenNodes(const Node& first, const Node& second, auto resFactor) {
    return Measure(first, second, int(resFactor), nullptr);
  }
  static float GetLengthBetweenNodes(const BezierCurve& curve, const Node& first, const Node& second, auto resFactor) {
    return Measure(first, second, int(resFactor), &curve);
  }

 protected:
  void OnCreated() override { UpdateCurveDataIfNecessary(); }

 private:
  struct LinearModeData {
    float time = 0;        // a share of the length
    float mappedTime = 0;  // the t that reaches it
  };
  struct Place {
    int segment = -1;
    float u = 0;
  };
  template <class T>
  void Change(T& field, T value) {
    field = value;
    dirty = true;
  }
  static float Measure(const Node& first, const Node& second, int resFactor, const BezierCurve* curve);
  int GetResolution() const { return customResolutionFactor >= 1 ? customResolutionFactor : int(resolutionFactor); }
  int GetSegmentCount() const { return nodes.size() < 2 ? 0 : GetNodeCount() - !isClosedLoop; }
  const Node& GetEndNode(int segment) const { return *nodes[(segment + 1) % nodes.size()]; }
  float Normalize(float t) const;
  Place Locate(float t);
  rt::Vector3 GetPoint(Place place) const;
  void GetAxes(Place place, rt::Vector3& normal, rt::Vector3& forward) const;
  float MapLinear(float t);

  std::vector<rt::Ref<Node>> nodes;
  ResFactor resolutionFactor = ResFactor::Normal;
  int customResolutionFactor = -1;
  bool isClosedLoop = false;
  bool applyRootTransform = true;
  int customLinearModeRes = 0;
  float globalAngle = 0;
  std::vector<float> cachedLengths;  // of each segment, then of all
  std::optional<std::vector<LinearModeData>> linearMappedPoints;
  bool dirty = false;
  // These are kept for authoring tools.
  rt::Ref<rt::Transform> _binder;
  rt::Color debugColor = rt::Color::White();
  bool alwaysDrawCurve = true;
};

// The colours and sizes with which authoring tools draw curves.
class BezierCurveColorSettings : public rt::DataAsset {
  RT_OBJECT(BezierCurveColorSettings)
  float anchorSize = 0.15f, controlSize = 0.2f, controlLineWidth = 3, arcRadiusSize = 1.2f;
  float simulationBodySize = 0.2f, simulationHeadSize = 0.7f, simulationForwardSize = 0.7f;
  rt::Color anchor{1, 0.37f, 0.37f, 1}, anchorHighlighted{0.74f, 0.04f, 0.04f, 1}, anchorSelected{1, 1, 1, 1};
  rt::Color control{0.35f, 0.6f, 1, 0.85f}, controlHighlighted{0.2f, 0.2f, 0.75f, 1}, controlSelected{1, 1, 1, 1};
  rt::Color handleDisabled{1, 1, 1, 0.2f}, controlLine{0, 0, 0, 1};
  rt::Color arcFill{1, 1, 1, 0.25f}, arcWireframe{0.5f, 0.5f, 0.5f, 1}, arcAngleHandle{1, 1, 1, 1}, arcRadiusHandle;
  rt::Color bezierPath{0, 1, 0, 1}, normals{1, 0.92156863f, 0.015686275f, 1}, directions{1, 0, 0, 1};
  float normalsLength = 1, directionsLength = 1;
  rt::Color simulationBody{1, 0.59f, 1, 1}, simulationHead{0.56f, 1, 0, 1}, simulationForward{0, 0.65f, 1, 1};
};

}  // namespace Kestrum::Nimbo::Math
