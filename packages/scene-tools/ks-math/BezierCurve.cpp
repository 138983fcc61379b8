#include "scene-tools/ks-math/BezierCurve.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/scene/content/Authored.h"
#include "scene-tools/ks-math/BezierUtil.h"

namespace Kestrum::Nimbo::Math {

RT_CLASS(BezierCurve::BezierCurveNode, RT_MARK(rt::Serializable), RT_FIELD(type), RT_FIELD(origin), RT_FIELD(angle),
         RT_FIELD(handle0), RT_FIELD(handle1));
RT_CLASS(BezierCurve, RT_BASES(rt::Behaviour), RT_FIELD(nodes), RT_FIELD(_binder), RT_FIELD(debugColor),
         RT_FIELD(resolutionFactor), RT_FIELD(customResolutionFactor), RT_FIELD(isClosedLoop),
         RT_FIELD(applyRootTransform), RT_FIELD(customLinearModeRes), RT_FIELD(globalAngle), RT_FIELD(alwaysDrawCurve));
RT_CLASS(BezierCurveColorSettings, RT_BASES(rt::DataAsset), RT_FIELD(anchorSize), RT_FIELD(controlSize),
         RT_FIELD(controlLineWidth), RT_FIELD(arcRadiusSize), RT_FIELD(simulationBodySize),
         RT_FIELD(simulationHeadSize), RT_FIELD(simulationForwardSize), RT_FIELD(anchor), RT_FIELD(anchorHighlighted),
         RT_FIELD(anchorSelected), RT_FIELD(control), RT_FIELD(controlHighlighted), RT_FIELD(controlSelected),
         RT_FIELD(handleDisabled), RT_FIELD(controlLine), RT_FIELD(arcFill), RT_FIELD(arcWireframe),
         RT_FIELD(arcAngleHandle), RT_FIELD(arcRadiusHandle), RT_FIELD(bezierPath), RT_FIELD(normals),
         RT_FIELD(normalsLength), RT_FIELD(directions), RT_FIELD(directionsLength), RT_FIELD(simulationBody),
         RT_FIELD(simulationHead), RT_FIELD(simulationForward));

namespace {

using rt::Vector3;

// A way that ends this little behind a segment still belongs to it.
constexpr float kTolerance = 0.005f;
// So that a vast or endless curve is measured in a moment too.
constexpr float kMostSamples = 1 << 18;
// A short curve bends as much as a long one.
constexpr float kShortestTable = 100;

int CountSamples(float wanted) { return wanted >= 1 ? int(std::min(wanted, kMostSamples)) : 0; }

// The two to four control points between two nodes; the places behind them repeat the last.
struct Segment {
  std::array<Vector3, 4> points;
  int count = 0;

  Segment(const BezierCurve::Node& first, const BezierCurve::Node& second) {
    points.fill(second.origin);
    points[count++] = first.origin;
    if (first.type != BezierCurve::ConnectionType::None) points[count++] = first.origin + first.handle1;
    if (second.type != BezierCurve::ConnectionType::None) points[count++] = second.origin + second.handle0;
    ++count;
  }
  Vector3 At(float u) const {
    Vector3 scratch[3];
    return BezierUtil::GetPoint(u, points, scratch, count);
  }
};

}  // namespace

void BezierCurve::Node::UpdateNode(const Node& node) {
  type = node.type;
  origin = node.origin;
  angle = node.angle;
  handle0 = node.handle0;
  handle1 = node.handle1;
}

const rt::Ref<BezierCurve::Node>& BezierCurve::operator[](int index) const {
  if (index < 0 || index >= GetNodeCount()) throw rt::ArgumentOutOfRangeException("index");
  return nodes[index];
}

int BezierCurve::IndexOf(const rt::Ref<Node>& node) const {
  auto found = std::ranges::find(nodes, node);
  return found != nodes.end() ? int(found - nodes.begin()) : -1;
}

rt::Ref<BezierCurve::Node> BezierCurve::AddNode(rt::Ref<Node> node) {
  dirty = true;
  return nodes.emplace_back(node ? node : rt::New<Node>());
}

void BezierCurve::RemoveNode(int index) {
  if (index < 0 || index >= GetNodeCount()) throw rt::ArgumentOutOfRangeException("index");
  nodes.erase(nodes.begin() + index);
  dirty = true;
}

void BezierCurve::UpdateNode(int index, const rt::Ref<Node>& node) {
  if (index < 0 || index >= GetNodeCount()) throw rt::ArgumentException("The curve has no such node.", "index");
  nodes[index]->UpdateNode(*node);
  dirty = true;
}

rt::Matrix4x4 BezierCurve::GetCurveMatrix() const {
  const rt::Transform& root = *GetTransform();
  return applyRootTransform ? rt::Matrix4x4::TRS(root.GetPosition(), root.GetRotation(), root.GetLossyScale())
                            : rt::Matrix4x4::TRS(root.GetPosition(), rt::Quaternion::Identity(), Vector3::One());
}

float BezierCurve::Measure(const Node& first, const Node& second, int resFactor, const BezierCurve* curve) {
  Segment segment(first, second);
  if (curve && curve->applyRootTransform)
    for (Vector3& point : segment.points) point = curve->ActualPositionByNodeOrigin(point);
  float polygon = 0, length = 0;
  for (int i = 1; i < segment.count; ++i) polygon += Distance(segment.points[i - 1], segment.points[i]);
  const int steps = std::max(CountSamples(polygon * resFactor), 1);
  Vector3 last = segment.points[0];
  for (int i = 1; i <= steps; ++i) {
    const Vector3 point = segment.At(float(i) / steps);
    length += Distance(std::exchange(last, point), point);
  }
  return length;
}

float BezierCurve::CalculateCurveLength(int res) const {
  float total = 0;
  for (int i = 0; i < GetSegmentCount(); ++i) total += Measure(*nodes[i], GetEndNode(i), res, this);
  return total;
}

void BezierCurve::UpdateCurveData() {
  cachedLengths.assign(GetSegmentCount() + 1, 0);
  for (int i = 0; i < GetSegmentCount(); ++i) {
    cachedLengths[i] = Measure(*nodes[i], GetEndNode(i), GetResolution(), this);
    cachedLengths.back() += cachedLengths[i];
  }
  dirty = false;
  if (linearMappedPoints) UpdateLinearData();
}

void BezierCurve::UpdateCurveDataIfNecessary() {
  if (dirty || cachedLengths.empty()) UpdateCurveData();
}

float BezierCurve::GetCurveLength() {
  UpdateCurveDataIfNecessary();
  return cachedLengths.back();
}

float BezierCurve::Normalize(float t) const {
  if (!isClosedLoop || (t >= 0 && t <= 1)) return rt::Clamp01(t);
  return t > 1 ? t - (std::ceil(t) - 1) : t - std::floor(t);
}

BezierCurve::Place BezierCurve::Locate(float t) {
  const float total = GetCurveLength(), way = Normalize(t) * total;
  if (total == 0 || !std::isfinite(way)) return {};
  float before = 0;
  for (int i = 0; i < GetSegmentCount(); ++i) {
    const float length = cachedLengths[i];
    if (way <= before + length + kTolerance) return {i, length > 0 ? rt::Clamp01((way - before) / length) : 0};
    before += length;
  }
  return {};
}

std::array<Vector3, 4> BezierCurve::GetPointsInSegment(int index) const {
  index = std::max(0, std::min(index, GetNodeCount() - 1));
  const Node& first = *(*this)[index];
  return Segment(first, GetEndNode(index)).points;
}

Vector3 BezierCurve::GetPoint(Place place) const {
  if (place.segment < 0) return GetTransform()->GetPosition();
  return ActualPositionByNodeOrigin(Segment(*nodes[place.segment], GetEndNode(place.segment)).At(place.u));
}

Vector3 BezierCurve::GetVector(float t) { return GetPoint(Locate(t)); }

Vector3 BezierCurve::GetVector(float t, Vector3& normal, Vector3& forward) {
  const Place place = Locate(t);
  GetAxes(place, normal, forward);
  return GetPoint(place);
}

void BezierCurve::GetAxes(Place place, Vector3& normal, Vector3& forward) const {
  normal = GetTransform()->GetUp();
  forward = GetTransform()->GetForward();
  if (place.segment < 0) return;
  const Node &first = *nodes[place.segment], &second = GetEndNode(place.segment);
  const float turn = rt::Repeat(second.angle - first.angle, 360);
  const float twist = globalAngle + first.angle + place.u * (turn > 180 ? turn - 360 : turn);
  const rt::Matrix4x4 matrix = GetCurveMatrix();
  const Vector3 way = BezierUtil::EvaluateCubicCurveDerivative(Segment(first, second).points, place.u).Normalized();
  forward = matrix.MultiplyVector(way);
  normal = matrix.MultiplyVector(rt::Quaternion::AngleAxis(twist, way) * Vector3::Up());
}

Vector3 BezierCurve::GetVector(float t, rt::Quaternion& rotation) {
  Vector3 normal, forward;
  Place place = Locate(t);
  const Vector3 point = GetPoint(place);
  GetAxes(place, normal, forward);
  if (forward == Vector3()) {
    place.u = std::clamp(place.u, 0.01f, 0.99f);
    GetAxes(place, normal, forward);
  }
  rotation = rt::Quaternion::LookRotation(forward, normal);
  return point;
}

void BezierCurve::UpdateLinearData() {
  const float usual = std::max(GetCurveLength() * GetResolution(), kShortestTable);
  const int samples = CountSamples(customLinearModeRes >= 1 ? customLinearModeRes : usual);
  std::vector<LinearModeData>& table = linearMappedPoints.emplace();
  Vector3 last = GetVector(0);
  float way = 0;
  for (int i = 0; i <= samples; ++i) {
    const float t = float(i) / samples;
    const Vector3 point = GetVector(t);
    way += Distance(std::exchange(last, point), point);
    table.push_back({way, t});
  }
  for (LinearModeData& entry : table) entry.time /= way;
}

float BezierCurve::MapLinear(float t) {
  UpdateCurveDataIfNecessary();
  if (!linearMappedPoints) UpdateLinearData();
  t = Normalize(t);
  if (!(t > 0 && t < 1)) return t;
  const auto to = std::ranges::upper_bound(*linearMappedPoints, t, {}, &LinearModeData::time);
  // A curve without length has no shares.
  if (to == linearMappedPoints->begin() || to == linearMappedPoints->end()) return t;
  const LinearModeData from = to[-1];
  return rt::LerpUnclamped(from.mappedTime, to->mappedTime, (t - from.time) / (to->time - from.time));
}

}  // namespace Kestrum::Nimbo::Math
