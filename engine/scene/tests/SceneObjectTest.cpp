/*
 * Drives scene objects and their components through a test loop and checks which calls come, and
 * in what order. The probes write a line per call into one shared list; Take hands over what has
 * gathered and empties it, so each check sees just what came since the last one. A test therefore
 * takes up setup lines before the part it measures. Step(0) runs a frame in which no time passes,
 * while longer steps and passes bring due waits, delayed destruction and later calls.
 */
#include "engine/core/Log.h"
#include "engine/device/Application.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/tests/Probe.h"
#include "engine/tasks/Waits.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace scene_tests {
namespace {

using namespace rt;

// Writes its line before it yields, so the first step shows as soon as the routine is started and
// later ones show one per frame.
Routine CountSteps() {
  for (;;) {
    calls.push_back("step");
    co_yield nullptr;
  }
}

class SceneObjectTest : public testing::Test {
 protected:
  // The list lives outside the fixture, so lines left by an earlier test would otherwise show up
  // in this one.
  SceneObjectTest() { calls.clear(); }
  ~SceneObjectTest() override {
    // The reset comes before the clearing, so that lines written while the scene is torn down are
    // dropped as well.
    SceneManager::Reset();
    calls.clear();
  }
  static Ref<Probe> AddProbe(const Ref<SceneObject>& object, const std::string& label) {
    Ref<Probe> probe = object->AddComponent<Probe>();
    probe->label = label;
    // Drops the lines of waking, which an active object's probe writes before its label is set.
    // Lines still waiting from earlier go too, so take those first if they matter.
    Take();
    return probe;
  }
  TestLoop loop;
};

TEST_F(SceneObjectTest, ComponentRunsThroughItsCallsInOrder) {
  auto object = New<SceneObject>("door");
  auto probe = object->AddComponent<Probe>();
  // On an active object both calls come inside AddComponent, before the caller has the probe in
  // hand.
  EXPECT_EQ(Take(), (Lines{"probe created", "probe enabled"}));
  loop.Step(0.02);
  EXPECT_EQ(Take(), (Lines{"probe started", "probe step", "probe frame", "probe late"}));

  object->SetActive(false);
  loop.Step();
  // The frame passed while inactive added nothing, and coming back brings neither a second
  // "created" nor a second "started".
  EXPECT_EQ(Take(), (Lines{"probe disabled"}));
  object->SetActive(true);
  EXPECT_EQ(Take(), (Lines{"probe enabled"}));

  Destroy(object);
  // Destruction waits for the end of the frame: until then the reference holds true, and the
  // object still gets its frame and late calls.
  EXPECT_TRUE(object);
  loop.Step(0);
  EXPECT_EQ(Take(), (Lines{"probe frame", "probe late", "probe disabled", "probe destroyed"}));
  EXPECT_FALSE(object);
  EXPECT_FALSE(probe);
  // A reference to something destroyed tests false without being null. What it points to is still
  // there, so the name can be read, while reaching for the transform's position throws.
  EXPECT_FALSE(probe.IsNull());
  EXPECT_EQ(probe->GetName(), "door");
  EXPECT_THROW(probe->GetTransform()->GetPosition(), NullReferenceException);
}

TEST_F(SceneObjectTest, InactiveObjectsComponentsWakeWithIt) {
  auto object = New<SceneObject>("door");
  object->SetActive(false);
  auto probe = object->AddComponent<Probe>();
  loop.Step(0.02);
  EXPECT_EQ(Take(), Lines{});
  probe->SetEnabled(false);
  object->SetActive(true);
  // Creation goes by the object's activity alone: the disabled probe is created now, but its
  // "enabled" and "started" wait until it is switched on.
  EXPECT_EQ(Take(), Lines{"probe created"});
  probe->SetEnabled(true);
  loop.Step(0);
  EXPECT_EQ(Take(), (Lines{"probe enabled", "probe started", "probe frame", "probe late"}));

  // One that never was active has nothing to end.
  auto other = New<SceneObject>("other");
  other->SetActive(false);
  other->AddComponent<Probe>();
  DestroyImmediate(other);
  EXPECT_EQ(Take(), Lines{});
}

TEST_F(SceneObjectTest, CallsFollowClassOrderThenObjectsThenComponents) {
  auto a = New<SceneObject>("a");
  auto b = New<SceneObject>("b");
  AddProbe(b, "b1");
  AddProbe(a, "a1");
  AddProbe(b, "b2");
  a->AddComponent<EarlyProbe>()->label = "early";
  // Uses up the "started" lines, so that the next frame shows nothing but frame and late calls.
  loop.Step(0);
  Take();
  loop.Step(0);
  // The class order comes first, so "early" leads although it was added last. Then a goes before b
  // although b1 was added before a1, and b1 before b2 as they were added. The late calls repeat
  // that order.
  EXPECT_EQ(Take(),
            (Lines{"early frame", "a1 frame", "b1 frame", "b2 frame", "early late", "a1 late", "b1 late", "b2 late"}));

  // A component that comes back keeps its place beside its neighbours.
  b->GetComponent<Probe>()->SetEnabled(false);
  b->GetComponent<Probe>()->SetEnabled(true);
  Take();
  loop.Step(0);
  // The third line, after "early frame" and "a1 frame". Had b1 been put at the end on its return,
  // "b2 frame" would stand here.
  EXPECT_EQ(Take()[2], "b1 frame");

  auto copy = Copy(a);
  // Labels are copied before anything wakes, so even "created" carries the right one. Each
  // component is created and enabled before the next is created, again in class order.
  EXPECT_EQ(Take(), (Lines{"early created", "early enabled", "a1 created", "a1 enabled"}));
}

TEST_F(SceneObjectTest, ErrorsStopNothingButTheirOwnCall) {
  LogCapture log;
  for (std::string call : {"created", "enabled", "started", "frame", "disabled", "destroyed"}) {
    auto original = New<SceneObject>("door");
    // Inactive while it is set up, so that label and failure are in place before "created". The
    // copy then goes through its whole life with them, and the original stays silent.
    original->SetActive(false);
    AddProbe(original, "bad")->failsIn = call;
    AddProbe(original, "good");
    auto object = Copy(original);
    object->SetActive(true);
    loop.Step(0);
    DestroyImmediate(object);
    for (const char* label : {"bad", "good"}) {
      Lines all;
      // The failing call is among the expected lines too, as the probe writes its line before it
      // throws.
      for (const char* each : {"created", "enabled", "started", "frame", "late", "disabled", "destroyed"}) {
        all.push_back(std::string(label) + " " + each);
      }
      // A copy of the list, not Take, because the second label still has to find its own lines in
      // it.
      Lines heard = calls;
      std::erase_if(heard, [&](const std::string& line) { return !line.starts_with(label); });
      EXPECT_EQ(heard, all) << call;
    }
    Take();
    EXPECT_TRUE(log.Contains("InvalidOperationException: " + call));
  }
}

TEST_F(SceneObjectTest, CallbacksMayChangeTheirOwnWorld) {
  auto object = New<SceneObject>("door");
  auto first = AddProbe(object, "first");
  auto second = AddProbe(object, "second");
  // Destroying itself and the next one on the spot.
  first->actsIn = "frame";
  // Runs inside the frame call of the very probe that it destroys.
  first->act = [&] { DestroyImmediate(object); };
  WeakRef<Probe> weak = first;
  first = nullptr;
  loop.Step(0);
  // The second probe starts but never gets its frame, as the object is gone by then. Both are
  // disabled before either is destroyed.
  EXPECT_EQ(Take(), (Lines{"first started", "second started", "first frame", "first disabled", "second disabled",
                           "first destroyed", "second destroyed"}));
  EXPECT_FALSE(second);

  // Whoever is made during the frame starts before its first call.
  auto maker = AddProbe(New<SceneObject>("maker"), "maker");
  maker->actsIn = "frame";
  maker->act = [&] { New<SceneObject>("made")->AddComponent<Probe>()->label = "made"; };
  loop.Step(0);
  // The new probe wakes inside New and AddComponent, still under its default label. It has no
  // frame call this time, but it is started ahead of its late call.
  EXPECT_EQ(Take(), (Lines{"maker started", "maker frame", "probe created", "probe enabled", "made started",
                           "maker late", "made late"}));

  // Deactivated by an earlier neighbour during activation: not woken any more.
  auto parent = New<SceneObject>("parent");
  parent->SetActive(false);
  auto closer = AddProbe(parent, "closer");
  AddProbe(parent, "later");
  closer->actsIn = "enabled";
  closer->act = [&] { parent->SetActive(false); };
  parent->SetActive(true);
  // The later probe gets no line at all, not even "created": activation looks at the parent's
  // state again before it goes on to the next component.
  EXPECT_EQ(Take(), (Lines{"closer created", "closer enabled", "closer disabled"}));
}

TEST_F(SceneObjectTest, DestroysAtTheEndOfTheFrameOrLater) {
  auto now = New<SceneObject>("now"), later = New<SceneObject>("later");
  Ref<Probe> part = AddProbe(later, "part");
  Destroy(now);
  Destroy(later, 1.5);
  // Destroying nothing is allowed and does nothing.
  Destroy(nullptr);
  loop.Step(1);
  EXPECT_FALSE(now);
  loop.Pass(1.4);
  EXPECT_TRUE(later);
  // The component is asked to go in the same pass in which its whole object falls due, so one
  // request finds the work partly done by the other.
  Destroy(part);
  loop.Pass(0.2);
  EXPECT_FALSE(later);

  // Sums of frame times fall a hair short, which costs no frame.
  for (int frames = 1; frames < 20; ++frames) {
    auto timed = New<SceneObject>("timed");
    // With frames = 3 the delay is 0.3: the object outlives three steps of 0.1 and goes in the
    // fourth. Ten additions of 0.1 from zero give 0.9999999999999999, so without a tolerance such
    // an object could stay a frame too long.
    Destroy(timed, frames / 10.0);
    for (int i = 0; i < frames; ++i) loop.Step(0.1);
    EXPECT_TRUE(timed) << frames;
    loop.Step(0.1);
    EXPECT_FALSE(timed) << frames;
  }

  // What went before its time is not kept until then.
  auto early = New<SceneObject>("early");
  WeakRef<SceneObject> weak = early;
  Destroy(early, 100);
  // The exchange empties the test's own reference, so after this statement only the request for
  // 100 seconds could still hold the object.
  DestroyImmediate(std::exchange(early, nullptr));
  loop.Step();
  EXPECT_FALSE(weak.IsAlive());

  // The world stands still, and so do waits.
  auto still = New<SceneObject>("still");
  // At scale 0 the second that passes adds nothing to the scaled time, so the delay of 0.1 never
  // runs out.
  Time::SetTimeScale(0);
  Destroy(still, 0.1);
  loop.Pass(1);
  EXPECT_TRUE(still);
}

TEST_F(SceneObjectTest, WhatIsDisabledCanTellWhetherItIsForGood) {
  auto object = New<SceneObject>("door");
  auto first = AddProbe(object, "first"), second = AddProbe(object, "second");
  for (const Ref<Probe>& probe : {first, second}) {
    probe->actsIn = "disabled";
    // Captures a plain pointer, because a counted reference inside the probe's own action would
    // keep the probe alive for ever.
    probe->act = [probe = probe.Get()] { calls.push_back(probe->IsEnding() ? "for good" : "for now"); };
  }
  first->SetEnabled(false);
  first->SetEnabled(true);
  DestroyImmediate(first);
  // The answer has to be right inside the "disabled" call itself: switching off says "for now",
  // destroying says "for good".
  EXPECT_EQ(Take(), (Lines{"first disabled", "for now", "first enabled", "first disabled", "for good",
                           "first destroyed"}));
  DestroyImmediate(object);
  // Destroying the object counts as ending for its components as well.
  EXPECT_EQ(Take(), (Lines{"second disabled", "for good", "second destroyed"}));
}

TEST_F(SceneObjectTest, DestroyedReferencesStayKeys) {
  auto object = New<SceneObject>("door");
  std::unordered_map<Ref<SceneObject>, int> map{{object, 1}};
  Ref<SceneObject> same = object, never;
  DestroyImmediate(object);
  DestroyImmediate(object);
  // Hash and equality must not change with destruction. If the lookup missed, map[same] would
  // insert a 0.
  EXPECT_EQ(map[same], 1);
  EXPECT_TRUE(!same && !never && !same.IsNull() && never.IsNull());
}

TEST_F(SceneObjectTest, RoutinesEndWithActivityAndLaterCallsWithTheComponent) {
  auto object = New<SceneObject>("door");
  auto probe = AddProbe(object, "p");
  probe->StartRoutine(CountSteps());
  loop.Step(0);
  EXPECT_EQ(Take(), (Lines{"step", "p started", "p frame", "step", "p late"}));
  probe->SetEnabled(false);
  loop.Step(0);
  // Disabling the component leaves its routine running; only its frame calls cease.
  EXPECT_EQ(Take(), (Lines{"p disabled", "step"}));
  object->SetActive(false);
  loop.Step(0);
  object->SetActive(true);
  loop.Step(0);
  // Deactivating the object ends the routine for good, so reactivating brings no step. The probe
  // itself is still disabled and adds no line either.
  EXPECT_EQ(Take(), Lines{});
  object->SetActive(false);
  {
    LogCapture log;
    // On an inactive object the routine is refused with one logged error and an empty result, not
    // an exception.
    EXPECT_FALSE(probe->StartRoutine(CountSteps()));
    EXPECT_EQ(log.Lines(LogType::Error).size(), 1u);
  }

  static int times;
  times = 0;
  Action<> tick = [] { ++times; };
  // First after 1 second, then every 0.5. Nothing has come at 0.9, and by 2.1 the calls of 1.0,
  // 1.5 and 2.0 have. The object is inactive meanwhile, which does not hold back later calls.
  probe->CallRepeatedly(tick, 1, 0.5);
  loop.Pass(0.9);
  EXPECT_EQ(times, 0);
  loop.Pass(1.2);
  EXPECT_EQ(times, 3);
  probe->CancelCalls(tick);
  probe->CallLater(tick, 0.5);
  EXPECT_TRUE(probe->IsCallWaiting(tick));
  loop.Pass(1);
  // One more, from CallLater alone; a repetition that had survived CancelCalls would have raised
  // the count further.
  EXPECT_EQ(times, 4);
  probe->CallLater(tick, 0.5);
  DestroyImmediate(object);
  loop.Pass(1);
  EXPECT_EQ(times, 4);
}

TEST_F(SceneObjectTest, LaterCallsMayCancelAndRenewEachOther) {
  auto probe = AddProbe(New<SceneObject>("door"), "p");
  // Disabled so that its frame calls write no lines between those of the later calls.
  probe->SetEnabled(false);
  Take();
  Action<> hide = [] { calls.push_back("hide"); };
  // Both calls fall due in the same frame, and the first takes back the second, so a due call has
  // to be looked up again just before it runs.
  probe->CallLater([&] { probe->CancelCalls(hide); }, 0.1);
  probe->CallLater(hide, 0.1);
  loop.Step(0.2);
  EXPECT_EQ(Take(), Lines{});

  // However often it was asked for and taken back, a call comes once a frame.
  probe->CallLater(hide, 1);
  probe->CancelAllCalls();
  // A step of 0.2 spans twenty intervals of 0.01, yet a single call comes.
  probe->CallRepeatedly(hide, 0, 0.01);
  loop.Step(0.2);
  EXPECT_EQ(Take(), Lines{"hide"});
  probe->CancelAllCalls();

  Action<> again = [&] {
    calls.push_back("again");
    // Asks for itself again with no delay. The renewed call waits for the next frame, or the first
    // step would never end; four steps give four lines.
    probe->CallLater(again, 0);
  };
  probe->CallLater(again, 0);
  for (int i = 0; i < 4; ++i) loop.Step();
  EXPECT_EQ(Take().size(), 4u);
}

TEST_F(SceneObjectTest, CopyOfAComponentIsItsTwinWhateverWakingDoes) {
  // As the second of a kind does of which there must be one alone.
  class Shy : public Behaviour {
    RT_LOCAL_OBJECT(Shy, Behaviour)
    void OnCreated() override {
      // The original stands at the root and stays, while its copy below the hall destroys itself
      // as it wakes.
      if (!GetTransform()->GetParent()) return;
      DestroyImmediate();
    }
  };
  auto original = New<SceneObject>("door"), hall = New<SceneObject>("hall");
  original->AddComponent<Shy>();
  auto first = AddProbe(original, "first"), second = AddProbe(original, "second");
  // The Shy twin has gone by the time Copy returns, which shifts the places of the rest. Finding
  // the twin by its place after waking would give "second".
  EXPECT_EQ(Copy(first, hall->GetTransform())->label, "first");
  DestroyImmediate(second);
  EXPECT_THROW(Copy(second), ArgumentNullException);
}

TEST_F(SceneObjectTest, FindsObjectsAndComponents) {
  auto hall = New<SceneObject>("hall"), lamp = New<SceneObject>("lamp"), bulb = New<SceneObject>("bulb");
  lamp->GetTransform()->SetParent(hall->GetTransform());
  bulb->GetTransform()->SetParent(lamp->GetTransform());
  auto onBulb = AddProbe(bulb, "bulb"), onHall = AddProbe(hall, "hall");
  EXPECT_EQ(SceneObject::Find("bulb"), bulb);
  EXPECT_EQ(SceneObject::Find("/hall/lamp/bulb"), bulb);
  EXPECT_EQ(SceneObject::Find("lamp/bulb"), bulb);
  // A leading slash starts at the roots, and lamp is not one.
  EXPECT_TRUE(SceneObject::Find("/lamp").IsNull());
  // A path names each level on the way down, so leaving out lamp finds nothing.
  EXPECT_TRUE(SceneObject::Find("hall/bulb").IsNull());
  EXPECT_EQ(hall->GetTransform()->Find("lamp/bulb"), bulb->GetTransform());
  EXPECT_TRUE(hall->GetTransform()->Find("bulb").IsNull());
  // Parents come before their children, although the probe on the bulb was added first.
  EXPECT_EQ(hall->GetComponentsInChildren<Behaviour>(), (std::vector<Ref<Behaviour>>{onHall, onBulb}));
  EXPECT_EQ(lamp->GetComponentInParent<Probe>(), onHall);
  EXPECT_EQ(lamp->GetComponentInChildren<Component>(), lamp->GetTransform());
  EXPECT_EQ(SceneManager::FindComponent<Probe>(), onHall);

  lamp->SetActive(false);
  EXPECT_TRUE(SceneObject::Find("bulb").IsNull());
  // A search from a transform still finds what is inactive, unlike the search by name through the
  // scene.
  EXPECT_EQ(hall->GetTransform()->Find("lamp/bulb"), bulb->GetTransform());
  EXPECT_EQ(hall->GetComponentsInChildren<Probe>().size(), 1u);
  EXPECT_EQ(hall->GetComponentsInChildren<Probe>(true).size(), 2u);
  EXPECT_EQ(SceneManager::FindComponents<Probe>(true).size(), 2u);

  // An inactive namesake hides nobody.
  auto spare = New<SceneObject>("lamp");
  spare->GetTransform()->SetParent(hall->GetTransform());
  EXPECT_EQ(SceneObject::Find("/hall/lamp"), spare);
}

TEST_F(SceneObjectTest, HearsOfItsParentAndOfTheApp) {
  auto hall = New<SceneObject>("hall"), lamp = New<SceneObject>("lamp");
  auto probe = AddProbe(lamp, "p");
  lamp->GetTransform()->SetParent(hall->GetTransform());
  New<SceneObject>("house")->GetTransform();
  hall->GetTransform()->SetParent(SceneObject::Find("house")->GetTransform());
  // One line for the lamp's own move and one for the hall's: a component hears when an ancestor
  // gets a new parent too.
  EXPECT_EQ(Take(), (Lines{"p parent", "p parent"}));
  Application::SetFocused(false);
  Application::Quit();
  Application::Reset();
  EXPECT_EQ(Take(), (Lines{"p unfocused", "p quitting"}));
  Application::SetPaused(true);
  hall->SetActive(false);
  Application::SetPaused(false);
  // The end of the pause is not heard, because the hall above was inactive by then.
  EXPECT_EQ(Take(), (Lines{"p paused", "p disabled"}));
}

TEST_F(SceneObjectTest, CopiesLaterUnlessCancelled) {
  auto original = New<SceneObject>("lamp");
  auto copy = CopyAsync(original), cancelled = CopyAsync(original),
       orphan = CopyAsync(original, New<SceneObject>("hall")->GetTransform());
  cancelled->Cancel();
  // Takes away the parent of a copy that is still to be made. That operation then ends with an
  // empty result, like the cancelled one.
  DestroyImmediate(SceneObject::Find("hall"));
  loop.Run(copy->GetTask());
  loop.Run(orphan->GetTask());
  ASSERT_EQ(copy->GetResult().size(), 1u);
  EXPECT_EQ(copy->GetResult()[0]->GetName(), "lamp");
  EXPECT_TRUE(cancelled->IsDone() && cancelled->GetResult().empty() && orphan->GetResult().empty());
}

TEST_F(SceneObjectTest, ObjectsAreFreedWithTheirLastReference) {
  // Objects left from earlier tests are in this count, so only the difference is judged.
  int64_t before = Object::GetLiveCount();
  {
    auto hall = New<SceneObject>("hall"), lamp = New<SceneObject>("lamp");
    lamp->GetTransform()->SetParent(hall->GetTransform());
    AddProbe(lamp, "p");
    DestroyImmediate(hall);
    EXPECT_FALSE(lamp);
  }
  EXPECT_LE(Object::GetLiveCount(), before + 2);  // the scene, and the plain behaviour that others are compared with
}

}  // namespace
}  // namespace scene_tests
