#pragma once
#include <array>

#include "engine/math/Shapes.h"
#include "engine/scene/Transform.h"
#include "engine/scene/content/Authored.h"

namespace rt {

enum class Axis { Horizontal, Vertical };
RT_ENUM(Axis, Horizontal, Vertical)

class Canvas;
class CanvasGroup;
class Graphic;
class RectMask;

// The place of a user interface's element: a rectangle that hangs on its parent's. Its edges keep their distance from
// the anchors, which are shares of the parent's size from the lower left corner. The pivot is a share of its own size:
// there it turns and is scaled, and there its local origin is.
//
//   panel->SetAnchors({0, 0}, {1, 1});  panel->SetSizeDelta({-20, -20});     fills the parent but for 10 on each side
//   icon->SetAnchors({1, 1}, {1, 1});   icon->SetAnchoredPosition({-30, -30});
//
// Under a parent without a rectangle it hangs on that one's origin. In content the anchored position says where it is.
// Of the local one only z counts, but for a sign in a room that gives no other.
class RectTransform : public Transform, public ISaveCallbacks {
  RT_OBJECT(RectTransform)
 public:
  Vector2 GetAnchorMin() const { return _anchorMin; }
  void SetAnchorMin(Vector2 anchor) { SetAnchors(anchor, _anchorMax); }
  Vector2 GetAnchorMax() const { return _anchorMax; }
  void SetAnchorMax(Vector2 anchor) { SetAnchors(_anchorMin, anchor); }
  void SetAnchors(Vector2 min, Vector2 max);
  Vector2 GetPivot() const { return _pivot; }
  void SetPivot(Vector2 pivot) { Change(_pivot, pivot); }
  // Returns the pivot's offset from the point that lies at the pivot's share of the space between the anchors.
  Vector2 GetAnchoredPosition() const { return _anchoredPosition.value_or(Vector2()); }
  void SetAnchoredPosition(Vector2 position) { Change(_anchoredPosition, position); }
  Vector3 GetAnchoredPosition3D() const {
    const Vector2 place = GetAnchoredPosition();
    return {place.x, place.y, GetLocalPosition().z};
  }
  void SetAnchoredPosition3D(Vector3 position);
  // How much larger it is than the space between the anchors.
  Vector2 GetSizeDelta() const { return _sizeDelta; }
  void SetSizeDelta(Vector2 size) { Change(_sizeDelta, size); }
  // The lower left corner from the lower anchor, and the upper right one from the upper anchor.
  Vector2 GetOffsetMin() const { return GetAnchoredPosition() - _sizeDelta * _pivot; }
  void SetOffsetMin(Vector2 offset);
  Vector2 GetOffsetMax() const { return GetAnchoredPosition() + _sizeDelta * (Vector2::One() - _pivot); }
  void SetOffsetMax(Vector2 offset);

  // In its own space, around the pivot.
  Rect GetRect() const;
  Vector2 GetSize() const;
  // Whatever the anchors are.
  void SetSize(Axis axis, float size);
  // The lower left, upper left, upper right and lower right one.
  std::array<Vector3, 4> GetLocalCorners() const;
  std::array<Vector3, 4> GetWorldCorners() const;

  RectTransform* AsRect() override { return this; }
  // The object's, in place of its plain transform where it had one.
  static RectTransform& Of(SceneObject& object);
  RectTransform* GetParentRect() const { return GetParent() ? GetParent()->AsRect() : nullptr; }

  void BeforeSave() override { _anchoredPosition = GetAnchoredPosition(); }
  void AfterLoad() override;

  // What stands on the same object and is active, and its canvas also when that is switched off. These enter
  // themselves; the canvas finds its elements by them.
  struct Elements {
    Graphic* graphic = nullptr;
    Canvas* canvas = nullptr;
    CanvasGroup* group = nullptr;
    RectMask* mask = nullptr;
  } elements;

 protected:
  void OnAdded() override;
  void OnParentSet() override { Arrange(); }
  void OnLocalPositionSet() override;

 private:
  // Where in the parent's space the anchored position counts from.
  Vector2 GetReference() const;
  // Brings the local position up to date, and the children's when they see another rectangle.
  void Arrange();
  template <class T>
  void Change(T& setting, Vector2 value) {
    setting = value;
    Arrange();
  }

  Vector2 _anchorMin{0.5f, 0.5f}, _anchorMax{0.5f, 0.5f}, _pivot{0.5f, 0.5f};
  std::optional<Vector2> _anchoredPosition;  // none until somebody says where it is
  Vector2 _sizeDelta{100, 100};
  Rect _seenByChildren;
};

}  // namespace rt
