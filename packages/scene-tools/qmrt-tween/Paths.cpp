#include "scene-tools/qmrt-tween/Paths.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/graphics/Mesh.h"
#include "engine/render/Camera.h"
#include "engine/scene/content/Authored.h"

namespace QMRT {

RT_CLASS(Tween::BezierDemo, RT_BASES(rt::Behaviour));
RT_CLASS(Tools::LineRenderer, RT_BASES(rt::Behaviour), RT_FIELD(pathPoints).With(rt::Serialized), RT_FIELD(lineWidth),
         RT_FIELD(lineSegmentCount), RT_FIELD(referenceCamera), RT_METHOD(InitWithRespectToXYPlane),
         RT_METHOD(DisplayLine), RT_METHOD(Test));

using rt::Vector3;

int64_t Tween::BezierCurve::GetCombination(int m, int n) {
  if (m < n) return 0;
  if (n <= 0) return 1;
  __int128 result = 1;
  for (int i = 0; i < std::min(n, m - n); ++i) {
    result = result * (m - i) / (i + 1);
    if (result > INT64_MAX) throw rt::OverflowException("The binomial coefficient is too large.");
  }
  return int64_t(result);
}

Vector3 Tween::BezierCurve::InternalEvaluate(int cacheIndex) const {
  const float t = float(cacheIndex) / float(precision);
  const int degree = GetPointCount() - 1;
  Vector3 sum;
  for (int i = 0; i <= degree; ++i)
    sum += points[i] * (float(GetCombination(degree, i)) * std::pow(1 - t, float(degree - i)) * std::pow(t, float(i)));
  return sum;
}

void Tween::BezierCurve::GenerateCache(int segmentCount) {
  if (!cachedPoints.empty()) throw rt::ArgumentException("The curve has its cache already.");
  if (points.size() < 2) return rt::LogError("needs at least 2 points");
  precision = std::max(segmentCount, 1);
  for (int i = 0; i <= precision; ++i) cachedPoints.push_back(InternalEvaluate(i));
}

std::optional<Vector3> Tween::BezierCurve::Evaluate(float t) const {
  if (!(t >= 0 && t <= 1)) {
    rt::LogError("t must be [0, 1]");
    return std::nullopt;
  }
  const float place = float(precision) * t, below = std::floor(place), above = std::ceil(place);
  if (size_t(above) >= cachedPoints.size()) throw rt::KeyNotFoundException("The curve has no cache.");
  return rt::LerpUnclamped(cachedPoints[size_t(below)], cachedPoints[size_t(above)], place - below);
}

void Tween::BezierDemo::OnStarted() {
  if (GetTransform()->Find("temp0")) return;  // a copy has the children of its original
  BezierCurve curve;
  const Vector3 points[] = {{0, 0, 0},     {1, 1, 1},        {5, 1, 1},        {3, 5, 1},
                            {-1.8f, 5, 1}, {-5.3f, 3.3f, 1}, {-6.8f, 0.24f, 1}};
  for (Vector3 point : points) curve.AddPoint(point);
  curve.GenerateCache(1);
  for (int i = 0; i <= 30; ++i) {
    const auto child = rt::New<rt::SceneObject>("temp" + std::to_string(i))->GetTransform();
    child->SetParent(GetTransform());
    child->SetPosition(*curve.Evaluate(float(i) / 30));
  }
}

void Path::QMRTPath::AddKeyFrame(Vector3 position, float percentage) {
  const float time = rt::Clamp01(percentage);
  xValueCurve.AddKey(time, position.x);
  yValueCurve.AddKey(time, position.y);
  zValueCurve.AddKey(time, position.z);
}

Vector3 Path::QMRTPath::Evaluate(float percentage) const {
  return {xValueCurve.Evaluate(percentage), yValueCurve.Evaluate(percentage), zValueCurve.Evaluate(percentage)};
}

void Tools::LineRenderer::OnCreated() {
  mesh = rt::New<rt::Mesh>();
  GetSceneObject()->GetOrAddComponent<rt::MeshFilter>()->mesh = mesh;
  GetSceneObject()->GetOrAddComponent<rt::MeshRenderer>();
}

std::optional<Path::QMRTPath> Tools::LineRenderer::MakePath() const {
  if (!pathPoints || pathPoints->size() < 2) {
    rt::LogError(pathPoints ? "path needs at least two points" : "path is null!");
    return std::nullopt;
  }
  const auto& points = *pathPoints;
  std::vector<float> ways{0};
  for (size_t i = 1; i < points.size(); ++i)
    ways.push_back(ways.back() + rt::Distance(points[i - 1]->GetPosition(), points[i]->GetPosition()));
  if (!(ways.back() > 0)) {
    rt::LogError("path has no length");
    return std::nullopt;
  }
  Path::QMRTPath path;
  for (size_t i = 0; i < points.size(); ++i) path.AddKeyFrame(points[i]->GetPosition(), ways[i] / ways.back());
  return path;
}

Vector3 Tools::LineRenderer::GetFacing() const {
  rt::Ref<rt::Transform> eye = referenceCamera;
  if (const auto main = rt::Camera::GetMain(); main && !eye) eye = main->GetTransform();
  return {0, 0, eye && eye->GetPosition().z > 0 ? 1.f : -1.f};
}

void Tools::LineRenderer::InitWithRespectToXYPlane(float initUV) {
  GetTransform()->SetPosition({});
  const std::optional<Path::QMRTPath> path = MakePath();
  if (!path) return;
  const Vector3 facing = GetFacing();
  const int count = std::max(lineSegmentCount, 1);
  const auto at = [&](int k) { return path->Evaluate(float(std::clamp(k, 0, count)) / float(count)); };
  std::vector<Vector3> vertices;
  std::vector<rt::Vector2> uvs;
  triangles.clear();
  for (int k = 0; k <= count; ++k) {
    const Vector3 side = rt::Cross(at(k + 1) - at(k - 1), facing).Normalized() * (lineWidth / 2);
    const float u = k == 0 || k == count || initUV == -1 ? float(k) / float(count) : initUV;
    for (Vector3 edge : {at(k) + side, at(k) - side}) vertices.push_back(GetTransform()->InverseTransformPoint(edge));
    uvs.insert(uvs.end(), {{u, 0}, {u, 1}});
    if (k < count) triangles.insert(triangles.end(), {2 * k, 2 * k + 2, 2 * k + 1, 2 * k + 1, 2 * k + 2, 2 * k + 3});
  }
  mesh->Clear();
  mesh->SetVertices(vertices);
  mesh->SetUVs(0, uvs);
}

void Tools::LineRenderer::DisplayLine(float percentage) {
  const size_t share = percentage > 0 ? size_t(float(triangles.size()) * std::min(percentage, 1.f)) : 0;
  mesh->SetTriangles(std::span(triangles).first(std::min((share + 2) / 3 * 3, triangles.size())));
}

rt::Routine Tools::LineRenderer::Reveal() {
  for (int i = 0; i < 200; ++i) {
    DisplayLine(float(i) * 0.01f);
    co_yield nullptr;
  }
}

}  // namespace QMRT
