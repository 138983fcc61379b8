#include <set>

#include "engine/core/Log.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/scene/SceneObject.h"
#include "engine/text/Regex.h"
#include "host/stage/UsualAnswers.h"
#include "host/stage/Visit.h"
#include "services/product/ParentVerification.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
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
  const rt::Regex route("\"kestrum://(\\w+/\\w+)");
  std::set<std::string> routes;
  for (const std::string& path : rt::Directory::GetFiles("packages", "*.cpp", rt::Directory::Search::AllBelow)) {
    if (path.find("/tests/") != std::string::npos) continue;
    for (const std::string& line : rt::File::ReadAllLines(path)) {
      if (line.find("kestrum:") == std::string::npos) continue;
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

}  // namespace
}  // namespace host
