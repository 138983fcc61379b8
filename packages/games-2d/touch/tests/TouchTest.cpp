/*
 * Feeds touches and mouse input to the two input modules and compares, frame by frame, what
 * listeners and controls have written into one shared diary. The fixture puts a square a of 100
 * pixels in front of a square b of 200 that fills the screen, both with recording listeners. A
 * typical test starts a module, feeds input and calls Frame, which steps the loop, returns the
 * diary and empties it. Order and number of the entries are compared, so a call too many shows
 * just like a missing one.
 */
#include "engine/core/Describe.h"
#include "engine/device/Application.h"
#include "engine/device/InputFeed.h"
#include "engine/device/Screen.h"
#include "engine/lua/LuaEnvironment.h"
#include "engine/physics/Collider2D.h"
#include "engine/render/Camera.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/scene/SceneManager.h"
#include "engine/ui/Button.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UIImage.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/GraphicRaycaster.h"
#include "engine/ui/events/Handlers.h"
#include "engine/ui/events/PhysicsRaycaster.h"
#include "games-2d/events/UIEventTrigger.h"
#include "games-2d/framework/GameUtility.h"
#include "games-2d/framework/SceneManager.h"
#include "games-2d/touch/KestrumInputModule.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Modules::Touch {
namespace {

using Framework::Utilities::GameUtility;

std::string diary;
std::function<void()> whenClicked;

// Writes down the UI events that reach its object.
class Control : public rt::Component,
                public rt::IPointerEnterHandler,
                public rt::IPointerDownHandler,
                public rt::IPointerUpHandler,
                public rt::IPointerClickHandler,
                public rt::IBeginDragHandler,
                public rt::IDragHandler,
                public rt::IEndDragHandler {
  RT_LOCAL_OBJECT(Control, rt::Component, rt::IPointerEnterHandler, rt::IPointerDownHandler, rt::IPointerUpHandler,
                  rt::IPointerClickHandler, rt::IBeginDragHandler, rt::IDragHandler, rt::IEndDragHandler)
  using Data = const rt::Ref<rt::PointerEventData>&;
  // No expected text holds this word, so a module that sends it fails where whole entries are
  // compared.
  void OnPointerEnter(Data) override { diary += "enter "; }
  void OnPointerDown(Data) override { diary += "down "; }
  void OnPointerUp(Data) override { diary += "up "; }
  void OnPointerClick(Data data) override {
    diary += fmt::format("click{} ", data->clickCount);
    if (whenClicked) std::exchange(whenClicked, {})();
  }
  void OnBeginDrag(Data) override { diary += "begin "; }
  void OnDrag(Data) override { diary += "drag "; }
  void OnEndDrag(Data) override { diary += "end "; }
};

// Writes its own name when something is dropped on it, which shows who took the drop when there
// are two.
class Taker : public rt::Component, public rt::IDropHandler {
  RT_LOCAL_OBJECT(Taker, rt::Component, rt::IDropHandler)
  std::string name;
  void OnDrop(const rt::Ref<rt::PointerEventData>&) override { diary += name + " "; }
};

struct TouchTest : testing::Test {
  TouchTest() {
    rt::Screen::Get().width = rt::Screen::Get().height = 200;
    rt::InputFeed::Reset();
    rt::InputFeed::SetMouseMakesTouches(false);
    canvas = rt::New<rt::SceneObject>("canvas")->AddComponent<rt::Canvas>();
    canvas->GetSceneObject()->AddComponent<rt::GraphicRaycaster>();
    // The later sibling is drawn on top, so b has to be made before a to lie behind it.
    back = Listen("b", {0, 0, 200, 200});
    front = Listen("a", {0, 0, 100, 100});
    diary.clear();
  }
  // Feed, screen, application and scenes are global and would carry over into the next test.
  ~TouchTest() override {
    rt::SceneManager::Reset();
    rt::InputFeed::Reset();
    rt::Application::Reset();
    rt::Screen::Get() = {};
  }
  template <class Module>
  rt::Ref<Module> Start(int fingers = 1) {
    auto system = rt::New<rt::SceneObject>("events");
    auto module = system->AddComponent<Module>();
    module->maxFinger = fingers;
    system->AddComponent<rt::EventSystem>();
    loop.Step();
    return module;
  }
  rt::Ref<TouchEvent> Listen(const char* name, rt::Rect area) {
    auto object = rt::New<rt::SceneObject>(name);
    object->GetTransform()->SetParent(canvas->GetTransform(), false);
    object->AddComponent<rt::UIImage>();
    rt::RectTransform& rect = rt::RectTransform::Of(*object);
    // With anchors and pivot at zero the position is the lower left corner and the size delta is
    // the size itself: {0, 0, 100, 100} covers the pixels from 0 to 100.
    rect.SetAnchors({}, {});
    rect.SetPivot({});
    rect.SetAnchoredPosition(area.Min());
    rect.SetSizeDelta(area.Size());
    return Record(object);
  }
  // Notes the calls of a listener: "a+" begins, "a." moves, "a-" ends. A began call gives the code of its name.
  rt::Ref<TouchEvent> Record(const rt::Ref<rt::SceneObject>& object) {
    auto listener = TouchManager::BindTouch(object, false);
    const std::string name = object->GetName();
    listener->SetBeganCallback([this, name](rt::Vector2, int finger) {
      diary += name + "+" + (finger ? std::to_string(finger) : "") + " ";
      // Runs once, after the note and before the result is returned, so it acts while the module
      // is still offering the touch.
      if (whenBegun) std::exchange(whenBegun, {})();
      // A name without an entry gets 0 from the map, which leaves the flags as they are.
      return codes[name];
    });
    auto write = [name](const char* sign) {
      return [name, sign](rt::Vector2 position, int finger) {
        // Finger 1 released at x = 50 gives "a-1@50 ", finger 0 gives "a-@50 ". The y is not
        // written.
        diary += fmt::format("{}{}{}@{} ", name, sign, finger ? std::to_string(finger) : "", position.x);
        return 0;
      };
    };
    listener->SetMovedCallback(write("."));
    listener->SetEndedCallback(write("-"));
    return listener;
  }
  std::string Frame() {
    loop.Step();
    return std::exchange(diary, {});
  }
  // Down, a move and up, at 50 and then 60.
  std::string Touch() {
    rt::InputFeed::TouchDown(0, {50, 50});
    std::string all = Frame();
    rt::InputFeed::TouchMove(0, {60, 50});
    all += "| " + Frame();
    rt::InputFeed::TouchUp(0);
    return all + "| " + Frame();
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  rt::Ref<rt::Canvas> canvas;
  rt::Ref<TouchEvent> front, back;
  std::map<std::string, int> codes;
  std::function<void()> whenBegun;
};

TEST_F(TouchTest, AFingerIsOverWhatLiesUnderIt) {
  Start<KestrumInputModule>();
  back->GetSceneObject()->SetActive(false);
  EXPECT_FALSE(GameUtility::IsPointerOverSceneObject());
  rt::InputFeed::TouchDown(0, {50, 50});
  Frame();
  rt::Ref<rt::SceneObject> object;
  EXPECT_TRUE(GameUtility::GetPointerOverSceneObject(object));
  EXPECT_EQ(object, front->GetSceneObject());
  rt::InputFeed::TouchMove(0, {150, 50});
  Frame();
  EXPECT_FALSE(GameUtility::IsPointerOverSceneObject());
}

TEST_F(TouchTest, TheBeganResultDecidesWhoGetsTheTouch) {
  Start<KestrumInputModule>();
  struct Case {
    int code;
    const char* calls;
  };
  // The rounds build on each other, as the flags of listener a last: the third returns 0 and
  // behaves like the 3 before it.
  for (const Case& each : {Case{0, "a+ | a.@60 | a-@60 "},  // a new listener swallows and hears the rest
                           {3, "a+ b+ | a.@60 b.@60 | a-@60 b-@60 "},
                           {0, "a+ b+ | a.@60 b.@60 | a-@60 b-@60 "},
                           {2, "a+ b+ | b.@60 | b-@60 "},
                           {4, "a+ | | "},
                           {-1, "a+ | a.@60 | a-@60 "}}) {
    codes["a"] = each.code;
    EXPECT_EQ(Touch(), each.calls) << each.code;
  }
  front->isSleep = true;
  EXPECT_EQ(Touch(), "b+ | b.@60 | b-@60 ");
  TouchManager::UnbindTouch(front->GetSceneObject());
  // The old listener is still on the object here, so binding has to give a new one, whose flags
  // swallow again.
  Record(front->GetSceneObject());  // in the same frame
  EXPECT_EQ(Touch(), "a+ | a.@60 | a-@60 ");
  TouchManager::SleepTouch(front->GetSceneObject());
  // The failure comes after the fixture's callback, whose 0 stands, so b goes on hearing the
  // touch.
  back->callbackBegan->Add([](rt::Vector2, int) -> int { throw rt::Exception("broken"); });
  EXPECT_EQ(Touch(), "b+ | b.@60 | b-@60 ");
  EXPECT_TRUE(log.Contains("broken"));
}

TEST_F(TouchTest, EveryTouchEndsOnce) {
  const auto module = Start<KestrumInputModule>(2);
  codes["a"] = 3;
  auto down = [&] {
    // Finger 1 is down alone, so its id and its place in the list of touches differ.
    rt::InputFeed::TouchDown(1, {50, 50});
    return Frame();
  };
  auto up = [&] {
    rt::InputFeed::TouchUp(1);
    return Frame();
  };
  // One listener gives the touch up; the position is that of the finger, whatever its place in the list.
  EXPECT_EQ(down(), "a+1 b+1 ");
  // The second call finds that the listener no longer holds the touch and must write nothing.
  for (int i = 0; i < 2; ++i) front->ForceEndTouch(1);
  EXPECT_EQ(std::exchange(diary, {}), "a-1@50 ");
  EXPECT_EQ(up(), "b-1@50 ");
  front->ForceEndTouch(1);
  EXPECT_EQ(diary, "");

  // The app loses its user.
  EXPECT_EQ(down(), "a+1 b+1 ");
  rt::Application::SetFocused(false);
  EXPECT_EQ(Frame(), "a-1@50 b-1@50 ");
  rt::Application::SetFocused(true);
  EXPECT_EQ(up(), "");

  // A listener is destroyed, and another one gives up inside a move.
  EXPECT_EQ(down(), "a+1 b+1 ");
  front->SetMovedCallback([&](rt::Vector2, int finger) { return back->ForceEndTouch(finger), 0; });
  rt::InputFeed::TouchMove(1, {70, 50});
  // Listener b is ended before its own move comes and hears no move after that. Listener a writes
  // nothing, as its moved callback was replaced.
  EXPECT_EQ(Frame(), "b-1@70 ");
  front->GetSceneObject()->DestroyImmediate();
  EXPECT_EQ(up(), "");

  // The scene begins to leave during the first call.
  whenBegun = [] { Framework::App::SceneManager::OnExitTransitionStart(); };
  // Object a is destroyed, so b is the first to hear the touch. The lock comes inside its began
  // call, and it still gets an end for that touch.
  EXPECT_EQ(down(), "b+1 b-1@50 ");
  EXPECT_EQ(up() + down(), "");
  EXPECT_TRUE(module->touchLock);
}

TEST_F(TouchTest, AModuleMayServeSeveralScenes) {
  const auto lasting = Start<KestrumInputModule>();
  rt::SceneManager::KeepAcrossLoads(lasting->GetSceneObject());
  rt::SceneManager::KeepAcrossLoads(canvas->GetSceneObject());
  Framework::App::SceneManager::OnExitTransitionStart();
  EXPECT_EQ(Touch(), "| | ");
  rt::SceneManager::LoadScene("__Empty__");
  Frame();
  EXPECT_EQ(Touch(), "a+ | a.@60 | a-@60 ");

  // The next scene has a module of its own, for two fingers.
  const auto own = Start<KestrumInputModule>(2);
  rt::InputFeed::TouchDown(1, {50, 50});
  // One entry, though two modules exist now, so they do not both serve the finger.
  EXPECT_EQ(Frame(), "a+1 ");
  rt::InputFeed::TouchUp(1);
  EXPECT_EQ(Frame(), "a-1@50 ");
  own->GetSceneObject()->DestroyImmediate();
  EXPECT_EQ(Touch(), "a+ | a.@60 | a-@60 ");
}

TEST_F(TouchTest, AHandThatRestsOnNothingTakesNoPlace) {
  for (const bool servesControls : {false, true}) {
    const auto module =
        servesControls ? rt::Ref<TouchListenerModule>(Start<KestrumInputModuleEx>()) : Start<KestrumInputModule>();
    // Nothing lies under finger 0 at first, so it must not use up the only place.
    for (const auto& listener : {front, back}) listener->GetSceneObject()->SetActive(false);
    rt::InputFeed::TouchDown(0, {50, 50});
    EXPECT_EQ(Frame(), "");
    front->GetSceneObject()->SetActive(true);
    rt::InputFeed::TouchDown(1, {50, 50});
    // Only the first four characters count, because KestrumInputModuleEx adds a move in the same
    // frame, as in "a+1 a.1@50 ".
    EXPECT_EQ(Frame().substr(0, 4), "a+1 ");
    // The place is taken. Who comes too late has to be lifted first.
    back->GetSceneObject()->SetActive(true);
    rt::InputFeed::TouchDown(2, {150, 50});
    Frame();
    rt::InputFeed::TouchUp(1);
    // Finger 2 is still down and the place is free by now, but it gets no belated began call. The
    // second frame shows that.
    EXPECT_EQ(Frame() + Frame(), "a-1@50 ");
    rt::InputFeed::TouchUp(2);
    rt::InputFeed::TouchUp(0);
    EXPECT_EQ(Frame() + Frame(), "");
    rt::InputFeed::TouchDown(2, {150, 50});
    EXPECT_EQ(Frame().substr(0, 4), "b+2 ");
    rt::InputFeed::TouchUp(2);
    Frame();
    module->GetSceneObject()->DestroyImmediate();
  }
}

TEST_F(TouchTest, WhoIsUnderTheFingerCountsAtTheRelease) {
  Start<KestrumInputModuleEx>();
  const auto control = front->GetSceneObject();
  control->AddComponent<Control>();
  control->AddComponent<Taker>()->name = "own";
  auto drag = [&](float to) {
    rt::InputFeed::TouchDown(0, {50, 50});
    Frame();
    rt::InputFeed::TouchMove(0, {to, 50});
    Frame();
    rt::InputFeed::TouchUp(0);
    return Frame();
  };
  // Released over a itself: a click comes although it was dragged, and a also takes its own drop.
  EXPECT_EQ(drag(60), "up click1 own end a-@60 ");
  const auto trigger = Framework::Events::UIEventTrigger::Get(back->GetSceneObject());
  // At 150 the finger has left a, so no click follows, but the drop still goes to a. The trigger
  // on b does not take it.
  EXPECT_EQ(drag(150), "up own end a-@150 ");  // nobody else takes it
  rt::DestroyImmediate(trigger);
  back->GetSceneObject()->AddComponent<Taker>()->name = "other";
  EXPECT_EQ(drag(150), "up other end a-@150 ");
  // The system takes the touch away over there, or the user.
  for (const bool isCancelled : {true, false}) {
    rt::InputFeed::TouchDown(0, {50, 50});
    Frame();
    rt::InputFeed::TouchMove(0, {150, 50});
    Frame();
    if (isCancelled)
      rt::InputFeed::TouchCancel(0);
    else
      rt::Application::SetFocused(false);
    // Neither a drop nor a click comes, though the other taker lies under the finger and would get
    // the drop of a real release.
    EXPECT_EQ(Frame(), "up end a-@150 ");
  }
}

TEST_F(TouchTest, AButtonKeepsTheTouchFromWhatLiesBehindIt) {
  Start<KestrumInputModuleEx>();
  codes["a"] = codes["b"] = codes["part"] = 3;
  front->GetSceneObject()->AddComponent<rt::Button>();
  const auto part = Listen("part", {0, 0, 80, 80});
  part->GetSceneObject()->GetTransform()->SetParent(front->GetSceneObject()->GetTransform(), false);
  rt::InputFeed::TouchDown(0, {50, 50});
  // The part is a child of the button and drawn over it, so its listener comes first. Listener a
  // on the button hears too, but b behind it does not, though nobody has swallowed the touch.
  EXPECT_EQ(Frame(), "part+ a+ part.@50 a.@50 ");
}

TEST_F(TouchTest, TheMouseStandsInForAFinger) {
  rt::InputFeed::SetTouchSupported(false);
  const auto module = Start<KestrumInputModule>();
  rt::InputFeed::MouseMove({50, 50});
  rt::InputFeed::MouseDown(0);
  EXPECT_EQ(Frame() + Frame(), "a+ ");
  rt::InputFeed::MouseMove({60, 50});
  EXPECT_EQ(Frame() + Frame(), "a.@60 ");
  rt::InputFeed::MouseUp(0);
  EXPECT_EQ(Frame() + Frame(), "a-@60 ");
  EXPECT_TRUE(module->ToString().starts_with("Input: Faked"));
}

TEST_F(TouchTest, TheOtherModuleServesControlsToo) {
  Start<KestrumInputModuleEx>();
  front->GetSceneObject()->AddComponent<Control>();
  // Going from 50 to 60 is enough to begin a drag, yet the release still clicks.
  EXPECT_EQ(Touch(), "down a+ a.@50 | begin drag a.@60 | up click1 end a-@60 ");
  EXPECT_EQ(diary + Touch(), "down a+ a.@50 | begin drag a.@60 | up click1 end a-@60 ");
  // The system takes the touch away.
  rt::InputFeed::TouchDown(0, {50, 50});
  Frame();
  rt::InputFeed::TouchCancel(0);
  EXPECT_EQ(Frame(), "up a-@50 ");
  // A listener gives the touch up; the control keeps it.
  rt::InputFeed::TouchDown(0, {50, 50});
  Frame();
  // Writes its note at once, outside a frame, which is why "a-@50 " stands before the release.
  front->ForceEndTouch(0);
  rt::InputFeed::TouchUp(0);
  EXPECT_EQ(Frame(), "a-@50 up click1 ");
  // A listener that sleeps lets the one behind it hear, unless it never hears anything.
  front->isSleep = true;
  EXPECT_EQ(Touch(), "down b+ b.@50 | begin drag b.@60 | up click1 end b-@60 ");
  const auto shield = Listen("shield", {0, 0, 100, 100});
  // Called by hand to empty the callbacks while the component stays. Without a began callback even
  // a sleeping listener blocks what lies behind it, so neither listener a nor its control hears
  // anything.
  shield->OnDestroy();
  shield->isSleep = true;
  EXPECT_EQ(Touch(), "| | ");
  shield->GetSceneObject()->DestroyImmediate();
  back->isSleep = true;
  // It wakes under a finger that it does not know.
  rt::InputFeed::TouchDown(0, {50, 50});
  Frame();
  front->isSleep = false;
  rt::InputFeed::TouchUp(0);
  // Listener a slept when the touch began and never took it, so it gets no end. The control clicks
  // as usual.
  EXPECT_EQ(Frame(), "up click1 ");

  rt::InputFeed::SetTouchSupported(false);
  front->isSleep = back->isSleep = false;
  rt::InputFeed::MouseMove({50, 50});
  rt::InputFeed::MouseDown(0);
  // Unlike a touch, the press of the mouse brings no move in its first frame.
  EXPECT_EQ(Frame(), "down a+ ");
  rt::InputFeed::MouseUp(0);
  EXPECT_EQ(Frame(), "up click1 a-@50 ");

  // A press without listeners ends when the app loses its user, and is no click when it comes back.
  rt::InputFeed::SetTouchSupported(true);
  for (const auto& listener : {front, back}) TouchManager::UnbindTouch(listener->GetSceneObject());
  rt::InputFeed::TouchDown(0, {50, 50});
  EXPECT_EQ(Frame(), "down ");
  rt::Application::SetFocused(false);
  rt::InputFeed::TouchUp(0);
  // The finger was lifted while the app was out of focus, and two frames still give one "up" and
  // no click.
  EXPECT_EQ(Frame() + Frame(), "up ");
  rt::Application::SetFocused(true);
  EXPECT_EQ(Frame(), "");
  // So does a drag.
  rt::InputFeed::TouchDown(0, {50, 50});
  Frame();
  rt::InputFeed::TouchMove(0, {70, 50});
  EXPECT_EQ(Frame(), "begin drag ");
  rt::Application::SetFocused(false);
  EXPECT_EQ(Frame() + Frame(), "up end ");
}

TEST_F(TouchTest, AClickThatEndsAllTouchesComesOnce) {
  Start<KestrumInputModuleEx>();
  front->GetSceneObject()->AddComponent<Control>();
  front->SetEndedCallback([](rt::Vector2, int) { return diary += "a- ", 0; });
  // The scene's exit comes second because the lock that it sets stays, and no touch would count
  // afterwards.
  for (const bool isSwitchedOff : {true, false}) {
    const auto system = rt::EventSystem::GetCurrent()->GetSceneObject();
    // Both ways end all touches from inside the click, while the release is still being handled.
    whenClicked = [&] {
      if (isSwitchedOff) return system->SetActive(false);
      Framework::App::SceneManager::OnExitTransitionStart();
    };
    rt::InputFeed::TouchDown(0, {50, 50});
    EXPECT_EQ(Frame(), "down a+ a.@50 ");
    rt::InputFeed::TouchUp(0);
    EXPECT_EQ(Frame(), "up click1 a- ");
    system->SetActive(true);
    EXPECT_EQ(Frame(), "");
  }
}

// A game lets no more touches through while its card flies, and begins to do so in the card's own began call.
TEST_F(TouchTest, ATouchEndsForTheListenerThatSwitchesTouchesOff) {
  const auto module = Start<KestrumInputModule>();
  codes["a"] = 3;
  whenBegun = [&] { module->GetSceneObject()->SetActive(false); };
  rt::InputFeed::TouchDown(0, {50, 50});
  // Listener a does not swallow, but b is not offered the touch any more. Listener a gets its end
  // although its began call had not yet returned when the module was switched off.
  EXPECT_EQ(Frame(), "a+ a-@50 ");
}

TEST_F(TouchTest, CollidersOfASceneAreTouchedInTheOrderOfTheirSprites) {
  canvas->GetSceneObject()->DestroyImmediate();
  auto camera = rt::New<rt::SceneObject>("eye")->AddComponent<rt::Camera>();
  camera->GetTransform()->SetPosition({0, 0, -5});
  camera->SetIsOrthographic(true);
  // Half the height is 5, so 10 units fill 200 pixels and one unit is 20. A box of 2 units covers
  // 80 to 120 around the middle, where the touch at 100 hits it.
  camera->SetOrthographicSize(5);
  camera->GetSceneObject()->AddComponent<rt::Physics2DRaycaster>();
  auto add = [&](const char* name, int order, float z) {
    auto object = rt::New<rt::SceneObject>(name);
    object->GetTransform()->SetPosition({0, 0, z});
    object->AddComponent<rt::BoxCollider2D>()->size = {2, 2};
    object->AddComponent<rt::SpriteRenderer>()->SetSortingOrder(order);
    Record(object);
    codes[name] = 3;
    return object;
  };
  // Nearer to the camera at -5 than the other, but lower in the sorting order, which is what
  // decides.
  add("low", 0, -1);
  const auto high = add("high", 1, 0);
  Start<KestrumInputModule>();
  rt::InputFeed::TouchDown(0, {100, 100});
  EXPECT_EQ(Frame(), "high+ low+ ");
  rt::InputFeed::TouchUp(0);
  Frame();
  high->SetLayer(2);  // the one that rays pass
  rt::InputFeed::TouchDown(0, {100, 100});
  EXPECT_EQ(Frame(), "low+ ");
}

TEST_F(TouchTest, ScriptsListen) {
  Start<KestrumInputModule>();
  const auto lua = rt::New<rt::LuaEnvironment>();
  // The script replaces the began and moved callbacks of the fixture and adds an ended one behind
  // the fixture's. Its 3 clears isSwallowTouch, so b hears the touch too and the script later
  // writes "false".
  lua->DoString(R"(
    local Touch = Kestrum.Modules.Touch
    calls = ''
    local listener = Touch.TouchManager.BindTouch(rt.SceneObject.Find('/canvas/a'), false)
    listener:SetBeganCallback(function(position, finger) calls = calls .. 'began ' return 3 end)
    listener:SetMovedCallback(function() error('broken') end)
    listener.callbackEnded:Add(function() calls = calls .. 'ended ' .. tostring(listener.isSwallowTouch) end)
    Kestrum.Framework.App.SceneManager.onExitTransitionStart:Add(function() calls = calls .. ' exit' end))");
  // The first ended callback is that of the fixture. An error in a script stops nothing.
  EXPECT_EQ(Touch(), "b+ | b.@60 | a-@60 b-@60 ");
  EXPECT_TRUE(log.Contains("broken"));
  EXPECT_THROW(lua->DoString("Kestrum.Modules.Touch.TouchManager.BindTouch(nil, true)"), rt::LuaException);
  Framework::App::SceneManager::OnExitTransitionStart();
  EXPECT_EQ(lua->GetGlobals()->Get<std::string>("calls"), "began ended false exit");
  // Callbacks outlive their environment without harm.
  lua->Dispose();
  // Called straight and without an expectation: the test fails if a callback into the closed
  // environment throws out of Invoke.
  front->OnTouchBegan({}, 0);
  front->OnTouchEnded({}, 0);
}

TEST_F(TouchTest, MergedCollidersAreOneBox) {
  const auto object = rt::New<rt::SceneObject>("whole"), part = rt::New<rt::SceneObject>("part");
  auto circle = object->AddComponent<rt::CircleCollider2D>();
  // The circle spans 0 to 2 in x and the part 3 to 5, so the box must span 0 to 5: middle 2.5,
  // width 5, height 2.
  circle->offset = {1, 0};
  circle->radius = 1;
  part->GetTransform()->SetParent(object->GetTransform());
  part->GetTransform()->SetPosition({4, 0, 0});
  part->AddComponent<rt::BoxCollider2D>()->size = {2, 2};
  // A card that pops up starts small and turned.
  object->GetTransform()->SetLocalScale({});
  object->GetTransform()->SetLocalEulerAngles({0, 0, 90});
  const auto merge = object->AddComponent<TouchMerge>();
  loop.Step();
  // The second round checks the box after a further merge, which must find it alone and leave it
  // as it is.
  for (int i = 0; i < 2; ++i, merge->ColliderMerge()) {
    const auto colliders = object->GetComponentsInChildren<rt::Collider2D>();
    ASSERT_EQ(colliders.size(), 1u);
    const auto box = rt::Cast<rt::BoxCollider2D>(colliders[0]);
    EXPECT_EQ(box->offset, (rt::Vector2{2.5f, 0}));
    EXPECT_EQ(box->size, (rt::Vector2{5, 2}));
  }
  const auto empty = rt::New<rt::SceneObject>()->AddComponent<TouchMerge>();
  empty->ColliderMerge();
  EXPECT_FALSE(empty->GetComponent<rt::Collider2D>());
}

}  // namespace
}  // namespace Kestrum::Modules::Touch
