#include <filesystem>
#include <fstream>

#include "engine/core/Log.h"
#include "engine/core/Module.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/scene/SceneManager.h"
#include "engine/text/Json.h"
#include "engine/text/Text.h"
#include "host/stage/Stage.h"
#include "tests/support/Games.h"
#include "tests/support/TestLoop.h"

namespace {

using Lines = std::vector<std::string>;

// What a game that is over must not have left behind.
struct Remains {
  int64_t objects = rt::Object::GetLiveCount();
  int64_t files = std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
  size_t modules = rt::Module::All().size();
  Lines sceneObjects;
  int mappedCode = 0;

  Remains() {
    for (const auto& root : rt::SceneManager::GetAllRoots()) sceneObjects.push_back(root->GetName());
    std::ifstream maps("/proc/self/maps");
    for (std::string line; std::getline(maps, line);) mappedCode += line.find("memfd:") != line.npos;
  }
  bool operator==(const Remains&) const = default;
  friend void PrintTo(const Remains& r, std::ostream* out) {
    *out << r.objects << " objects, " << r.files << " files, " << r.modules << " modules, " << r.mappedCode
         << " pieces of code, " << testing::PrintToString(r.sceneObjects);
  }
};

// A phone with games on it, and the host app's part in a visit.
class VisitTest : public testing::Test {
 protected:
  VisitTest() {
    stage.Start();
    loop.Step();
    stage.GetHost().ClearCalls();
  }

  std::string GetPath(const std::string& game, const std::string& file = "") {
    return rt::Path::Combine(stage.GetStorage(), "games", game, file);
  }
  // The isle, under any name.
  void Install(const std::string& game, const std::string& scene = "beach.scene") {
    const std::string built = rt::Path::Combine(GetBuiltGames(), "isle");
    rt::Directory::Create(GetPath(game));
    for (const std::string& file : rt::Directory::GetFiles(built))
      rt::File::Copy(file, GetPath(game, rt::Path::GetFileName(file)));
    rt::File::WriteAllBytes(GetPath(game, "hotfix.dll.bytes"), ReadGame("isle"));
    rt::File::WriteAllText(GetPath(game, "app.struct.json"), R"({"appId":")" + game + R"("})");
    rt::File::WriteAllText(GetPath(game, "app.version.json"), R"({"version":"1.2.0","revision":"7"})");
    rt::File::WriteAllText(GetPath(game, "app.settings.json"),
                           R"({"entries":[{"label":"Beach","resKey":")" + scene + R"("}]})");
  }

  void LoadGame(const std::string& game) {
    loop.Pass(1.1);  // no second tap
    using Values = rt::OrderedMap<std::string, rt::Box>;
    std::vector<rt::Box> folders = {Values{{"ident", game}, {"pkgPath", GetPath(game)}}};
    rt::ScriptedHost::SendAction("LoadGame", rt::ToJson(Values{{"ident", game},
                                                               {"packType", "2"},
                                                               {"subpkgPath", GetPath(game)},
                                                               {"params", std::string(R"({"CheatEnabled":true})")},
                                                               {"pkgPaths", folders}}));
  }
  bool RunUntilHeard(const std::string& start) {
    return loop.RunUntil([&] {
      return std::ranges::any_of(stage.GetHost().GetMilestones(),
                                 [&](const std::string& text) { return text.starts_with(start); });
    });
  }
  bool RunUntilStatus(const std::string& status) {
    return loop.RunUntil([&] { return std::ranges::count(stage.GetHost().GetStatuses(), status) > 0; });
  }
  // What the host has heard, without the times.
  Lines GetMilestones() {
    Lines milestones = stage.GetHost().GetMilestones();
    for (std::string& text : milestones) {
      const size_t comma = text.rfind(", ");
      if (text.find("AppStartup.Step") != text.npos && text.ends_with("ms")) text.replace(comma, text.npos, ", done");
    }
    return milestones;
  }

  void Exit() {
    rt::ScriptedHost::SendAction("ExitGame");
    EXPECT_TRUE(RunUntilStatus("100"));
    EXPECT_TRUE(RunUntilHeard("50.900.9999 ExitGame.Over!"));
    loop.Pass(1);
  }
  void Play() {
    LoadGame("isle");
    EXPECT_TRUE(RunUntilHeard("20.070.0000 SceneSwitch.Middlewares.Ended | BeforeLoadTarget"));
    loop.Pass(1);
    EXPECT_EQ(stage.GetHost().GetStatuses(), Lines{"1"});
    rt::ScriptedHost::SendAction("StartGame");
    EXPECT_TRUE(RunUntilHeard("20.999.9999 AppLauncher.LoadSubApp.OK"));
    loop.Pass(1);
    Exit();
    // Loaded, started, on its home page, under the welcome overlay, gone.
    EXPECT_EQ(stage.GetHost().GetStatuses(), (Lines{"1", "2", "6", "5", "100"}));
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  host::Stage stage{{}};

 private:
  static std::string GetBuiltGames() {
    return std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "games";
  }
};

TEST_F(VisitTest, TheSecondVisitIsLikeTheFirst) {
  Install("isle");
  Play();
  const Remains first;
  const Lines milestones = GetMilestones();
  EXPECT_EQ(milestones.front(), "20.010.0100 LoadGame.Enter");
  EXPECT_EQ(milestones.back(), "50.900.9999 ExitGame.Over!");
  EXPECT_EQ(first.modules, 1u);
  EXPECT_EQ(first.mappedCode, 0);
  EXPECT_EQ(first.sceneObjects, Lines{"NativePluginEventHandler"});
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines{});
  EXPECT_EQ(std::ranges::count(log.Lines(), "the isle is seen"), 1);
  EXPECT_EQ(std::ranges::count(log.Lines(), "the isle sinks"), 1);

  stage.GetHost().ClearCalls();
  Play();
  EXPECT_EQ(GetMilestones(), milestones);
  EXPECT_EQ(Remains(), first);
}

TEST_F(VisitTest, TheHostHearsOfAGameThatCannotRun) {
  Install("isle");
  Play();
  const Remains clean;
  Install("torn");
  rt::File::WriteAllText(GetPath("torn", "hotfix.dll.bytes"), "no code");
  Install("lost", "moon.scene");
  Install("bare");
  rt::File::Delete(GetPath("bare", "app.settings.json"));
  for (const char* game : {"torn", "lost", "bare"}) {
    SCOPED_TRACE(game);
    stage.GetHost().ClearCalls();
    LoadGame(game);
    rt::ScriptedHost::SendAction("StartGame");
    EXPECT_TRUE(RunUntilStatus("404"));
    Exit();
    EXPECT_EQ(stage.GetHost().GetStatuses(), (Lines{"1", "404", "100"}));
    stage.GetHost().ClearCalls();
    Play();
    EXPECT_EQ(Remains(), clean);
  }
}

TEST_F(VisitTest, TheChildMayLeaveAtAnyMoment) {
  Install("isle");
  Play();
  const Remains clean;
  for (int frames : {0, 1, 2, 3, 5, 8, 12, 20}) {
    SCOPED_TRACE(frames);
    stage.GetHost().ClearCalls();
    LoadGame("isle");
    for (int i = 0; i < frames; ++i) loop.RunUntil([&, done = false]() mutable { return std::exchange(done, true); });
    Exit();
    stage.GetHost().ClearCalls();
    Play();
    EXPECT_EQ(Remains(), clean);
  }
}

}  // namespace
