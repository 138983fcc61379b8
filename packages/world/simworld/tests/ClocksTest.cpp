#include <random>

#include "engine/scene/SceneManager.h"
#include "tests/support/Allocations.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"
#include "world/simworld/entity/mono-events/MonoEventHandlers.h"
#include "world/simworld/entity/mono-events/MonoEventsExtensions.h"
#include "world/simworld/time-zone/TimeZoneMan.h"

namespace Kestrum::Nimbo::SimWorld {
namespace {

using rt::New;
using rt::Ref;

class SimWorldClocks : public testing::Test {
 protected:
  ~SimWorldClocks() override {
    clocks->Dispose();
    rt::SceneManager::Reset();
  }
  Ref<TimeZoneMember> Place(const char* zone = TimeZoneNames::Game) {
    auto member = New<TimeZoneMember>();
    clocks->SwitchTimeZone(member, zone);
    return member;
  }
  // Runs equal passes and returns the numbers of those in which the counter went up.
  std::vector<int> FindPasses(const int& counter, double delta, int passes) {
    std::vector<int> found;
    for (int pass = 1, before = counter; pass <= passes; ++pass, before = counter) {
      loop.Step(delta);
      if (counter != before) found.push_back(pass);
    }
    return found;
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  Ref<rt::SceneObject> root = New<rt::SceneObject>("SimWorld");
  Ref<TimeZoneMan> clocks = New<TimeZoneMan>(root);
  int fired = 0;
  rt::Action<> fire = [this] { ++fired; };
};

TEST_F(SimWorldClocks, TimersGoByTheScaledTimeOfTheirZone) {
  struct Case {
    float zoneScale, memberScale, interval;
    int cycles;
    bool unscaled;
    double delta;
    std::vector<int> passes;
  };
  const Case cases[] = {
      {0.5f, 1, 1, 1, false, 0.125, {16}},
      {0.5f, 2, 1, 1, false, 0.125, {8}},
      {0, 1, 1, 1, false, 0.125, {}},
      {0, 1, 1, 1, true, 0.125, {8}},
      {1, 1, 0.375f, -1, false, 0.25, {2, 3, 5, 6, 8, 9, 11, 12, 14, 15, 17, 18, 20}},
      {1, 1, 0.25f, 3, false, 0.125, {2, 4, 6}},
      // Shorter than a pass: once in each.
      {1, 1, 0.0625f, 4, false, 0.25, {1, 2, 3, 4}},
  };
  for (const Case& c : cases) {
    const auto member = Place();
    clocks->GetTimeZone(TimeZoneNames::Game)->SetTimeScale(c.zoneScale);
    member->SetTimeScale(c.memberScale);
    EXPECT_NE(member->AddLoop(c.interval, c.cycles, fire, c.unscaled), 0);
    EXPECT_EQ(FindPasses(fired, c.delta, 20), c.passes) << c.interval << " at " << c.zoneScale;
    member->Dispose();
  }
}

TEST_F(SimWorldClocks, AnIntervalGoesOnAfterALongPause) {
  Place()->AddInterval(1, fire, true);
  loop.Step(3600);
  EXPECT_EQ(fired, 1);
  EXPECT_EQ(FindPasses(fired, 0.25, 8), (std::vector<int>{4, 8}));
}

TEST_F(SimWorldClocks, APausedZoneStandsStill) {
  const auto member = Place();
  const auto inner = New<TimeZoneMember>();
  member->AddChild(inner);
  int updates = 0;
  std::vector<bool> heard;
  inner->GetOnUpdate()->AddListener([&](TimeSession) { ++updates; });
  inner->GetOnPauseStateChanged()->AddListener([&](bool paused) { heard.push_back(paused); });
  inner->AddTimeout(0.5, fire, true);
  loop.Step(0.25);
  clocks->TrySetPause(TimeZoneNames::Game, true);
  clocks->TrySetPause("Nowhere", true);
  for (int i = 0; i < 5; ++i) loop.Step(0.25);
  EXPECT_EQ(updates, 1);
  EXPECT_EQ(fired, 0);
  // What comes into a paused zone is paused too.
  EXPECT_TRUE(Place()->GetPaused());
  clocks->TrySetPause(TimeZoneNames::Game, false);
  loop.Step(0.25);
  EXPECT_EQ(updates, 2);
  EXPECT_EQ(fired, 1);
  EXPECT_EQ(heard, (std::vector<bool>{true, false}));

  // Whoever takes a pause back at once leaves nobody in the belief that it lasts.
  heard.clear();
  const auto zone = clocks->GetTimeZone(TimeZoneNames::Game);
  zone->GetOnPauseStateChanged()->AddListener([&](bool) { zone->SetPauseState(false); });
  zone->GetOnPauseStateChanged()->AddListener([&](bool paused) { heard.push_back(paused); });
  zone->SetPauseState(true);
  EXPECT_EQ(heard, (std::vector<bool>{true, false}));
  EXPECT_FALSE(inner->GetPaused());
}

TEST_F(SimWorldClocks, EventsCarryTheTimeOfTheirCall) {
  const auto member = Place();
  clocks->GetTimeZone(TimeZoneNames::Game)->SetTimeScale(0.5);
  member->SetTimeScale(4);
  rt::Time::SetTimeScale(0.5);
  std::vector<std::pair<char, TimeSession>> heard;
  member->GetOnUpdate()->AddListener([&](TimeSession time) { heard.push_back({'u', time}); });
  member->GetOnFixedUpdate()->AddListener([&](TimeSession time) { heard.push_back({'f', time}); });
  member->GetOnLateUpdate()->AddListener([&](TimeSession time) { heard.push_back({'l', time}); });
  rt::Time::SetPhysicsStep(0.125);
  loop.Step(0.25);
  const TimeSession frame(0.5, 4, 0.25, 0.25);
  ASSERT_EQ(heard.size(), 3u);
  EXPECT_EQ(heard[0].first, 'f');
  EXPECT_EQ(heard[0].second.GetDeltaTime(), 0.25f);
  EXPECT_EQ(heard[1], std::pair('u', frame));
  EXPECT_EQ(heard[2], std::pair('l', frame));
}

TEST_F(SimWorldClocks, ZonesAreFoundByNameAndMembersMoveBetweenThem) {
  const auto member = Place();
  int updates = 0;
  member->GetOnUpdate()->AddListener([&](TimeSession) { ++updates; });
  clocks->TrySetPause(TimeZoneNames::Game, true);
  clocks->SwitchTimeZone(member, TimeZoneNames::RealWorld);
  EXPECT_EQ(member->GetName(), "RealWorld");
  loop.Step();
  EXPECT_EQ(updates, 1);

  EXPECT_THROW(clocks->GetTimeZone("Dream"), rt::ArgumentException);
  TimeZoneNames::AddCustomNames(std::vector<std::string>{"Dream", "Dream"});
  EXPECT_EQ(TimeZoneNames::GetAvailableNames(), (std::vector<std::string>{"Game", "RealWorld", "Dream"}));
  EXPECT_THROW(clocks->SwitchTimeZone(member, "Dream"), rt::ArgumentException);
  clocks->SwitchParent(member, clocks->GetTimeZone("Dream"));
  clocks->SwitchTimeZone(member, "Dream");
  EXPECT_EQ(member->GetName(), "Dream");
  for (const auto& [name, fixed] : {std::pair("Dream", "Dream"), {"dream", "Game"}, {"", "Game"}})
    EXPECT_EQ(TimeZoneNames::FixErrorName(name, TimeZoneNames::Game), fixed);

  const auto below = New<TimeZoneMember>();
  member->AddChild(below);
  EXPECT_THROW(below->AddChild(member), rt::ArgumentException);
  EXPECT_THROW(below->AddChild(below), rt::ArgumentException);
  EXPECT_THROW(member->AddChild(nullptr), rt::ArgumentNullException);
  EXPECT_THROW(member->Update(TimeZoneUpdateType(3), {}), rt::ArgumentOutOfRangeException);
}

TEST_F(SimWorldClocks, TimersMayBeChangedByTimers) {
  const auto member = Place();
  std::string heard;
  int second = 0;
  member->AddInterval(0.25, [&] {
    heard += 'a';
    member->RemoveTimer(second);  // still advanced in this pass
    member->AddTimeout(0.25, [&] { heard += 'c'; });
    if (heard.size() == 1) throw rt::Exception("a timer's own trouble");
  });
  second = member->AddInterval(0.25, [&] { heard += 'b'; });
  for (int i = 0; i < 3; ++i) {
    loop.Step(0.25);
    heard += ' ';
  }
  EXPECT_EQ(heard, "ab ac ac ");
  EXPECT_TRUE(log.Contains("a timer's own trouble"));
  EXPECT_THROW(member->AddTimeout(0, fire), rt::ArgumentOutOfRangeException);
  EXPECT_THROW(member->AddLoop(1, 0, fire), rt::ArgumentOutOfRangeException);
  member->Dispose();
}

TEST_F(SimWorldClocks, AMemberMayBeDisposedByItsOwnCallbacks) {
  int destroyed = 0;
  const auto neighbour = Place();
  neighbour->AddInterval(0.25, fire);
  const auto first = Place();
  first->GetOnDestroy()->AddListener([&] { ++destroyed; });
  first->GetOnUpdate()->AddListener([&](TimeSession) { first->Dispose(); });
  first->AddTimeout(0.25, [] { FAIL(); });
  const auto second = Place();
  second->GetOnDestroy()->AddListener([&] { ++destroyed; });
  second->AddTimeout(0.25, [&] {
    second->Dispose();
    second->Dispose();
    EXPECT_TRUE(second->GetDestroyed());
    EXPECT_EQ(destroyed, 1);
  });
  second->AddTimeout(0.25, [] { FAIL(); });
  const auto last = Place();
  last->AddInterval(0.25, fire);
  loop.Step(0.25);
  EXPECT_EQ(destroyed, 2);
  EXPECT_TRUE(log.Contains("somebody is trying to dispose me in the update method!"));
  loop.Step(0.25);
  EXPECT_EQ(fired, 4);
  // A disposed clock stays out, and takes nothing in.
  clocks->SwitchTimeZone(second, TimeZoneNames::Game);
  EXPECT_EQ(second->AddTimeout(0.1f, [] { FAIL(); }), 0);
  loop.Step(0.25);
  EXPECT_TRUE(second->GetParent().IsNull());
}

// Listeners do to other clocks whatever can be done, in the middle of passes. After each such pass a quiet one must
// visit exactly those that are placed, once.
TEST_F(SimWorldClocks, TheTreeMayBeChangedFromWithinItsPasses) {
  std::mt19937 random(GTEST_FLAG_GET(random_seed));
  std::vector<Ref<TimeZoneMember>> members;
  std::map<uint32_t, int> visits;
  bool isQuiet = false;
  int budget = 0;
  auto pick = [&] { return members[random() % members.size()]; };
  std::function<void()> add = [&] {
    auto member = New<TimeZoneMember>();
    members.push_back(member);
    member->GetOnUpdate()->AddListener([&, id = member->GetId()](TimeSession) {
      ++visits[id];
      if (isQuiet || --budget < 0) return;
      switch (random() % 8) {
        case 0:
          return add();
        case 1:
          return pick()->Dispose();
        case 2:
          return clocks->SwitchTimeZone(pick(), random() % 2 ? "Game" : "RealWorld");
        case 3:
          return rt::Guarded([&] { pick()->AddChild(pick()); });  // refuses circles
        case 4:
          return pick()->SetPauseState(random() % 2);
        case 5:
          return clocks->TrySetPause("Game", random() % 2);
        case 6:
          pick()->AddTimeout(0.01f, [&] { pick()->Dispose(); });
          return;
        default:
          if (const auto parent = pick()->GetParent(); !parent.IsNull()) parent->RemoveChild(pick());
      }
    });
    clocks->SwitchTimeZone(member, "Game");
  };
  for (int round = 0; round < 300; ++round) {
    while (members.size() < 20) add();
    budget = 10;
    isQuiet = false;
    loop.Step();
    for (const char* name : {"Game", "RealWorld"}) clocks->TrySetPause(name, true), clocks->TrySetPause(name, false);
    isQuiet = true;
    loop.Step();  // timers may still dispose somebody here
    visits.clear();
    loop.Step();
    for (const auto& member : members) {
      bool isPlaced = true;
      Ref<TimeZoneCore> node = member;
      for (; !node.IsNull(); node = node->GetParent()) {
        isPlaced = isPlaced && !node->GetPaused();
        if (node.Get() == clocks->GetTimeZone("Game").Get() || node.Get() == clocks->GetTimeZone("RealWorld").Get())
          break;
      }
      isPlaced = isPlaced && !node.IsNull();
      ASSERT_EQ(visits[member->GetId()], isPlaced ? 1 : 0) << "round " << round;
    }
    std::erase_if(members, [](auto& member) { return member->GetDestroyed(); });
    if (members.size() > 40) members.resize(20);
  }
  for (const auto& member : members) member->Dispose();
}

TEST_F(SimWorldClocks, AQuietPassAllocatesNothing) {
  std::vector<Ref<TimeZoneMember>> members;
  for (int i = 0; i < 200; ++i) {
    members.push_back(Place());
    members.back()->GetOnUpdate()->AddListener([this](TimeSession) { ++fired; });
    members.back()->AddInterval(0.001f, fire);
  }
  loop.Step();
  loop.Step();
  const auto game = clocks->GetTimeZone(TimeZoneNames::Game);
  const int64_t before = test_support::CountAllocations();
  for (const auto type : {TimeZoneUpdateType::FixedUpdate, TimeZoneUpdateType::Update, TimeZoneUpdateType::LateUpdate})
    game->Update(type, {1, 1, 0.1f, 0.1f});
  EXPECT_EQ(test_support::CountAllocations(), before);
  EXPECT_EQ(fired, 3 * 400);
  for (const auto& member : members) member->Dispose();
}

using namespace MonoEvents;

TEST_F(SimWorldClocks, ObjectsHandTheEnginesCallsOn) {
  const auto object = New<rt::SceneObject>("door");
  const rt::Action<> other = [this] { fired += 10; };
  MonoEventsExtensions::UnHandleUpdateEvent(object, fire);
  EXPECT_FALSE(object->GetComponent<MonoEventHandler>());
  MonoEventsExtensions::HandleUpdateEvent(object, fire);
  MonoEventsExtensions::HandleUpdateEvent(object, other);
  MonoEventsExtensions::HandleUpdateEvent(nullptr, fire);
  ASSERT_EQ(object->GetComponents<MonoEventHandler>().size(), 1u);
  EXPECT_TRUE(rt::Has(object->GetComponent<MonoEventUpdate>()->GetHideFlags(), rt::HideFlags::NotSaved));
  loop.Step();
  EXPECT_EQ(fired, 11);
  MonoEventsExtensions::UnHandleUpdateEvent(object, other);
  loop.Step();
  EXPECT_EQ(fired, 12);
  MonoEventsExtensions::HandleOnDisableEvent(object, fire);
  object->SetActive(false);
  EXPECT_EQ(fired, 13);
  object->SetActive(true);
  MonoEventsExtensions::UnHandleAllMonoEvents(object);
  loop.Step();
  EXPECT_EQ(fired, 13);
  EXPECT_EQ(object->GetComponents<MonoEventHandler>().size(), 2u);
  MonoEventsExtensions::HandleUpdateEvent(object, fire);
  object->DestroyImmediate();
  MonoEventsExtensions::HandleUpdateEvent(object, fire);
  loop.Step();
  EXPECT_EQ(fired, 13);
}

struct Guard : rt::Object {
  RT_LOCAL_OBJECT(Guard)
  void Typed(Ref<rt::Collider2D>) { heard += 't'; }
  void Untyped(rt::Box) { heard += 'u'; }
  std::string heard;
};

TEST_F(SimWorldClocks, EachContactHasItsOwnListeners) {
  using Extensions = MonoEventsExtensions;
  const auto object = New<rt::SceneObject>("door");
  const auto guard = New<Guard>();
  Extensions::HandleOnTriggerEnter2D(object, {guard, &Guard::Typed});
  Extensions::HandleOnTriggerStay2D(object, {guard, &Guard::Untyped});
  Extensions::HandleOnTriggerExit2D(object, {guard, &Guard::Untyped});
  const auto door = object->GetComponent<MonoEventPhysicsTrigger2D>();
  auto touch = [&] {
    door->OnTriggerEnter(nullptr);
    door->OnTriggerStay(nullptr);
    door->OnTriggerExit(nullptr);
    return std::exchange(guard->heard, {});
  };
  EXPECT_EQ(touch(), "tuu");
  Extensions::UnHandleOnTriggerExit2D(object, {guard, &Guard::Untyped});
  EXPECT_EQ(touch(), "tu");
}

}  // namespace
}  // namespace Kestrum::Nimbo::SimWorld
