#include <random>

#include "engine/device/Application.h"
#include "engine/device/InputFeed.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "tests/kitchen/Toys.h"
#include "tests/platform/RunningApp.h"
#include "world/simworld/quests/CentralQuestProcessor.h"
#include "world/simworld/stage/SimWorldStage.h"

namespace test {
namespace {

using namespace Kestrum::Nimbo::SimWorld;
using rt::InputFeed;
using rt::Ref;
using rt::Vector2;
using rt::Vector3;

class KitchenTest : public RunningApp, protected Toys {
 protected:
  KitchenTest() : RunningApp(Build::Logging, {"hall", "kitchen"}) {
    rt::Screen::Get().SetResolution(1280, 720);
    Enter();
  }
  ~KitchenTest() override {
    InputFeed::Reset();
    for (const std::string& error : log.Lines(rt::LogType::Error))
      // The app looks for its debug console, which is not installed here; and a blender at work lets nothing go.
      EXPECT_TRUE(Holds(error, "debug-console") || Holds(error, "父实体拒绝了本次RemoveFromParent操作")) << error;
  }

  void EnterKitchen() {
    Launch("kitchen");
    loop.Pass(4);
  }
  static Ref<SWEntity> Find(const std::string& id) {
    for (const Ref<SWEntity>& entity : GetEntities())
      if (entity->GetEntityId() == id) return entity;
    ADD_FAILURE() << "there is no " << id;
    return nullptr;
  }
  static Vector2 ScreenOf(Vector3 place) { return rt::Camera::GetMain()->WorldToScreenPoint(place).XY(); }
  static Vector2 ScreenOf(const Ref<SWEntity>& toy) {
    return ScreenOf(toy->GetTransform()->GetPosition() + Vector3(0, 0.4f, 0));
  }
  // Where a finger comes nearest to it.
  static Vector2 OnScreen(Vector2 place) { return {std::clamp(place.x, 0.f, 1279.f), std::clamp(place.y, 0.f, 719.f)}; }
  void Drag(Vector2 from, Vector2 to) {
    InputFeed::TouchDown(0, from);
    for (int step = 0; step <= 20; ++step) {
      InputFeed::TouchMove(0, rt::Lerp(from, to, float(step) / 20));
      loop.Step();
    }
    InputFeed::TouchUp(0);
    loop.Pass(0.5);
  }
  void Tap(Vector2 place) {
    InputFeed::TouchDown(0, place);
    loop.Step();
    InputFeed::TouchUp(0);
    loop.Step();
  }
};

const Vector3 kJug{4.9f, 1.7f, 0.9f}, kSpout{3.5f, 0.7f, 0.9f}, kButton{4.9f, 0.5f, 0}, kTapPlace{-5.2f, 0.7f, 1.3f},
    kHandle{-5.2f, 2.4f, 0.4f}, kPad{-0.9f, 3.5f, 2};

TEST_F(KitchenTest, FruitBecomesJuiceAndAllIsThereTheNextTime) {
  EnterKitchen();
  EXPECT_EQ(GetEntities().size(), 13u);
  const Ref<SWEntity> cup = Find("cup");
  Drag(ScreenOf(cup), ScreenOf(kTapPlace));
  Tap(ScreenOf(kHandle));
  loop.Pass(1);
  EXPECT_EQ(OrEmpty(GetProperty<RecordText>(cup, "Holds")), "water");

  Drag(ScreenOf(cup), ScreenOf(kSpout));
  Drag(ScreenOf(Find("orange")), ScreenOf(kJug));
  for (const char* fruit : {"kiwi", "strawberry"}) Drag(ScreenOf(Find(fruit)), ScreenOf(kPad));
  Tap(ScreenOf(kButton));
  loop.Pass(3);
  EXPECT_EQ(OrEmpty(GetProperty<RecordText>(cup, "Holds")), "orange-juice");
  EXPECT_TRUE(GetProperty<bool>(Find("star"), "Shines"));
  EXPECT_TRUE(Quests::QuestMan::CheckComplete("kitchen", "juice"));
  EXPECT_EQ(GetEntities().size(), 13u) << "a new fruit has come";

  const Lines before = GetInventory();
  auto count = [&](const std::string& text) {
    return std::ranges::count_if(before, [&](const std::string& line) { return Holds(line, text); });
  };
  EXPECT_EQ(count("in shelf"), 2);
  EXPECT_EQ(count("in blender 1 with 1 orange-juice"), 1);
  Launch("hall");
  EnterKitchen();
  EXPECT_EQ(GetInventory(), before);
  Exit();
  Enter();
  EnterKitchen();
  EXPECT_EQ(GetInventory(), before);
  Draw("kitchen");
}

TEST_F(KitchenTest, AToyCanBeTakenAgainWhereverItWasDropped) {
  EnterKitchen();
  const Ref<SWEntity> cup = Find("cup"), orange = Find("orange");
  for (const Ref<SWEntity>& each : GetEntities())
    if (each != cup && each != orange && Holds("cup orange kiwi strawberry", each->GetEntityId()))
      SimWorldMan::Destroy(each, true);
  auto seen = [](const Ref<SWEntity>& toy) { return ScreenOf(toy->GetComponent<rt::Collider>()->GetBounds().center); };
  int count = 0;
  for (float y = 60; y < 720; y += 75)
    for (float x = 45; x < 1280; x += 85) {
      const bool isCup = ++count % 2;
      const Ref<SWEntity>& toy = isCup ? cup : orange;
      Drag(seen(toy), {x, y});
      loop.Pass(1);
      const Vector3 place = toy->GetTransform()->GetPosition();
      InputFeed::TouchDown(0, seen(toy));
      loop.Step();
      InputFeed::TouchMove(0, {isCup ? 250.f : 1000.f, 120});
      loop.Step();
      ASSERT_EQ(OrEmpty(toy->GetEntityData()->GetCurrentState()), "Drag")
          << toy->GetEntityId() << " was dropped at " << x << ", " << y << " and cannot be taken from " << place.x
          << " " << place.y << " " << place.z;
      InputFeed::TouchUp(0);
      loop.Pass(1);
    }
}

// KESTRUM_MONKEY is for how many seconds it plays, 40 without, and KESTRUM_SEED what it does.
TEST_F(KitchenTest, AMonkeyBreaksNothing) {
  auto getSetting = [](const char* name, int other) {
    return std::getenv(name) ? std::atoi(std::getenv(name)) : other;
  };
  const double seconds = getSetting("KESTRUM_MONKEY", 40);
  std::mt19937 random(getSetting("KESTRUM_SEED", 1));
  auto pick = [&](int count) { return int(random() % count); };
  auto anywhere = [&] {
    const std::vector<Ref<SWEntity>> toys = GetEntities();
    const Vector3 places[] = {kJug, kSpout, kButton, kTapPlace, kHandle, kPad};
    switch (pick(5)) {
      case 0:
        return Vector2(float(pick(1280)), float(pick(600)));  // below the button that leads home
      case 1:
      case 2:
        return ScreenOf(places[pick(6)]);
      default:
        return toys.empty() ? Vector2() : OnScreen(ScreenOf(toys[pick(int(toys.size()))]));
    }
  };

  EnterKitchen();
  bool isDown[2] = {};
  auto letGo = [&] {
    for (int finger : {0, 1})
      if (std::exchange(isDown[finger], false)) InputFeed::TouchUp(finger);
  };
  for (double played = 0; played < seconds;) {
    const int finger = pick(2), what = pick(300);
    if (what == 0) {
      Launch("hall");
      letGo();
      loop.Pass(0.3);
      Launch("kitchen");
    } else if (what == 1) {
      Exit();
      letGo();
      Enter();
      Launch("kitchen");
    } else if (what < 5) {
      rt::Application::SetPaused(true);
      loop.Step();
      rt::Application::SetPaused(false);
    } else if (what < 60 && !isDown[0]) {
      // What it does at random seldom comes to juice.
      const std::vector<Ref<SWEntity>> toys = GetEntities();
      if (!toys.empty()) Drag(ScreenOf(toys[pick(int(toys.size()))]), ScreenOf(pick(2) ? kJug : kSpout));
      Tap(ScreenOf(kButton));
      played += 1;
    } else if (!isDown[finger]) {
      InputFeed::TouchDown(finger, anywhere());
      isDown[finger] = true;
    } else if (pick(4) == 0) {
      pick(10) ? InputFeed::TouchUp(finger) : InputFeed::TouchCancel(finger);
      isDown[finger] = false;
    } else {
      InputFeed::TouchMove(finger, anywhere());
    }
    const double pause = 0.02 + pick(10) * 0.02;
    loop.Pass(pause);
    played += pause;
  }
  letGo();
  loop.Pass(5);

  std::map<uint32_t, int> places;  // how many slots and lists each one is in
  const Ref<SimWorldStage> stage = SimWorldMan::GetCurrentStage();
  for (const Ref<SWEntity>& entity : GetEntities()) {
    places[entity->GetInstanceId()] += !stage->GetSerializer()->GetEntityData(entity).IsNull();
    if (const auto children = entity->GetEntityData()->GetChildren())
      for (const auto& [id, link] : *children) ++places[id];
    EXPECT_NE(OrEmpty(entity->GetEntityData()->GetCurrentState()), "Drag") << entity->GetEntityId();
    const Vector2 seen = ScreenOf(entity);
    EXPECT_TRUE(seen.x > 0 && seen.x < 1280 && seen.y > 0 && seen.y < 720)
        << entity->GetEntityId() << " is lost: " << testing::PrintToString(GetInventory());
  }
  for (const Ref<SWEntity>& entity : rt::SceneManager::FindComponents<SWEntity>(true))
    EXPECT_EQ(places[entity->GetInstanceId()], 1) << entity->ToString();
  EXPECT_EQ(places.size(), 13u);
  Draw("kitchen-monkey");
}

}  // namespace
}  // namespace test
