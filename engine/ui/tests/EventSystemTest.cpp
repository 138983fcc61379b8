#include <random>

#include "engine/core/Describe.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Collider2D.h"
#include "engine/render/Camera.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/ui/Button.h"
#include "engine/ui/CanvasGroup.h"
#include "engine/ui/Gui.h"
#include "engine/ui/HitArea.h"
#include "engine/ui/RectMask.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/EventTrigger.h"
#include "engine/ui/events/GraphicRaycaster.h"
#include "engine/ui/events/PhysicsRaycaster.h"
#include "engine/ui/events/SendEvent.h"
#include "engine/ui/events/StandaloneInputModule.h"
#include "engine/ui/tests/UIFixture.h"

using namespace rt;

namespace ui_test {

// Writes down what happens to its object.
struct Diary {
  static std::string Take() { return std::exchange(text, {}); }
  static void Write(const Component& component, std::string_view what) {
    if (!text.empty()) text += ", ";
    text += fmt::format("{} {}", component.GetName(), what);
    if (act && what.starts_with(actsAfter)) act();
  }
  static std::string text;
  // Something to do within the calls that begin so.
  static inline std::string actsAfter;
  static inline std::function<void()> act;
};
std::string Diary::text;
using Pointer = Ref<PointerEventData>;
using Base = Ref<BaseEventData>;

class Hover : public Component, public IPointerEnterHandler, public IPointerExitHandler {
  RT_OBJECT(Hover)
  void OnPointerEnter(const Pointer&) override { Diary::Write(*this, "enter"); }
  void OnPointerExit(const Pointer&) override { Diary::Write(*this, "exit"); }
};
class Press : public Component, public IPointerDownHandler, public IPointerUpHandler {
  RT_OBJECT(Press)
  void OnPointerDown(const Pointer& e) override { Diary::Write(*this, fmt::format("down {}", e->pointerId)); }
  void OnPointerUp(const Pointer& e) override { Diary::Write(*this, e->dragging ? "up dragging" : "up"); }
};
class Click : public Component, public IPointerClickHandler {
  RT_OBJECT(Click)
  void OnPointerClick(const Pointer& e) override { Diary::Write(*this, fmt::format("click {}", e->clickCount)); }
};
class DragAndDrop : public Component,
                    public IInitializePotentialDragHandler,
                    public IBeginDragHandler,
                    public IDragHandler,
                    public IEndDragHandler {
  RT_OBJECT(DragAndDrop)
  void OnInitializePotentialDrag(const Pointer&) override { Diary::Write(*this, "potential"); }
  void OnBeginDrag(const Pointer&) override { Diary::Write(*this, "begin"); }
  void OnDrag(const Pointer& e) override { Diary::Write(*this, fmt::format("drag {}", e->delta.x)); }
  void OnEndDrag(const Pointer&) override { Diary::Write(*this, "end"); }
};
class DropAndScroll : public Component, public IDropHandler, public IScrollHandler {
  RT_OBJECT(DropAndScroll)
  void OnDrop(const Pointer& e) override { Diary::Write(*this, "drop of " + e->pointerDrag->GetName()); }
  void OnScroll(const Pointer& e) override { Diary::Write(*this, fmt::format("scroll {}", e->scrollDelta.y)); }
};
class Selected : public Component,
                 public IUpdateSelectedHandler,
                 public ISelectHandler,
                 public IDeselectHandler,
                 public IMoveHandler,
                 public ISubmitHandler,
                 public ICancelHandler {
  RT_OBJECT(Selected)
  void OnUpdateSelected(const Base&) override { ++updates; }
  void OnSelect(const Base&) override { Diary::Write(*this, "select"); }
  void OnDeselect(const Base&) override { Diary::Write(*this, "deselect"); }
  void OnMove(const Ref<AxisEventData>& e) override { Diary::Write(*this, EnumName(e->moveDir)); }
  void OnSubmit(const Base&) override { Diary::Write(*this, "submit"); }
  void OnCancel(const Base&) override { Diary::Write(*this, "cancel"); }
  int updates = 0;
};
class Filter : public Component, public ICanvasRaycastFilter {
  RT_OBJECT(Filter)
  bool IsRaycastLocationValid(Vector2 point, const Ref<Camera>&) override {
    if (whenAsked) std::exchange(whenAsked, {})();
    return point.x < 60;
  }
  std::function<void()> whenAsked;
};

class EventSystemTest : public UIFixture {
 protected:
  EventSystemTest() {
    canvas->GetSceneObject()->AddComponent<GraphicRaycaster>();
    system = New<SceneObject>("events")->AddComponent<EventSystem>();
    system->GetSceneObject()->AddComponent<StandaloneInputModule>();
    InputFeed::SetMousePresent(false);
    InputFeed::SetMouseMakesTouches(false);
    panel = AddImage("panel", {10, 10, 100, 100})->GetSceneObject();
    icon = AddImage("icon", {10, 10, 40, 40}, Color::White(), panel->GetTransform())->GetSceneObject();
    Diary::Take();
  }
  ~EventSystemTest() override { Diary::Take(); }
  std::string Frame() {
    loop.Step();
    return Diary::Take();
  }
  std::string GetHits(Vector2 point) {
    auto data = New<PointerEventData>(system);
    data->position = point;
    std::vector<RaycastResult> results;
    system->RaycastAll(data, results);
    std::string names;
    for (const RaycastResult& result : results) names += result.object->GetName() + " ";
    return names;
  }

  Ref<EventSystem> system;
  Ref<SceneObject> panel, icon;
};

TEST_F(EventSystemTest, PressesAndReleasesInOrder) {
  panel->AddComponent<Hover>();
  panel->AddComponent<Press>();
  panel->AddComponent<Click>();
  panel->AddComponent<DragAndDrop>();
  icon->AddComponent<Hover>();
  icon->AddComponent<Selected>();
  system->SetSelectedObject(icon);
  EXPECT_EQ(Diary::Take(), "icon select");

  InputFeed::TouchDown(0, {80, 80});
  EXPECT_EQ(Frame(), "icon deselect, panel enter, panel down 0, panel potential");
  InputFeed::TouchMove(0, {86, 80});  // not far enough to drag
  EXPECT_EQ(Frame(), "");
  InputFeed::TouchMove(0, {30, 30});
  EXPECT_EQ(Frame(), "icon enter, panel begin, panel drag -56");
  EXPECT_EQ(Frame(), "");
  InputFeed::TouchUp(0);
  EXPECT_EQ(Frame(), "panel up dragging, panel click 1, panel end, icon exit, panel exit");

  // Released elsewhere, or taken away: no click.
  InputFeed::TouchDown(3, {80, 80});
  EXPECT_EQ(Frame(), "panel enter, panel down 3, panel potential");
  InputFeed::TouchMove(3, {200, 200});
  EXPECT_EQ(Frame(), "panel exit, panel begin, panel drag 120");
  InputFeed::TouchUp(3);
  EXPECT_EQ(Frame(), "panel up dragging, panel end");
  InputFeed::TouchDown(0, {80, 80});
  Frame();
  InputFeed::TouchCancel(0);
  EXPECT_EQ(Frame(), "panel up, panel exit");
}

TEST_F(EventSystemTest, ADragTakesThePressFromTheButton) {
  panel->AddComponent<DragAndDrop>();
  icon->AddComponent<Press>();
  icon->AddComponent<Click>();
  auto basket = AddImage("basket", {150, 150, 50, 50})->GetSceneObject();
  basket->AddComponent<DropAndScroll>();
  InputFeed::TouchDown(0, {30, 30});
  InputFeed::TouchMove(0, {160, 160});
  EXPECT_EQ(Frame(), "icon down 0, panel potential");
  EXPECT_EQ(Frame(), "panel begin, icon up dragging, panel drag 130");
  InputFeed::TouchUp(0);
  EXPECT_EQ(Frame(), "basket drop of panel, panel end");

  // A disabled handler gets nothing, and the next one upwards is found.
  icon->GetComponent<Press>()->SetEnabled(false);
  panel->AddComponent<Press>();
  InputFeed::TouchDown(0, {30, 30});
  EXPECT_EQ(Frame(), "panel down 0, panel potential");
}

TEST_F(EventSystemTest, MouseButtonsAreThreePointers) {
  InputFeed::SetMousePresent(true);
  panel->AddComponent<Hover>();
  panel->AddComponent<Press>();
  panel->AddComponent<Click>();
  panel->AddComponent<DropAndScroll>();
  InputFeed::MouseMove({80, 80});
  EXPECT_EQ(Frame(), "panel enter");
  EXPECT_TRUE(system->IsPointerOverObject());
  for (int click = 1; click <= 2; ++click) {
    InputFeed::MouseDown(0);
    EXPECT_EQ(Frame(), "panel down 90");
    InputFeed::MouseUp(0);
    EXPECT_EQ(Frame(), fmt::format("panel up, panel click {}", click));
  }
  loop.Pass(0.5);
  InputFeed::MouseDown(1);
  InputFeed::MouseDown(2);
  EXPECT_EQ(Frame(), "panel down 91, panel down 92");
  InputFeed::MouseUp(1);
  EXPECT_EQ(Frame(), "panel up, panel click 1");
  InputFeed::Scroll({0, 2});
  EXPECT_EQ(Frame(), "panel scroll 2");
  InputFeed::MouseMove({200, 200});
  EXPECT_EQ(Frame(), "panel exit");
  EXPECT_FALSE(system->IsPointerOverObject());
}

TEST_F(EventSystemTest, ATouchPadAndALockedCursorPointAtNothing) {
  InputFeed::SetMousePresent(true);
  panel->AddComponent<Hover>();
  panel->AddComponent<DragAndDrop>();
  // The finger on the pad also keeps the mouse from being looked at.
  InputFeed::IndirectTouchDown(0, {80, 80});
  InputFeed::MouseMove({80, 80});
  InputFeed::TouchUp(0);
  EXPECT_EQ(Frame(), "");
  EXPECT_EQ(Frame(), "");
  InputFeed::MouseDown(0);
  EXPECT_EQ(Frame(), "panel potential, panel enter");
  Input::SetCursorLocked(true);
  InputFeed::MouseMove({30, 80});
  EXPECT_EQ(Frame(), "panel exit");
  EXPECT_LT(Input::GetAxis("Mouse X"), 0);
}

TEST_F(EventSystemTest, KeysGoToTheSelectedObject) {
  auto selected = panel->AddComponent<Selected>();
  system->firstSelectedObject = panel;
  InputFeed::KeyDown(KeyCode::RightArrow);
  EXPECT_EQ(Frame(), "panel select, panel Right");
  EXPECT_EQ(selected->updates, 1);
  loop.Pass(0.45);
  EXPECT_EQ(Diary::Take(), "");
  loop.Pass(0.3);  // after half a second it repeats ten times a second
  EXPECT_EQ(Diary::Take(), "panel Right, panel Right, panel Right");
  InputFeed::KeyUp(KeyCode::RightArrow);
  InputFeed::KeyDown(KeyCode::Return);
  EXPECT_EQ(Frame(), "panel submit");
  InputFeed::KeyDown(KeyCode::Escape);
  EXPECT_EQ(Frame(), "panel cancel");
  system->sendNavigationEvents = false;
  InputFeed::KeyDown(KeyCode::LeftArrow);
  EXPECT_EQ(Frame(), "");
}

TEST_F(EventSystemTest, WhatIsInFrontIsHitFirst) {
  auto cover = AddImage("cover", {0, 0, 60, 60});
  EXPECT_EQ(GetHits({30, 30}), "cover icon panel ");
  cover->SetRaycastTarget(false);
  EXPECT_EQ(GetHits({30, 30}), "icon panel ");
  EXPECT_EQ(GetHits({65, 65}), "panel ");
  EXPECT_EQ(GetHits({110, 60}), "");

  auto group = icon->AddComponent<CanvasGroup>();
  group->blocksRaycasts = false;
  EXPECT_EQ(GetHits({30, 30}), "panel ");
  group->blocksRaycasts = true;
  panel->AddComponent<Filter>();
  EXPECT_EQ(GetHits({59, 30}), "icon panel ");
  EXPECT_EQ(GetHits({61, 30}), "");
  panel->GetComponent<Filter>()->SetEnabled(false);

  auto area = Add<HitArea>("outside", {-10, 0, 200, 10}, panel->GetTransform());
  EXPECT_EQ(GetHits({150, 15}), "outside ");
  auto mask = panel->AddComponent<RectMask>();
  EXPECT_EQ(GetHits({150, 15}), "");
  EXPECT_EQ(GetHits({15, 15}), "outside panel ");
  mask->SetEnabled(false);

  // A canvas that is sorted in front, and one without a raycaster.
  auto second = New<SceneObject>("second")->AddComponent<Canvas>();
  AddImage("lower", {0, 0, 60, 60}, Color::White(), second->GetTransform());
  EXPECT_EQ(GetHits({30, 30}), "icon panel ");
  second->GetSceneObject()->AddComponent<GraphicRaycaster>();
  second->SetSortingOrder(-1);
  EXPECT_EQ(GetHits({30, 30}), "icon panel lower ");
  second->SetSortingOrder(1);
  EXPECT_EQ(GetHits({30, 30}), "lower icon panel ");
}

TEST_F(EventSystemTest, CanvasesOfOneOrderAreHitAsTheyAreDrawn) {
  auto nested = Add<Canvas>("nested", {0, 0, 60, 60});
  nested->GetSceneObject()->AddComponent<GraphicRaycaster>();
  AddImage("inner", {0, 0, 60, 60}, Color::White(), nested->GetTransform());
  AddImage("cover", {0, 0, 60, 60});
  EXPECT_EQ(GetHits({30, 30}), "cover inner icon panel ");

  auto second = New<SceneObject>("second")->AddComponent<Canvas>();
  second->GetSceneObject()->AddComponent<GraphicRaycaster>();
  AddImage("dialog", {0, 0, 60, 60}, {1, 0, 0, 1}, second->GetTransform());
  EXPECT_EQ(PixelOf(DrawFrame(), 30, 30), (Color32{255, 0, 0, 255}));
  EXPECT_EQ(GetHits({30, 30}), "dialog cover inner icon panel ");
}

TEST_F(EventSystemTest, AFilterMayFailOrTearThingsDown) {
  auto second = New<SceneObject>("second")->AddComponent<Canvas>();
  second->GetSceneObject()->AddComponent<GraphicRaycaster>();
  second = nullptr;
  auto filter = AddImage("cover", {0, 0, 60, 60})->GetSceneObject()->AddComponent<Filter>();
  filter->whenAsked = [] { throw InvalidOperationException("no answer"); };
  EXPECT_EQ(GetHits({30, 30}), "cover icon panel ");
  EXPECT_EQ(log.Lines(LogType::Exception).size(), 1u);
  log.Clear();
  filter->whenAsked = [&] {
    DestroyImmediate(icon);
    DestroyImmediate(SceneObject::Find("second"));
  };
  EXPECT_EQ(GetHits({30, 30}), "cover panel ");
}

TEST_F(EventSystemTest, CollidersAreHitBehindTheCanvas) {
  auto eye = New<SceneObject>("eye")->AddComponent<Camera>();
  eye->GetSceneObject()->AddComponent<PhysicsRaycaster>();
  eye->GetTransform()->SetPosition({0, 0, -5});
  auto makeBox = [](const char* name, float z) {
    auto box = New<SceneObject>(name);
    box->GetTransform()->SetPosition({0, 0, z});
    box->AddComponent<BoxCollider>()->SetSize({8, 8, 1});
    return box;
  };
  makeBox("far", 4);
  auto near = makeBox("near", 1);
  near->AddComponent<Click>();
  EXPECT_EQ(GetHits({30, 30}), "icon panel near far ");
  InputFeed::TouchDown(0, {200, 128});
  Frame();
  InputFeed::TouchUp(0);
  EXPECT_EQ(Frame(), "near click 1");
  near->SetLayer(2);
  EXPECT_EQ(GetHits({200, 128}), "far ");
}

TEST_F(EventSystemTest, ADragEndsWithTheAttention) {
  panel->AddComponent<DragAndDrop>();
  InputFeed::TouchDown(0, {80, 80});
  InputFeed::TouchMove(0, {30, 30});
  Frame();
  Frame();
  Application::SetFocused(false);
  EXPECT_EQ(Frame(), "panel end");
  InputFeed::TouchMove(0, {80, 80});
  EXPECT_EQ(Frame(), "");
}

TEST_F(EventSystemTest, EveryDragEndsWithTheAttentionAndIsNoClick) {
  panel->AddComponent<DragAndDrop>();
  panel->AddComponent<Click>();
  InputFeed::TouchDown(0, {80, 80});
  InputFeed::TouchDown(1, {200, 200});  // a resting hand
  InputFeed::TouchMove(0, {30, 30});
  Frame(), Frame();
  Application::SetFocused(false);
  EXPECT_EQ(Frame(), "panel end");
  InputFeed::TouchUp(0);
  InputFeed::TouchUp(1);
  Frame();

  Application::SetFocused(true);
  InputFeed::SetMousePresent(true);
  InputFeed::MouseMove({80, 80});
  InputFeed::MouseDown(0);
  InputFeed::MouseMove({30, 30});
  Frame(), Frame();
  Application::SetFocused(false);
  EXPECT_EQ(Frame(), "panel end");
}

TEST_F(EventSystemTest, EveryPressEndsWithTheAttention) {
  panel->AddComponent<Hover>();
  panel->AddComponent<Press>();
  panel->AddComponent<Click>();
  auto hold = [&] {
    InputFeed::TouchDown(0, {80, 80});
    EXPECT_EQ(Frame(), "panel enter, panel down 0");
  };
  hold();
  Application::SetFocused(false);
  EXPECT_EQ(Frame(), "panel up, panel exit");
  EXPECT_FALSE(system->IsPointerOverObject(0));
  Application::SetFocused(true);
  InputFeed::TouchUp(0);
  EXPECT_EQ(Frame(), "") << "no second end";
  hold();
  system->SetEnabled(false);
  EXPECT_EQ(Diary::Take(), "panel up, panel exit");

  // Also when a click ends the whole system, as one that loads a scene does.
  InputFeed::TouchUp(0);
  loop.Pass(0.5);
  system->SetEnabled(true);
  panel->AddComponent<Button>()->onClick->AddListener([&] { DestroyImmediate(system->GetSceneObject()); });
  hold();
  InputFeed::TouchUp(0);
  EXPECT_EQ(Frame(), "panel up, panel click 1, panel exit");
}

// Also where another system takes over, as that of a new scene does.
TEST_F(EventSystemTest, AFingerThatRestsOnTheScreenPressesNothingAnew) {
  panel->AddComponent<Press>();
  panel->AddComponent<Click>();
  panel->AddComponent<DragAndDrop>();
  auto second = New<SceneObject>("second")->AddComponent<EventSystem>();
  second->GetSceneObject()->AddComponent<StandaloneInputModule>();
  const std::function<void()> changes[] = {
      [&] {
        system->SetEnabled(false);
        system->SetEnabled(true);
        EventSystem::SetCurrent(system);
      },
      [&] { EventSystem::SetCurrent(second); },
      [&] { EventSystem::SetCurrent(system); },
      [&] {
        Application::SetFocused(false);
        loop.Step();
        Application::SetFocused(true);
      }};
  for (const auto& change : changes) {
    InputFeed::TouchDown(0, {80, 80});
    InputFeed::TouchMove(0, {60, 80});
    loop.Step();
    EXPECT_EQ(Frame(), "panel down 0, panel potential, panel begin, panel drag -20");
    change();
    EXPECT_EQ(Frame(), "panel up dragging, panel end") << &change - changes;
    InputFeed::TouchMove(0, {30, 80});
    InputFeed::TouchUp(0);
    loop.Step();
    EXPECT_EQ(Frame(), "") << &change - changes;
  }
}

TEST_F(EventSystemTest, WhatHasBegunEndsWhicheverCallSwitchesTheSystemOff) {
  panel->AddComponent<Hover>();
  panel->AddComponent<Press>();
  panel->AddComponent<DragAndDrop>();
  const std::pair<const char*, const char*> cases[] = {
      {"down", "panel enter, panel down 0, panel exit, panel up"},
      {"begin", "panel enter, panel down 0, panel potential, panel begin, panel up dragging, panel end, panel exit"},
      {"drag",
       "panel enter, panel down 0, panel potential, panel begin, panel drag -50, panel up dragging, panel end, "
       "panel exit"},
      {"up",
       "panel enter, panel down 0, panel potential, panel begin, panel drag -50, panel up dragging, panel exit, "
       "panel end"}};
  for (auto& [call, expected] : cases) {
    Diary::actsAfter = call;
    Diary::act = [&] { system->SetEnabled(false); };
    InputFeed::TouchDown(0, {80, 80});
    loop.Step();
    InputFeed::TouchMove(0, {30, 80});
    loop.Step();
    InputFeed::TouchUp(0);
    EXPECT_EQ(Frame(), expected) << call;
    Diary::actsAfter = "";
    Diary::act = {};
    system->SetEnabled(true);
    Frame();
  }
}

TEST_F(EventSystemTest, EveryBeginningHasItsEndWhateverIsSwitchedOff) {
  for (const Ref<SceneObject>& object : {panel, icon}) {
    object->AddComponent<Hover>();
    object->AddComponent<Press>();
    object->AddComponent<DragAndDrop>();
  }
  std::mt19937 random(1);
  for (int play = 0; play < 600; ++play) {
    const bool isMouse = play % 2;
    InputFeed::SetMousePresent(isMouse);
    int depth = 0;
    Diary::act = [&] {
      if (depth > 1 || random() % 6) return;
      ++depth;
      system->SetEnabled(random() % 2);
      --depth;
    };
    bool isDown[2] = {};
    auto press = [&](int which, Vector2 place) {
      isDown[which] = !isDown[which];
      if (isMouse)
        isDown[which] ? InputFeed::MouseDown(which) : InputFeed::MouseUp(which);
      else
        isDown[which] ? InputFeed::TouchDown(which, place) : InputFeed::TouchUp(which);
    };
    for (int frame = 0; frame < 12; ++frame) {
      const Vector2 place{float(random() % 200), float(random() % 100)};
      const int which = random() % 2;
      if (isMouse) InputFeed::MouseMove(place);
      if (random() % 3 == 0 || (!isMouse && !isDown[which]))
        press(which, place);
      else if (!isMouse)
        InputFeed::TouchMove(which, place);
      if (random() % 8 == 0) Application::SetFocused(random() % 2);
      if (random() % 8 == 0) system->SetEnabled(random() % 2);
      if (random() % 8 == 0) panel->SetActive(random() % 2);
      loop.Step();
    }
    Diary::act = {};
    for (int which : {0, 1})
      if (isDown[which]) press(which, {});
    Application::SetFocused(true);
    for (bool isOn : {true, false, true}) {
      system->SetEnabled(isOn);
      loop.Step();
    }
    system->SetEnabled(false);

    const std::string all = Diary::Take();
    auto count = [&](const std::string& what) {
      int times = 0;
      for (size_t at = all.find(what); at != all.npos; at = all.find(what, at + 1)) ++times;
      return times;
    };
    for (const std::string name : {"panel ", "icon "}) {
      EXPECT_EQ(count(name + "enter"), count(name + "exit")) << play << ": " << all;
      EXPECT_EQ(count(name + "down"), count(name + "up")) << play << ": " << all;
      EXPECT_EQ(count(name + "begin"), count(name + "end")) << play << ": " << all;
    }
    ASSERT_FALSE(HasFailure());
  }
}

TEST_F(EventSystemTest, TapsThatFollowEachOtherAreCountedTogether) {
  panel->AddComponent<Click>();
  icon->AddComponent<Click>();
  auto tap = [&](int finger, Vector2 place) {
    InputFeed::TouchDown(finger, place);
    InputFeed::TouchUp(finger);
    return Frame() + Frame();
  };
  EXPECT_EQ(tap(0, {80, 80}), "panel click 1");
  EXPECT_EQ(tap(0, {80, 80}), "panel click 2");
  EXPECT_EQ(tap(0, {30, 30}), "icon click 1");
  loop.Pass(0.4);
  EXPECT_EQ(tap(0, {30, 30}), "icon click 1");
  InputFeed::SetMousePresent(true);
  InputFeed::SetMouseMakesTouches(true);
  loop.Pass(0.4);
  InputFeed::MouseMove({80, 80});
  for (int click = 1; click <= 2; ++click) {
    InputFeed::MouseDown(0);
    InputFeed::MouseUp(0);
    EXPECT_EQ(Frame() + Frame(), fmt::format("panel click {}", click));
  }
}

TEST_F(EventSystemTest, ADragBeginsAtTheThreshold) {
  panel->AddComponent<DragAndDrop>();
  system->pixelDragThreshold = 5;
  InputFeed::TouchDown(0, {80, 80});
  Frame();
  InputFeed::TouchMove(0, {83, 83.9f});
  EXPECT_EQ(Frame(), "");
  InputFeed::TouchMove(0, {83, 84});
  EXPECT_EQ(Frame(), "panel begin, panel drag 0");
}

TEST_F(EventSystemTest, ButtonsAreClickedAndSubmitted) {
  auto button = panel->AddComponent<Button>();
  int clicks = 0;
  button->onClick->AddListener([&] { ++clicks; });
  auto click = [&] {
    InputFeed::TouchDown(0, {30, 30});
    InputFeed::TouchUp(0);
    Frame(), Frame();
    return clicks;
  };
  EXPECT_EQ(click(), 1);
  EXPECT_EQ(system->GetSelectedObject(), panel);
  InputFeed::KeyDown(KeyCode::Return);
  Frame();
  EXPECT_EQ(clicks, 2);
  button->interactable = false;
  EXPECT_EQ(click(), 2);
  button->interactable = true;
  auto group = canvas->GetSceneObject()->AddComponent<CanvasGroup>();
  group->interactable = false;
  EXPECT_EQ(click(), 2);
  panel->AddComponent<CanvasGroup>()->ignoreParentGroups = true;
  EXPECT_EQ(click(), 3);
}

class Trigger : public EventTrigger {
  RT_OBJECT(Trigger)
  void OnPointerUp(const Pointer&) override { Diary::Write(*this, "own up"); }
};
TEST_F(EventSystemTest, TriggersDoWhatIsPutOnThem) {
  auto trigger = panel->AddComponent<Trigger>();
  for (EventTriggerType kind :
       {EventTriggerType::PointerDown, EventTriggerType::PointerUp, EventTriggerType::PointerClick}) {
    trigger->triggers.emplace_back().eventID = kind;
    trigger->triggers.back().callback->AddListener([=](Base e) {
      Diary::Write(*trigger, fmt::format("{} at {}", EnumName(kind), Cast<PointerEventData>(e)->position.x));
    });
  }
  InputFeed::TouchDown(0, {30, 30});
  InputFeed::TouchUp(0);
  EXPECT_EQ(Frame(), "panel PointerDown at 30");
  EXPECT_EQ(Frame(), "panel own up, panel PointerClick at 30");
}

TEST_F(EventSystemTest, ATriggerLeavesDragsWithoutAnEntryToOthers) {
  panel->AddComponent<DragAndDrop>();
  auto trigger = icon->AddComponent<EventTrigger>();
  auto swipe = [&] {
    InputFeed::TouchDown(0, {40, 40});
    InputFeed::TouchMove(0, {55, 40});
    loop.Pass(0.1);
    InputFeed::TouchUp(0);
    return Frame();
  };
  EXPECT_EQ(swipe(), "") << "without any entry it is a shield";
  trigger->triggers.emplace_back().eventID = EventTriggerType::PointerDown;
  EXPECT_EQ(swipe(), "panel potential, panel begin, panel drag 15, panel end");
  trigger->triggers.emplace_back().eventID = EventTriggerType::EndDrag;
  trigger->triggers.back().callback->AddListener([&](Base) { Diary::Write(*trigger, "end"); });
  EXPECT_EQ(swipe(), "icon end");
}

TEST_F(EventSystemTest, WhatThePressHidesIsDroppedButNotDragged) {
  panel->AddComponent<Press>();
  panel->AddComponent<Click>();
  icon->AddComponent<DragAndDrop>();
  AddImage("basket", {150, 150, 50, 50})->GetSceneObject()->AddComponent<DropAndScroll>();
  Diary::actsAfter = "potential";
  Diary::act = [&] { icon->SetActive(false); };
  auto swipe = [&](Vector2 to, bool comesBack) {
    icon->SetActive(true);
    InputFeed::TouchDown(0, {40, 40});
    InputFeed::TouchMove(0, {60, 40});
    loop.Pass(0.1);
    icon->SetActive(comesBack);
    InputFeed::TouchMove(0, to);
    loop.Step();
    InputFeed::TouchUp(0);
    return Frame();
  };
  const std::string press = "panel down 0, icon potential, ";
  EXPECT_EQ(swipe({70, 40}, false), press + "panel up, panel click 1");
  EXPECT_EQ(swipe({160, 160}, false), press + "panel up, basket drop of icon");
  EXPECT_EQ(swipe({160, 160}, true),
            press + "icon begin, panel up dragging, icon drag 100, basket drop of icon, icon end");
  Diary::act = {};
  Diary::actsAfter = "";
}

// A window that can be dragged about, with a button in it.
class Tool : public Behaviour {
  RT_OBJECT(Tool)
  void OnImmediateGui() override { place = Gui::Window(3, place, {this, &Tool::DrawWindow}, "Tool"); }
  void DrawWindow(int) {
    GuiStyle red = Gui::GetLabelStyle();
    red.textColor = {1, 0, 0, 1};
    Gui::Label({0, 20, 100, 20}, "IIIIIIIIII", red);
    if (Gui::Button({10, 50, 40, 20}, "OK"))
      Diary::Write(*this, "OK");
    else
      Gui::DragWindow();
  }
  Rect place{20, 30, 100, 80};
};
TEST_F(EventSystemTest, ToolsHaveWindows) {
  canvas->GetSceneObject()->SetActive(false);
  InputFeed::SetMousePresent(true);
  auto tool = New<SceneObject>("tool")->AddComponent<Tool>();
  Image image = DrawFrame();
  const std::vector<Gui::DrawnText>& texts = Gui::GetDrawnTexts();
  ASSERT_EQ(texts.size(), 3u);
  EXPECT_EQ(texts[1].text, "IIIIIIIIII");
  EXPECT_EQ(texts[1].place, (Rect{20, 50, 100, 20}));
  int red = 0;
  for (int x = 20; x < 60; ++x) red = std::max(red, int(PixelOf(image, x, 256 - 58).r));
  EXPECT_GT(red, 150);

  InputFeed::MouseMove({40, 256 - 90});
  InputFeed::MouseDown(0);
  EXPECT_EQ(Frame(), "tool OK");
  InputFeed::MouseUp(0);
  Frame();
  InputFeed::MouseMove({100, 256 - 100});
  InputFeed::MouseDown(0);
  Frame();
  InputFeed::MouseMove({130, 256 - 90});
  Frame();
  EXPECT_EQ(tool->place, (Rect{50, 20, 100, 80}));
  InputFeed::MouseUp(0);
  Frame();
  InputFeed::MouseMove({0, 0});
  Frame();
  EXPECT_EQ(tool->place, (Rect{50, 20, 100, 80}));

  // Closed while it is held, it does not hang on the pointer when it comes back.
  InputFeed::MouseMove({130, 256 - 90});
  InputFeed::MouseDown(0);
  Frame();
  tool->SetEnabled(false);
  InputFeed::MouseUp(0);
  InputFeed::MouseMove({0, 0});
  Frame(), Frame();
  tool->SetEnabled(true);
  Frame();
  EXPECT_EQ(tool->place, (Rect{50, 20, 100, 80}));
}

// Which of two modules works is up to them; a component of any class can take events.
class OtherModule : public PointerInputModule {
  RT_OBJECT(OtherModule)
  bool ShouldActivateModule() override { return wants; }
  void ActivateModule() override { Diary::Write(*this, "activate"); }
  void DeactivateModule() override { Diary::Write(*this, "deactivate"); }
  void Process() override { Diary::Write(*this, "process"); }
  bool wants = false;
};

// Whatever decides who is in front where all settings are equal, the eye and the finger must agree.
TEST_F(EventSystemTest, WhatIsSeenInFrontIsTouched) {
  auto eye = New<SceneObject>("eye")->AddComponent<Camera>();
  eye->GetTransform()->SetPosition({0, 0, -10});
  eye->GetSceneObject()->AddComponent<Physics2DRaycaster>();
  auto texture = New<Texture2D>(1, 1);
  texture->SetPixels({0, 0, 1, 1}, std::vector{Color32{255, 255, 255, 255}});
  const auto square = New<Sprite>(texture, Rect{}, Vector2{0.5f, 0.5f}, 0.25f);
  auto addCard = [&](const char* name, Color color) {
    auto card = New<SceneObject>(name);
    card->AddComponent<BoxCollider2D>()->size = {4, 4};
    auto renderer = card->AddComponent<SpriteRenderer>();
    renderer->sprite = square;
    renderer->color = color;
    return card;
  };
  // The second one has little on it, far from the middle.
  auto addScreen = [&](const char* name, Color color, Rect area) {
    auto screen = New<SceneObject>(name)->AddComponent<Canvas>();
    screen->SetWorldCamera(eye);
    screen->SetMode(CanvasMode::Camera);
    screen->SetPlaneDistance(5);
    screen->GetSceneObject()->AddComponent<GraphicRaycaster>();
    AddImage(name, area, color, screen->GetTransform());
    return screen->GetSceneObject();
  };
  auto look = [&](int x, int y) {
    const Color32 pixel = PixelOf(DrawFrame(), x, y);
    auto pointer = New<PointerEventData>(system);
    pointer->position = {x + 0.5f, y + 0.5f};
    std::vector<RaycastResult> hits;
    system->RaycastAll(pointer, hits);
    return fmt::format("{} seen, {} touched", pixel.r ? "red" : "green", hits.at(0).object->GetName());
  };
  auto comesAgain = [](const Ref<SceneObject>& object) {
    object->SetActive(false);
    object->SetActive(true);
  };
  auto card = addCard("red", {1, 0, 0, 1});
  addCard("green", {0, 1, 0, 1});
  EXPECT_EQ(look(128, 128), "green seen, green touched");
  comesAgain(card);
  EXPECT_EQ(look(128, 128), "red seen, red touched");
  auto label = New<SceneObject>("label")->AddComponent<Canvas>();
  label->SetMode(CanvasMode::World);
  label->SetWorldCamera(eye);
  label->GetSceneObject()->AddComponent<GraphicRaycaster>();
  RectTransform& place = *label->GetTransform()->AsRect();
  place.SetLocalPosition({});
  place.SetLocalScale(Vector3::One());
  place.SetSizeDelta({4, 4});
  AddImage("green", {0, 0, 4, 4}, {0, 1, 0, 1}, label->GetTransform());
  for (int x = 118; x < 138; x += 2) EXPECT_EQ(look(x, 128), "green seen, green touched") << "on its card, at " << x;
  label->GetSceneObject()->DestroyImmediate();
  auto screen = addScreen("red", {1, 0, 0, 1}, {10, 10, 236, 236});
  addScreen("green", {0, 1, 0, 1}, {190, 190, 40, 40});
  EXPECT_EQ(look(210, 210), "green seen, green touched");
  comesAgain(screen);
  EXPECT_EQ(look(210, 210), "red seen, red touched");
}

TEST_F(EventSystemTest, ModulesTakeTurns) {
  auto other = system->GetSceneObject()->AddComponent<OtherModule>();
  EXPECT_EQ(Frame(), "");
  EXPECT_TRUE(Is<StandaloneInputModule>(system->GetCurrentInputModule()));
  other->wants = true;
  EXPECT_EQ(Frame(), "events activate, events process");
  InputFeed::TouchDown(0, {80, 80});  // the first one has the first word
  EXPECT_EQ(Frame(), "events deactivate");
  system->GetComponent<StandaloneInputModule>()->SetEnabled(false);
  EXPECT_EQ(Frame(), "events activate, events process");
  system->SetEnabled(false);
  EXPECT_EQ(Diary::Take(), "events deactivate");
  EXPECT_FALSE(EventSystem::GetCurrent());
}

RT_CLASS(Hover, RT_BASES(Component, IPointerEnterHandler, IPointerExitHandler));
RT_CLASS(Press, RT_BASES(Component, IPointerDownHandler, IPointerUpHandler));
RT_CLASS(Click, RT_BASES(Component, IPointerClickHandler));
RT_CLASS(DragAndDrop,
         RT_BASES(Component, IInitializePotentialDragHandler, IBeginDragHandler, IDragHandler, IEndDragHandler));
RT_CLASS(DropAndScroll, RT_BASES(Component, IDropHandler, IScrollHandler));
RT_CLASS(Selected, RT_BASES(Component, IUpdateSelectedHandler, ISelectHandler, IDeselectHandler, IMoveHandler,
                            ISubmitHandler, ICancelHandler));
RT_CLASS(Filter, RT_BASES(Component, ICanvasRaycastFilter));
RT_CLASS(Trigger, RT_BASES(EventTrigger));
RT_CLASS(Tool, RT_BASES(Behaviour));
RT_CLASS(OtherModule, RT_BASES(PointerInputModule));

}  // namespace ui_test
