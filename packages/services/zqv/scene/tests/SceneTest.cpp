/*
 * Drives scene switching from outside, with a loader double that makes empty engine scenes and an
 * animation double whose steps take 0.1 seconds. Both write to one shared journal, which tests
 * compare as text; the milestones at the host and the captured log are the other evidence. The
 * fixture installs the doubles before a test and takes them down after it. A task that has begun
 * moves on only while the test loop runs, and so tests can stop a switch half-way, act on it and
 * then let it finish.
 */
#include "services/zqv/scene/Scene.h"

#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Delay.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/Cleaner.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/res/Res.h"
#include "services/zqv/scene/ISubApps.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace scene_test {
using ::Kestrum::Zaziv::DidavUrezi;
using rt::New;
using rt::Ref;
using rt::SceneManager;
using ZQV::Scene;
using Lines = std::vector<std::string>;
using Phase = Scene::MiddlewareProcessPhase;
using State = Scene::SwitchSessionState;
using Session = Ref<Scene::ISwitchSession>;

// Loader, activation, animations and middlewares append to it in the order they run. Entries end
// with a space, which comparisons such as "note load" and "anim3 " rely on.
std::string journal;

// Loads empty scenes of any name, and holds them until they are activated.
struct LoadedScene : rt::Object, Scene::ISceneActivator, ZQV::ISceneRes, ZQV::Res::IRes, virtual rt::IDisposable {
  RT_LOCAL_OBJECT(LoadedScene, Scene::ISceneActivator, ZQV::ISceneRes, ZQV::Res::IRes, rt::IDisposable)
  LoadedScene(std::string name, rt::LoadSceneMode mode)
      : name(name),
        load(SceneManager::LoadSceneAsync(
            {.name = name, .path = "", .read = [] { return std::string(); }, .assets = nullptr, .prepare = nullptr},
            mode)) {
    // Holds the scene back once its data is there, so that the third animation can play in
    // between: "load:app/B anim3 activated:B".
    load->SetAllowActivation(false);
  }
  // One object is both the activator and the resource, so the const method has to hand itself out
  // as non-const.
  Ref<ZQV::ISceneRes> GetSceneRes() const override { return const_cast<LoadedScene*>(this); }
  bool IsAsyncOperation() const override { return true; }
  // IsAsyncOperation returns true, so a switch has to take ActivateAsync; coming here fails the
  // test.
  void Activate() override { FAIL(); }
  rt::Task<> ActivateAsync() override {
    load->SetAllowActivation(true);
    // The journal is written after this wait, so "activated:" stands for a finished activation,
    // not for a request.
    co_await load;
    journal += "activated:" + name + " ";
  }
  const std::string& GetAssetName() const override { return name; }
  bool IsLoaded() const override { return load->IsLoaded(); }
  Ref<rt::Object> GetResult() const override { return load->GetScene(); }
  std::exception_ptr GetException() const override { return load->GetError(); }
  // Nobody waits for this unloading. A test that counts scenes afterwards has to let the loop run
  // first.
  void Dispose() override { SceneManager::UnloadSceneAsync(load->GetScene()); }
  const std::string name;
  const Ref<rt::SceneOperation> load;
};
// Offers three outcomes by name: "broken" throws, the name in missing yields null, and other names
// yield a loaded scene that is not active yet.
struct Loader : rt::Object, Scene::ISceneLoader {
  RT_LOCAL_OBJECT(Loader, Scene::ISceneLoader)
  rt::Task<Ref<Scene::ISceneActivator>> Load(std::string appId, std::string name, rt::LoadSceneMode mode) override {
    journal += "load:" + appId + "/" + name + " ";
    if (name == "broken") throw rt::IOException("no such scene");
    if (name == missing) co_return nullptr;
    auto scene = New<LoadedScene>(name, mode);
    // Waits for the loading alone. Awaiting the operation itself here would wait for an activation
    // that comes only later, through ActivateAsync.
    co_await scene->load->GetLoadedTask();
    co_return scene;
  }
  // Static, so a name that one test sets would still count in the next unless it is put back.
  static inline std::string missing;
};

// A step is noted when it starts, and then lasts 0.1 seconds of scaled time. A journal that ends
// in "anim3 " therefore means that this animation is still playing.
struct Animation : rt::Object, Scene::ISwitchSceneAnimation {
  RT_LOCAL_OBJECT(Animation, Scene::ISwitchSceneAnimation)
  static rt::Task<> Play(std::string step) {
    journal += step + " ";
    co_await rt::Delay(0.1, rt::Clock::Scaled);
  }
  rt::Task<> CurrentToLoadingPhase() override { return Play("anim1"); }
  rt::Task<> LoadingPhaseComplete() override { return Play("anim2"); }
  rt::Task<> LoadingToTargetPhase() override { return Play("anim3"); }
  rt::Task<> TargetPhaseComplete() override { return Play("anim4"); }
};

// Fails one frame after the call, hence inside the awaited task. A middleware that throws during
// the call itself takes another path, and the tests need both.
rt::Task<> FailLater(Session session) {
  co_await rt::NextFrame();
  throw rt::IOException("on the way to " + session->GetTargetScene());
}

class SceneTest : public testing::Test {
 protected:
  SceneTest() {
    journal.clear();
    rt::HostApp::Set(host);
    SceneManager::Reset();
    ZQV::Impl::ModuleSteps::AddStarts();
    // Cleaner::Execute drops this loader and the animation below. Tests that call it half-way must
    // install them again before they can load a scene.
    Scene::SetInstance(Ref<Scene::ISceneLoader>(New<Loader>()));
    Scene::SetDefaultSwitchSceneAnimation(New<Animation>());
  }
  ~SceneTest() override {
    // The service is cleaned up first, while the scenes and the host still exist. The sub-apps are
    // cleared by hand because Current is static.
    ZQV::Impl::Cleaner::Execute();
    ZQV::Impl::Scene::ISubApps::Current = nullptr;
    SceneManager::Reset();
    rt::HostApp::Set(nullptr);
  }
  static std::string GetActive() { return SceneManager::GetActiveScene()->GetName(); }
  // Gives name, tag and app id of the entry that counts as current, such as "moduleA, Module,
  // app", or nothing when there is none.
  static std::string GetCurrent() {
    auto current = Scene::GetGoBackManager()->GetCurrent();
    return current ? current->AsObject().ToString() : "";
  }
  // Runs a whole switch to its end. What goes wrong in it is thrown from here, so callers can wrap
  // it in EXPECT_THROW.
  void Switch(const std::string& appId, const std::string& name, Scene::Tag tag = Scene::Tag::Normal) {
    loop.Run(Scene::DirectSwitchAsync(appId, name, tag));
  }

  rt::LogCapture log;
  rt::TestLoop loop;
  Ref<rt::ScriptedHost> host = New<rt::ScriptedHost>();
};

TEST_F(SceneTest, SwitchesThroughTheLoadingSceneInSixPhases) {
  // Gives the switch under test a scene to leave; what this first one wrote is then cleared away.
  Switch("app", "A");
  journal.clear();
  host->ClearCalls();
  for (int phase = 0; phase <= 5; ++phase) {
    // Captures the number by value, because the middleware runs long after the loop has ended. It
    // writes the phase, the session's state and the active scene, as in "[0 Started A] ".
    auto note = [phase](const Session& session) {
      journal += rt::Format("[{0} {1} {2}] ", phase, rt::EnumName(session->GetState()), GetActive());
    };
    // What is asynchronous comes second, whenever it was added.
    Scene::AddDefaultMiddleware(New<Scene::AsyncActionMiddleware>(
        [phase]() { return Animation::Play(rt::Format("async{0}", phase)); }, Phase(phase)));
    Scene::AddDefaultMiddleware(New<Scene::ActionMiddleware>(note, Phase(phase)));
  }
  Session session = Scene::GetOrCreateSession("app", "B");
  loop.Run(session->Begin());

  // The numbers are not the order: phase 5 runs first, while the state is still Ready, and then 0
  // to 4. A stays active through phase 0, the loading scene through 1 and 2, and B from its
  // activation on. By phase 4 the session has Ended already.
  EXPECT_EQ(
      journal,
      "[5 Ready A] async5 anim1 [0 Started A] async0 [1 Started __Loading__] async1 anim2 "
      "[2 Started __Loading__] async2 load:app/B anim3 activated:B [3 Started B] async3 anim4 [4 Ended B] async4 ");
  // A phase is framed by two milestones that differ in Begin and Ended only.
  auto phase = [](const std::string& name) {
    return Lines{"20.070.0000 SceneSwitch.Middlewares.Begin | " + name + " app=app target=B",
                 "20.070.0000 SceneSwitch.Middlewares.Ended | " + name + " app=app target=B"};
  };
  Lines expected;
  auto expect = [&](const Lines& lines) { expected.insert(expected.end(), lines.begin(), lines.end()); };
  expect({"20.070.0100 SceneSwitch.BeginTask | app=app target=B"});
  expect(phase("PrepareUnloadPrevious(5)"));
  expect(phase("BeforeUnloadPrevious(0)"));
  expect({"20.070.0120 SceneSwitch.BeginTask | app=app target=B"});
  expect(phase("AfterUnloadPrevious(1)"));
  expect({"20.070.0130 SceneSwitch.BeginTask | app=app target=B"});
  expect(phase("BeforeLoadTarget(2)"));
  expect({"20.070.0500 SceneSwitch.LoadTarget.OK | app=app target=B"});
  expect(phase("AfterLoadTarget(3)"));
  // The False says that nobody had asked for the end yet. EndsByItselfWhenTheEndWasAskedForEarly
  // calls End before the scene is there and finds True in the same place.
  expect({"20.070.0140 SceneSwitch.BeginTask | app=app target=B False",
          "20.070.0150 SceneSwitch.BeginTask | app=app target=B", "20.070.0300 SceneSwitch.DoEnd | app=app target=B",
          "20.070.0850 SceneSwitch.DoEnd | app=app target=B", "20.070.0900 SceneSwitch.DoEnd | app=app target=B"});
  expect(phase("Complete(4)"));
  expect({"20.070.0910 SceneSwitch.DoEnd.OK | app=app target=B",
          "20.070.0160 SceneSwitch.BeginTask.OK | app=app target=B"});
  EXPECT_EQ(host->GetMilestones(), expected);
  // Neither A nor the loading scene is left beside B.
  EXPECT_EQ(SceneManager::GetScenes().size(), 1u);
  EXPECT_EQ(SceneManager::GetLoadingPriority(), rt::LoadingPriority::Normal);
  EXPECT_FALSE(Scene::GetCurrentSession());
  // A session serves for one switch; once ended, it refuses to begin again.
  EXPECT_THROW(loop.Run(session->Begin()), Scene::SwitchSceneAlreadyStartedException);
}

TEST_F(SceneTest, ADisposedSwitchStaysEndedAndLeavesTheNextAlone) {
  // Goes through the phases before Complete, since a session that gets as far as Complete has
  // Ended already.
  for (Phase phase : {Phase::PrepareUnloadPrevious, Phase::BeforeUnloadPrevious, Phase::AfterUnloadPrevious,
                      Phase::BeforeLoadTarget, Phase::AfterLoadTarget}) {
    SCOPED_TRACE(rt::EnumName(phase));
    bool isWaiting = false;
    std::string completed;
    Session first = Scene::GetOrCreateSession("app", "A");
    // Sets the flag on entry and then holds the phase for 0.25 seconds. RunUntil below therefore
    // stops inside the very phase that this round is about.
    first->AddMiddleware(New<Scene::AsyncActionMiddleware>(
        [&]() -> rt::Task<> { return isWaiting = true, rt::Delay(0.25, rt::Clock::Scaled); }, phase));
    first->AddCompleteCallback([&] { completed += "A"; });
    rt::Task<> run = first->Begin();
    EXPECT_TRUE(loop.RunUntil([&] { return isWaiting; }));
    EXPECT_THROW(loop.Run(first->Begin()), Scene::SwitchSceneAlreadyStartedException);
    // One that has not left its first phase gives way by itself.
    if (phase != Phase::PrepareUnloadPrevious) first->Dispose();
    Session second = Scene::GetOrCreateSession("app", "B");
    second->AddCompleteCallback([&] { completed += "B"; });
    loop.Run(second->Begin());
    // The first run must come to an end with a cancellation, and not hang, although its middleware
    // was still waiting when the session was disposed.
    EXPECT_THROW(loop.Run(run), rt::OperationCanceledException);
    EXPECT_EQ(first->GetState(), State::Ended);
    // Only the second one's callback ran: a disposed session skips its Complete phase, even after
    // the next switch has gone through.
    EXPECT_EQ(completed, "B");
    EXPECT_EQ(GetActive(), "B");
  }
}

// In Manual mode Begin stops once the scene is there, and End runs the rest. Overlapping calls of
// End must share one ending.
TEST_F(SceneTest, TheLastPhaseRunsOnceOrNotAtAll) {
  for (bool isDisposed : {false, true}) {
    int completions = 0;
    Session session = Scene::GetOrCreateSession("app", "A");
    session->SetLeaveLoadingMode(Scene::LeaveLoadingMode::Manual);
    session->AddCompleteCallback([&] { ++completions; });
    loop.Run(session->Begin());
    // Both calls are made before the loop moves on, so the second meets an ending that is under
    // way. Once the second is done, the first must be too.
    rt::Task<> first = session->End(), second = session->End();
    // Disposing during the ending drops the Complete phase, but both tasks still finish without an
    // exception; otherwise the next line would throw.
    if (isDisposed) session->Dispose();
    loop.Run(second);
    EXPECT_TRUE(first.IsCompleted());
    EXPECT_EQ(completions, isDisposed ? 0 : 1);
  }
}

TEST_F(SceneTest, GoesBackToTheNearestModuleAndToTheRoot) {
  Switch("app", "home", Scene::Tag::Title);
  Switch("app", "moduleA", Scene::Tag::Module);
  Switch("app", "pageA");
  Switch("app", "pageB");
  // Returns nothing to wait for, so the test runs the loop until the session is gone. From pageB
  // the way leads past pageA, a Normal scene, to moduleA.
  Scene::GoBack();
  EXPECT_TRUE(loop.RunUntil([] { return !Scene::HasSession(); }));
  EXPECT_EQ(GetActive(), "moduleA");
  EXPECT_EQ(GetCurrent(), "moduleA, Module, app");

  Switch("app", "pageA");
  // From pageA this skips moduleA, the nearest module, and goes on to the Title scene.
  Scene::GoRoot();
  EXPECT_TRUE(loop.RunUntil([] { return !Scene::HasSession(); }));
  EXPECT_EQ(GetActive(), "home");
  // At the root there is nothing to go back to: the session is null, and GoBack starts no switch.
  EXPECT_FALSE(Scene::GoBackSession());
  Scene::GoBack();
  EXPECT_FALSE(Scene::HasSession());
}

TEST_F(SceneTest, KeepsTheWayBackShort) {
  using Tag = Scene::Tag;
  struct Step {
    std::string appId, scene;
    Tag tag;
    std::string peek;  // what the way back then holds, as going back by one each time shows it
  };
  // A Normal scene is forgotten when it is left, so pageB follows pageA without a trace. Within
  // one app a new module takes the place of the last: moduleB leaves just "home". Another app's
  // Title goes on top, and coming to "start" again drops "page" and the older "start". The last
  // row enters "app" anew, which leaves its former entries below "start" alone.
  const std::vector<Step> steps = {
      {"app", "home", Tag::Title, ""},
      {"app", "moduleA", Tag::Module, "home"},
      {"app", "pageA", Tag::Normal, "moduleA home"},
      {"app", "pageB", Tag::Normal, "moduleA home"},
      {"app", "moduleB", Tag::Module, "home"},
      {"other", "start", Tag::Title, "moduleB home"},
      {"other", "page", Tag::Normal, "start moduleB home"},
      {"other", "start", Tag::Title, "moduleB home"},
      {"app", "home", Tag::Title, "start moduleB home"},
  };
  auto manager = Scene::GetGoBackManager();
  EXPECT_TRUE(manager);
  ASSERT_TRUE(Scene::CheckInit());
  // Reading the way uses it up, so each round replays the steps from an empty manager. With a
  // count of 3 it sets home, moduleA and pageA, and then reads "moduleA home".
  for (size_t count = 1; count <= steps.size(); ++count) {
    manager = Scene::GetGoBackManager();
    manager->Clear();
    for (size_t i = 0; i < count; ++i) Scene::SetCurrentSceneTag(steps[i].appId, steps[i].scene, steps[i].tag);
    std::string way;
    // Takes one entry at a time until null comes back. The sessions it gets are never begun, so no
    // scene is loaded here.
    while (Session back = manager->GoBack(Tag::Normal, nullptr))
      way += (way.empty() ? "" : " ") + back->GetTargetScene();
    EXPECT_EQ(way, steps[count - 1].peek) << steps[count - 1].scene;
  }
  EXPECT_FALSE(manager->Peek(Tag::Normal));
}

TEST_F(SceneTest, RefusesASecondSwitchWhileOneRuns) {
  Session first = Scene::GetOrCreateSession("app", "A");
  Session session = Scene::GetOrCreateSession("app", "B");
  EXPECT_EQ(first->GetState(), State::Ended);  // it had not begun
  session->SetLeaveLoadingMode(Scene::LeaveLoadingMode::Manual);
  rt::Task<> run = session->Begin();
  // The first animation takes 0.1 seconds, so after 0.05 the switch is still in it.
  loop.Pass(0.05);
  EXPECT_THROW(loop.Run(Scene::DirectSwitchAsync("app", "C")), Scene::SwitchSceneAlreadyStartedException);
  EXPECT_THROW(Scene::GoBackSession(), Scene::SwitchSceneAlreadyStartedException);
  // This form has no task to carry the refusal to the caller, so it ends up in the log as one
  // exception.
  Scene::DirectSwitch("app", "C");
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);

  loop.Run(run);
  EXPECT_EQ(GetActive(), "B");
  // Begin is done and B is active, but in Manual mode the session still counts as running until
  // End. It goes on refusing other switches, and it is too late to redirect it.
  EXPECT_EQ(session->GetState(), State::SceneLoaded);
  EXPECT_THROW(Scene::GetOrCreateSession("app", "C"), Scene::SwitchSceneAlreadyStartedException);
  EXPECT_THROW(Scene::SessionRedirect("app", "C", session), rt::NotSupportedException);
  loop.Run(session->End());
  Switch("app", "C");
  EXPECT_EQ(GetActive(), "C");
}

TEST_F(SceneTest, EndsByItselfWhenTheEndWasAskedForEarly) {
  Session session = Scene::GetOrCreateSession("app", "B");
  session->SetLeaveLoadingMode(Scene::LeaveLoadingMode::Manual);
  rt::Task<> run = session->Begin();
  // Too early to end anything, so the call completes at once. The wish is kept, and the run later
  // ends by itself in spite of Manual mode.
  EXPECT_TRUE(session->End().IsCompleted());
  // Works because the target has not been loaded yet. Scene, tag and app id all change, as the
  // current entry shows afterwards.
  Scene::SessionRedirect("other", "C", session, Scene::Tag::Title);
  loop.Run(run);
  EXPECT_EQ(session->GetState(), State::Ended);
  EXPECT_EQ(GetCurrent(), "C, Title, other");
  Lines milestones = host->GetMilestones();
  // The milestones go on naming the app id that the session was made with, "app", next to the new
  // target C.
  EXPECT_EQ(std::ranges::count(milestones, "20.070.0140 SceneSwitch.BeginTask | app=app target=C True"), 1);
  // Ending an ended session does not throw; it leaves a line in the log.
  loop.Run(session->End());
  EXPECT_TRUE(log.Contains("当前State：Ended,不能结束场景切换!"));
}

TEST_F(SceneTest, GoesOnAfterAFailingMiddlewareAndStopsAtACancelledOne) {
  Session session = Scene::GetOrCreateSession("app", "B");
  // This one throws during the call and the next one inside its task. Both are logged, which makes
  // the two exceptions counted below, and the switch goes on.
  session->AddBeforeProcess([] { throw rt::IOException("sync"); });
  session->AddBeforeProcess(FailLater);
  bool completed = false;
  session->AddCompleteCallback([&] { completed = true; });
  loop.Run(session->Begin());
  EXPECT_TRUE(completed);
  EXPECT_EQ(GetActive(), "B");
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 2u);

  session = Scene::GetOrCreateSession("app", "C");
  // A cancellation is not passed over like other exceptions: it stops the run. C is active
  // nevertheless, because this phase comes after the activation.
  session->AddAfterProcess([] { throw rt::OperationCanceledException(); });
  EXPECT_THROW(loop.Run(session->Begin()), rt::OperationCanceledException);
  EXPECT_EQ(GetActive(), "C");

  // What was cancelled blocks others until somebody clears it; what has failed does not.
  EXPECT_THROW(Scene::GetOrCreateSession("app", "D"), Scene::SwitchSceneAlreadyStartedException);
  Scene::ForceClear();
  EXPECT_THROW(Switch("app", "broken"), rt::IOException);
  EXPECT_FALSE(Scene::IsSwitching());
  // Adding a scene that fails must leave the way free as well, which the switch to D then proves.
  EXPECT_THROW(loop.Run(Scene::AddSceneAsync("app", "broken", nullptr)), rt::IOException);
  Switch("app", "D");
  EXPECT_EQ(GetActive(), "D");
}

// Nobody holds the session, so that nobody could clear it.
TEST_F(SceneTest, AStepThatIsCancelledByItselfEndsItsSwitchAlone) {
  // The exception comes from the step itself, with no token cancelled and no session disposed.
  auto cancel = []() -> rt::Task<> {
    co_await rt::NextFrame();
    throw rt::OperationCanceledException("its advert was closed");
  };
  // Covers a stop before the switch has really started, one in the loading scene and one with the
  // target already active.
  for (Phase phase : {Phase::PrepareUnloadPrevious, Phase::BeforeLoadTarget, Phase::AfterLoadTarget}) {
    SCOPED_TRACE(rt::EnumName(phase));
    Scene::AddDefaultMiddleware(New<Scene::AsyncActionMiddleware>(cancel, phase));
    EXPECT_THROW(Switch("app", "A"), rt::OperationCanceledException);
    Scene::RemoveDefaultMiddleware<Scene::AsyncActionMiddleware>();
    // Succeeds without ForceClear, unlike the switch after a cancelled session that the caller had
    // made and begun.
    Switch("app", "B");
    EXPECT_EQ(GetActive(), "B");
  }
}

TEST_F(SceneTest, EndsAlthoughItsLastAnimationDoesNot) {
  struct Stuck : Animation {
    RT_LOCAL_OBJECT(Stuck, Animation)
    explicit Stuck(bool isCancelled) : isCancelled(isCancelled) {}
    rt::Task<> TargetPhaseComplete() override {
      // Lets a frame pass, so that the failure comes while the animation is being awaited.
      co_await rt::NextFrame();
      if (isCancelled) throw rt::OperationCanceledException("no cover");
      throw rt::IOException("no cover");
    }
    const bool isCancelled;
  };
  // A cancelled animation gets no special treatment: like a failed one, it may keep neither the
  // callback from running nor the session from ending.
  for (bool isCancelled : {false, true}) {
    Session session = Scene::GetOrCreateSessionToken("app", "A", {}, Scene::Tag::Normal, New<Stuck>(isCancelled));
    session->SetLeaveLoadingMode(Scene::LeaveLoadingMode::Manual);
    bool isComplete = false;
    session->AddCompleteCallback([&] { isComplete = true; });
    loop.Run(session->Begin());
    loop.Run(session->End());
    EXPECT_TRUE(isComplete && !Scene::HasSession());
  }
}

TEST_F(SceneTest, KeepsTheWayBackUntilItHasBeenGone) {
  Switch("app", "home", Scene::Tag::Title);
  // Enters a module that was never loaded, so that the way back leads first to a scene whose
  // loading throws.
  Scene::SetCurrentSceneTag("app", "broken", Scene::Tag::Module);
  Switch("app", "page");
  auto manager = Scene::GetGoBackManager();
  auto fail = [&] {
    EXPECT_THROW(loop.Run(Scene::GoBackSession()->Begin()), rt::IOException);
    // A failed session that the caller began stays the current one until it is disposed; only then
    // can the next attempt start.
    Scene::GetCurrentSession()->Dispose();
    EXPECT_EQ(GetCurrent(), "page, Normal, app");
    return manager->Peek(Scene::Tag::Module)->GetSceneName();
  };
  EXPECT_EQ(fail(), "broken");
  Switch("app", "page");
  EXPECT_EQ(fail(), "broken");
  // The second failure in a row drops the entry, and "home" is next. The successful switch to
  // "page" above had made the count start afresh, which is why the attempt before this one still
  // found "broken".
  EXPECT_EQ(fail(), "home");  // it may never come
  loop.Run(Scene::GoBackSession()->Begin());
  EXPECT_EQ(GetCurrent(), "home, Title, app");
  EXPECT_FALSE(manager->Peek(Scene::Tag::Normal));
}

TEST_F(SceneTest, StopsWhenTheGameExitsAndStartsAfresh) {
  // The second round shows that an exit leaves nothing behind that would disturb the next game.
  for (int round = 0; round < 2; ++round) {
    Session session = Scene::GetOrCreateSession("app", "B");
    rt::Task<> run = session->Begin();
    // Stops at the critical point: B is loaded but held back, and its activation would come only
    // after this animation.
    EXPECT_TRUE(loop.RunUntil([] { return journal.ends_with("anim3 "); }));
    DidavUrezi::BeginGameExit();
    EXPECT_THROW(loop.Run(run), rt::OperationCanceledException);
    // The loaded scene would have held up the next one.
    EXPECT_TRUE(log.Contains("[3D] SceneSwitch1. Force activating pending scene to unblock queue. app, B"));
    EXPECT_TRUE(log.Contains("[3D] SceneSwitch2. Pending scene activation completed. app, B"));
    // The exit cancels the run but does not end the session. That is left to the Cleaner, and
    // until EndGameExit new sessions are refused with a cancellation.
    EXPECT_EQ(session->GetState(), State::Started);
    EXPECT_THROW(Scene::GetOrCreateSession("app", "C"), rt::OperationCanceledException);

    ZQV::Impl::Cleaner::Execute();
    EXPECT_EQ(session->GetState(), State::Ended);
    DidavUrezi::EndGameExit();
    EXPECT_FALSE(Scene::HasSession());
    EXPECT_EQ(SceneManager::GetLoadingPriority(), rt::LoadingPriority::Normal);
    Scene::SetInstance(Ref<Scene::ISceneLoader>(New<Loader>()));
    Scene::SetDefaultSwitchSceneAnimation(New<Animation>());
    Switch("app", "A");
    EXPECT_EQ(GetActive(), "A");
  }
}

TEST_F(SceneTest, AddsASceneBesideTheOthers) {
  Switch("app", "A");
  host->ClearCalls();
  auto res = loop.Run(Scene::AddSceneAsync("app", "extra", nullptr));
  // The caller gets the added scene itself as the result, and it has become the active one.
  EXPECT_EQ(rt::Cast<ZQV::Res::IRes>(res)->GetResult<rt::Scene>(), SceneManager::GetActiveScene());
  EXPECT_EQ(GetActive(), "extra");
  EXPECT_EQ(SceneManager::GetScenes().size(), 2u);
  // An added scene does not enter the way back; A remains the current entry.
  EXPECT_EQ(GetCurrent(), "A, Normal, app");
  // In a full switch this milestone stands between leaving the old scene and the phase after
  // unloading. Without it, the loading scene was not visited.
  for (const std::string& line : host->GetMilestones()) EXPECT_EQ(line.find("20.070.0120"), std::string::npos);
  EXPECT_THROW(loop.Run(Scene::AddSceneAsync("extra", nullptr)), rt::ArgumentException);
}

TEST_F(SceneTest, AnAddedSceneThatNobodyGetsGoesAgain) {
  // Fails between loading and activation, when the scene exists but is still held back.
  struct Torn : Animation {
    RT_LOCAL_OBJECT(Torn, Animation)
    rt::Task<> LoadingToTargetPhase() override { throw rt::IOException("torn"); }
  };
  Switch("app", "A");
  auto fail = [&](const Ref<Animation>& animation) {
    EXPECT_ANY_THROW(loop.Run(Scene::AddSceneAsync("app", "extra", animation)));
    // The unloading goes on after the exception has reached the caller, so the loop has to run
    // until A alone is left.
    EXPECT_TRUE(loop.RunUntil([] { return SceneManager::GetScenes().size() == 1; }));
    EXPECT_EQ(GetActive(), "A");
  };
  fail(New<Torn>());
  // In these phases the added scene is active already. The caller gets an exception in place of
  // the resource and could not dispose of it, so the session has to.
  for (Phase phase : {Phase::AfterLoadTarget, Phase::Complete}) {
    Scene::AddDefaultMiddleware(New<Scene::ActionMiddleware>([] { throw rt::OperationCanceledException(); }, phase));
    fail(New<Animation>());
    Scene::RemoveDefaultMiddleware<Scene::ActionMiddleware>();
  }
  Switch("app", "B");
}

TEST_F(SceneTest, RemovesMiddlewaresByClass) {
  struct Note : rt::Object, Scene::ISwitchSceneMiddleware {
    RT_LOCAL_OBJECT(Note, Scene::ISwitchSceneMiddleware)
    Phase GetProcessPhase() const override { return Phase::BeforeLoadTarget; }
    bool IsAsyncProcess() const override { return false; }
    void Process(const Session&) override { journal += "note "; }
    // Needs no real task, because IsAsyncProcess returns false and Process does the work.
    rt::Task<> ProcessAsync(Session, rt::CancelToken) override { return nullptr; }
  };
  struct LongNote : Note {
    RT_LOCAL_OBJECT(LongNote, Note)
  };
  auto run = [&](const Session& session) {
    journal.clear();
    loop.Run(session->Begin());
  };
  Ref<Note> note = New<Note>();
  // The same object given twice counts once. LongNote inherits Process, so it writes "note " too,
  // and the defaults together write it twice.
  Scene::AddDefaultMiddlewares({note, note, New<LongNote>()});
  Session session = Scene::GetOrCreateSession("app", "A");
  // Takes LongNote out of this session alone; the next session has "note note" again.
  session->RemoveMiddleware<LongNote>();
  // A session refuses a class that is no middleware, whereas the same request for the defaults
  // further down passes without effect.
  EXPECT_THROW(session->RemoveMiddleware<LoadedScene>(), rt::InvalidOperationException);
  run(session);
  EXPECT_NE(journal.find("note load"), std::string::npos) << journal;
  EXPECT_EQ(journal.find("note note"), std::string::npos) << journal;

  Scene::RemoveDefaultMiddleware<LoadedScene>();
  run(Scene::GetOrCreateSession("app", "B"));
  EXPECT_NE(journal.find("note note load"), std::string::npos) << journal;
  // LongNote goes as well, since it derives from Note, although the flag is true.
  Scene::RemoveDefaultMiddleware<Note>(true);
  run(Scene::GetOrCreateSession("app", "C"));
  EXPECT_EQ(journal.find("note"), std::string::npos) << journal;
}

struct SubApps : rt::Object, ZQV::Impl::Scene::ISubApps {
  RT_LOCAL_OBJECT(SubApps, ZQV::Impl::Scene::ISubApps)
  struct SubApp : rt::Object, ZQV::Impl::Scene::ISubApp {
    RT_LOCAL_OBJECT(SubApp, ZQV::Impl::Scene::ISubApp)
    explicit SubApp(std::string appId) : appId(std::move(appId)) {}
    const std::string& GetAppId() const override { return appId; }
    bool GetIsStarted() const override { return isStarted; }
    bool GetIsUnloaded() const override { return false; }
    // Switches the scene itself, as a real start would, and reports being started 0.2 seconds
    // later. In between the scene is there but End still has to wait. "stuck" gets just as far and
    // then fails without ever being started.
    rt::Task<> StartupAsync(std::string entryResKey, rt::CancelToken token, Scene::Animation animation) override {
      co_await Scene::GetOrCreateSessionToken(appId, entryResKey, token, Scene::Tag::Title, animation)->Begin(token);
      co_await rt::Delay(0.2, rt::Clock::Scaled);
      if (appId == "stuck") throw rt::IOException("no code");
      isStarted = true;
    }
    const std::string appId;
    bool isStarted = false;
  };
  Ref<ZQV::Impl::Scene::ISubApp> GetCurrentSubApp() override { return current; }
  Ref<ZQV::Impl::Scene::ISubApp> CreateSubApp(const std::string& appId) override {
    // Stands for a sub-app that does not exist; current stays as it was.
    if (appId == "gone") return nullptr;
    return current = New<SubApp>(appId);
  }
  Ref<SubApp> current;
};

TEST_F(SceneTest, GoesBackToAnotherSubAppByStartingIt) {
  auto subApps = New<SubApps>();
  ZQV::Impl::Scene::ISubApps::Current = subApps;
  for (std::string appId : {"first", "stuck", "gone"}) {
    // Makes "second" the running sub-app, so that "hall" belongs to another one and going back has
    // to start that.
    subApps->current = New<SubApps::SubApp>("second");
    Switch(appId, "hall", Scene::Tag::Title);
    Switch("second", "room", Scene::Tag::Title);
    Session back = Scene::GoBackSession();
    EXPECT_TRUE(log.Contains("[GoBackManager] 返回到上一个子包。appId: " + appId + ", sceneName: hall, tag: Title"));
    rt::Task<> run = back->Begin();
    // Called while Begin is under way. It must finish in all three cases: when the sub-app runs,
    // when its start fails, and when there is none.
    rt::Task<> end = back->End();
    if (appId == "gone") {
      EXPECT_THROW(loop.Run(run), rt::InvalidOperationException);
    } else if (appId == "stuck") {
      EXPECT_THROW(loop.Run(run), rt::IOException);
    } else {
      loop.Run(run);
      EXPECT_EQ(GetActive(), "hall");
      EXPECT_EQ(subApps->current->appId, "first");
    }
    loop.Run(end);
    Scene::GetGoBackManager()->Clear();
  }
}

// Nobody awaits these, so nobody else would do it.
TEST_F(SceneTest, LeadsBackFromASceneThatCannotBeLoaded) {
  auto subApps = New<SubApps>();
  subApps->current = New<SubApps::SubApp>("app");
  ZQV::Impl::Scene::ISubApps::Current = subApps;
  Switch("app", "hall", Scene::Tag::Title);
  Switch("app", "pond");
  // Makes the loader return null for "hall", while "broken" throws. The three calls below thus
  // cover both ways in which a load can fail.
  Loader::missing = "hall";
  const rt::Action<> switches[] = {[] { Scene::DirectSwitch("app", "hall"); }, [] { Scene::GoBack(); },
                                   [] { Scene::DirectSwitchThrows("app", "broken"); }};
  for (const auto& leave : switches) {
    SCOPED_TRACE(&leave - switches);
    leave();
    // The old scene has already been given up when the loading fails, so the loading scene shows
    // first and "pond" must be loaded again.
    ASSERT_TRUE(loop.RunUntil([] { return GetActive() == "__Loading__"; }));
    ASSERT_TRUE(loop.RunUntil([] { return GetActive() == "pond" && !Scene::HasSession(); }));
    EXPECT_TRUE(Scene::GetGoBackManager()->Peek(Scene::Tag::Title)) << "the way back is as it was";
  }
  EXPECT_TRUE(log.Contains("The scene cannot be loaded: app, hall"));
  Loader::missing = "";
}

TEST_F(SceneTest, FadesToWhiteByDefault) {
  ZQV::Impl::Cleaner::Execute();
  // Only the defaults: there is nobody who could load a scene.
  rt::Task<> run = Scene::DirectSwitchAsync("app", "B");
  auto find = [] { return rt::SceneObject::Find("SimpleSceneSwitchAnimation"); };
  // The loop has not run yet, so the call itself must have put up the cover.
  EXPECT_TRUE(find());
  try {
    loop.Run(run);
    ADD_FAILURE();
  } catch (const rt::NotSupportedException& error) {
    EXPECT_EQ(error.GetMessage(), "不支持加载B场景");
  }
  // Without a loader the switch still gets as far as the loading scene. The cover stays up after
  // the failure, until the Cleaner removes it.
  EXPECT_EQ(GetActive(), "__Loading__");
  EXPECT_TRUE(find());
  ZQV::Impl::Cleaner::Execute();
  EXPECT_FALSE(find());

  Scene::SetInstance(Ref<Scene::ISceneLoader>(New<Loader>()));
  // With time standing still, an animation in scaled time, like the double above, would never
  // finish. The default one is in use here and has to get through.
  rt::Time::SetTimeScale(0);
  Switch("app", "B");
  // The cover may last one more frame after the switch is done.
  loop.Step();
  EXPECT_FALSE(find());
}

}  // namespace scene_test
