/*
 * Tests how SceneManager loads, activates, unloads and orders scenes, at once and asynchronously,
 * also when callbacks and listeners interfere. A provider makes up the scenes from text, each good
 * one with a probe named after it. The fixture's listeners write scene events to the same list as
 * the probes, so a single comparison checks the order of both. Take empties that list, and tests
 * call it to drop the notes of their preparations.
 */
#include "engine/core/Log.h"
#include "engine/core/ModuleRelease.h"
#include "engine/core/StateReset.h"
#include "engine/scene/KeepForApp.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/tests/Probe.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace scene_tests {
namespace {

using namespace rt;

// Scenes of one object with a probe, both named after the scene.
class Scenes : public Object, public SceneProvider {
  RT_LOCAL_OBJECT(Scenes, SceneProvider)
  std::optional<SceneSource> Find(std::string_view name) override {
    // The sources are read after Find has returned, so the name is copied into a string that the
    // lambdas hold by value; the string_view might no longer be valid by then.
    std::string text(name);
    // The scene is found and fails only when its text is read, unlike an unknown name, for which
    // Find gives nothing.
    if (name == "bad") return SceneSource{text, "", []() -> std::string { throw IOException("no disk"); }, nullptr};
    if (name == "torn") return SceneSource{text, "", [] { return std::string("object a\n  No.Such"); }, nullptr};
    if (!name.starts_with("hall")) return std::nullopt;
    // For "hall1" the path is "Scenes/hall1.scene" and the text makes an object hall1 whose probe
    // has the label hall1.
    return SceneSource{text, "Scenes/" + text + ".scene",
                       [text] { return "object " + text + "\n  scene_tests.Probe\n    label: " + text; }, nullptr};
  }
};

// Takes its arguments by value because the coroutine goes on after its caller's expression has
// ended. It resumes once the scene is loaded and then asks for another one at once.
Task<> Overtake(Ref<SceneOperation> load, std::string scene) {
  co_await load->GetLoadedTask();
  SceneManager::LoadScene(scene);
}

class SceneManagerTest : public testing::Test {
 protected:
  SceneManagerTest() {
    SceneManager::AddProvider(New<Scenes>());
    SceneManager::SceneLoaded.Add([](const Ref<Scene>& scene, LoadSceneMode mode) {
      calls.push_back("loaded " + scene->GetName() + " " + EnumName(mode));
    });
    SceneManager::SceneUnloaded.Add([](const Ref<Scene>& scene) { calls.push_back("unloaded " + scene->GetName()); });
    SceneManager::ActiveSceneChanged.Add([](const Ref<Scene>& old, const Ref<Scene>& now) {
      calls.push_back("active " + (old.IsNull() ? "none" : old->GetName()) + " > " + now->GetName());
    });
    // Drops what earlier tests left in the shared list.
    calls.clear();
  }
  // The reset comes first, since destroying the probes adds new notes to the list.
  ~SceneManagerTest() override {
    SceneManager::Reset();
    calls.clear();
  }
  // Made before the constructor's body and destroyed after the destructor's, so it is there during
  // the reset.
  TestLoop loop;
};

TEST_F(SceneManagerTest, LoadsAtOnceInPlaceOfOthers) {
  Ref<Scene> first = SceneManager::LoadScene("hall1");
  EXPECT_EQ(Take(), (Lines{"hall1 created", "hall1 enabled", "active none > hall1", "loaded hall1 Single"}));
  auto keeper = New<SceneObject>("keeper");
  SceneManager::KeepAcrossLoads(keeper);
  Ref<Scene> second = SceneManager::LoadScene("hall2");
  EXPECT_EQ(Take(), (Lines{"hall1 disabled", "hall1 destroyed", "unloaded hall1", "hall2 created", "hall2 enabled",
                           "active hall1 > hall2", "loaded hall2 Single"}));
  // A Ref to an unloaded scene tests as false, yet the scene behind it still answers for its path
  // and state.
  EXPECT_FALSE(first);
  EXPECT_FALSE(first->GetIsLoaded());
  EXPECT_EQ(first->GetPath(), "Scenes/hall1.scene");
  EXPECT_TRUE(keeper);
  EXPECT_EQ(SceneObject::Find("keeper"), keeper);
  // The kept object can be found, but no scene for it appears in the list.
  EXPECT_EQ(SceneManager::GetScenes(), std::vector<Ref<Scene>>{second});

  EXPECT_EQ(SceneManager::LoadScene("__Empty__")->GetName(), "__Empty__");
  EXPECT_EQ(SceneManager::GetActiveScene()->GetRootCount(), 0);
}

// A load that may not activate yet stops after loading and holds up the asynchronous loads behind
// it. hall3 therefore stays unloaded although nothing was forbidden to it.
TEST_F(SceneManagerTest, LoadsNowActivatesLater) {
  SceneManager::LoadScene("hall1");
  Take();
  auto load = SceneManager::LoadSceneAsync("hall2");
  load->SetAllowActivation(false);
  loop.Run(load->GetLoadedTask());
  auto behind = SceneManager::LoadSceneAsync("hall3", LoadSceneMode::Additive);
  loop.Pass(0.5);
  EXPECT_EQ(std::count(calls.begin(), calls.end(), "hall2 created"), 0);
  EXPECT_FALSE(load->IsDone() || behind->IsLoaded());
  EXPECT_EQ(SceneManager::GetActiveScene()->GetName(), "hall1");
  Take();

  // The permission alone changes nothing; the switch happens in the next step of the loop.
  load->SetAllowActivation(true);
  EXPECT_EQ(SceneManager::GetActiveScene()->GetName(), "hall1");
  loop.Step(0);
  EXPECT_TRUE(load->IsDone());
  EXPECT_EQ(load->GetScene(), SceneManager::GetActiveScene());
  EXPECT_TRUE(SceneObject::Find("hall1").IsNull());
  loop.Run(behind->GetTask());
  EXPECT_EQ(SceneManager::GetActiveScene()->GetName(), "hall2");
  EXPECT_EQ(SceneManager::GetScenes().size(), 2u);

  // One that must be there at once does not wait behind a loaded one.
  auto waiting = SceneManager::LoadSceneAsync("hall4");
  waiting->SetAllowActivation(false);
  loop.Run(waiting->GetLoadedTask());
  // A load at once first completes the waiting one, even though its activation was not allowed.
  // hall5 comes after hall4 and so ends up active.
  SceneManager::LoadScene("hall5");
  EXPECT_TRUE(waiting->IsDone());
  EXPECT_EQ(SceneManager::GetActiveScene()->GetName(), "hall5");
}

TEST_F(SceneManagerTest, HighPrioritySavesAFrameAndTheSceneClockStartsAnew) {
  // The hook runs after the listeners of the load, hence last in the list, and it runs for one
  // load only: the count at the end of the test is 0 because Take removed its single note.
  MainLoop::AddLoadHook([] { calls.push_back("hook"); });
  SceneManager::LoadScene("hall1");
  EXPECT_EQ(Take().back(), "hook");
  for (LoadingPriority priority : {LoadingPriority::Normal, LoadingPriority::High}) {
    SceneManager::SetLoadingPriority(priority);
    loop.Step(0.25);
    auto load = SceneManager::LoadSceneAsync("hall2");
    loop.Run(load->GetLoadedTask());
    // With High priority the scene is active as soon as it is loaded; with Normal the operation
    // still has to wait for a later pass.
    EXPECT_EQ(load->IsDone(), priority == LoadingPriority::High);
    loop.Run(load->GetTask());
    EXPECT_EQ(Time::GetTimeSinceSceneLoad(), 0);
  }
  loop.Step(0.25);
  SceneManager::LoadScene("hall3", LoadSceneMode::Additive);
  // An additive load leaves the scene clock running: it still shows the 0.25 of the step before.
  EXPECT_NEAR(Time::GetTimeSinceSceneLoad(), 0.25, 1e-6);
  EXPECT_EQ(std::count(calls.begin(), calls.end(), "hook"), 0);
}

TEST_F(SceneManagerTest, UnloadsOneOfSeveral) {
  Ref<Scene> first = SceneManager::LoadScene("hall1"),
             second = SceneManager::LoadScene("hall2", LoadSceneMode::Additive);
  EXPECT_EQ(SceneManager::GetActiveScene(), first);
  New<SceneObject>("mover");
  // The new object was born in the active scene, hall1, and would be destroyed with it if it
  // stayed there.
  SceneManager::MoveToScene(SceneObject::Find("mover"), second);
  EXPECT_EQ(second->GetRootObjects().back()->GetName(), "mover");
  Take();
  auto unload = SceneManager::UnloadSceneAsync(first);
  // The unload has only been asked for; the scene lives until the next step.
  EXPECT_TRUE(first);
  loop.Step(0);
  EXPECT_TRUE(unload->IsDone());
  // Only the first four notes are compared, so calls that the probe of hall2 gets in the same step
  // do not matter.
  EXPECT_EQ(Lines(calls.begin(), calls.begin() + 4),
            (Lines{"hall1 disabled", "hall1 destroyed", "active hall1 > hall2", "unloaded hall1"}));
  EXPECT_THROW(SceneManager::MoveToScene(SceneObject::Find("mover"), first), ArgumentException);
  LogCapture log;
  // hall2 is the last scene left, so the request is refused and gives no operation.
  EXPECT_TRUE(SceneManager::UnloadSceneAsync(second).IsNull());
}

TEST_F(SceneManagerTest, TakesNothingInWhileItUnloads) {
  auto keeper = New<SceneObject>("keeper");
  SceneManager::KeepAcrossLoads(keeper);
  Ref<Scene> scene = SceneManager::LoadScene("hall1");
  auto probe = SceneManager::FindComponent<Probe>();
  probe->actsIn = "destroyed";
  // The move is tried while hall1 is being taken down. It throws inside the callback, the
  // exception ends up in the log, and the load goes on with the keeper unharmed.
  probe->act = [&] { SceneManager::MoveToScene(keeper, scene); };
  LogCapture log;
  SceneManager::LoadScene("hall2");
  EXPECT_TRUE(log.Contains("ArgumentException: The scene is not loaded or is being unloaded"));
  EXPECT_TRUE(keeper);
}

// Objects may still be rescued while their scene is being cleared. The probe's object is made
// first and acts in its "destroyed" call, before the others have gone. One is kept directly, one
// survives as a child of the kept one, and the lost one shows that the rest does go.
TEST_F(SceneManagerTest, CleanUpMaySaveObjectsThatWereToGo) {
  auto make = [](const char* name) { return New<SceneObject>(name); };
  Ref<Scene> first = SceneManager::GetActiveScene();
  auto keeper = make("keeper")->AddComponent<Probe>();
  auto kept = make("kept"), sheltered = make("sheltered"), lost = make("lost");
  keeper->actsIn = "destroyed";
  keeper->act = [&] {
    SceneManager::KeepAcrossLoads(kept);
    sheltered->GetTransform()->SetParent(kept->GetTransform());
  };
  SceneManager::LoadScene("hall1");
  EXPECT_TRUE(kept && sheltered && !lost);

  Ref<Scene> second = SceneManager::CreateScene("second");
  auto mover = make("mover")->AddComponent<Probe>();
  auto moved = make("moved");
  // Objects are made in the active scene, so both have to be moved before the second scene can
  // take them down.
  for (const Ref<SceneObject>& object : {mover->GetSceneObject(), moved}) SceneManager::MoveToScene(object, second);
  mover->actsIn = "destroyed";
  mover->act = [&] { SceneManager::MoveToScene(moved, SceneManager::GetActiveScene()); };
  SceneManager::UnloadSceneAsync(second);
  loop.Step();
  EXPECT_TRUE(moved && !second);
}

TEST_F(SceneManagerTest, LoadsKeepTheirOrderWhateverTheirScenesAskFor) {
  Ref<SceneOperation> second, third, fourth, last;
  // Runs in the middle of the queue, as hall1 finishes: it cancels the next load, adds one at the
  // end, and waits for the third from inside a listener. The early return keeps the other scenes
  // from repeating this.
  SceneManager::SceneLoaded.Add([&](const Ref<Scene>& scene, LoadSceneMode) {
    if (scene->GetName() != "hall1") return;
    second->Cancel();
    last = SceneManager::LoadSceneAsync("hall6");
    third->WaitForCompletion();
    EXPECT_TRUE(third->IsDone());
  });
  for (bool waits : {false, true}) {
    SceneManager::LoadSceneAsync("hall1");
    second = SceneManager::LoadSceneAsync("hall2", LoadSceneMode::Additive);
    third = SceneManager::LoadSceneAsync("hall3", LoadSceneMode::Additive);
    fourth = SceneManager::LoadSceneAsync("hall4", LoadSceneMode::Additive);
    Take();
    // Both ways must work through the whole queue, either by waiting for its last load or by
    // loading another scene at once. The cast gives both branches the type void.
    waits ? fourth->WaitForCompletion() : (void)SceneManager::LoadScene("hall5", LoadSceneMode::Additive);
    std::erase_if(calls, [](const std::string& call) { return !call.ends_with("created"); });
    // hall2 is missing because it was cancelled, and hall6 because it was asked for last and has
    // not been activated yet. The "created" notes alone show the order in which scenes woke.
    Lines woken{"hall1 created", "hall3 created", "hall4 created"};
    if (!waits) woken.push_back("hall5 created");
    EXPECT_EQ(Take(), woken);
    EXPECT_TRUE(IsError<OperationCanceledException>(second->GetError()));
    loop.Run(last->GetTask());
    EXPECT_EQ(SceneManager::GetActiveScene()->GetName(), "hall6");
  }
}

// Both objects are kept across loads, but the reset at the end of a game destroys the game's one
// and spares the one that was also kept for the app.
TEST_F(SceneManagerTest, WhatTheAppKeepsOutlivesGamesThatKeepItToo) {
  auto app = New<SceneObject>("app"), game = New<SceneObject>("game");
  KeepForApp(app);
  for (const Ref<SceneObject>& object : {app, game}) SceneManager::KeepAcrossLoads(object);
  StateReset::RunAll(Until::GameEnds);
  EXPECT_TRUE(app);
  EXPECT_FALSE(game);
  EXPECT_TRUE(IsOf(Module::Platform())(game)) << "a list that still holds it finds it by its module";
}

TEST_F(SceneManagerTest, ListenersAndWaitersMayLoadScenesThemselves) {
  LogCapture log;
  SceneManager::LoadScene("hall1");
  // This listener loads hall3 while hall2 is still replacing hall1. hall2 is then unloaded before
  // its objects are made, which is why the expected list has "unloaded hall2" but no "hall2
  // created".
  SceneManager::SceneUnloaded.Add([](const Ref<Scene>& scene) {
    if (scene->GetName() == "hall1") SceneManager::LoadScene("hall3");
  });
  Take();
  SceneManager::LoadScene("hall2");
  EXPECT_EQ(Take(), (Lines{"hall1 disabled", "hall1 destroyed", "unloaded hall1", "unloaded hall2", "hall3 created",
                           "hall3 enabled", "active hall2 > hall3", "loaded hall3 Single"}));

  auto load = SceneManager::LoadSceneAsync("hall4");
  // The waiter resumes when hall4 is loaded and asks for hall5 in the midst of the wait for hall4.
  // hall5 still comes second and stays active.
  Overtake(load, "hall5").Forget();
  load->WaitForCompletion();
  EXPECT_EQ(SceneManager::GetActiveScene()->GetName(), "hall5");
  EXPECT_EQ(log.Lines(), Lines{});
}

TEST_F(SceneManagerTest, MissingAndBrokenScenesFailAndLeaveTheOthers) {
  SceneManager::LoadScene("hall1");
  LogCapture log;
  // An unknown name gives null when loading at once, but an operation that is already done when
  // loading asynchronously.
  EXPECT_TRUE(SceneManager::LoadScene("cellar").IsNull());
  EXPECT_TRUE(SceneManager::LoadSceneAsync("cellar")->IsDone());
  auto bad = SceneManager::LoadSceneAsync("bad");
  // The failed operation still comes to its end, so running its task returns; the error is kept in
  // the operation and also logged.
  loop.Run(bad->GetTask());
  EXPECT_TRUE(IsError<IOException>(bad->GetError()));
  EXPECT_TRUE(log.Contains("The scene bad cannot be loaded: IOException: no disk"));
  EXPECT_EQ(SceneManager::GetActiveScene()->GetName(), "hall1");
  loop.Run(SceneManager::LoadSceneAsync("hall2")->GetTask());
  EXPECT_EQ(SceneManager::GetActiveScene()->GetName(), "hall2");
  EXPECT_EQ(SceneManager::LoadScene("torn")->GetRootCount(), 1);
  EXPECT_TRUE(log.Contains("torn:2: there is no class No.Such"));
}

}  // namespace
}  // namespace scene_tests
