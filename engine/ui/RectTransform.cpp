#include "engine/ui/RectTransform.h"

#include "engine/scene/content/AuthoredProperty.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/CanvasGroup.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/RectMask.h"

namespace rt {

RT_CLASS(RectTransform, RT_BASES(Transform, ISaveCallbacks), RT_AUTHORED(anchorMin, AnchorMin),
         RT_AUTHORED(anchorMax, AnchorMax), RT_AUTHORED(pivot, Pivot), RT_AUTHORED(anchoredPosition, AnchoredPosition),
         RT_AUTHORED(sizeDelta, SizeDelta), RT_PROPERTY(AnchoredPosition3D).As("anchoredPosition3D"),
         RT_PROPERTY(OffsetMin).As("offsetMin"), RT_PROPERTY(OffsetMax).As("offsetMax"), RT_GETTER(Rect).As("rect"));

namespace {

template <class T>
T* FindActive(const SceneObject& object) {
  Ref<T> found = object.GetComponent<T>();
  return found && found->IsActiveAndEnabled() ? found.Get() : nullptr;
}

}  // namespace

RectTransform& RectTransform::Of(SceneObject& object) {
  RectTransform* rect = object.GetTransform()->AsRect();
  return rect ? *rect : *object.AddComponent<RectTransform>();
}

void RectTransform::OnAdded() {
  SceneObject& object = *GetSceneObject();
  // A canvas that was never active would not take itself out again. It enters when it wakes.
  const Ref<Canvas> canvas = object.GetActiveInHierarchy() ? object.GetComponent<Canvas>() : nullptr;
  elements = {FindActive<Graphic>(object), canvas ? canvas.Get() : nullptr, FindActive<CanvasGroup>(object),
              FindActive<RectMask>(object)};
}

void RectTransform::SetAnchors(Vector2 min, Vector2 max) {
  _anchorMin = min;
  _anchorMax = max;
  Arrange();
}
void RectTransform::SetAnchoredPosition3D(Vector3 position) {
  SetLocalPosition({0, 0, position.z});
  SetAnchoredPosition(position.XY());
}
void RectTransform::SetOffsetMin(Vector2 offset) {
  Vector2 way = offset - GetOffsetMin();
  _sizeDelta = _sizeDelta - way;
  _anchoredPosition = GetAnchoredPosition() + way * (Vector2::One() - _pivot);
  Arrange();
}
void RectTransform::SetOffsetMax(Vector2 offset) {
  Vector2 way = offset - GetOffsetMax();
  _sizeDelta += way;
  _anchoredPosition = GetAnchoredPosition() + way * _pivot;
  Arrange();
}

Vector2 RectTransform::GetSize() const {
  Vector2 stretch = _anchorMax - _anchorMin;
  if (stretch == Vector2()) return _sizeDelta;
  const RectTransform* parent = GetParentRect();
  return parent ? parent->GetSize() * stretch + _sizeDelta : _sizeDelta;
}
Rect RectTransform::GetRect() const {
  Vector2 size = GetSize();
  return {-_pivot.x * size.x, -_pivot.y * size.y, size.x, size.y};
}
void RectTransform::SetSize(Axis axis, float size) {
  const RectTransform* parent = GetParentRect();
  Vector2 between = parent ? parent->GetSize() * (_anchorMax - _anchorMin) : Vector2();
  Vector2 delta = _sizeDelta;
  if (axis == Axis::Horizontal)
    delta.x = size - between.x;
  else
    delta.y = size - between.y;
  if (delta != _sizeDelta) SetSizeDelta(delta);
}

std::array<Vector3, 4> RectTransform::GetLocalCorners() const {
  Rect rect = GetRect();
  Vector2 min = rect.Min(), max = rect.Max();
  return {Vector3{min.x, min.y, 0}, {min.x, max.y, 0}, {max.x, max.y, 0}, {max.x, min.y, 0}};
}
std::array<Vector3, 4> RectTransform::GetWorldCorners() const {
  std::array<Vector3, 4> corners = GetLocalCorners();
  for (Vector3& corner : corners) corner = TransformPoint(corner);
  return corners;
}

Vector2 RectTransform::GetReference() const {
  const RectTransform* parent = GetParentRect();
  if (!parent) return {};
  Rect rect = parent->GetRect();
  return rect.Min() + rect.Size() * (_anchorMin + (_anchorMax - _anchorMin) * _pivot);
}

void RectTransform::OnLocalPositionSet() {
  _anchoredPosition = GetLocalPosition().XY() - GetReference();
  // A new rectangle in the place of a plain transform has another size.
  if (GetRect() != _seenByChildren) Arrange();
}

void RectTransform::AfterLoad() {
  if (!_anchoredPosition && !GetParentRect()) _anchoredPosition = GetLocalPosition().XY();
  Arrange();
}

void RectTransform::Arrange() {
  Vector2 place = GetReference() + GetAnchoredPosition();
  if (place != GetLocalPosition().XY()) Place({place.x, place.y, GetLocalPosition().z});
  Rect rect = GetRect();
  if (rect == _seenByChildren) return;
  _seenByChildren = rect;
  for (const Ref<Transform>& child : GetChildren()) {
    if (RectTransform* below = child->AsRect()) below->Arrange();
  }
}

}  // namespace rt
