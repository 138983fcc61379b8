#include <filesystem>
#include <set>

#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/device/Device.h"
#include "engine/device/InputFeed.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/scene/SceneObject.h"
#include "engine/text/Regex.h"
#include "engine/ui/Button.h"
#include "host/stage/UsualAnswers.h"
#include "host/stage/Visit.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "services/ads/Ads.h"
#include "services/product/ParentVerification.h"
#include "services/zqv/request/Request.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestLoop.h"

namespace host {
namespace {

using Kestrum::Nimbo::Product::ParentVerification;
using Lines = std::vector<std::string>;

class StageTest : public testing::Test {
 protected:
  StageTest() {
    stage.Start();
    loop.Step();
  }
  rt::TestLoop loop;
  rt::LogCapture log;
  Stage stage{{.games = GetBuiltGames(),
               .installed = {"hall"},
               .offered = {"pond"},
               .inStore = {"pond"},
               .downloadSeconds = 1}};
};

// A route that the app does not know is asked once and then never again, without a word.
TEST_F(StageTest, KnowsEveryRouteThatTheSystemCalls) {
  // The 2D layer leaves the scheme out.
  const rt::Regex route(R"("(?:kestrum://)?((?:account|ad|analysis|apk|base|bundle|business|crashreport|custom|)"
                        R"(download|file|game|util|wemedia)/\w+))");
  std::set<std::string> routes;
  for (const std::string& path : rt::Directory::GetFiles("packages", "*.cpp", rt::Directory::Search::AllBelow)) {
    if (path.find("/tests/") != std::string::npos) continue;
    for (const std::string& line : rt::File::ReadAllLines(path)) {
      if (line.starts_with('#') || line.find('/') == std::string::npos) continue;
      if (auto match = route.Match(line)) routes.insert(match->groups[1]);
    }
  }
  EXPECT_TRUE(routes.erase("base/exit"));  // it would end the app
  const rt::JavaClass app(rt::ScriptedHost::kClass);
  for (const std::string& name : routes) {
    const rt::Box reply = app.CallStatic(rt::ScriptedHost::kMethod, {std::string("openProtocol"), "kestrum://" + name});
    EXPECT_EQ(rt::ScriptedHost::ReadArgument(reply.Get<std::string>(), "status"), "1") << name;
  }
  loop.Step();
}

TEST_F(StageTest, AParentAnswersTheGate) {
  stage.LoadGame("hall");
  ASSERT_TRUE(loop.RunUntil([] { return bool(rt::SceneObject::Find("/Friends/Bunny")); }));
  Lines heard;
  for (bool isPassed : {true, false}) {
    if (!isPassed) AnswerParentalGate(stage.GetHost(), false);
    ParentVerification::Show(
        ParentVerification::Type::WifiVerify, [&] { heard.push_back("passed"); }, [&] { heard.push_back("refused"); });
    loop.Step();
  }
  EXPECT_EQ(heard, (Lines{"passed", "refused"}));
  EXPECT_EQ(rt::ScriptedHost::ReadArgument(stage.GetHost().GetCalls("business/showVerify").at(0), "kind"), "3");
  loop.Pass(2);
  stage.ExitGame();
  EXPECT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
  loop.Pass(2);
}

// An author can try a game's shop and its own server.
TEST_F(StageTest, AFilmEarnsItsRewardAndAGamesOwnServerIsAsked) {
  stage.LoadGame("hall");
  const std::string hud = "/UI_Root/Container/HUDLayer/UI_Hud";
  ASSERT_TRUE(loop.RunUntil([&] { return bool(rt::SceneObject::Find(hud)); }));
  const auto film = Kestrum::Nimbo::Product::Ads::GetRewardVideo();
  EXPECT_TRUE(film->IsEnabled() && film->IsVideoADLoaded("shop"));
  std::string heard;
  film->ShowVideoAD("shop", [&](bool earned) { heard += earned ? "+" : "-"; }, [&] { heard += "."; });
  loop.Step();
  EXPECT_EQ(heard, "+.");

  using ZQV::Request;
  stage.GetServer().Answer("/score", [](const rt::LocalRequest& request) {
    return rt::LocalAnswer{200, R"({"status":1,"message":"","data":{"heard":")" + request.query + request.body + "\"}}"};
  });
  const std::string url = stage.GetServer().GetUrl("/score");
  for (const auto& answer : {Request::KSServerGet(url, {{"stars", "7"}}),
                             Request::KSServerPost(url, {}, Request::RequestBody::JsonString("7"))}) {
    ASSERT_TRUE(loop.RunUntil([&] { return answer->IsDone(); }));
    ASSERT_TRUE(answer->GetResult());
    EXPECT_TRUE(answer->GetResult()->ToString().ends_with("7\"}")) << answer->GetResult()->ToString();
  }
  stage.ExitGame();
  EXPECT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
}

TEST_F(StageTest, TheStoreBringsTheGameThatTheServerCannot) {
  stage.GetServer().Misbehave("*", {.status = 500});
  Lines scenes;
  auto runFrame = [&] { loop.StepWithWorkers(); };
  Visit(stage, runFrame, [&](const std::string& scene) { scenes.push_back(scene); }).Run();
  EXPECT_EQ(std::ranges::count(scenes, "frog"), 1);
  loop.Pass(2);
}

TEST(LastingStageTest, KeepsADownloadedGameUntilItIsBuiltAnewAndThenDownloadsItAgain) {
  rt::TestLoop loop;  // one clock for both visits: the back key is deaf for a moment after the last one
  rt::LogCapture log;
  test::TempFolder folder;
  for (const char* name : {"hall", "hall.dll.bytes", "pond", "pond.dll.bytes"}) {
    rt::Directory::Create(folder / "built");
    std::filesystem::copy(GetBuiltGames() + "/" + name, folder / "built/" + name,
                          std::filesystem::copy_options::recursive);
  }
  const Stage::Options options{
      .storage = folder / "phone", .games = folder / "built", .installed = {"hall"}, .offered = {"pond"}};
  auto visit = [&] {
    Stage stage(options);
    stage.Start();
    loop.Step();
    Visit(
        stage, [&] { loop.StepWithWorkers(); }, [](const std::string&) {})
        .Run();
    loop.Pass(2);
  };
  auto hasPond = [&] { return rt::Directory::Exists(Stage(options).GetInstalledGames() + "/pond"); };
  visit();
  EXPECT_TRUE(hasPond());
  folder.Write("built/pond/news.txt", "more of it");
  EXPECT_FALSE(hasPond());
  visit();
  EXPECT_TRUE(hasPond());
}

// The server has announced a newer pond, and the phone is offline. The door to the pairs, which the app would have to
// install, can be tried again.
TEST(DoorTest, AnInstalledGameOpensWithoutANetAndOneThatDoesNotComeKeepsItsButton) {
  rt::TestLoop loop;
  rt::LogCapture log;
  Stage stage({.games = GetBuiltGames(), .installed = {"hall", "pond"}, .offered = {"pond", "pairs"}});
  const std::string pond = stage.GetInstalledGames() + "/pond/", go = "/UI_Root/Container/WindowLayer/UI_Win_Door/Go";
  rt::File::WriteAllText(pond + "app.version.json", R"({"version":"0.9.0","revision":"1"})");
  rt::File::WriteAllText(pond + "integrity.dat", R"({"default":"old","code":"old"})");
  auto comes = [&](const std::string& path) {
    return loop.RunUntil([&] {
      const auto object = rt::SceneObject::Find(path);
      return object && object->GetActiveInHierarchy();
    });
  };
  stage.Start();
  loop.Step();
  stage.LoadGame("hall");
  ASSERT_TRUE(comes("/UI_Root/Container/HUDLayer/UI_Hud"));
  loop.Pass(3);
  rt::Device::Get().reachability = rt::NetworkReachability::None;
  stage.GetServer().Misbehave("*", {.status = 503});
  Visit child(stage, [&] { loop.StepWithWorkers(); }, nullptr);
  auto tap = [&](const char* door) {
    child.Touch(door);
    EXPECT_TRUE(comes(go)) << door;
    loop.Pass(0.5);
    child.Touch(go);
    loop.Pass(1);
  };
  tap("/Door to pairs");
  EXPECT_TRUE(comes(go)) << "an empty bar stays";
  rt::InputFeed::KeyDown(rt::KeyCode::Escape);
  rt::InputFeed::KeyUp(rt::KeyCode::Escape);
  loop.Pass(1);
  tap("/House/Door");
  EXPECT_TRUE(comes("/Frog"));
  stage.ExitGame();
  EXPECT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
}

// As for an author who has named his game on the command line.
TEST(DoorTest, AGameThatWasLeftOpensAgain) {
  rt::TestLoop loop;
  rt::LogCapture log;
  Stage stage({.games = GetBuiltGames(), .installed = {"hall", "stars"}, .offered = {"pond"}});
  stage.Start();
  loop.Step();
  Visit child(stage, [&] { loop.StepWithWorkers(); }, nullptr);
  auto comes = [&](const char* path) { return loop.RunUntil([&] { return bool(rt::SceneObject::Find(path)); }); };
  stage.LoadGame("stars");
  for (int visits = 0; visits < 2; ++visits) {
    ASSERT_TRUE(comes("/Star")) << visits;
    loop.Pass(2);
    rt::InputFeed::KeyDown(rt::KeyCode::Escape);
    rt::InputFeed::KeyUp(rt::KeyCode::Escape);
    ASSERT_TRUE(comes("/Door to stars"));
    loop.Pass(3);
    child.Touch("/Door to stars");
    loop.Pass(1);
    child.Touch("/UI_Root/Container/WindowLayer/UI_Win_Door/Go");
  }
  ASSERT_TRUE(comes("/Star"));
  loop.Pass(1);
  stage.ExitGame();
  EXPECT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
}

TEST(FailureTest, AfterAGameThatCannotStartTheMainWorldLoadsAtOnce) {
  rt::TestLoop loop;
  rt::LogCapture log;
  Stage stage({.games = GetBuiltGames(), .installed = {"hall", "pairs"}});
  const auto hears = [&](const char* status) {
    return loop.RunUntil([&] { return std::ranges::count(stage.GetHost().GetStatuses(), status) > 0; });
  };
  stage.Start();
  loop.Step();
  const std::string inFrench = rt::Replace(stage.WriteLoadMessage("pairs"), R"("language":"en")", R"("language":"fr")");
  rt::ScriptedHost::SendAction("LoadGame", inFrench);
  ASSERT_TRUE(hears("405")) << "it does not speak French";
  stage.LoadGame("hall");
  EXPECT_TRUE(hears("2"));
  stage.ExitGame();
  EXPECT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
  loop.Pass(2);
}

TEST(BackKeyTest, LeadsHomeThenClosesTheDoorsWindowThenOutOfTheApp) {
  rt::TestLoop loop;
  rt::LogCapture log;
  Stage stage({.games = GetBuiltGames(), .installed = {"hall", "pond"}});
  stage.Start();
  loop.Step();
  constexpr const char* kWindow = "/UI_Root/Container/WindowLayer/UI_Win_Door";
  auto pressBack = [&] {
    loop.Pass(1);
    rt::InputFeed::KeyDown(rt::KeyCode::Escape);
    rt::InputFeed::KeyUp(rt::KeyCode::Escape);
    loop.Pass(0.2);
  };
  stage.LoadGame("pond");
  ASSERT_TRUE(loop.RunUntil([&] { return std::ranges::count(stage.GetHost().GetStatuses(), "2") > 0; }));
  pressBack();
  ASSERT_TRUE(loop.RunUntil([] { return bool(rt::SceneObject::Find("/Friends/Bunny")); }));
  loop.Pass(1);
  rt::SceneObject::Find("/House/Door")->GetComponent<rt::Button>()->onClick->Invoke();
  ASSERT_TRUE(rt::SceneObject::Find(kWindow));
  pressBack();
  EXPECT_FALSE(rt::SceneObject::Find(kWindow));
  EXPECT_EQ(stage.GetHost().GetCalls("util/showToast").size(), 0u);
  pressBack();
  EXPECT_EQ(stage.GetHost().GetCalls("util/showToast").size(), 1u);
  stage.ExitGame();
  EXPECT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
  loop.Pass(2);
}

}  // namespace
}  // namespace host
