#include "engine/render/TrailRenderer.h"

#include "engine/core/Describe.h"
#include "engine/tasks/MainLoop.h"
#include "engine/tasks/Time.h"

namespace rt {

RT_CLASS(TrailRenderer, RT_BASES(Renderer), RT_FIELD(time), RT_FIELD(startWidth), RT_FIELD(endWidth),
         RT_FIELD(startColor), RT_FIELD(endColor), RT_METHOD(Clear));

namespace {

const MainLoop::OwnStep loopStep(MainLoop::kPostLateUpdate, "Render", {"Trails", &TrailRenderer::StepAll});

constexpr size_t kMostPoints = 4096;  // of one trail, however long its time is

std::vector<TrailRenderer*> active;

}  // namespace

void TrailRenderer::Clear() {
  _points.clear();
  _seenAt.clear();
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
  const Vector3 here = GetTransform()->GetPosition();
  const double now = Time::GetTime();
  if (_points.empty() || !NearlyEqual(_points.front(), here)) {
    _points.emplace(_points.begin());
    _seenAt.emplace(_seenAt.begin());
  }
  _points.front() = here;
  _seenAt.front() = now;
  while (_points.size() > kMostPoints || (_points.size() > 1 && !(now - _seenAt.back() <= time))) {
    _points.pop_back();
    _seenAt.pop_back();
  }
}

Bounds TrailRenderer::GetBounds() const {
  const Vector3 here = GetTransform()->GetPosition();
  return Ribbon::GetBounds(_points.empty() ? std::span(&here, 1) : std::span(_points), GetLook());
}

void TrailRenderer::CollectDraws(std::vector<RendererDraw>& draws) {
  _ribbon.Draw(_points, GetLook(), GetSharedMaterial(), draws);
}

}  // namespace rt
