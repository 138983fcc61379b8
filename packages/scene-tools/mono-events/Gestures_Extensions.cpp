#include "scene-tools/mono-events/Gestures_Extensions.h"

#include "engine/core/Describe.h"
#include "scene-tools/mono-events/internal/Wish.h"

namespace Tovu::E3D::Events {

RT_CLASS(Gestures::EventTriggerListener, RT_BASES(rt::EventTrigger));
RT_CLASS(Gestures::DragEvent2D, RT_BASES(GestureCore::CanvasDrag));
RT_CLASS(Gestures::DragEvent3D, RT_BASES(GestureCore::PlaneDrag));
RT_CLASS(Gestures::SlideEvent, RT_BASES(GestureCore::Slide));
RT_CLASS(Gestures::EightDirectionEvent, RT_BASES(GestureCore::EightDirection));
RT_CLASS(Gestures::TurnEvent, RT_BASES(GestureCore::Turn));
RT_CLASS(Gestures::ArcEvent, RT_BASES(GestureCore::Arc));
RT_CLASS(Gestures::Rotate360, RT_BASES(GestureCore::Spin));
RT_CLASS(Gestures::VBaseEvent, RT_BASES(GestureCore::TextureTouch));
RT_CLASS(Gestures::VDownEvent, RT_BASES(Gestures::VBaseEvent));
RT_CLASS(Gestures::VClickEvent, RT_BASES(Gestures::VBaseEvent));
RT_CLASS(Gestures::VDragEvent, RT_BASES(Gestures::VBaseEvent));

namespace {

// The settings are made even when the token is cancelled.
template <class G, class SetUp, class... Wishes>
rt::Ref<G> Attach(const ::GestureCore::ObjectOrTransform& self, const SetUp& setUp, const rt::CancelToken& token,
                  const Wishes&... wishes) {
  if (!self.object) return nullptr;
  rt::Ref<G> gesture = self.object->GetOrAddComponent<G>();
  setUp(*gesture);
  (wishes.Grant(*gesture, token), ...);
  return gesture;
}

}  // namespace

rt::Ref<Gestures::EventTriggerListener> Gestures_Extensions::AddEventTrigger(const Target& self) {
  return self.object ? self.object->GetOrAddComponent<Gestures::EventTriggerListener>() : nullptr;
}

rt::Ref<Gestures::DragEvent2D> Gestures_Extensions::AddDrag2D(const Target& self, const rt::Ref<rt::Canvas>& canvas,
                                                              const Gestures::DragEvent2D::Action& onDown,
                                                              const Gestures::DragEvent2D::Action& onDrag,
                                                              const Gestures::DragEvent2D::Action& onDragEnd,
                                                              const Token& token) {
  using G = Gestures::DragEvent2D;
  const auto setUp = [&](G& g) { g.SetCanvas(canvas); };
  return Attach<G>(self, setUp, token, Wish(&G::GetOnDownEvent, onDown), Wish(&G::GetOnDragEvent, onDrag),
                   Wish(&G::GetOnDragEndEvent, onDragEnd));
}

rt::Ref<Gestures::DragEvent3D> Gestures_Extensions::AddDrag3D(const Target& self, const Camera& camera,
                                                              const Gestures::DragEvent3D::Action& onDown,
                                                              const Gestures::DragEvent3D::Action& onDrag,
                                                              const Gestures::DragEvent3D::Action& onDragEnd,
                                                              const Token& token) {
  using G = Gestures::DragEvent3D;
  const auto setUp = [&](G& g) { g.SetCamera(camera); };
  return Attach<G>(self, setUp, token, Wish(&G::GetOnDownEvent, onDown), Wish(&G::GetOnDragEvent, onDrag),
                   Wish(&G::GetOnDragEndEvent, onDragEnd));
}

rt::Ref<Gestures::SlideEvent> Gestures_Extensions::AddSlideEvent(const Target& self,
                                                                 Gestures::SlideEvent::Direction direction,
                                                                 const rt::Action<>& onDown, const rt::Action<>& onDrag,
                                                                 const rt::Action<>& onComplete, const Token& token) {
  using G = Gestures::SlideEvent;
  const auto setUp = [&](G& g) { g.SetDirection(direction); };
  return Attach<G>(self, setUp, token, Wish(&G::GetOnDownEvent, onDown), Wish(&G::GetOnDragEvent, onDrag),
                   Wish(&G::GetOnCompleteEvent, onComplete));
}

rt::Ref<Gestures::EightDirectionEvent> Gestures_Extensions::AddEightDirectionEvent(
    const Target& self, float sensitivity, bool isContinue, const rt::Action<Gestures::EightDirectionType>& action,
    const Token& token) {
  using G = Gestures::EightDirectionEvent;
  const auto setUp = [&](G& g) { g.SetContinue(isContinue)->SetSensitivity(sensitivity); };
  return Attach<G>(self, setUp, token, Wish(&G::GetOnUpdateAction, action));
}

rt::Ref<Gestures::TurnEvent> Gestures_Extensions::AddTurnEvent(const Target& self, const Camera& camera,
                                                               const rt::Action<>& onDown,
                                                               const rt::Action<float>& onUpdate,
                                                               const rt::Action<>& onDragEnd, const Token& token) {
  using G = Gestures::TurnEvent;
  const auto setUp = [&](G& g) { g.SetCamera(camera); };
  return Attach<G>(self, setUp, token, Wish(&G::GetOnDownEvent, onDown), Wish(&G::GetOnUpdateEvent, onUpdate),
                   Wish(&G::GetOnDragEndEvent, onDragEnd));
}

rt::Ref<Gestures::ArcEvent> Gestures_Extensions::AddArcEvent(const Target& self, const Element& point1,
                                                             const Element& point2, const Element& point3,
                                                             const Camera& uiCamera, const PointerAction& onDown,
                                                             const PointerAction& onDrag,
                                                             const PointerAction& onDragEnd, const Token& token) {
  using G = Gestures::ArcEvent;
  const auto setUp = [&](G& g) { g.Init(point1, point2, point3, uiCamera); };
  return Attach<G>(self, setUp, token, Wish(&G::GetOnDownEvent, onDown), Wish(&G::GetOnDragEvent, onDrag),
                   Wish(&G::GetOnDragEndEvent, onDragEnd));
}

rt::Ref<Gestures::Rotate360> Gestures_Extensions::AddRotate360Event(const Target& self, float speed,
                                                                    Gestures::Rotate360::RotateDirection direction,
                                                                    const rt::Action<rt::Vector3>& action,
                                                                    const Token& token) {
  using G = Gestures::Rotate360;
  const auto setUp = [&](G& g) { g.SetSpeed(speed)->SetRotateDirection(direction); };
  return Attach<G>(self, setUp, token, Wish(&G::GetOnUpdateAction, action));
}

void Gestures_Extensions::AddVDownEvent(const Target& self, const Picture& picture,
                                        const Gestures::VDownEvent::Action& action, const Token& token) {
  using G = Gestures::VDownEvent;
  const auto setUp = [&](G& g) { g.Init(picture); };
  Attach<G>(self, setUp, token, Wish(&G::GetOnDownEvent, action));
}

void Gestures_Extensions::AddVClickEvent(const Target& self, const Picture& picture,
                                         const Gestures::VClickEvent::Action& action, const Token& token) {
  using G = Gestures::VClickEvent;
  const auto setUp = [&](G& g) { g.Init(picture); };
  Attach<G>(self, setUp, token, Wish(&G::GetOnClickEvent, action));
}

rt::Ref<Gestures::VDragEvent> Gestures_Extensions::AddVDragEvent(const Target& self, const Picture& picture,
                                                                 const Gestures::VDragEvent::Action& onDown,
                                                                 const Gestures::VDragEvent::Action& onDrag,
                                                                 const Gestures::VDragEvent::Action& onDragEnd,
                                                                 const Token& token) {
  using G = Gestures::VDragEvent;
  const auto setUp = [&](G& g) { g.Init(picture); };
  return Attach<G>(self, setUp, token, Wish(&G::GetOnDownEvent, onDown), Wish(&G::GetOnDragEvent, onDrag),
                   Wish(&G::GetOnDragEndEvent, onDragEnd));
}

}  // namespace Tovu::E3D::Events
