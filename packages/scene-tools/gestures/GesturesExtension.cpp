#include "scene-tools/gestures/GesturesExtension.h"

namespace Kestrum::Nimbo::Gestures {
namespace {

template <class T>
rt::Ref<T> Attach(const ::GestureCore::ObjectOrTransform& self) {
  return self.object->GetOrAddComponent<T>();
}

template <class T>
rt::Ref<T> AttachBehind(const ::GestureCore::ObjectOrTransform& self, const ::GestureCore::Picture& picture) {
  rt::Ref<T> gesture = Attach<T>(self);
  gesture->Init(picture);
  return gesture;
}

}  // namespace

void GesturesExtension::OnDown(const Target& self, rt::Action<> action) { Attach<DownEvent>(self)->OnDown(action); }
void GesturesExtension::OnDown(const Target& self, ActionOf<DownEvent> action) {
  Attach<DownEvent>(self)->OnDown(action);
}
void GesturesExtension::OnUp(const Target& self, rt::Action<> action) { Attach<UpEvent>(self)->OnUp(action); }
void GesturesExtension::OnUp(const Target& self, ActionOf<UpEvent> action) { Attach<UpEvent>(self)->OnUp(action); }
void GesturesExtension::OnClick(const Target& self, rt::Action<> action) { Attach<ClickEvent>(self)->OnClick(action); }
void GesturesExtension::OnClick(const Target& self, ActionOf<ClickEvent> action) {
  Attach<ClickEvent>(self)->OnClick(action);
}

rt::Ref<EventTriggerListener> GesturesExtension::OnEventTrigger(const Target& self) {
  return Attach<EventTriggerListener>(self);
}

rt::Ref<DragEvent2D> GesturesExtension::OnDrag2D(const Target& self, const rt::Ref<rt::Canvas>& canvas,
                                                 ActionOf<DragEvent2D> onDown, ActionOf<DragEvent2D> onDrag,
                                                 ActionOf<DragEvent2D> onDragEnd) {
  return Attach<DragEvent2D>(self)->SetCanvas(canvas)->OnDown(onDown)->OnDrag(onDrag)->OnDragEnd(onDragEnd);
}

rt::Ref<DragEvent3D> GesturesExtension::OnDrag3D(const Target& self, const Camera& camera, ActionOf<DragEvent3D> onDown,
                                                 ActionOf<DragEvent3D> onDrag, ActionOf<DragEvent3D> onDragEnd) {
  return Attach<DragEvent3D>(self)->SetCamera(camera)->OnDown(onDown)->OnDrag(onDrag)->OnDragEnd(onDragEnd);
}

rt::Ref<SlideEvent> GesturesExtension::OnSlide(const Target& self, SlideEvent::Direction direction, rt::Action<> onDown,
                                               rt::Action<> onDrag, rt::Action<> onComplete) {
  return Attach<SlideEvent>(self)->SetDirection(direction)->OnDown(onDown)->OnDrag(onDrag)->OnComplete(onComplete);
}

rt::Ref<EightDirectionEvent> GesturesExtension::OnEightDirection(const Target& self) {
  return Attach<EightDirectionEvent>(self);
}

rt::Ref<TurnEvent> GesturesExtension::OnTurn(const Target& self, const Camera& camera, rt::Action<> onDown,
                                             rt::Action<float> onUpdate, rt::Action<> onDragEnd) {
  return Attach<TurnEvent>(self)->SetCamera(camera)->OnDown(onDown)->OnUpdate(onUpdate)->OnDragEnd(onDragEnd);
}

rt::Ref<Rotate360> GesturesExtension::OnRotate360(const Target& self, float speed, Rotate360::RotateDirection direction,
                                                  rt::Action<rt::Vector3> onUpdate) {
  return Attach<Rotate360>(self)->SetSpeed(speed)->SetRotateDirection(direction)->OnUpdate(onUpdate);
}

rt::Ref<ArcEvent> GesturesExtension::OnArc(const Target& self, const Element& point1, const Element& point2,
                                           const Element& point3, const Camera& uiCamera, PointerAction onDown,
                                           PointerAction onDrag, PointerAction onDragEnd) {
  const auto arc = Attach<ArcEvent>(self)->Init(point1, point2, point3, uiCamera);
  return arc->OnDown(onDown)->OnDrag(onDrag)->OnDragEnd(onDragEnd);
}

void GesturesExtension::OnVDown(const Target& self, const Picture& picture, rt::Action<> action) {
  AttachBehind<VDownEvent>(self, picture)->OnVDown(action);
}
void GesturesExtension::OnVDown(const Target& self, const Picture& picture, ActionOf<VDownEvent> action) {
  AttachBehind<VDownEvent>(self, picture)->OnVDown(action);
}
void GesturesExtension::OnVClick(const Target& self, const Picture& picture, rt::Action<> action) {
  AttachBehind<VClickEvent>(self, picture)->OnVClick(action);
}
void GesturesExtension::OnVClick(const Target& self, const Picture& picture, ActionOf<VClickEvent> action) {
  AttachBehind<VClickEvent>(self, picture)->OnVClick(action);
}

rt::Ref<VDragEvent> GesturesExtension::OnVDrag(const Target& self, const Picture& picture, ActionOf<VDragEvent> onDown,
                                               ActionOf<VDragEvent> onDrag, ActionOf<VDragEvent> onDragEnd) {
  return AttachBehind<VDragEvent>(self, picture)->OnDown(onDown)->OnDrag(onDrag)->OnDragEnd(onDragEnd);
}

}  // namespace Kestrum::Nimbo::Gestures
