/*
 * Checks how callbacks are attached to the UI events of a scene object and taken off again. The
 * tests register callbacks through the SceneObjectExtensions, send an event to the button with the
 * engine's SendEvent, and compare what the callbacks wrote into the shared list calls. They cover
 * order, duplicates, removal during a call, failures and the event system that the first callback
 * needs.
 */
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/SendEvent.h"
#include "sub-apps/frwk/events/SceneObjectExtensions.h"
#include "sub-apps/frwk/events/UIProxies.h"
#include "sub-apps/frwk/tests/Runtime.h"

namespace frwk_tests {

using Extensions = ::SceneObjectExtensions;
using namespace Ferrowick::UIProxies;
using PointerRef = Ref<rt::PointerEventData>;
using BaseRef = Ref<rt::BaseEventData>;

class Hud : public rt::Object {
  RT_LOCAL_OBJECT(Hud)
  Ref<rt::SceneObject> button;
  void OnClick(const PointerRef& data) { calls.push_back("click " + std::to_string(data->clickCount)); }
  void OnAny(const BaseRef&) { calls.push_back("any"); }
  void OnMove(const Ref<rt::AxisEventData>& data) { calls.push_back("move " + rt::EnumName(data->moveDir)); }
  void OnceOnly(const BaseRef&) {
    calls.push_back("once");
    // Takes itself off while the event is still being delivered; the callbacks behind it must get
    // this event all the same.
    Extensions::UnHandleUIEvent(button, {UIEventName::Submit, {this, &Hud::OnceOnly}});
  }
};

class UI : public Runtime {
 protected:
  Ref<rt::SceneObject> button = New<rt::SceneObject>("button");
  Ref<Hud> hud = New<Hud>();
  UI() { hud->button = button; }
  // The hud refers to the button, and the button's callbacks to the hud. Clearing one side breaks
  // the circle, so that both can be freed.
  ~UI() override { hud->button = nullptr; }
  template <class H, class D>
  Lines Send(void (H::*event)(const Ref<D>&), const std::type_identity_t<Ref<D>>& data) {
    // D is deduced from the event alone, since type_identity_t keeps the data out of deduction.
    // The data may thus be anything that converts to the reference the handler takes.
    rt::SendEvent(button, event, data);
    return Take();
  }
};

TEST_F(UI, EventsReachCallbacks) {
  UIEventHandleData clicks[] = {{UIEventName::PointerClick, {hud, &Hud::OnClick}},
                                {UIEventName::PointerClick, {hud, &Hud::OnAny}},
                                {UIEventName::PointerClick, {hud, &Hud::OnClick}}};
  Extensions::HandleUIEvents(button, clicks);
  auto pointer = New<rt::PointerEventData>(rt::EventSystem::GetCurrent());
  pointer->clickCount = 2;
  EXPECT_EQ(Send(&rt::IPointerClickHandler::OnPointerClick, pointer), (Lines{"click 2", "any", "click 2"}));
  // OnClick was registered twice, and one removal takes away one registration, the earlier: "any"
  // now comes before the remaining click.
  Extensions::UnHandleUIEvent(button, clicks[0]);
  EXPECT_EQ(Send(&rt::IPointerClickHandler::OnPointerClick, pointer), (Lines{"any", "click 2"}));
  Extensions::HandleUIEvent(button, {UIEventName::PointerClick, [](PointerRef) { calls.push_back("by value"); }});
  EXPECT_EQ(Send(&rt::IPointerClickHandler::OnPointerClick, pointer), (Lines{"any", "click 2", "by value"}));
  // All callbacks for the click share one proxy component on the button.
  EXPECT_EQ(button->GetComponents<UIProxyBase>().size(), 1u);

  Extensions::HandleUIEvent(button, {UIEventName::Move, {hud, &Hud::OnMove}});
  auto axis = New<rt::AxisEventData>(rt::EventSystem::GetCurrent());
  axis->moveDir = rt::MoveDirection::Up;
  EXPECT_EQ(Send(&rt::IMoveHandler::OnMove, axis), (Lines{"move Up"}));
}

TEST_F(UI, FailingCallbacksStopNoOthers) {
  // Registering it succeeds, but OnClick wants pointer data and Submit brings plain event data.
  // Each of the two sends therefore logs an exception, and the callbacks behind it are still
  // called.
  Extensions::HandleUIEvent(button, {UIEventName::Submit, {hud, &Hud::OnClick}});  // for pointers alone
  Extensions::HandleUIEvent(button, {UIEventName::Submit, {hud, &Hud::OnceOnly}});
  Extensions::HandleUIEvent(button, {UIEventName::Submit, {hud, &Hud::OnAny}});
  auto data = New<rt::BaseEventData>(rt::EventSystem::GetCurrent());
  EXPECT_EQ(Send(&rt::ISubmitHandler::OnSubmit, data), (Lines{"once", "any"}));
  EXPECT_EQ(Send(&rt::ISubmitHandler::OnSubmit, data), (Lines{"any"}));
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 2u);
}

TEST_F(UI, TheFirstCallbackBringsAnEventSystem) {
  EXPECT_FALSE(rt::EventSystem::GetCurrent());
  Extensions::HandleUIEvent(button, {UIEventName::Select, {hud, &Hud::OnAny}});
  Ref<rt::EventSystem> system = rt::EventSystem::GetCurrent();
  EXPECT_EQ(system->GetName(), "EventSystem");
  // The second object finds the event system that is already there, so no other is made.
  Extensions::HandleUIEvent(New<rt::SceneObject>("other"), {UIEventName::Select, {hud, &Hud::OnAny}});
  EXPECT_EQ(rt::SceneManager::FindComponents<rt::EventSystem>().size(), 1u);
  // Removing from no object at all must pass quietly.
  Extensions::UnHandleUIEvent(nullptr, {UIEventName::Select, {hud, &Hud::OnAny}});
}

TEST_F(UI, DragsArePassedOn) {
  // Drag callbacks take the event data in a box and have to ask for its type themselves.
  Extensions::HandleOnBeginDrag(button,
                                [](rt::Box data) { calls.push_back(data.Is<rt::PointerEventData>() ? "begin" : ""); });
  Extensions::HandleOnEndDrag(button, [](rt::Box) { calls.push_back("end"); });
  auto pointer = New<rt::PointerEventData>(nullptr);
  EXPECT_EQ(Send(&rt::IBeginDragHandler::OnBeginDrag, pointer), (Lines{"begin"}));
  EXPECT_EQ(Send(&rt::IEndDragHandler::OnEndDrag, pointer), (Lines{"end"}));
}

}  // namespace frwk_tests
