#include "engine/ui/ScrollView.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Time.h"
#include "engine/ui/Layout.h"
#include "engine/ui/ScreenPoint.h"

namespace rt {

ScrollView::Extent ScrollView::Measure() const {
  const RectTransform* view = content ? GetTransform()->AsRect() : nullptr;
  if (!view) return {};
  const auto corners = content->GetWorldCorners();
  const Vector2 min = view->InverseTransformPoint(corners[0]).XY(), max = view->InverseTransformPoint(corners[2]).XY();
  return {view->GetRect().Min() - min, max - min - view->GetSize()};
}

Vector2 ScrollView::GetNormalizedPosition() const {
  const auto [before, hidden] = Measure();
  return {hidden.x > 0 ? before.x / hidden.x : 0, hidden.y > 0 ? before.y / hidden.y : 0};
}

void ScrollView::SetNormalizedPosition(Vector2 position) {
  ScrollTo(&Vector2::x, position.x);
  ScrollTo(&Vector2::y, position.y);
}

void ScrollView::ScrollTo(float Vector2::*axis, float position) {
  Layout::Update();  // what was added to a list in this frame counts
  const auto [before, hidden] = Measure();
  if (!(hidden.*axis > 0) || std::isnan(position)) return;
  Vector2 way;
  way.*axis = before.*axis - Clamp01(position) * hidden.*axis;
  _velocity.*axis = 0;
  Shift(way);
}

void ScrollView::Push(Vector2 way) {
  const auto [before, hidden] = Measure();
  auto limit = [](bool isFree, float step, float at, float range) {
    return isFree && range > 0 ? std::clamp(step, at - range, at) : 0;
  };
  Shift({limit(horizontal, way.x, before.x, hidden.x), limit(vertical, way.y, before.y, hidden.y)});
}

void ScrollView::Shift(Vector2 way) {
  if (way == Vector2() || !std::isfinite(way.x + way.y)) return;
  content->SetPosition(content->GetPosition() + GetTransform()->TransformVector({way.x, way.y, 0}));
}

void ScrollView::FollowSize() {
  const auto [before, hidden] = Measure();
  const Vector2 last = std::exchange(_hidden, hidden).value_or(hidden);
  auto limit = [](bool isFree, float at, float range, float lastRange) {
    constexpr float kRounding = 0.01f;
    if (!isFree || !(std::abs(range - lastRange) > kRounding)) return 0.0f;
    return at - std::clamp(at, std::min(range, 0.0f), std::max(range, 0.0f));
  };
  Shift({limit(horizontal, before.x, hidden.x, last.x), limit(vertical, before.y, hidden.y, last.y)});
}

std::optional<Vector2> ScrollView::GetWay(const PointerEventData& pointer, Vector2 from) const {
  const auto start = ScreenPointToLocalPoint(*GetTransform(), from, pointer.GetPressEventCamera());
  const auto end = ScreenPointToLocalPoint(*GetTransform(), pointer.position, pointer.GetPressEventCamera());
  return start && end ? std::optional(*end - *start) : std::nullopt;
}

bool ScrollView::CanMove(Vector2 way) const {
  const Vector2 hidden = Measure().hidden;
  return std::abs(way.x) > std::abs(way.y) ? horizontal && hidden.x > 0 : vertical && hidden.y > 0;
}

Ref<ScrollView> ScrollView::FindMover(Vector2 way) {
  for (Ref<Transform> place = GetTransform(); place; place = place->GetParent()) {
    const Ref<ScrollView> view = place->GetComponent<ScrollView>();
    if (view && view->IsActiveAndEnabled() && view->CanMove(way)) return view;
  }
  return this;
}

void ScrollView::OnInitializePotentialDrag(const Ref<PointerEventData>&) {
  // A finger on a shelf stops the page that glides below it.
  for (Ref<Transform> place = GetTransform(); place; place = place->GetParent())
    if (const Ref<ScrollView> view = place->GetComponent<ScrollView>()) view->_velocity = {};
}

void ScrollView::OnBeginDrag(const Ref<PointerEventData>& pointer) {
  pointer->pointerDrag = FindMover(GetWay(*pointer, pointer->pressPosition).value_or(Vector2()))->GetSceneObject();
}

void ScrollView::OnDrag(const Ref<PointerEventData>& pointer) {
  if (_finger.value_or(pointer->pointerId) != pointer->pointerId) return;
  _finger = pointer->pointerId;
  const auto way = GetWay(*pointer, pointer->position - pointer->delta);
  if (!way) return;
  _dragged += *way;
  Push(*way);
}

void ScrollView::OnEndDrag(const Ref<PointerEventData>& pointer) {
  if (_finger == pointer->pointerId) _finger.reset();
}

void ScrollView::OnScroll(const Ref<PointerEventData>& pointer) {
  Vector2 way = pointer->scrollDelta * -scrollSensitivity;
  const Ref<ScrollView> mover = FindMover(way);
  if (!mover->CanMove({0, 1})) way.x -= way.y;  // a mouse has but one wheel
  mover->Push(way);
}

void ScrollView::OnLateFrame() {
  FollowSize();
  const float seconds = Time::GetUnscaledDeltaTime();
  const Vector2 dragged = std::exchange(_dragged, {});
  if (!(seconds > 0)) return;
  if (_finger) {
    _velocity = Lerp(_velocity, dragged / seconds, seconds * 10);
  } else if (_velocity.Magnitude() > 1) {
    _velocity = _velocity * std::pow(Clamp01(decelerationRate), seconds);
    Push(_velocity * seconds);
  }
}

void ScrollView::OnDisabled() {
  _finger.reset();
  _velocity = {};
}

RT_CLASS(ScrollView,
         RT_BASES(Behaviour, IInitializePotentialDragHandler, IBeginDragHandler, IDragHandler, IEndDragHandler,
                  IScrollHandler),
         RT_FIELD(content), RT_FIELD(horizontal), RT_FIELD(vertical), RT_FIELD(decelerationRate),
         RT_FIELD(scrollSensitivity), RT_PROPERTY(HorizontalNormalizedPosition).As("horizontalNormalizedPosition"),
         RT_PROPERTY(VerticalNormalizedPosition).As("verticalNormalizedPosition"),
         RT_PROPERTY(NormalizedPosition).As("normalizedPosition"));

}  // namespace rt
