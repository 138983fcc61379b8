/*
 * Feeds simulated presses, taps and strokes to objects with gestures attached, and compares the
 * words their callbacks report. The callbacks leave words through Hear or Note, and Take returns
 * them joined by spaces in the order heard. Taking also clears them, so a later check in the same
 * test sees only what came since.
 */
#include "scene-tools/gesture-core/tests/GestureScene.h"
#include "scene-tools/gestures/GesturesExtension.h"

// What only the gestures with one callback for each moment do. BothFrontsTest.cpp has what they share with the others.
namespace Kestrum::Nimbo::Gestures {
namespace {

using SlotsTest = GestureScene;
using Ext = GesturesExtension;

TEST_F(SlotsTest, PressesHaveTwoSlotsThatAreReplacedOneByOne) {
  auto button = AddElement({0, 0, 100, 100});
  Ext::OnDown(button, [&](const rt::Ref<DownEvent>& e) { Hear(std::to_string(e->GetPointerEventData()->pointerId)); });
  Ext::OnDown(button->GetTransform(), [&] { Hear("down"); });
  Ext::OnUp(button, [&] { Hear("up"); });
  Ext::OnClick(button, [&] { Hear("replaced"); });
  Ext::OnClick(button, [&] { Hear("click"); });
  // Pointer 0 stays down while pointer 3 taps, then leaves the button before lifting, so its "up"
  // has no "click". The slot without an argument runs before the one that takes the event,
  // although it was set later.
  Press({50, 50}), Tap({60, 60}, 3), Move({500, 50}), Lift();
  EXPECT_EQ(Take(), "down 0 down 3 up click up");
  EXPECT_EQ(button->GetComponents<ClickEvent>().size(), 1u);

  // Replaces the "down" slot. Its exception also keeps the pointer id from being heard, yet the
  // click still arrives and one log entry remains.
  Ext::OnDown(button, [] { throw rt::Exception("spoilt"); });
  Ext::OnUp(button, rt::Action<>());
  Tap({50, 50});
  EXPECT_EQ(Take(), "click");
  EXPECT_EQ(TakeLog().size(), 1u);
}

TEST_F(SlotsTest, AListenerSilencesAuthoredEntriesAndPassesEventsOn) {
  for (const char* name : {"low", "middle"}) Ext::OnClick(AddElement({0, 0, 100, 100}), [=, this] { Hear(name); });
  auto listener = Ext::OnEventTrigger(AddElement({0, 0, 100, 100}));
  // PointerUp stays silent even though the listener is given no callback for it;
  // InitializePotentialDrag is still heard.
  for (auto kind : {rt::EventTriggerType::PointerUp, rt::EventTriggerType::InitializePotentialDrag}) {
    listener->triggers.push_back({kind});
    listener->triggers.back().callback->AddListener([=, this](const auto&) { Hear(rt::EnumName(kind)); });
  }
  // One PassEvent reaches both elements underneath, "middle" before "low".
  listener->OnPointerEnter(Note("enter"))->OnPointerExit(Note("exit"))->OnPointerClick([](const Pointer& pointer) {
    EventTriggerListener::PassEvent(pointer, &rt::IPointerClickHandler::OnPointerClick);
  });
  Tap({50, 50});
  EXPECT_EQ(Take(), "enter InitializePotentialDrag middle low exit");
}

TEST_F(SlotsTest, OfSeveralThatPassATapOnEachHearsItOnce) {
  Ext::OnClick(AddElement({0, 0, 100, 100}), [&] { Hear("low"); });
  rt::Ref<rt::SceneObject> top;
  for (const char* name : {"middle", "top"}) {
    top = AddElement({0, 0, 100, 100});
    Ext::OnEventTrigger(top)->OnPointerClick([=, this](const Pointer& pointer) {
      Hear(name);
      EventTriggerListener::PassEvent(pointer, &rt::IPointerClickHandler::OnPointerClick);
    });
  }
  // The picture has no handler of its own, so the tap reaches its parent; passing on must not
  // bring it there a second time.
  AddElement({0, 0, 100, 100}, "picture on top")->GetTransform()->SetParent(top->GetTransform());
  Tap({50, 50});
  EXPECT_EQ(Take(), "top middle low");
}

TEST_F(SlotsTest, AttachingAgainResetsOnlyWhatTheCallTakes) {
  auto box = AddBox();
  Ext::OnDrag3D(box, camera, Note("old"))->SetLimitShaft(LimitShaft::XY)->OnBeginDrag(Note("begin"));
  // The nullptr clears "old", while "begin" survives because this call has no argument for it.
  Ext::OnDrag3D(box, camera, nullptr, Note("drag"));
  Stroke({500, 250}, {550, 300});
  EXPECT_EQ(Take(), "begin drag");
  EXPECT_EQ(Where(box), "1 1 0");
}

TEST_F(SlotsTest, DragsAreSwitchedInBulkUpToTheFirstThatIsMissing) {
  std::vector<rt::Ref<rt::SceneObject>> boxes{AddBox(), AddBox(), AddBox()};
  std::vector<rt::Ref<DragEvent3D>> drags;
  for (auto& box : boxes) drags.push_back(Ext::OnDrag3D(box, camera));
  auto states = [&] {
    return fmt::format("{:d}{:d}{:d}", drags[0]->GetEnabled(), drags[1]->GetEnabled(), drags[2]->GetEnabled());
  };
  Ext::CloseOtherDragEvent3D(boxes, drags[1]);
  EXPECT_EQ(states(), "010");
  Ext::OpenAllDragEvent3D(drags);
  EXPECT_EQ(states(), "111");
  EXPECT_THROW(Ext::CloseAllDragEvent2D(boxes), rt::NullReferenceException);
  // The new box has no drag, so the call closes drags[0], throws at index 1 and leaves drags[2]
  // open. drags[1] stays open because its box has left the list.
  boxes[1] = AddBox();
  EXPECT_THROW(Ext::CloseAllDragEvent3D(boxes), rt::NullReferenceException);
  EXPECT_EQ(states(), "011");
}

TEST_F(SlotsTest, TheSharedEightDirectionIsForgottenWhenAnyIsDestroyed) {
  auto shared = EightDirectionEvent::GetIns();
  EXPECT_EQ(shared->GetName(), "[EightDirectionEvent]");
  auto own = Ext::OnEightDirection(AddBox());
  EXPECT_EQ(EightDirectionEvent::GetIns(), shared);
  // Destroying a separate instance is enough to drop the shared one. The reference still held in
  // shared keeps the comparison meaningful.
  rt::DestroyImmediate(own);
  EXPECT_NE(EightDirectionEvent::GetIns(), shared);
}

TEST_F(SlotsTest, ACallbackThatHoldsItsGestureGoesWithTheObject) {
  for (bool isActive : {true, false}) {
    auto box = AddBox();
    box->SetActive(isActive);
    const rt::WeakRef drag = Ext::OnDrag3D(box, camera);
    // The callback owns the gesture that owns it, a cycle that would keep the gesture alive unless
    // destruction clears the callback, on an inactive object too.
    drag.Lock()->OnDown([held = drag.Lock()](const auto&) {});
    rt::DestroyImmediate(box);
    EXPECT_FALSE(drag.IsAlive());
  }
}

}  // namespace
}  // namespace Kestrum::Nimbo::Gestures
