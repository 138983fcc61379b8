#include "engine/scene/content/Copy.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/ui/events/GraphicRaycaster.h"
#include "engine/ui/events/StandaloneInputModule.h"
#include "engine/ui/tests/UIFixture.h"
#include "scene-tools/scroll-panel/ItemSelectors.h"
#include "scene-tools/scroll-panel/ScrollControllers.h"
#include "scene-tools/scroll-panel/TimerSystem.h"

namespace Kestrum::Nimbo::ScrollPanel {
namespace {

using Ints = std::vector<int>;
using Pivot = ScrollPanel::ScrollPivot;
using Selection = ScrollPanel::ItemSelectionMode;
constexpr auto kUI = ScrollPanel::CoordType::UI;

// Ten items of 100 in a panel of 400 x 400 whose lower left corner is at (100, 100). It starts when a test says so.
class ScrollPanelTest : public rt::UIFixture {
 protected:
  ScrollPanelTest() {
    rt::Screen::Get().SetResolution(1366, 768);
    canvas->GetSceneObject()->AddComponent<rt::GraphicRaycaster>();
    auto events = rt::New<rt::SceneObject>("events");
    events->AddComponent<rt::EventSystem>();
    events->AddComponent<rt::StandaloneInputModule>();

    source->itemSize = 100;
    source->templatePrefab = rt::New<rt::SceneObject>("item");
    source->templatePrefab->AddComponent<rt::UIImage>();
    object = AddImage("list", {100, 100, 400, 400})->GetSceneObject();
    object->SetActive(false);
    panel = object->AddComponent<ScrollPanel>();
    auto container = rt::New<rt::SceneObject>("container");
    container->GetTransform()->SetParent(object->GetTransform(), false);
    panel->container = &rt::RectTransform::Of(*container);
    panel->container->SetSizeDelta({});
    panel->scrollDataSourceObject = source;
    panel->OnItemSelect.Add([this](const rt::Ref<ScrollPanelItem>& item) { picked.push_back(item->GetDataIndex()); });
    drag = object->AddComponent<ScrollPanelMouseController>();
    glider = object->AddComponent<ScrollPanelGlideController>();
    object->AddComponent<ScrollPanelElasticBackController>();
    object->AddComponent<ScrollAdapter>()->SetScrollData(
        [this] { return length; },
        [](const rt::Ref<rt::SceneObject>& item, int index) { item->SetTag(std::to_string(index)); });
  }

  void Start(std::optional<float> value = {}) {
    panel->initScrollVal = value;
    object->SetActive(true);
    loop.Step();
    loop.Step();
  }
  float Value() const { return panel->GetCurrentScrollVal(); }
  void Jump(float value) { panel->container->SetAnchoredPosition({value, 0}); }
  // What the source has written on the active items.
  Ints Shown() const {
    Ints shown;
    for (auto& child : panel->container->GetChildren()) {
      if (child->GetSceneObject()->GetActiveSelf()) shown.push_back(std::stoi(child->GetSceneObject()->GetTag()));
    }
    return shown;
  }
  void Press(rt::Vector2 place) {
    rt::InputFeed::TouchDown(0, finger = place);
    loop.Step();
  }
  // The step that begins a drag does not move the list.
  void Slide(rt::Vector2 step, int frames = 1) {
    while (frames-- > 0) {
      rt::InputFeed::TouchMove(0, finger += step);
      loop.Step();
    }
  }
  void Lift() {
    rt::InputFeed::TouchUp(0);
    loop.Step();
  }
  void Swipe(rt::Vector2 from, rt::Vector2 step, int frames) {
    Press(from);
    Slide(step, frames);
    Lift();
  }

  rt::Ref<ScrollDataSource> source = rt::DataAsset::Create<ScrollDataSource>();
  rt::Ref<rt::SceneObject> object;
  rt::Ref<ScrollPanel> panel;
  rt::Ref<ScrollPanelMouseController> drag;
  rt::Ref<ScrollPanelGlideController> glider;
  rt::Vector2 finger;
  int length = 10;
  Ints picked;
};

TEST_F(ScrollPanelTest, AFlungListRecyclesGlidesSnapsAndSpringsBack) {
  panel->SetDoSnapPosition(true);
  Start();
  const auto items = panel->container->GetChildren();
  EXPECT_EQ(Shown(), (Ints{0, 1, 2, 3, 4}));

  // A mean move of 20 flings it by 203, from -90 to the snap position -300.
  Press({450, 300});
  Slide({-30, 0}, 4);
  EXPECT_FLOAT_EQ(Value(), -90);
  Lift();
  for (float step = 30; step > 0.01f;) {
    const float before = Value();
    loop.Step();
    ASSERT_LT(before - Value(), step);
    step = before - Value();
  }
  loop.Pass(0.5);
  EXPECT_FLOAT_EQ(Value(), -300);
  EXPECT_EQ(Shown(), (Ints{3, 4, 5, 6, 7}));
  EXPECT_NEAR(items[0]->GetPosition().x, 150, 0.01);

  Swipe({480, 300}, {-90, 0}, 3);
  float farthest = 0;
  for (int frame = 0; frame < 200; ++frame) {
    loop.Step();
    farthest = std::min(farthest, Value());
  }
  EXPECT_LT(farthest, -620);
  EXPECT_GE(farthest, -680);
  EXPECT_NEAR(Value(), -600, 0.011);
  EXPECT_EQ(Shown(), (Ints{6, 7, 8, 9}));
  EXPECT_EQ(panel->container->GetChildren(), items);
  EXPECT_EQ(panel->GetScrollManager().GetCurrentControllerCount(), 0);
  EXPECT_EQ(picked, Ints());
}

TEST_F(ScrollPanelTest, APullPastTheEndIsDampedAndReturnsAlsoWhenTheDragIsCutOff) {
  Start();
  Press({150, 300});
  Slide({20, 0}, 3);
  EXPECT_FLOAT_EQ(Value(), 30);  // 20, and then half of 20 at a quarter of the stretch
  EXPECT_EQ(Shown(), (Ints{0, 1, 2, 3}));
  drag->SetEnabled(false);
  for (float expected : {24.0f, 19.2f}) {
    loop.Step();
    EXPECT_FLOAT_EQ(Value(), expected);
  }
  drag->SetEnabled(true);
  panel->SetDoSnapPosition(true);
  Jump(-200);
  Press({150, 300});
  Slide({20, 0}, 3);
  object->SetActive(false), Lift(), object->SetActive(true);
  loop.Pass(1.1);
  EXPECT_FLOAT_EQ(Value(), -200) << "back at an item";
}

TEST_F(ScrollPanelTest, OfTwoFingersTheLaterOneMovesTheList) {
  Start(-300);
  Press({450, 300});
  Slide({-20, 0}, 2);
  rt::InputFeed::TouchDown(1, {250, 300});
  loop.Step();
  for (float x : {230, 210, 190}) {
    rt::InputFeed::TouchMove(1, {x, 300});
    Slide({-1, 0});
  }
  Lift();
  loop.Pass(0.2);
  EXPECT_FLOAT_EQ(Value(), -361);
  rt::InputFeed::TouchUp(1);
  loop.Step();
  EXPECT_EQ(panel->GetScrollManager().GetCurrentControllerCount(), 0);
}

TEST_F(ScrollPanelTest, AGlideByAWorldLengthDoesNotDependOnWhereTheListStands) {
  object->GetTransform()->SetLocalScale({2, 2, 2});
  Start(-100);
  glider->Glide(ScrollPanel::CoordType::World, -300, 0.1f);
  loop.Pass(0.2);
  EXPECT_FLOAT_EQ(Value(), -250);
}

TEST_F(ScrollPanelTest, AVerticalListWithoutStretchStopsAtItsEndsAndIgnoresOtherDrags) {
  panel->SetScrollModeValue(ScrollPanel::ScrollMode::Vertical);
  panel->SetElasticRange(-1);
  Start(550);
  EXPECT_NEAR(panel->container->GetChild(0)->GetPosition().y, 500, 0.01);
  Swipe({300, 200}, {20, 20}, 3);
  EXPECT_EQ(Value(), 550);
  Swipe({300, 200}, {0, 40}, 4);
  loop.Pass(0.1);
  EXPECT_EQ(Value(), 600);

  panel->SetHardLimitScrollRange(true);
  Swipe({300, 400}, {0, -40}, 4);
  EXPECT_EQ(Value(), 600);
  EXPECT_EQ(log.Lines(), std::vector<std::string>{"please turn ScrollPanel.HardLimitScrollRange to false!"});
  log.Clear();
  length = 6;
  loop.Step();
  EXPECT_EQ(Value(), 200);
  EXPECT_EQ(Shown(), (Ints{2, 3, 4, 5}));
}

TEST_F(ScrollPanelTest, AnInfiniteListWrapsInBothOrdersAndSurvivesHavingNoData) {
  panel->SetIsInfiniteScroll(true);
  Start(50);
  EXPECT_EQ(Shown(), (Ints{9, 0, 1, 2, 3}));
  panel->SetDataArrangeModeValue(ScrollPanel::DataArrangeMode::Descend);
  EXPECT_EQ(Shown(), (Ints{0, 9, 8, 7, 6}));
  length = 0;
  loop.Step();
  EXPECT_EQ(Shown(), Ints());
  EXPECT_EQ(panel->GetItemIndex(), 0);
  source->itemSize = 0;
  Swipe({450, 300}, {-30, 0}, 4);
  loop.Pass(0.1);
  EXPECT_EQ(Value(), -40);
}

TEST_F(ScrollPanelTest, ThePivotDecidesTheIndexAndTheSnapPositions) {
  length = 9;
  panel->SetScrollPivotValue(Pivot::Center);
  Start();
  EXPECT_EQ(Value(), -250);
  struct Case {
    Pivot pivot;
    float value;
    int index;
    float snapped;
  };
  for (auto [pivot, value, index, snapped] : {Case{Pivot::TopOrLeft, -249, 2, -200},
                                              {Pivot::TopOrLeft, -250, 3, -200},
                                              {Pivot::TopOrLeft, -350, 4, -400},
                                              {Pivot::TopOrLeft, 30, 0, 30},
                                              {Pivot::Center, -240, 4, -250},
                                              {Pivot::Center, -310, 5, -350},
                                              {Pivot::BottomOrRight, -480, 8, -500}}) {
    panel->SetScrollPivotValue(pivot);
    Jump(value);
    EXPECT_EQ(panel->GetItemIndex(), index) << value;
    EXPECT_EQ(panel->GetSnappedUIValue(value), snapped) << value;
  }
}

TEST_F(ScrollPanelTest, ACarouselRestsWithAnItemInTheMiddleAndKnowsIt) {
  rt::RectTransform::Of(*object).SetSizeDelta({300, 400});
  panel->SetScrollPivotValue(Pivot::Center);
  panel->SetDoSnapPosition(true);
  Start();
  for (auto order : {ScrollPanel::DataArrangeMode::Ascend, ScrollPanel::DataArrangeMode::Descend}) {
    panel->SetDataArrangeModeValue(order);
    for (length = 4; length < 10; ++length) {
      loop.Pass(1.1);
      glider->GlideTo(kUI, -70, 0), loop.Step();
      std::string middle;
      for (const auto& item : panel->container->GetChildren())
        if (std::abs(item->GetPosition().x - 250) < 1) middle = item->GetSceneObject()->GetTag();
      EXPECT_EQ(std::to_string(panel->GetItemIndex()), middle) << length;
    }
  }
}

TEST_F(ScrollPanelTest, AListFollowsItsFingerWhereverTheCanvasCameraLooks) {
  const auto camera = rt::New<rt::SceneObject>()->AddComponent<rt::Camera>();
  camera->GetTransform()->SetEulerAngles({0, 60, 0});
  canvas->SetMode(rt::CanvasMode::Camera);
  canvas->SetWorldCamera(camera);
  rt::Canvas::PlaceCanvases();
  Start();
  Press({450, 300});
  Slide({-50, 0}, 3);
  EXPECT_NEAR(Value(), -100, 0.1);
}

TEST_F(ScrollPanelTest, AListFollowsItsFingerAlsoWhenItIsTurned) {
  rt::RectTransform::Of(*object).SetAnchoredPosition({500, 100});
  object->GetTransform()->SetLocalEulerAngles({0, 0, 90});
  Start();
  Swipe({300, 300}, {-20, 0}, 3);
  EXPECT_EQ(Value(), 0) << "this is across";
  Press({300, 450});
  Slide({0, -50}, 3);
  EXPECT_NEAR(Value(), -100, 0.1);
}

TEST_F(ScrollPanelTest, AListThatStandsAtTheRightSnapsToWholeItemsThere) {
  rt::RectTransform::Of(*object).SetSizeDelta({430, 400});
  panel->SetScrollPivotValue(Pivot::BottomOrRight);
  Start();
  EXPECT_FLOAT_EQ(Value(), -570);
  EXPECT_FLOAT_EQ(panel->GetSnappedUIValue(-570), -570);
  EXPECT_FLOAT_EQ(panel->GetSnappedUIValue(-250), -270);
  panel->SetScrollPivotValue(Pivot::TopOrLeft);
  EXPECT_FLOAT_EQ(panel->GetSnappedUIValue(-560), -570) << "the end, not an item beyond it";
}

TEST_F(ScrollPanelTest, ControlGoesByPriorityUnlessARuleJoinsTwo) {
  auto custom = object->AddComponent<CustomControllerBase>();
  custom->priority = 100;
  Start();
  ScrollContrllerManager& manager = panel->GetScrollManager();
  EXPECT_TRUE(manager.TryTakeControll(glider));
  EXPECT_TRUE(manager.TryTakeControll(custom));
  panel->SetScrollValue(glider, -70, kUI);
  custom->customUpdate = [&] { panel->MoveScrollValue(custom, -5, kUI); };
  loop.Step();
  panel->SetScrollValue(custom, NAN, kUI);
  EXPECT_EQ(Value(), -5);

  EXPECT_TRUE(manager.TryTakeControll(drag));
  EXPECT_FALSE(manager.TryTakeControll(custom));
  manager.CompatibleRules.push_back({&custom->GetType(), &drag->GetType()});
  EXPECT_TRUE(manager.TryTakeControll(custom));
  EXPECT_EQ(manager.GetCurrentControllerCount(), 2);
  EXPECT_FALSE(manager.TryTakeControll(glider));
  rt::DestroyImmediate(drag);
  EXPECT_TRUE(manager.TryTakeControll(glider));
}

TEST_F(ScrollPanelTest, PagesTurnAFingerHoldsThemAndAShowOffComesHome) {
  auto pages = object->AddComponent<ScrollPanelPageFlipController>();
  Start();
  pages->Move(-1);
  loop.Pass(0.5);
  Press({300, 450});
  loop.Pass(1);
  EXPECT_NEAR(Value(), -375, 0.1);
  Lift();
  loop.Pass(0.6);
  EXPECT_EQ(Value(), -400);

  pages->turnDuration = 0;
  pages->Move(1), loop.Step();
  EXPECT_EQ(Value(), 0);
  pages->Move(-1), loop.Step();
  EXPECT_EQ(Value(), -400);

  Jump(-399.9f);  // as a list rests that a finger has pulled
  pages->ShowOffDefault();
  loop.Pass(0.1);
  pages->ShowOffDefault();
  loop.Pass(0.8);
  EXPECT_EQ(Value(), 0);
  loop.Pass(1.3);
  EXPECT_NEAR(Value(), -400, 0.2);
}

TEST_F(ScrollPanelTest, TwoQuickTapsTurnTwoPagesAndAHintLeavesTheListWhereAFingerPutsIt) {
  length = 30;
  auto pages = object->AddComponent<ScrollPanelPageFlipController>();
  Start();
  rt::Time::SetTimeScale(0);  // a menu may pause the game
  pages->Move(-1);
  loop.Pass(0.1);
  pages->Move(-1);
  loop.Pass(2);
  EXPECT_FLOAT_EQ(Value(), -800);
  rt::Time::SetTimeScale(1);

  pages->ShowOff(0.5f, 1, 0.5f, false);
  loop.Pass(0.7);
  EXPECT_EQ(Value(), 0);
  Press({450, 300});
  Slide({-100, 0}, 4);
  loop.Pass(0.2);
  Lift();
  loop.Pass(3);
  EXPECT_FLOAT_EQ(Value(), -300);
}

TEST_F(ScrollPanelTest, AListFollowsItsFingerAtAnySpeedAndWhateverAnotherTouches) {
  panel->SetElasticRange(0.05f);
  Start(-400);
  Press({150, 300});
  rt::InputFeed::TouchDown(1, {250, 150});
  Slide({20, 0});
  Slide({100, 0});
  EXPECT_FLOAT_EQ(Value(), -300);
  Slide({-100, 0});
  EXPECT_FLOAT_EQ(Value(), -400);
}

TEST_F(ScrollPanelTest, DataThatComesLateOrGetsShorterIsShown) {
  auto adapter = object->GetComponent<ScrollAdapter>();
  adapter->SetScrollData(nullptr, nullptr);
  panel->SetElasticRange(0);
  Start();
  auto fill = [](const rt::Ref<rt::SceneObject>& item, int index) { item->SetTag(std::to_string(index + 50)); };
  adapter->SetScrollData([] { return 1; }, fill);
  EXPECT_EQ(Shown(), Ints{50});
  adapter->SetScrollData([this] { return length; }, fill);
  Jump(-600);
  length = 3;
  loop.Step();
  EXPECT_EQ(Shown(), (Ints{50, 51, 52}));
}

TEST_F(ScrollPanelTest, AListFollowsItsViewThatALayoutOrAnotherScreenChanges) {
  rt::RectTransform& view = rt::RectTransform::Of(*object);
  source->templatePrefab->GetTransform()->SetParent(panel->container, false);  // which the list clears at its start
  view.SetSizeDelta({0, 400});
  Start();
  view.SetSizeDelta({400, 400});
  loop.Step();
  EXPECT_EQ(Shown(), (Ints{0, 1, 2, 3, 4}));
  view.SetSizeDelta({200, 400});
  Jump(-850);
  loop.Pass(1);
  EXPECT_NEAR(Value(), -800, 0.011) << "the last two are in view";
}

TEST_F(ScrollPanelTest, AListThatSnapsFindsAnItemAlsoWhenItsDataHasChanged) {
  panel->SetDoSnapPosition(true);
  Start(-600);
  Press({450, 300});
  Slide({-30, 0}, 3);
  EXPECT_LT(Value(), -630);
  object->SetActive(false), Lift();
  length = 20;
  object->SetActive(true);
  loop.Pass(2);
  EXPECT_FLOAT_EQ(Value(), -600) << "which was the end";
  source->itemSize = 130;
  loop.Pass(2);
  EXPECT_FLOAT_EQ(Value(), -650);
}

TEST_F(ScrollPanelTest, ListsOfOneTemplateShowTheirOwnData) {
  const auto first = rt::Copy(object);
  Start();
  first->SetActive(true);
  const auto name = [](const rt::Ref<rt::SceneObject>& item, int index) { item->SetTag(std::to_string(index + 50)); };
  first->GetComponent<ScrollAdapter>()->SetScrollData([] { return 2; }, name);
  loop.Step();
  EXPECT_EQ(Shown(), (Ints{0, 1, 2, 3, 4}));
  panel = first->GetComponent<ScrollPanel>();
  EXPECT_EQ(Shown(), (Ints{50, 51}));
}

TEST_F(ScrollPanelTest, ItemsArePickedOnceByATapOrByAPullAcross) {
  Start(-200);
  panel->ChangeItemSelectionMode(Selection::Click);
  Swipe({250, 300}, {0, 4}, 1);
  Swipe({350, 300}, {0, 6}, 1);
  Swipe({350, 352}, {0, -4}, 1);  // from just above the items
  EXPECT_EQ(picked, Ints{3});

  panel->ChangeItemSelectionMode<ScrollPanelItemSelectorDrag>();
  Swipe({150, 300}, {}, 0);
  Swipe({150, 420}, {0, 20}, 2);
  Swipe({450, 300}, {0, 20}, 2);
  EXPECT_EQ(Value(), -200);
  Swipe({350, 300}, {-20, 0}, 2);
  EXPECT_EQ(picked, (Ints{3, 5}));

  EXPECT_THROW(panel->ChangeItemSelectionMode(Selection::Custom), rt::InvalidOperationException);
  panel->ChangeItemSelectionMode<ScrollPanelItemSelectorCustom>();
  object->GetComponent<ScrollPanelItemSelectorCustom>()->FireSelectEvent(
      object->GetComponentInChildren<ScrollPanelItem>());
  EXPECT_EQ(picked.size(), 3u);
  loop.Step();
  const auto copy = rt::Copy(panel);
  loop.Step();
  copy->OnItemSelect.Add([this](const auto&) { picked.clear(); });
  copy->GetComponent<ScrollPanelItemSelectorCustom>()->FireSelectEvent(copy->GetComponentInChildren<ScrollPanelItem>());
  EXPECT_TRUE(picked.empty());
  EXPECT_EQ(panel->GetItemSelectionModeValue(), Selection::Custom);
}

// Two hands play with the list: each touch is a finger and its x, or nothing for its lift.
TEST_F(ScrollPanelTest, OfTwoFingersTheLaterOnePicks) {
  using Touches = std::vector<std::pair<int, float>>;
  Start();
  for (const auto& [touches, expected] :
       std::vector<std::pair<Touches, Ints>>{{{{0, 150}, {1, 350}, {0, 0}, {1, 0}}, {2}},
                                             {{{0, 150}, {1, 350}, {1, 0}, {0, 0}}, {2}},
                                             {{{0, 150}, {1, 350}, {0, 0}, {0, 250}, {1, 0}, {0, 0}}, {1}}}) {
    for (const auto& [finger, x] : touches) {
      x > 0 ? rt::InputFeed::TouchDown(finger, {x, 300}) : rt::InputFeed::TouchUp(finger);
      loop.Step();
    }
    EXPECT_EQ(std::exchange(picked, {}), expected);
  }

  Press({450, 300});
  length = 2, loop.Step();
  Lift();
  EXPECT_EQ(picked, Ints()) << "the entry has gone under the finger";
  length = 10, loop.Step();
  Press({150, 300});
  glider->GlideTo(kUI, -500, 0.1f), loop.Pass(0.2);
  Lift();
  EXPECT_EQ(picked, Ints()) << "the list has moved on under the finger";
  Jump(0), loop.Step();

  panel->ChangeItemSelectionMode<ScrollPanelItemSelectorDrag>();
  rt::InputFeed::TouchDown(1, {250, 300}), loop.Step();
  Press({150, 300});
  for (float y : {320, 340}) rt::InputFeed::TouchMove(1, {250, y}), loop.Step();
  rt::InputFeed::TouchUp(1), Slide({0, 20}, 2), Lift();
  EXPECT_EQ(picked, Ints{0}) << "and not twice";
}

TEST_F(ScrollPanelTest, AnItemSizeOfZeroIsAnError) {
  source->itemSize = 0;
  Start();
  Swipe({450, 300}, {-30, 0}, 4);
  EXPECT_EQ(Value(), 0);
  EXPECT_EQ(log.Lines(rt::LogType::Error).size(), 1u);
  log.Clear();
}

TEST_F(ScrollPanelTest, AnItemThatCannotBeFilledLeavesTheOthersUsable) {
  auto fill = [](const rt::Ref<rt::SceneObject>& item, int index) {
    if (index == 1) throw rt::Exception("no picture");
    item->SetTag(std::to_string(index));
  };
  object->GetComponent<ScrollAdapter>()->SetScrollData([] { return 10; }, fill);
  Start();
  Swipe({350, 300}, {}, 0);
  EXPECT_EQ(picked, Ints{2});
  Jump(-200), loop.Step();
  EXPECT_EQ(Shown(), (Ints{2, 3, 4, 5, 6}));
  EXPECT_FALSE(log.Lines(rt::LogType::Exception).empty());
  log.Clear();
}

TEST_F(ScrollPanelTest, FillingAnItemMayDestroyTheList) {
  Start();
  int calls = 0;
  panel->SetScrollData([] { return 10; },
                       [&](const rt::Ref<rt::SceneObject>&, int) {
                         ++calls;
                         rt::DestroyImmediate(object);
                       });
  EXPECT_EQ(calls, 1);
}

using TimerTest = rt::UIFixture;

TEST_F(TimerTest, AnIntervalCatchesUpAndAListenerMayStopOrResetIt) {
  auto timer = rt::New<SimpleTimer>(SimpleTimerMode::Interval);
  Ints counts;
  timer->OnTrigger.Add([&](int count) {
    counts.push_back(count);
    if (count == 5 || count == 6) timer->Stop(count == 6);
  });
  timer->Start(-0.1f);
  EXPECT_THROW(timer->Start(1), rt::InvalidOperationException);
  timer->Update(0.35f);
  EXPECT_EQ(counts, (Ints{1, 2, 3}));
  EXPECT_NEAR(timer->GetProgress(), 0.5, 1e-4);
  timer->Update(10);
  EXPECT_EQ(counts, (Ints{1, 2, 3, 4, 5}));
  timer->Start(0.1f);
  timer->Update(10);
  EXPECT_EQ(counts.size(), 6u);
}

TEST_F(TimerTest, ATimeoutCanBeStartedAnewByItsListener) {
  int calls = 0;
  TimerSystem::Timer timer;
  timer = TimerSystem::Timeout(0.1f, [&] {
    if (++calls < 3) timer->Start(0.1f);
  });
  loop.Pass(0.15);
  EXPECT_EQ(calls, 1);
  loop.Pass(1);
  EXPECT_EQ(calls, 3);
}

TEST_F(TimerTest, TimersEndWithTheirTimeTheirObjectOrTheirScene) {
  auto owner = rt::New<rt::SceneObject>("owner"), keeper = rt::New<rt::SceneObject>("keeper");
  rt::SceneManager::KeepAcrossLoads(keeper);
  auto once = TimerSystem::Timeout(0.1f, [] { throw rt::Exception("late"); });
  auto owned = TimerSystem::Interval(owner, 0.25f, nullptr);
  auto general = TimerSystem::FrameLoop([] {});
  auto kept = TimerSystem::FixedFrameLoop([] {}, keeper);
  loop.Pass(0.3);
  EXPECT_TRUE(once->GetCompleted());
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);
  log.Clear();
  rt::DestroyImmediate(owner);
  loop.Pass(0.3);
  EXPECT_EQ(owned->GetTriggerTimes(), 1);

  rt::SceneManager::LoadScene("__Empty__");
  const int steps = kept->GetTriggerTimes();
  auto fresh = TimerSystem::FrameLoop([] {});
  loop.Pass(0.1);
  EXPECT_EQ(general->GetTriggerTimes(), 36);
  EXPECT_EQ(fresh->GetTriggerTimes(), 6);
  EXPECT_GT(kept->GetTriggerTimes(), steps);
}

TEST_F(TimerTest, AListenerMayRemoveAndAddTimers) {
  auto owner = rt::New<rt::SceneObject>("owner");
  std::string calls;
  TimerSystem::FrameLoop([&] { calls += "a"; });
  TimerSystem::FrameLoop(owner, [&] { calls += "b"; });
  TimerSystem::FrameLoop(owner, [&] { calls += "c"; });
  TimerSystem::Timer remover = TimerSystem::FrameLoop([&] {
    calls += "d";
    TimerSystem::RemoveTimer(owner);
    TimerSystem::RemoveTimer(remover);
    TimerSystem::FrameLoop([&] { calls += "e"; });
  });
  loop.Step();
  loop.Step();
  EXPECT_EQ(calls, "daea");
}

}  // namespace
}  // namespace Kestrum::Nimbo::ScrollPanel
