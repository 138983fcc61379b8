#pragma once
#include "scene-tools/gestures/DragEvents.h"
#include "scene-tools/gestures/PressEvents.h"
#include "scene-tools/gestures/RotationEvents.h"
#include "scene-tools/gestures/SwipeEvents.h"
#include "scene-tools/gestures/TextureEvents.h"

namespace Kestrum::Nimbo::Gestures {

// Puts a gesture on a scene object, given by itself or by its transform, in one call. A component that is there already
// is used again: the call replaces the callbacks and settings that it takes, and keeps the others.
//
//   GesturesExtension::OnClick(door, {rt::WeakRef(this), &Hall::Open});
class GesturesExtension {
  using Target = ::GestureCore::ObjectOrTransform;
  using Camera = rt::Ref<rt::Camera>;
  using Element = rt::Ref<rt::RectTransform>;
  using Picture = ::GestureCore::Picture;
  template <class T>
  using List = std::vector<rt::Ref<T>>;

 public:
  static void OnDown(const Target& self, rt::Action<> action);
  static void OnDown(const Target& self, ActionOf<DownEvent> action);
  static void OnUp(const Target& self, rt::Action<> action);
  static void OnUp(const Target& self, ActionOf<UpEvent> action);
  static void OnClick(const Target& self, rt::Action<> action);
  static void OnClick(const Target& self, ActionOf<ClickEvent> action);
  static rt::Ref<EventTriggerListener> OnEventTrigger(const Target& self);

  static rt::Ref<DragEvent2D> OnDrag2D(const Target& self, const rt::Ref<rt::Canvas>& canvas,
                                       ActionOf<DragEvent2D> onDown = {}, ActionOf<DragEvent2D> onDrag = {},
                                       ActionOf<DragEvent2D> onDragEnd = {});
  // This and OnVDrag reset the plane and the locked axes, so SetAxisLimit goes after them.
  static rt::Ref<DragEvent3D> OnDrag3D(const Target& self, const Camera& camera, ActionOf<DragEvent3D> onDown = {},
                                       ActionOf<DragEvent3D> onDrag = {}, ActionOf<DragEvent3D> onDragEnd = {});

  static rt::Ref<SlideEvent> OnSlide(const Target& self, SlideEvent::Direction direction, rt::Action<> onDown = {},
                                     rt::Action<> onDrag = {}, rt::Action<> onComplete = {});
  static rt::Ref<EightDirectionEvent> OnEightDirection(const Target& self);

  static rt::Ref<TurnEvent> OnTurn(const Target& self, const Camera& camera, rt::Action<> onDown = {},
                                   rt::Action<float> onUpdate = {}, rt::Action<> onDragEnd = {});
  static rt::Ref<Rotate360> OnRotate360(const Target& self, float speed, Rotate360::RotateDirection direction,
                                        rt::Action<rt::Vector3> onUpdate = {});
  static rt::Ref<ArcEvent> OnArc(const Target& self, const Element& point1, const Element& point2,
                                 const Element& point3, const Camera& uiCamera, PointerAction onDown = {},
                                 PointerAction onDrag = {}, PointerAction onDragEnd = {});

  // Gestures through a render texture.
  static void OnVDown(const Target& self, const Picture& picture, rt::Action<> action);
  static void OnVDown(const Target& self, const Picture& picture, ActionOf<VDownEvent> action);
  static void OnVClick(const Target& self, const Picture& picture, rt::Action<> action);
  static void OnVClick(const Target& self, const Picture& picture, ActionOf<VClickEvent> action);
  static rt::Ref<VDragEvent> OnVDrag(const Target& self, const Picture& picture, ActionOf<VDragEvent> onDown = {},
                                     ActionOf<VDragEvent> onDrag = {}, ActionOf<VDragEvent> onDragEnd = {});

  // These enable or disable the drags of a list of scene objects, or of a list of drags, in its order. At an element
  // without a drag they stop with a NullReferenceException.
  template <class E>
  static void OpenAllDragEvent2D(const List<E>& list) {
    Switch<DragEvent2D>(list, true);
  }
  template <class E>
  static void OpenAllDragEvent3D(const List<E>& list) {
    Switch<DragEvent3D>(list, true);
  }
  template <class E>
  static void CloseAllDragEvent2D(const List<E>& list) {
    Switch<DragEvent2D>(list, false);
  }
  template <class E>
  static void CloseAllDragEvent3D(const List<E>& list) {
    Switch<DragEvent3D>(list, false);
  }
  template <class E>
  static void CloseOtherDragEvent2D(const List<E>& list, const rt::Ref<DragEvent2D>& kept) {
    Switch(list, false, kept);
  }
  template <class E>
  static void CloseOtherDragEvent3D(const List<E>& list, const rt::Ref<DragEvent3D>& kept) {
    Switch(list, false, kept);
  }

 private:
  // Walks a copy: a drag that is enabled may report its end at once.
  template <class Drag, class E>
  static void Switch(List<E> list, bool enabled, rt::Ref<Drag> kept = nullptr) {
    for (const rt::Ref<E>& element : list) {
      rt::Ref<Drag> drag;
      if constexpr (std::derived_from<E, Drag>)
        drag = element;
      else
        drag = element->template GetComponent<Drag>();
      if (!drag) throw rt::NullReferenceException("An element of the list has no drag of this kind.");
      if (drag != kept) drag->SetEnabled(enabled);
    }
  }
};

}  // namespace Kestrum::Nimbo::Gestures
