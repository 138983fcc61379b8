/*
 * Exercises the core services on a loop that is stepped by hand: timers, app events, tokens, the
 * memory query, app ids, settings and preferences. The fixture sets up CoreObject before each test
 * and resets the scenes after it. Callbacks append to one text and errors are read from the
 * captured log, so order and failures are compared as strings. Several tests change state that
 * outlives them and put it back at their end.
 */
#include "engine/core/Log.h"
#include "engine/device/Application.h"
#include "engine/physics/Physics.h"
#include "engine/scene/SceneManager.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/core3d/AppSetting.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CorePrefs.h"
#include "foundation/core3d/CoreTimer.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/core3d/SubAppInfo.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Zaziv::Core3D {
namespace {

struct Core : testing::Test {
  // The members are built before this body runs, so the folders, the log and the loop are in place
  // when CoreObject starts.
  Core() { CoreObject::Initialize(); }
  ~Core() override { rt::SceneManager::Reset(); }
  auto Write(const char* name) {
    // Only the pointer is captured, so the name has to be a literal or live as long as the
    // callback.
    return [this, name] { calls += name; };
  }
  test::TempAppFolders folders;
  rt::LogCapture log;
  rt::TestLoop loop;
  std::string calls;
};

TEST_F(Core, TimersFireByTheirKind) {
  CoreTimer::AddTimeout(
      [this] {
        calls += "once ";
        // A timeout of 0 that is added during a step still fires in that step, after the timers
        // that were there before: "once now inner ".
        CoreTimer::AddTimeout(Write("inner "), 0);
      },
      0);
  // With true the interval fires in the first step as well; the one below waits a full second
  // first.
  CoreTimer::AddInterval(Write("now "), 1, true);
  CoreTimer::AddInterval(Write("second "), 1);
  CoreTimer::AddTimeout([] { throw rt::Exception("no"); }, 0.5f);
  loop.Step(0.25);
  EXPECT_EQ(calls, "once now inner ");
  calls.clear();
  // Eight steps of 0.25 bring the time to 2.25 seconds, so each interval fires twice. The timeout
  // that throws fires once, and its exception is logged without stopping the others.
  for (int i = 0; i < 8; ++i) loop.Step(0.25);
  EXPECT_EQ(calls, "now second now second ");
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);

  // A long frame counts once, and frame loops run while the game stands still.
  calls.clear();
  // Raised so that the step of 5 seconds is not cut short. Five seconds are due for each interval,
  // but each fires once.
  rt::Time::SetMaximumDeltaTime(10);
  loop.Step(5);
  // At scale 0 the intervals stand still, so the last two steps add only "frame " twice.
  rt::Time::SetTimeScale(0);
  CoreTimer::AddFrameLoop(Write("frame "));
  loop.Step(5);
  loop.Step(5);
  EXPECT_EQ(calls, "now second frame frame ");
}

TEST_F(Core, ATimeoutThatArmsItselfDoesNotHoldASlowFrame) {
  // With 0.1 a step of 0.25 has room for two rounds, but only one counts, which gives 2 in two
  // steps. With 0 the chain would run on to 1000 in one step; the expected 32 shows that a step
  // breaks it off.
  for (float delay : {0.1f, 0.f}) {
    int count = 0;
    uint32_t id = 0;
    rt::Action<> again = [&] {
      if (++count < 1000) id = CoreTimer::AddTimeout(again, delay);
    };
    CoreTimer::AddTimeout(again, delay);
    loop.Step(0.25);
    loop.Step(0.25);
    EXPECT_EQ(count, delay > 0 ? 2 : 32);
    // The timer armed last still refers to count and id, which end with this round.
    CoreTimer::Remove(id);
  }
}

TEST_F(Core, TimersEndInTheFrameInWhichTheCoreObjectDoes) {
  // The first timer clears everything in the middle of the frame, so the second must not fire even
  // in that frame.
  CoreTimer::AddFrameLoop(&CoreObject::ClearEverything);
  CoreTimer::AddFrameLoop(Write("late"));
  loop.Step();
  EXPECT_EQ(calls, "");
}

TEST_F(Core, TimersEndByIdOwnerActionAndToken) {
  auto owner = rt::New<rt::SceneObject>("owner"), other = rt::New<rt::SceneObject>("other");
  rt::Action<> same = Write("same ");
  CoreTimer::AddFrameLoop(owner, Write("owned "));
  CoreTimer::AddFrameLoop(other, Write("other "));
  CoreTimer::AddFrameLoop(same);
  // The same action added twice makes two timers, and both fire.
  CoreTimer::AddFrameLoop(same);
  auto source = rt::New<rt::CancelSource>();
  CoreTimer::AddFrameLoop(Write("token "), source->GetToken());
  uint32_t last = 0;
  // last is captured by reference and gets its value below, before the step. A timer can thus
  // remove a later one of the same frame.
  CoreTimer::AddFrameLoop([&] { CoreTimer::Remove(last); });
  last = CoreTimer::AddFrameLoop(Write("never "));
  loop.Step();
  EXPECT_EQ(calls, "owned other same same token ");

  calls.clear();
  source->Cancel();
  // An owner takes its timers back while it is being destroyed.
  owner->DestroyImmediate();
  // Removal by owner has to work with an object that is already destroyed, and must leave the
  // other owner's timer.
  CoreTimer::RemoveAll(owner);
  // Two timers share this action, and after two removals the test still expects "same " once.
  CoreTimer::Remove(same);
  CoreTimer::Remove(same);
  loop.Step();
  EXPECT_EQ(calls, "other same ");
  // A cancelled token gives no timer, and the id 0 says so.
  EXPECT_EQ(CoreTimer::AddTimeout(same, 1, source->GetToken()), 0u);

  EXPECT_THROW(CoreTimer::AddTimeout(nullptr, 1), rt::ArgumentNullException);
  EXPECT_THROW(CoreTimer::AddInterval(same, -1), rt::ArgumentOutOfRangeException);
  CoreObject::ClearEverything();
  // Without CoreObject adding a timer throws, while the removal below passes without an exception.
  EXPECT_THROW(CoreTimer::AddTimeout(same, 1), rt::NullReferenceException);
  CoreTimer::Remove(last);
  EXPECT_TRUE(log.Contains("CoreTimer.Instance: CoreObject.Ins is null"));
}

TEST_F(Core, AppEventsReachAllListeners) {
  // The fixture has already done this; a second call must not make a second component.
  CoreObject::Initialize();
  EXPECT_EQ(rt::SceneManager::FindComponents<CoreObject>().size(), 1u);
  // Added first, so the next listener is reached only if this exception does not end the round.
  CoreObject::Ins->OnAppPause.Add([](bool) { throw rt::Exception("no"); });
  CoreObject::Ins->OnAppPause.Add([&](bool paused) { calls += paused ? "paused " : "resumed "; });
  rt::Application::SetPaused(true);
  rt::Application::SetPaused(false);
  EXPECT_EQ(calls, "paused resumed ");
  EXPECT_TRUE(log.Contains("OnApplicationPause: True"));
  EXPECT_EQ(CoreObject::TryGetComponent<CoreObject>(), CoreObject::Ins);
  CoreObject::ClearEverything();
  EXPECT_FALSE(CoreObject::TryGetComponent<CoreObject>());
  EXPECT_FALSE(rt::SceneObject::Find("__Core3D__"));
}

TEST_F(Core, TokensEndWithTheAppOrTheirOwn) {
  EXPECT_THROW(CoreToken::Create(), rt::InvalidOperationException);
  CoreToken::Initialize();
  auto a = rt::New<rt::CancelSource>(), b = rt::New<rt::CancelSource>();
  // The first token ends with either of its two sources, the second only with the app's.
  auto one = CoreToken::Create({a->GetToken(), b->GetToken()}), two = CoreToken::Create();
  b->Cancel();
  EXPECT_TRUE(one->IsCancelled() && !two->IsCancelled());
  // This throws while Initialize cancels the earlier tokens, and must not keep it from finishing.
  two->GetToken().Register([] { throw rt::Exception("no"); });
  CoreToken::Initialize();
  EXPECT_TRUE(two->IsCancelled());
  EXPECT_FALSE(CoreToken::Create()->IsCancelled());
}

TEST_F(Core, FreeMemoryIsAskedForEvery5Seconds) {
  auto host = rt::New<rt::ScriptedHost>();
  rt::HostApp::Set(host);
  auto askAfter = [&](double seconds, const char* answer) {
    host->Answer("util/getAvailMemory", answer);
    rt::Time::MoveManualClock(seconds);
    return SubAppInfo::GetFreeMemoryMB();
  };
  // One byte short of 1048576 rounds down to 0. That answer still holds after 4 seconds; after 6
  // the host is asked again, and 734003200 / 1048576 = 700.
  EXPECT_EQ(askAfter(0, "1048575"), 0);
  EXPECT_EQ(askAfter(4, "734003200"), 0);
  EXPECT_EQ(askAfter(2, "734003200"), 700);
  // Unreadable text gives INT32_MAX but does not replace the stored 700, which comes back 2
  // seconds later. The failed query starts the wait anew.
  EXPECT_EQ(askAfter(6, "much"), INT32_MAX);
  EXPECT_EQ(askAfter(2, "1048576"), 700);
  // About 8.6 million million megabytes do not fit, so the result is held at INT32_MAX. Of the six
  // requests, four reached the host.
  EXPECT_EQ(askAfter(6, "9000000000000000000"), INT32_MAX);
  EXPECT_EQ(host->GetCalls("util/getAvailMemory").size(), 4u);
  rt::HostApp::Set(nullptr);
}

TEST_F(Core, AppIdsTellTheApp) {
  struct Case {
    const char *id, *type, *code, *appId;
    bool isMain;
  };
  // "eworld.main" loses its first letter and splits at the dot into type and code. Without a dot
  // the whole id is the code, and "easter" keeps its e.
  for (const Case& c : {Case{"eworld.main", "world", "main", "world.main", true},
                        Case{"12345", "", "12345", "12345", false}, Case{"easter", "", "easter", "easter", true}}) {
    AppCfg3D::InitWithAppId(c.id);
    AppCfg3D& config = *AppCfg3D::Default;
    EXPECT_EQ(std::tuple(config.appType, config.appCode, config.GetAppId(), config.IsMain()),
              std::tuple(c.type, c.code, c.appId, c.isMain));
  }
  EXPECT_TRUE(AppCfg3D::IsMainApp("world.main") && !AppCfg3D::IsMainApp("12345") && !AppCfg3D::IsMainApp(""));
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);
  // Of "ue = x" only "ue" is kept. The languages are split at the comma without trimming, so " zh"
  // keeps its space and the log shows two.
  AppCfg3D::InitWithLines({"project_code = ue = x", "code_name=main", "supported_languages=en, zh", "code_name"});
  EXPECT_EQ(log.Lines().back(),
            "[3D] AppCfg3D InitWithLines. Is3D: False, Platform: unknown, , AppCode: , AppType: ue, "
            "Languages: en,  zh");

  DidavUrezi::CheatEnabled = false;
  auto parse = [](const char* json) {
    AppCfg3D::Default->Params = Brio::KSJson::Deserialize(json);
    AppCfg3D::Default->OnParseParams();
  };
  // Each value has the wrong kind: a text for a bool, a fraction for a whole number, a number for
  // a text. None is converted, so the log shows False, -1 and null.
  parse(R"({"CheatEnabled":"true","LogLevel":2.5,"MapAppId":7})");
  EXPECT_EQ(log.Lines().back(), "[3D] CheatEnabled: False, LogLevel: -1, MapAppId: null");
  // The right kinds are taken over, and the spaces around 77 are trimmed.
  parse(R"({"CheatEnabled":true,"LogLevel":2,"MapAppId":" 77 "})");
  EXPECT_EQ(log.Lines().back(), "[3D] CheatEnabled: True, LogLevel: 2, MapAppId: 77");
  // These are static and would carry over into later tests.
  DidavUrezi::CheatEnabled = false;
  AppCfg3D::MapAppId.reset();
}

TEST_F(Core, SettingsOfASubApp) {
  auto setting = Brio::KSJson::Deserialize<AppSetting>(
      R"({"entries":[{"label":"hall","resKey":"scenes/hall"}],"layerCollisionMatrix":7,"ignorePairs":[33,-1,1024,34]})");
  EXPECT_EQ(setting.entries.at(0).resKey, "scenes/hall");
  rt::LayerPairs& layers = rt::Physics::GetLayerPairs();
  // Switched off beforehand to show that applying a setting turns pairs it does not list back on.
  layers.Set(5, 6, false);
  setting.ApplyCollisionMatrix();
  // A pair is coded as 32 times one layer plus the other: 33 is 1 and 1, 34 is 1 and 2, which also
  // holds as 2 and 1. The values -1 and 1024 lie outside 32 by 32 and are skipped.
  EXPECT_TRUE(layers.Get(5, 6) && !layers.Get(1, 1) && !layers.Get(2, 1));
  // A setting without pairs lets all layers meet again, which also undoes the changes made above.
  AppSetting().ApplyCollisionMatrix();
  EXPECT_TRUE(layers.Get(1, 1));
}

TEST_F(Core, PreferencesStandInGroups) {
  CorePrefs::SetInt("volume", 3);
  // A key given without a group is stored with the default group's name in brackets before it.
  EXPECT_EQ(rt::Preferences::GetInt("[Nimbo]volume"), 3);
  CorePrefs::SetInt("Hall", "open", 2);
  // A stored 2 does not read as true, so not every number other than 0 counts.
  EXPECT_FALSE(CorePrefs::GetBool("Hall", "open"));
  EXPECT_TRUE(CorePrefs::GetBool("missing", true));
  CorePrefs::DeleteKey("volume");
  // Deleted without a group and looked up with one: both ways lead to the same entry.
  EXPECT_FALSE(CorePrefs::HasKey("Nimbo", "volume"));
  CorePrefs::DeleteAll();
}

}  // namespace
}  // namespace Kestrum::Zaziv::Core3D
