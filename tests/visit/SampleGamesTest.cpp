#include "engine/core/Log.h"
#include "engine/files/Directory.h"
#include "engine/files/Path.h"
#include "host/stage/Visit.h"
#include "tests/support/Games.h"
#include "tests/support/TestLoop.h"
#include "tests/visit/Remains.h"

namespace {

using Lines = std::vector<std::string>;

// What the host has heard, without the times.
Lines WithoutTimes(Lines milestones) {
  for (std::string& text : milestones) {
    if (text.ends_with("ms")) text.resize(text.rfind(", "));
  }
  return milestones;
}

// Through the door from one sample game into the other, which has to be installed, and back.
TEST(SampleGamesTest, TheSecondVisitIsLikeTheFirst) {
  rt::TestLoop loop;
  rt::LogCapture log;
  host::Stage stage({.games = GetBuiltGames(), .installed = {"hall"}, .offered = {"pond"}, .cheats = true});
  stage.Start();
  loop.Step();
  // Time stands still while something is loaded or downloaded.
  auto runFrame = [&] { loop.RunUntil([over = false]() mutable { return std::exchange(over, true); }); };

  auto visit = [&] {
    Lines scenes;
    stage.GetHost().ClearCalls();
    host::Visit(stage, runFrame, [&](const std::string& scene) { scenes.push_back(scene); }).Run();
    loop.Pass(1.1);  // no second tap
    EXPECT_EQ(scenes, (Lines{"hall", "friend", "door", "installation", "pond", "frog", "home"}));
    EXPECT_EQ(stage.GetHost().GetStatuses().front(), "1");
    EXPECT_EQ(stage.GetHost().GetStatuses().back(), "100");
    return WithoutTimes(stage.GetHost().GetMilestones());
  };
  const std::string pond = rt::Path::Combine(stage.GetStorage(), "games/pond");
  EXPECT_FALSE(rt::Directory::Exists(pond));
  const Lines milestones = visit();
  const Remains first;
  EXPECT_EQ(first.modules, 1u);
  EXPECT_EQ(first.mappedCode, 0);
  EXPECT_EQ(milestones.back(), "50.900.9999 ExitGame.Over!");
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines{});

  // As on another phone.
  EXPECT_TRUE(rt::Directory::Delete(pond));
  EXPECT_EQ(visit(), milestones);
  EXPECT_EQ(Remains(), first);
}

}  // namespace
