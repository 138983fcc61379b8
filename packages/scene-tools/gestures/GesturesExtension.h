#pragma once
#include "scene-tools/gestures/Gestures.h"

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
  static void OnDown(const Target& self, rt::Action<> action) { Attach<DownEvent>(self)->OnDown(action); }
  static void OnDown(const Target& self, ActionOf<DownEvent> action) { Attach<DownEvent>(self)->OnDown(action); }
  static void OnUp(const Target& self, rt::Action<> action) { Attach<UpEvent>(self)->OnUp(action); }
  static void OnUp(const Target& self, ActionOf<UpEvent> action) { Attach<UpEvent>(self)->OnUp(action); }
  static void OnClick(const Target& self, rt::Action<> action) { Attach<ClickEvent>(self)->OnClick(action); }
  static void OnClick(const Target& self, ActionOf<ClickEvent> action) { Attach<ClickEvent>(self)->OnClick(action); }
  static rt::Ref<EventTriggerListener> OnEventTrigger(const Target& self) { return Attach<EventTriggerListener>(self); }

  static rt::Ref<DragEvent2D> OnDrag2D(const Target& self, const rt::Ref<rt::Canvas>& canvas,
                                       ActionOf<DragEvent2D> onDown = {}, ActionOf<DragEvent2D> onDrag = {},
                                       ActionOf<DragEvent2D> onDragEnd = {}) {
    return Attach<DragEvent2D>(self)->SetCanvas(canvas)->OnDown(onDown)->OnDrag(onDrag)->OnDragEnd(onDragEnd);
  }
  // This and OnVDrag reset the plane and the locked axes, so SetAxisLimit goes after them.
  static rt::Ref<DragEvent3D> OnDrag3D(const Target& self, const Camera& camera, ActionOf<DragEvent3D> onDown = {},
                                       ActionOf<DragEvent3D> onDrag = {}, ActionOf<DragEvent3D> onDragEnd = {}) {
    return Attach<DragEvent3D>(self)->SetCamera(camera)->OnDown(onDown)->OnDrag(onDrag)->OnDragEnd(onDragEnd);
  }

  static rt::Ref<SlideEvent> OnSlide(const Target& self, SlideEvent::Direction direction, rt::Action<> onDown = {},
                                     rt::Action<> onDrag = {}, rt::Action<> onComplete = {}) {
    return Attach<SlideEvent>(self)->SetDirection(direction)->OnDown(onDown)->OnDrag(onDrag)->OnComplete(onComplete);
  }
  static rt::Ref<EightDirectionEvent> OnEightDirection(const Target& self) { return Attach<EightDirectionEvent>(self); }

  static rt::Ref<TurnEvent> OnTurn(const Target& self, const Camera& camera, rt::Action<> onDown = {},
                                   rt::Action<float> onUpdate = {}, rt::Action<> onDragEnd = {}) {
    return Attach<TurnEvent>(self)->SetCamera(camera)->OnDown(onDown)->OnUpdate(onUpdate)->OnDragEnd(onDragEnd);
  }
  static rt::Ref<Rotate360> OnRotate360(const Target& self, float speed, Rotate360::RotateDirection direction,
                                        rt::Action<rt::Vector3> onUpdate = {}) {
    return Attach<Rotate360>(self)->SetSpeed(speed)->SetRotateDirection(direction)->OnUpdate(onUpdate);
  }
  static rt::Ref<ArcEvent> OnArc(const Target& self, const Element& point1, const Element& point2,
                                 const Element& point3, const Camera& uiCamera, PointerAction onDown = {},
                                 PointerAction onDrag = {}, PointerAction onDragEnd = {}) {
    const auto arc = Attach<ArcEvent>(self)->Init(point1, point2, point3, uiCamera);
    return arc->OnDown(onDown)->OnDrag(onDrag)->OnDragEnd(onDragEnd);
  }

  // Gestures through a render texture.
  static void OnVDown(const Target& self, const Picture& picture, rt::Action<> action) {
    AttachBehind<VDownEvent>(self, picture)->OnVDown(action);
  }
  static void OnVDown(const Target& self, const Picture& picture, ActionOf<VDownEvent> action) {
    AttachBehind<VDownEvent>(self, picture)->OnVDown(action);
  }
  static void OnVClick(const Target& self, const Picture& picture, rt::Action<> action) {
    AttachBehind<VClickEvent>(self, picture)->OnVClick(action);
  }
  static void OnVClick(const Target& self, const Picture& picture, ActionOf<VClickEvent> action) {
    AttachBehind<VClickEvent>(self, picture)->OnVClick(action);
  }
  static rt::Ref<VDragEvent> OnVDrag(const Target& self, const Picture& picture, ActionOf<VDragEvent> onDown = {},
                                     ActionOf<VDragEvent> onDrag = {}, ActionOf<VDragEvent> onDragEnd = {}) {
    return AttachBehind<VDragEvent>(self, picture)->OnDown(onDown)->OnDrag(onDrag)->OnDragEnd(onDragEnd);
  }

  // These enable or disable the drags of a list of scene objects, or of a list of drags, in its order. At an element
  // without a drag they stop with a NullReferenceException.
  static void OpenAllDragEvent2D(const auto& list) { Switch<DragEvent2D>(list, true); }
  static void OpenAllDragEvent3D(const auto& list) { Switch<DragEvent3D>(list, true); }
  static void CloseAllDragEvent2D(const auto& list) { Switch<DragEvent2D>(list, false); }
  static void CloseAllDragEvent3D(const auto& list) { Switch<DragEvent3D>(list, false); }
  static void CloseOtherDragEvent2D(const auto& list, const rt::Ref<DragEvent2D>& kept) { Switch(list, false, kept); }
  static void CloseOtherDragEvent3D(const auto& list, const rt::Ref<DragEvent3D>& kept) { Switch(list, false, kept); }

 private:
  template <class T>
  static rt::Ref<T> Attach(const Target& self) {
    return self.object->GetOrAddComponent<T>();
  }
  template <class T>
  static rt::Ref<T> AttachBehind(const Target& self, const Picture& picture) {
    const rt::Ref<T> gesture = Attach<T>(self);
    gesture->Init(picture);
    return gesture;
  }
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
