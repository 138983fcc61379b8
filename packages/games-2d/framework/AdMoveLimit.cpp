#include "games-2d/framework/AdMoveLimit.h"

#include "engine/core/Describe.h"
#include "engine/device/Screen.h"
#include "engine/lua/LuaExport.h"
#include "engine/physics/Collider2D.h"
#include "engine/render/Camera.h"
#include "engine/render/Gizmos.h"
#include "engine/scene/content/Authored.h"
#include "engine/tasks/Waits.h"
#include "games-2d/framework/Global.h"

RT_CLASS(Kestrum::Framework::Tools::AdMoveLimit, RT_BASES(rt::Behaviour, rt::IEditorHooks), RT_FIELD(marginLeft),
         RT_FIELD(marginRight), RT_FIELD(marginTop), RT_FIELD(marginBottom), RT_FIELD(isLimitRect), RT_FIELD(offset),
         RT_FIELD(size), RT_METHOD(Init), RT_METHOD(InitRectDelay), RT_METHOD(SetPosition),
         RT_METHOD(SetLocalPosition));

RT_LUA(Kestrum::Framework::Tools::AdMoveLimit);

namespace Kestrum::Framework::Tools {

using App::ShownBanner;
static constexpr float kBannerHeight = 84;
static constexpr float kBannerWidthToHeight = 7.64f;

void AdMoveLimit::Init(std::optional<bool> ignoreCollider) {
  if (!GetSceneObject()->GetActiveInHierarchy()) return;
  _waiting = ignoreCollider.value_or(false);
  StartRoutine(InitRectDelay(*_waiting));
}

// An object that was hidden before its physics step has lost its routine.
void AdMoveLimit::OnEnabled() {
  if (_waiting) StartRoutine(InitRectDelay(*_waiting));
}

rt::Routine AdMoveLimit::InitRectDelay(bool ignoreCollider) {
  co_yield rt::New<rt::WaitForPhysicsStep>();
  InitRect(ignoreCollider);
}

void AdMoveLimit::InitRect(bool ignoreCollider) {
  _hasInit = true;
  _waiting.reset();
  isIgnoreCollider = ignoreCollider;
  isAddAD = ShownBanner::hasAd;
  limitArea.clear();

  rt::Vector2 boxSize = size;
  boundingOffset = offset;
  const auto collider = ignoreCollider ? nullptr : GetComponent<rt::BoxCollider2D>();
  if (collider) {
    const rt::Bounds bounds = collider->GetBounds();
    const rt::Vector3 center = bounds.center - GetTransform()->GetPosition();
    boxSize = rt::Vector2{bounds.extents.x, bounds.extents.y} * 2 * size;
    boundingOffset = offset + rt::Vector2{center.x, center.y};
  }
  boundingRect = {0, 0, boxSize.x, boxSize.y};

  const rt::Ref<rt::Camera> camera = rt::Camera::GetMain();
  auto toWorld = [&](float x, float y) {
    const rt::Vector3 point = camera->ScreenToWorldPoint({x, y, 0});
    return rt::Vector2{point.x, point.y};
  };
  _view = GetView();
  const float width = float(rt::Screen::Get().width), height = float(rt::Screen::Get().height);
  const float scale = height / 600;
  const float right = width - scale * marginRight;
  // From the edges of a free area to where the object's position may lie.
  const rt::Vector2 half = boxSize * 0.5f;
  const rt::Vector2 inward = half - boundingOffset, outward = half + boundingOffset;

  const rt::Vector2 min = toWorld(scale * marginLeft, scale * marginBottom) + inward;
  if (marginTop >= kBannerHeight || !isAddAD) return AddArea(min, toWorld(right, height - scale * marginTop) - outward);

  const float bannerBottom = height - kBannerHeight * scale;
  const rt::Vector2 max = toWorld(right, bannerBottom) - outward;
  AddArea(min, max);
  const float bannerWidth = std::ceil(kBannerHeight * scale * kBannerWidthToHeight);
  const rt::Vector2 bannerMin = toWorld((width - bannerWidth) / 2, bannerBottom);
  const rt::Vector2 bannerMax = toWorld((width + bannerWidth) / 2, height);
  _bannerBounds = rt::Bounds::FromMinMax({bannerMin.x, bannerMin.y, 0}, {bannerMax.x, bannerMax.y, 0});
  if (isLimitRect) return;
  const float left = bannerMin.x - outward.x;
  if (min.x >= left) return;
  const float bottom = bannerMin.y - outward.y, top = bannerMax.y - outward.y;
  AddArea({min.x, bottom}, {left, top});
  if (bannerMax.x + inward.x < max.x) AddArea({bannerMax.x + inward.x, bottom}, {max.x, top});
}

// Without a camera, all stays as it was.
rt::Bounds AdMoveLimit::GetView() const {
  const rt::Ref<rt::Camera> camera = rt::Camera::GetMain();
  const rt::Vector3 corner{float(rt::Screen::Get().width), float(rt::Screen::Get().height), 0};
  return camera ? rt::Bounds::FromMinMax(camera->ScreenToWorldPoint({}), camera->ScreenToWorldPoint(corner)) : _view;
}

void AdMoveLimit::AddArea(rt::Vector2 min, rt::Vector2 max) {
  limitArea.push_back(rt::Bounds::FromMinMax({min.x, min.y, 0}, {max.x, max.y, 0}));
}

void AdMoveLimit::OnDrawGizmos() {
  auto outline = [](const rt::Bounds& area) {
    const rt::Vector3 a = area.Min(), c = area.Max(), b{c.x, a.y, 0}, d{a.x, c.y, 0};
    for (const auto& [from, to] : {std::pair(a, b), {b, c}, {c, d}, {d, a}}) rt::Gizmos::Get().DrawLine(from, to);
  };
  for (const rt::Bounds& area : limitArea) outline(area);
  if (isAddAD) outline(_bannerBounds);
}

void AdMoveLimit::SetPosition(float x, float y) {
  GetTransform()->SetPosition({x, y, GetTransform()->GetPosition().z});
  LimitInRect();
}

void AdMoveLimit::SetLocalPosition(float x, float y) {
  GetTransform()->SetLocalPosition({x, y, GetTransform()->GetLocalPosition().z});
  LimitInRect();
}

void AdMoveLimit::LimitInRect() {
  if (!_hasInit) return;
  // The banner comes and goes, the camera moves, and phones are folded.
  if (isAddAD != ShownBanner::hasAd || _view != GetView()) InitRect(isIgnoreCollider);
  const rt::Vector3 position = GetTransform()->GetPosition();
  const rt::Vector3 point{position.x, position.y, 0};
  std::optional<rt::Vector3> nearest;
  for (const rt::Bounds& area : limitArea) {
    if (area.Contains(point)) return;
    const rt::Vector3 candidate = area.ClosestPoint(point);
    if (!nearest || (candidate - point).SqrMagnitude() < (*nearest - point).SqrMagnitude()) nearest = candidate;
  }
  if (nearest) GetTransform()->SetPosition({nearest->x, nearest->y, position.z});
}

}  // namespace Kestrum::Framework::Tools
