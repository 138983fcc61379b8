/*
 * Turns one call into a gesture that is attached, set up and listened to. Each Add function but
 * AddEventTrigger packs its settings into a lambda and pairs every listener with the getter of its
 * list in a Wish; Attach then finds or adds the component, runs the lambda and grants the wishes
 * in that order. The token governs the listeners alone: cancelling it leaves the component and its
 * settings in place.
 */
#pragma once
#include "scene-tools/mono-events/Gestures.h"

namespace Tovu::E3D::Events {

// Puts a gesture on a scene object, given by itself or by its transform, and adds listeners that last until the token
// is cancelled. A component that is there already gets the new settings and keeps its listeners. A missing or destroyed
// object gives none.
//
//   Gestures_Extensions::AddDrag3D(box, camera, onDown, onDrag, onDragEnd, token)->SetPositionLimit();
class Gestures_Extensions {
  using Target = ::GestureCore::ObjectOrTransform;
  using PointerAction = ::GestureCore::PointerAction;
  using Token = rt::CancelToken;
  using Camera = rt::Ref<rt::Camera>;
  using Element = rt::Ref<rt::RectTransform>;
  using Picture = ::GestureCore::Picture;

 public:
  // Goes without Attach, since there are no settings and no listeners to pass. The caller adds
  // listeners to the lists of the returned component, each with a token of its own if it is to end
  // early.
  static rt::Ref<Gestures::EventTriggerListener> AddEventTrigger(const Target& self) {
    return self.object ? self.object->GetOrAddComponent<Gestures::EventTriggerListener>() : nullptr;
  }

  // Each listener may be left out by passing {}: AddDrag2D(box, canvas, {}, onDrag) makes the list
  // of OnDragEvent and leaves the other fields empty.
  static rt::Ref<Gestures::DragEvent2D> AddDrag2D(const Target& self, const rt::Ref<rt::Canvas>& canvas,
                                                  const Gestures::DragEvent2D::Action& onDown = {},
                                                  const Gestures::DragEvent2D::Action& onDrag = {},
                                                  const Gestures::DragEvent2D::Action& onDragEnd = {},
                                                  const Token& token = {}) {
    using G = Gestures::DragEvent2D;
    // The lambda holds the canvas by reference, which is enough because Attach runs it before it
    // returns. It must not be stored.
    const auto setUp = [&](G& g) { g.SetCanvas(canvas); };
    // A Wish, too, keeps only a reference to its listener and has to be used up within this
    // statement. Its Owner is deduced as DragEventBase, where the getters are declared, and Grant
    // accepts the component as that base.
    return Attach<G>(self, setUp, token, Wish(&G::GetOnDownEvent, onDown), Wish(&G::GetOnDragEvent, onDrag),
                     Wish(&G::GetOnDragEndEvent, onDragEnd));
  }
  // This and AddVDragEvent reset the plane and the locked axes, so SetAxisLimit goes after them.
  static rt::Ref<Gestures::DragEvent3D> AddDrag3D(const Target& self, const Camera& camera,
                                                  const Gestures::DragEvent3D::Action& onDown = {},
                                                  const Gestures::DragEvent3D::Action& onDrag = {},
                                                  const Gestures::DragEvent3D::Action& onDragEnd = {},
                                                  const Token& token = {}) {
    using G = Gestures::DragEvent3D;
    const auto setUp = [&](G& g) { g.SetCamera(camera); };
    return Attach<G>(self, setUp, token, Wish(&G::GetOnDownEvent, onDown), Wish(&G::GetOnDragEvent, onDrag),
                     Wish(&G::GetOnDragEndEvent, onDragEnd));
  }

  // The three listeners share one token and so end together. For separate lifetimes, call again
  // with another listener and token, or add to the lists directly.
  static rt::Ref<Gestures::SlideEvent> AddSlideEvent(const Target& self, Gestures::SlideEvent::Direction direction,
                                                     const rt::Action<>& onDown = {}, const rt::Action<>& onDrag = {},
                                                     const rt::Action<>& onComplete = {}, const Token& token = {}) {
    using G = Gestures::SlideEvent;
    const auto setUp = [&](G& g) { g.SetDirection(direction); };
    return Attach<G>(self, setUp, token, Wish(&G::GetOnDownEvent, onDown), Wish(&G::GetOnDragEvent, onDrag),
                     Wish(&G::GetOnCompleteEvent, onComplete));
  }
  static rt::Ref<Gestures::EightDirectionEvent> AddEightDirectionEvent(
      const Target& self, float sensitivity, bool isContinue,
      const rt::Action<Gestures::EightDirectionType>& action = {}, const Token& token = {}) {
    using G = Gestures::EightDirectionEvent;
    // Both values are written at each call, so a second call without an action still changes a
    // gesture that is already in use.
    const auto setUp = [&](G& g) { g.SetContinue(isContinue)->SetSensitivity(sensitivity); };
    return Attach<G>(self, setUp, token, Wish(&G::GetOnUpdateAction, action));
  }

  static rt::Ref<Gestures::TurnEvent> AddTurnEvent(const Target& self, const Camera& camera,
                                                   const rt::Action<>& onDown = {},
                                                   const rt::Action<float>& onUpdate = {},
                                                   const rt::Action<>& onDragEnd = {}, const Token& token = {}) {
    using G = Gestures::TurnEvent;
    const auto setUp = [&](G& g) { g.SetCamera(camera); };
    return Attach<G>(self, setUp, token, Wish(&G::GetOnDownEvent, onDown), Wish(&G::GetOnUpdateEvent, onUpdate),
                     Wish(&G::GetOnDragEndEvent, onDragEnd));
  }
  // Only three of the six lists can be filled from here. For the begin of the drag, the angle and
  // the progress, use the getters of the returned component.
  static rt::Ref<Gestures::ArcEvent> AddArcEvent(const Target& self, const Element& point1, const Element& point2,
                                                 const Element& point3, const Camera& uiCamera,
                                                 const PointerAction& onDown = {}, const PointerAction& onDrag = {},
                                                 const PointerAction& onDragEnd = {}, const Token& token = {}) {
    using G = Gestures::ArcEvent;
    // Init runs again when the component was there already, so a second call moves the existing
    // arc to the new points for its earlier listeners as well.
    const auto setUp = [&](G& g) { g.Init(point1, point2, point3, uiCamera); };
    return Attach<G>(self, setUp, token, Wish(&G::GetOnDownEvent, onDown), Wish(&G::GetOnDragEvent, onDrag),
                     Wish(&G::GetOnDragEndEvent, onDragEnd));
  }
  // The defaults are settings like any others: AddRotate360Event(box) on a component whose speed
  // was 12 puts it back to 6, and its direction back to the default.
  static rt::Ref<Gestures::Rotate360> AddRotate360Event(
      const Target& self, float speed = 6,
      Gestures::Rotate360::RotateDirection direction = Gestures::Rotate360::RotateDirection::左右,
      const rt::Action<rt::Vector3>& action = {}, const Token& token = {}) {
    using G = Gestures::Rotate360;
    const auto setUp = [&](G& g) { g.SetSpeed(speed)->SetRotateDirection(direction); };
    return Attach<G>(self, setUp, token, Wish(&G::GetOnUpdateAction, action));
  }

  // Gestures through a render texture.
  static void AddVDownEvent(const Target& self, const Picture& picture, const Gestures::VDownEvent::Action& action = {},
                            const Token& token = {}) {
    using G = Gestures::VDownEvent;
    const auto setUp = [&](G& g) { g.Init(picture); };
    // The component is not handed back. The listener receives it as its first argument, and
    // cancelling the token is the way to take the listener off again.
    Attach<G>(self, setUp, token, Wish(&G::GetOnDownEvent, action));
  }
  static void AddVClickEvent(const Target& self, const Picture& picture,
                             const Gestures::VClickEvent::Action& action = {}, const Token& token = {}) {
    using G = Gestures::VClickEvent;
    const auto setUp = [&](G& g) { g.Init(picture); };
    // VClickEvent is a component of its own, so an object with both touch events has two, each
    // with its own picture to be set.
    Attach<G>(self, setUp, token, Wish(&G::GetOnClickEvent, action));
  }
  // The list of OnOffsetEvent has no parameter here; add to it through OnOffset on the returned
  // component.
  static rt::Ref<Gestures::VDragEvent> AddVDragEvent(const Target& self, const Picture& picture,
                                                     const Gestures::VDragEvent::Action& onDown = {},
                                                     const Gestures::VDragEvent::Action& onDrag = {},
                                                     const Gestures::VDragEvent::Action& onDragEnd = {},
                                                     const Token& token = {}) {
    using G = Gestures::VDragEvent;
    const auto setUp = [&](G& g) { g.Init(picture); };
    return Attach<G>(self, setUp, token, Wish(&G::GetOnDownEvent, onDown), Wish(&G::GetOnDragEvent, onDrag),
                     Wish(&G::GetOnDragEndEvent, onDragEnd));
  }

 private:
  // The settings are made even when the token is cancelled.
  template <class G, class SetUp, class... Wishes>
  static rt::Ref<G> Attach(const Target& self, const SetUp& setUp, const rt::CancelToken& token,
                           const Wishes&... wishes) {
    // Leaves before anything is set up or added, so the caller must test the result where the
    // object may be missing.
    if (!self.object) return nullptr;
    // At most one component of the class is used per object, so callers that attach the same
    // gesture share its settings and lists. A delegate that listens already is not added twice: it
    // stays with its first token, and the token of the later call has no effect on it.
    rt::Ref<G> gesture = self.object->GetOrAddComponent<G>();
    // The settings come before the new listeners, so anything raised while setting up could reach
    // only those that were there before.
    setUp(*gesture);
    (wishes.Grant(*gesture, token), ...);
    // Comes back also when the token was cancelled and no wish was granted, so a result is no
    // proof that somebody listens.
    return gesture;
  }
};

}  // namespace Tovu::E3D::Events
