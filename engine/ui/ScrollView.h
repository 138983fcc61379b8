#pragma once
#include "engine/scene/Behaviour.h"
#include "engine/ui/RectTransform.h"
#include "engine/ui/events/Handlers.h"

namespace rt {

// Shows a part of a larger element, which a finger or the wheel moves up to its edges; let go, it glides on. Where it
// cannot go that way, the next view above does: a page moves wherever on its shelves the finger is. A RectMask on the
// same object cuts off the rest.
class ScrollView : public Behaviour,
                   public IInitializePotentialDragHandler,
                   public IBeginDragHandler,
                   public IDragHandler,
                   public IEndDragHandler,
                   public IScrollHandler {
  RT_OBJECT(ScrollView)
 public:
  Ref<RectTransform> content;  // below the view's object
  bool horizontal = true, vertical = true;
  float decelerationRate = 0.135f;  // the share of a glide's speed that is left after a second
  float scrollSensitivity = 30;     // units for one step of the wheel

  // Each is 0 where the left or lower edge of the content is in view, and 1 at the other edge. Along an axis on which
  // the content fits, it is 0 and setting does nothing. Setting ends a glide, and works whatever fingers may do.
  float GetHorizontalNormalizedPosition() const { return GetNormalizedPosition().x; }
  void SetHorizontalNormalizedPosition(float position) { ScrollTo(&Vector2::x, position); }
  float GetVerticalNormalizedPosition() const { return GetNormalizedPosition().y; }
  void SetVerticalNormalizedPosition(float position) { ScrollTo(&Vector2::y, position); }
  Vector2 GetNormalizedPosition() const;
  void SetNormalizedPosition(Vector2 position);

  void OnInitializePotentialDrag(const Ref<PointerEventData>& pointer) override;
  void OnBeginDrag(const Ref<PointerEventData>& pointer) override;
  void OnDrag(const Ref<PointerEventData>& pointer) override;
  void OnEndDrag(const Ref<PointerEventData>& pointer) override;
  void OnScroll(const Ref<PointerEventData>& pointer) override;

 protected:
  void OnLateFrame() override;
  void OnDisabled() override;

 private:
  // In the view's own space: how much of the content lies before the view, and how much does not fit at all.
  struct Extent {
    Vector2 before, hidden;
  };
  Extent Measure() const;
  // Returns how far the pointer has gone from there, in the view's own space.
  std::optional<Vector2> GetWay(const PointerEventData& pointer, Vector2 from) const;
  bool CanMove(Vector2 way) const;
  // Returns the nearest view, from this one upwards, that can move that way; this one where none can.
  Ref<ScrollView> FindMover(Vector2 way);
  void ScrollTo(float Vector2::*axis, float position);
  // Moves the content along the allowed axes, as far as its edges let it.
  void Push(Vector2 way);
  void Shift(Vector2 way);
  // When the content or its view has another size than before, no gap stays between their edges.
  void FollowSize();

  std::optional<int> _finger;
  std::optional<Vector2> _hidden;  // in the frame before
  Vector2 _dragged;                // in this frame
  Vector2 _velocity;
};

}  // namespace rt
