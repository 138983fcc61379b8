/*
 * Runs whole launches of small games through SubAppSystem and checks what they log and what they
 * leave behind: loaded sub-apps, script modules, catalogs, casters and live objects. Launch brings
 * a game to its running state and Leave unloads it, while tests of broken or overlapping starts
 * call SubAppSystem directly and step the loop themselves. Errors empties the log as it reads it,
 * so the checks of log lines depend on their order.
 */
#include "engine/tasks/Delay.h"
#include "foundation/core3d/SubAppInfo.h"
#include "sub-apps/sub-app-system/launching/WaitForSceneReadyContext.h"
#include "sub-apps/sub-app-system/tests/Launcher.h"

namespace launch_test {

TEST_F(Launches, StartAGameAndReplaceItByTheNext) {
  Ref<SubApp> mill = Launch("mill");
  EXPECT_TRUE(log.Contains("mill starts as mill at level 5"));
  EXPECT_EQ(mill->GetDomain()->GetState(), Kestrum::Nimbo::ScriptEngine::DomainState::Started);
  EXPECT_EQ(Kestrum::Zaziv::Core3D::SubAppInfo::CurrentSubAppId, "mill");
  EXPECT_EQ(SubAppManUtil::GetCurrentSubAppJitFlags(), 3);
  EXPECT_TRUE(ZQV::Cast::GetDefault()->Send("wind"));
  Lines milestones = app.host->GetMilestones();
  // Milestones that begin with 20.070.0 are left out, because the comparison below is exact in
  // content and order.
  std::erase_if(milestones, [](const std::string& line) { return line.starts_with("20.070.0"); });
  // The codes do not rise steadily: the scene session reports its 0700 after the domain's 0900, so
  // the session is still open while the domain loads.
  EXPECT_EQ(milestones, Lines({"20.050.0100 SubApp.Startup.Begin | app=mill",
                               "20.050.0500 SubApp.SceneSession.Create | app=mill scene=Wheel.scene",
                               "20.050.0600 SubApp.SceneSession.Begin | app=mill scene=Wheel.scene",
                               "20.050.0800 SubApp.Domain | app=mill", "20.050.0900 SubApp.Domain.OK | app=mill",
                               "20.050.0700 SubApp.SceneSession.OK | app=mill scene=Wheel.scene",
                               "20.070.2999 Launch SubApp OK | mill, " + mill->GetVersionInfo()->ToString()}));

  Ref<SubApp> cove = Launch("cove");
  EXPECT_EQ(Errors(), Lines());
  EXPECT_EQ(GetLoaded(), Lines{"cove"});
  EXPECT_EQ(SubAppSystem::GetCurrentSubApp(), cove);
  // These are the arguments of the game before the current one: cove runs now, and mill's are
  // returned.
  EXPECT_EQ(SubAppSystem::GetLastLaunchArgs(), mill->GetLaunchArgs());
  EXPECT_EQ(mill->GetState(), SubApp::StateValue::Unloaded);
  EXPECT_FALSE(mill->GetDomain());
  // One module is cove's. The other stays even after all games are gone, as the fixture's
  // destructor expects.
  EXPECT_EQ(rt::Module::All().size(), 2);
  EXPECT_FALSE(DomainManager::Exist("mill", "hotfix"));
  EXPECT_EQ(Ferrowick::FRWKSceneLauncher::GetLaunchInfos().size(), 1);
  EXPECT_EQ(CatalogKit::GetCatalogDic().size(), 1);
  EXPECT_TRUE(ZQV::Cast::Get("mill", false).IsNull());
  // Mill answered this message while it ran. False means that its subscription went away with it.
  EXPECT_FALSE(ZQV::Cast::GetDefault()->Send("wind"));
  EXPECT_EQ(rt::Tweens::GetActiveCount(), 0);

  // The same game again, while it still runs.
  Ref<SubApp> again = Launch("cove");
  EXPECT_EQ(GetLoaded(), Lines{"cove"});
  // The domain must be the registered one, so the second run does not hold on to the domain of the
  // first.
  EXPECT_EQ(again->GetDomain(), DomainManager::GetHotfixDomain("cove"));
  EXPECT_EQ(Errors(), Lines());
  Leave();
  EXPECT_EQ(Errors(), Lines());
  // Leave has unloaded cove already, and unloading what is not loaded answers false instead of
  // failing.
  EXPECT_FALSE(loop.Run(SubAppSystem::UnloadAsync("cove")));
  // Without a game the id is the text "null", not an empty string.
  EXPECT_EQ(Kestrum::Zaziv::Core3D::SubAppInfo::CurrentSubAppId, "null");
  EXPECT_EQ(SubAppManUtil::GetCurrentSubAppJitFlags(), 0);
}

TEST_F(Launches, LeaveNothingBehindInTwoHundred) {
  int64_t before = 0;
  for (int i = 0; i < 200; ++i) {
    // True for two rounds in a row out of 25, such as 0 and 1 or 25 and 26, so both games get it,
    // 16 rounds in all.
    HybridScriptEngine::SetUnloadValidation(i % 25 < 2);  // it takes its time
    Launch(i % 2 ? "cove" : "mill");
    ASSERT_EQ(Errors(), Lines());
    // The host's recorded calls would otherwise grow with each launch and spoil the count of live
    // objects.
    app.host->ClearCalls();
    ZQV::Scene::GetGoBackManager()->Clear();  // the child's way back grows
    // The count is taken after both games have run once, with cove loaded. Round 199 launches cove
    // as well, so both counts see the same game.
    if (i == 1) before = rt::Object::GetLiveCount();
  }
  HybridScriptEngine::SetUnloadValidation(true);
  EXPECT_EQ(rt::Object::GetLiveCount(), before);
}

// Whatever goes wrong: the reason is logged, the loading screen goes, and the next launch succeeds.
TEST_F(Launches, ThatFailMakeRoomForTheNext) {
  // Lost fails at its code and holey at its first scene, so the two break off at different steps
  // of a launch.
  struct Case {
    const char* appId;
    const char* error;
  };
  for (const Case& each : {Case{"lost", "no library"}, Case{"holey", "Missing.scene"}}) {
    log.Clear();
    // The fixture's Launch would wait for the running state, which these games do not reach.
    SubAppSystem::Launch(each.appId);
    Ref<SubApp> subApp = SubAppSystem::GetLoadedSubApps().back();
    EXPECT_TRUE(loop.RunUntil([&] { return !log.Lines(rt::LogType::Exception).empty(); }));
    EXPECT_NE(log.Lines(rt::LogType::Exception).back().find(each.error), std::string::npos) << each.appId;
    EXPECT_FALSE(ZQV::Scene::HasSession()) << each.appId;
    EXPECT_FALSE(subApp->GetSwitchSession());
    // A failed game stays in the list, still Starting, until the next Single launch removes it.
    // That is why only cove is loaded below.
    EXPECT_EQ(subApp->GetState(), SubApp::StateValue::Starting);
    // Compares two truths: the message must be there for lost and must be absent for holey.
    EXPECT_EQ(log.Contains("无法通过SubAppSystem加载名为：lost 的程序集！"), subApp->GetAppId() == "lost");
    Launch("cove");
    EXPECT_EQ(GetLoaded(), Lines{"cove"});
  }
  log.Clear();
  SubAppSystem::Launch("nobody");
  // An unknown id is refused within the call, so the error is there before the loop takes a step.
  EXPECT_EQ(log.Lines(rt::LogType::Error), Lines{"不存在subAppId名为：\"nobody\"的子包"});
  // Bare is known to the loader but has an empty list of scenes, so it gets further than an
  // unknown id and fails for want of an entry.
  SubAppSystem::Launch("bare");
  EXPECT_TRUE(log.Contains("[3D] 当前subapp: bare 没有找到入口场景!"));
  // One that is not in its folder is still where it was, like all others.
  auto mill = app.loader->scenes.extract("mill");
  // With its entry taken out, the loader returns null for mill. The launch after the entry is back
  // must still find mill's files in their first folder, not in the custom one.
  SubAppSystem::LaunchCustom("mill", folders / "custom");
  app.loader->scenes.insert(std::move(mill));
  Launch("mill");
}

TEST_F(Launches, FailWithTheGameThatFailsToStart) {
  Ref<SubApp> mill = SubAppSystem::CreateSubApp("mill", SubAppLaunchMode::Single);
  mill->GetLaunchArgs()->Options->erase("level");  // it cannot do without
  rt::Task<> start = mill->StartupAsync(nullptr);
  // Waits for both ends, since the start's task and the scene session need not finish in the same
  // step.
  EXPECT_TRUE(loop.RunUntil([&] { return start.IsCompleted() && !ZQV::Scene::HasSession(); }));
  EXPECT_TRUE(start.GetError());
  EXPECT_NE(mill->GetState(), SubApp::StateValue::Running);
  Launch("cove");
  EXPECT_EQ(GetLoaded(), Lines{"cove"});
}

// At every moment of a start: whether it is cancelled or the game unloaded, the way is free for the next one.
TEST_F(Launches, CanBeBrokenOffAtAnyTime) {
  int64_t before = 0;
  HybridScriptEngine::SetUnloadValidation(false);
  Launch("mill");
  // Breaks off 80 starts: after 0 to 39 steps of the loop, each time once by the token and once by
  // an unload. At 0 the start has had no step of the loop yet.
  for (int frames = 0; frames < 40; ++frames) {
    for (bool cancels : {true, false}) {
      Ref<SubApp> mill = SubAppSystem::CreateSubApp("mill", SubAppLaunchMode::Single);
      auto source = New<rt::CancelSource>();
      rt::Task<> start = mill->StartupAsync(source->GetToken(), nullptr);
      for (int i = 0; i < frames; ++i) loop.Step();
      if (cancels) {
        source->Cancel();
      } else {
        // The scenes go first and the game after them, in the same order as in Leave.
        Ferrowick::SWorld::UnloadAllScenes();
        loop.Run(mill->UnloadAsync());
      }
      ASSERT_TRUE(loop.RunUntil([&] { return start.IsCompleted() && !ZQV::Scene::HasSession(); })) << frames;
      // Whether the start ended with an error depends on how far it got, so the error is read but
      // not checked.
      start.GetError();
      source->Dispose();
      Launch("cove");
      ASSERT_EQ(GetLoaded(), Lines{"cove"}) << frames;
      // Cove's module and the one that stays. A third would belong to the mill that was broken
      // off.
      ASSERT_EQ(rt::Module::All().size(), 2) << frames;
      ASSERT_TRUE(ZQV::Cast::Get("mill", false).IsNull()) << frames;
    }
    // A second cove makes the remembered arguments cove's as well, so each round is counted in the
    // same condition.
    Launch("cove");  // the system remembers how the last game was launched
    loop.Pass(0.5);
    log.Clear();
    app.host->ClearCalls();
    ZQV::Scene::GetGoBackManager()->Clear();
    // The first round sets the measure, and the 39 after it may add no object.
    if (frames == 0) before = rt::Object::GetLiveCount();
  }
  HybridScriptEngine::SetUnloadValidation(true);
  EXPECT_EQ(rt::Object::GetLiveCount(), before);
}

// Unloads a game in the middle of its start and lets the unload wait for that start, so that the
// start fails while the unload is still going on.
TEST_F(Launches, ThatFailDuringTheirUnloadLeaveNothing) {
  Ref<SubApp> mill = SubAppSystem::CreateSubApp("mill", SubAppLaunchMode::Single);
  rt::Task<> start = mill->StartupAsync(nullptr);
  struct Linger : rt::Object, ISubAppStageHandler {
    RT_LOCAL_OBJECT(Linger, ISubAppStageHandler)
    explicit Linger(rt::Task<> until) : until(std::move(until)) {}
    SubAppStageValue GetStage() const override { return SubAppStageValue::Destroyed; }
    bool IsAsync() const override { return true; }
    void Handle(const Ref<SubApp>&) override {}
    // Holds the Destroyed stage until the start has ended. Without it the unload could be over
    // before the start fails.
    rt::Task<> HandleAsync(Ref<SubApp>, rt::CancelToken) override { co_await until.End(); }
    const rt::Task<> until;
  };
  mill->AddStageHandler(New<Linger>(start));
  // The game's code has begun by now, but the start as a whole has not ended, so the unload meets
  // it late.
  ASSERT_TRUE(loop.RunUntil([&] { return log.Contains("mill starts as mill"); }));
  loop.Run(mill->UnloadAsync());
  EXPECT_TRUE(start.GetError());
  // The scene loader makes a manager whenever there is none, so a start that is still going could
  // bring one back after the unload disposed of it.
  EXPECT_FALSE(ZQV::Res::FindManager("scenes", "mill"));
}

// Records its stage together with the sub-app's state at that moment. The asynchronous kind waits
// a frame and then runs the same Handle, so both leave the same kind of line.
struct StageHandler : rt::Object, ISubAppStageHandler {
  RT_LOCAL_OBJECT(StageHandler, ISubAppStageHandler)
  StageHandler(SubAppStageValue stage, bool isAsync, std::string error = "")
      : stage(stage), isAsync(isAsync), error(error) {}
  SubAppStageValue GetStage() const override { return stage; }
  bool IsAsync() const override { return isAsync; }
  void Handle(const Ref<SubApp>& subApp) override {
    calls.push_back(std::string(rt::EnumName(stage)) + " " + std::string(rt::EnumName(subApp->GetState())));
    // Thrown after the line is recorded, so a handler that fails still shows that it was called.
    if (!error.empty()) throw rt::Exception(error);
  }
  rt::Task<> HandleAsync(Ref<SubApp> subApp, rt::CancelToken) override {
    co_await rt::NextFrame();
    Handle(subApp);
  }
  const SubAppStageValue stage;
  const bool isAsync;
  const std::string error;
  // Shared by all handlers and kept between tests, so it must be cleared before a test compares
  // it.
  static inline Lines calls;
};

// Launches a second game, or the same one again, 0 to 23 frames into the first launch. The later
// request must win, and the one it overtakes must not count as a failure.
TEST_F(Launches, ThatOverlapEndWithOneGameAndNoFailure) {
  int failures = 0;
  SubAppSystem::OnLaunchFailed = [&] { ++failures; };
  HybridScriptEngine::SetUnloadValidation(false);
  for (int frames = 0; frames < 24; ++frames) {
    for (std::string second : {"cove", "mill"}) {
      SCOPED_TRACE(second + std::to_string(frames));
      SubAppSystem::Launch("mill");
      for (int i = 0; i < frames; ++i) loop.StepWithWorkers();
      if (second == "mill")
        SubAppSystem::Launch("mill");
      else
        SubAppSystem::LaunchCustom("cove", folders / "custom", SubAppMan::RelationSubPaths);
      ASSERT_TRUE(loop.RunUntil([&] {
        const Ref<SubApp>& current = SubAppSystem::GetCurrentSubApp();
        return current && current->GetAppId() == second && current->GetState() == SubApp::StateValue::Running &&
               !ZQV::Scene::HasSession();
      }));
      // The active scene must be the first one of the later game, so no scene of the overtaken
      // launch may come in afterwards.
      EXPECT_EQ(rt::SceneManager::GetActiveScene()->GetName(), second == "mill" ? "Wheel" : "Beach");
      ASSERT_EQ(failures, 0);
      Leave();
    }
  }
  HybridScriptEngine::SetUnloadValidation(true);
  SubAppSystem::Launch("lost");
  EXPECT_TRUE(loop.RunUntil([&] { return failures == 1; }));
  // This way in throws to its caller and still reports the failure, so the count goes from 1 to 2.
  const auto back = ZQV::Impl::Scene::ISubApps::Current->CreateSubApp("lost");
  EXPECT_ANY_THROW(loop.Run(back->StartupAsync("", {}, nullptr)));
  EXPECT_EQ(failures, 2);
  // A launch that finds no sub-app at all is reported as well, which makes 3.
  SubAppSystem::Launch("nobody");
  EXPECT_TRUE(loop.RunUntil([&] { return failures == 3; }));
}

// Holds an unload up for half a second.
struct SlowEnd : StageHandler {
  RT_LOCAL_OBJECT(SlowEnd, StageHandler)
  SlowEnd() : StageHandler(SubAppStageValue::Destroying, true) {}
  rt::Task<> HandleAsync(Ref<SubApp>, rt::CancelToken) override {
    // Only the first run waits, but each run is counted, so an unload that happens twice would
    // show.
    if (++runs == 1) co_await rt::Delay(0.5, rt::Clock::Unscaled);
  }
  int runs = 0;
};

// Launches a game again while its earlier run is still being unloaded, both where it replaces
// others and where it runs beside them.
TEST_F(Launches, WaitForAnUnloadThatIsUnderWay) {
  for (SubAppLaunchMode mode : {SubAppLaunchMode::Single, SubAppLaunchMode::Multiple}) {
    auto slow = New<SlowEnd>();
    Launch("mill", mode)->AddStageHandler(slow);
    // Not awaited: the unload is held up by the slow handler when the next launch begins.
    SubAppSystem::Unload("mill");
    Ref<SubApp> next = Launch("mill", mode);
    // Longer than the handler's half second, so an unload that came too late would have done its
    // damage by now. Catalogs are removed by app id, so it would take away the new run's catalog.
    loop.Pass(1);
    EXPECT_EQ(slow->runs, 1);
    EXPECT_TRUE(next->GetDomain() && CatalogKit::GetCatalogDic().contains("mill"));
    Leave();
  }
}

TEST_F(Launches, DoNotFailByAnUnloadThatDoes) {
  struct Stubborn : Preloader {
    RT_LOCAL_OBJECT(Stubborn, Preloader)
    rt::Task<> UnloadAll(Ref<SubApp>) override { throw rt::Exception("stays"); }
  };
  // A launch failure reported here fails the test: the error of an unload belongs in the log
  // alone.
  SubAppSystem::OnLaunchFailed = [] { ADD_FAILURE(); };
  SubAppSystem::SubAppResPreloader = New<Stubborn>();
  // This game was created but never started, and its unload still reaches the preloader.
  SubAppSystem::Unload(SubAppSystem::CreateSubApp("mill", SubAppLaunchMode::Single));
  EXPECT_TRUE(loop.RunUntil([&] { return log.Contains("stays"); }));
}

TEST_F(Launches, PassTheirStages) {
  using Stage = SubAppStageValue;
  StageHandler::calls.clear();
  // Throws at Started ahead of the other handler for that stage, to show that one failure does not
  // keep the next from its turn.
  SubAppSystem::AddGlobalStageHandler(New<StageHandler>(Stage::Started, false, "first of two"));
  // Added in the reverse of the order in which they are passed, so the recorded order can only
  // come from the launch.
  for (Stage stage : {Stage::Destroyed, Stage::Destroying, Stage::Started, Stage::PrepareStarted,
                      Stage::StartSceneLoading, Stage::StartDomainLoading, Stage::Starting, Stage::BeforeStart}) {
    // Stages with an odd value get an asynchronous handler and the even ones a plain one, so both
    // kinds are mixed in one launch.
    SubAppSystem::AddGlobalStageHandler(New<StageHandler>(stage, int(stage) % 2));
  }
  Ref<SubApp> cove = Launch("cove");
  // Five stages before Started and two handlers for Started make 7. They are waited for because a
  // handler may still be at work when the game already runs.
  EXPECT_TRUE(loop.RunUntil([&] { return StageHandler::calls.size() == 7; }));
  cove->OnDispose.Add([](Ref<SubApp>) { StageHandler::calls.push_back("disposed"); });
  // The listener's exception is logged, and the Destroyed stage still follows.
  cove->OnDispose.Add([](Ref<SubApp>) { throw rt::Exception("a listener"); });
  Leave();
  // The state is still Running at Destroyed, so it becomes Unloaded only after the handlers have
  // had their turn.
  EXPECT_EQ(StageHandler::calls, Lines({"BeforeStart Starting", "Starting Starting", "StartDomainLoading Starting",
                                        "StartSceneLoading Starting", "PrepareStarted Starting", "Started Running",
                                        "Started Running", "Destroying Running", "disposed", "Destroyed Running"}));
  EXPECT_EQ(Errors(), Lines({"Exception: first of two", "Exception: a listener"}));

  app.loader->noSceneSwitching = true;
  app.host->ClearCalls();
  StageHandler::calls.clear();
  Launch("cove");
  // Without scene switching there is no BeforeStart stage, though its handler is still registered.
  EXPECT_EQ(StageHandler::calls[0], "Starting Starting");
  EXPECT_EQ(app.host->GetMilestones()[1], "20.050.0200 SubApp.CurrentScene.Resolve | app=cove");
}

// An index of -1, or one past the end such as 3 of three scenes, gives the first scene. Names are
// compared without regard to case. StartScene goes before the key even if it names no scene: with
// "hall" the key Cave.scene is not tried and Beach is opened.
TEST_F(Launches, ChooseTheirEntry) {
  struct Case {
    const char* startScene;
    const char* key;
    int index;
    const char* scene;
  };
  for (const Case& each : {Case{"", "", -1, "Beach"}, Case{"", "", 1, "Cave"}, Case{"", "", 3, "Beach"},
                           Case{"", "cave.scene", -1, "Cave"}, Case{"CAVE.scene", "Beach.scene", -1, "Cave"},
                           Case{"hall", "Cave.scene", -1, "Beach"}}) {
    DidavUrezi::StartScene = each.startScene;
    // The key and the index belong to different overloads, so a case uses one of them.
    if (*each.key)
      SubAppSystem::Launch("cove", each.key, nullptr, SubAppLaunchMode::Single);
    else
      SubAppSystem::Launch("cove", nullptr, SubAppLaunchMode::Single, each.index);
    Ref<SubApp> cove = SubAppSystem::GetLoadedSubApps().back();
    EXPECT_TRUE(loop.RunUntil([&] { return cove->GetState() == SubApp::StateValue::Running; }));
    EXPECT_TRUE(loop.RunUntil([] { return !ZQV::Scene::HasSession(); }));
    EXPECT_EQ(rt::SceneManager::GetActiveScene()->GetName(), each.scene);
    // Using it up keeps it from deciding the entry of the next game.
    EXPECT_EQ(DidavUrezi::StartScene, "");  // for that game alone
  }
}

TEST_F(Launches, UnloadOnlyWhatRanAlone) {
  // Created but never started, it is in the list all the same. The Multiple launch of mill leaves
  // it there.
  Ref<SubApp> failed = SubAppSystem::CreateSubApp("lost", SubAppLaunchMode::Single);
  Launch("mill", SubAppLaunchMode::Multiple);
  EXPECT_EQ(GetLoaded(), Lines({"lost", "mill"}));
  log.Clear();
  // The other game still runs, but the first scene is launched once.
  Launch("cove");
  // A Single launch removes lost, which was Single too, and keeps mill, which was launched as
  // Multiple.
  EXPECT_EQ(GetLoaded(), Lines({"mill", "cove"}));
  loop.Run(ZQV::Scene::DirectSwitchAsync("cove", "Cave.scene"));
  Lines lines = log.Lines();
  EXPECT_EQ(std::ranges::count(lines, "cave launched"), 1);
  EXPECT_TRUE(log.Contains("[3D] SScene IsReady: Complete. cove, Cave.scene"));

  // A running game's scene that takes its time holds the switch up until it is ready.
  log.Clear();
  loop.Run(ZQV::Scene::DirectSwitchAsync("mill", "Wheel.scene"));
  EXPECT_TRUE(log.Contains("[3D] SScene IsReady: Waiting. cove, Wheel.scene"));
  // The switch has returned, so the scene that was still waiting must be ready by now.
  EXPECT_TRUE(Ferrowick::SWorld::GetCurrentScene()->GetIsReady());
  loop.Run(ZQV::Scene::DirectSwitchAsync("cove", "Sand.scene"));
  // Sand.scene is in cove's list and catalog, but no running game has code for it. The switch
  // still comes to its end and only logs the error.
  EXPECT_EQ(Errors(), Lines{"当前运行的所有子包程序集中没有对应场景的可执行代码. scenePath: Sand.scene"});
  EXPECT_TRUE(failed->GetIsUnloaded());
}

TEST_F(Launches, RefuseWhatIsNoSubApp) {
  EXPECT_THROW(SubAppSystem::GetSubApp(""), rt::ArgumentNullException);
  EXPECT_THROW(SubAppSystem::GetSubApp("main"), rt::NotSupportedException);
  // This one comes straight from the loader and was never started, so there is nothing to switch
  // to.
  EXPECT_THROW(loop.Run(SubAppSystem::TrySwitch(app.loader->LoadApp("cove", SubAppLaunchMode::Single))),
               rt::InvalidOperationException);
  SubAppSystem::ClearEverything();
  // After the clearing, asking for the loader throws instead of returning null.
  EXPECT_THROW(SubAppSystem::GetSubAppLoader(), rt::NullReferenceException);
}

TEST_F(Launches, WaitForAScene) {
  auto caster = ZQV::Cast::Get("cove");
  rt::Task<> waiting = New<WaitForSceneReadyContext>(caster)->WaitForCompletion();
  // The reminder appears once within these 14 seconds, and the wait goes on after it.
  loop.Pass(14);
  EXPECT_EQ(Errors(), Lines{"当前场景尚未发送Ready()通知，请检查场景准备代码！"});
  caster->Send("SceneReady");
  loop.Run(waiting);
  // The finished wait has given up its subscription, so nobody receives a second message.
  EXPECT_FALSE(caster->Send("SceneReady"));
  waiting = New<WaitForSceneReadyContext>(caster)->WaitForCompletion();
  // Killing the caster ends the wait as well. Otherwise a game that goes away would leave it
  // hanging.
  ZQV::Cast::Kill("cove");
  loop.Run(waiting);
}

}  // namespace launch_test
