#include "engine/render/TrailRenderer.h"

#include "engine/core/Describe.h"
#include "engine/render/Camera.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"

RT_CLASS(rt::TrailRenderer, RT_BASES(rt::Renderer, rt::IRendererListener), RT_FIELD(time), RT_FIELD(startWidth),
         RT_FIELD(endWidth), RT_FIELD(startColor), RT_FIELD(endColor), RT_METHOD(Clear));

namespace rt {
namespace {

const MainLoop::OwnStep loopStep(MainLoop::kPostLateUpdate, "Render", {"Trails", &TrailRenderer::StepAll});

constexpr size_t kMostPoints = 4096;  // of one trail, however long its time is

std::vector<TrailRenderer*> active;

}  // namespace

TrailRenderer::TrailRenderer() {
  static Ref<Material> common;
  if (!common) common = New<Material>(Shader::Find("Sprites/Default"));
  SetSharedMaterial(common);
}

void TrailRenderer::Enter() {
  Renderer::Enter();
  active.push_back(this);
}

void TrailRenderer::Leave() {
  std::erase(active, this);
  Clear();
  Renderer::Leave();
}

void TrailRenderer::StepAll() {
  for (TrailRenderer* trail : active) trail->Step();
}

void TrailRenderer::Step() {
  const Point here{GetTransform()->GetPosition(), Time::GetTime()};
  if (!_points.empty() && NearlyEqual(_points.front().position, here.position)) _points.pop_front();
  _points.push_front(here);
  while (_points.size() > kMostPoints || (_points.size() > 1 && !(here.seenAt - _points.back().seenAt <= time)))
    _points.pop_back();
}

Bounds TrailRenderer::GetBounds() const {
  Bounds bounds{GetTransform()->GetPosition(), {}};
  for (const Point& point : _points) bounds.Encapsulate(point.position);
  bounds.extents += Vector3::One() * (std::max(std::abs(startWidth), std::abs(endWidth)) / 2);
  return bounds;
}

void TrailRenderer::OnWillRender(const Ref<Camera>& camera) { _view = camera->GetTransform()->GetForward(); }

void TrailRenderer::CollectDraws(std::vector<RendererDraw>& draws) {
  const int last = int(_points.size()) - 1;
  if (last < 1 || !GetSharedMaterial()) return;
  std::vector<Vector3> positions;
  std::vector<Vector2> uvs;
  std::vector<Color32> colors;
  std::vector<int> triangles;
  for (int i = 0; i <= last; ++i) {
    const float along = float(i) / last;
    const Vector3 way = _points[std::min(i + 1, last)].position - _points[std::max(i - 1, 0)].position;
    const Vector3 across = Cross(way, _view).Normalized() * Lerp(startWidth, endWidth, along);
    for (float side : {0.f, 1.f}) {
      positions.push_back(_points[i].position + across * (side - 0.5f));
      uvs.push_back({along, side});
      colors.push_back(Lerp(startColor, endColor, along).To32());
    }
    if (i < last)
      for (int corner : {0, 1, 3, 0, 3, 2}) triangles.push_back(2 * i + corner);
  }
  auto mesh = New<Mesh>();
  mesh->SetVertices(positions);
  mesh->SetUVs(0, uvs);
  mesh->SetColors(colors);
  mesh->SetTriangles(triangles);
  draws.push_back({mesh, 0, GetSharedMaterial(), Matrix4x4::Identity(), nullptr});
}

}  // namespace rt
