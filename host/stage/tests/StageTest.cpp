#include <filesystem>
#include <set>

#include "engine/core/Log.h"
#include "engine/device/InputFeed.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/scene/SceneObject.h"
#include "engine/text/Regex.h"
#include "engine/ui/Button.h"
#include "host/stage/UsualAnswers.h"
#include "host/stage/Visit.h"
#include "services/product/ParentVerification.h"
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
