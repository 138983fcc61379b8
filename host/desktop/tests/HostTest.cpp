#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>

#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "engine/graphics/Image.h"
#include "tests/support/Games.h"
#include "tests/support/TempFolder.h"

namespace {

namespace fs = std::filesystem;
using Lines = std::vector<std::string>;

// Runs the program as ./run does, on a small screen and in a folder of its own.
class HostTest : public testing::Test {
 protected:
  int Run(const std::string& command) {
    const std::string whole = fmt::format("cd '{}' && {} 2>errors", folder.GetPath(), command);
    FILE* pipe = popen(whole.c_str(), "r");
    output.clear();
    for (int c; (c = fgetc(pipe)) != EOF;) output += char(c);
    const int status = WEXITSTATUS(pclose(pipe));
    errors = rt::File::ReadAllText(folder / "errors");
    return status;
  }
  int Host(const std::string& arguments) {
    return Run(GetBuiltProgram("kestrum-host") + " --size 320x180 " + arguments);
  }

  // Into the folder "built", for --games. Beside it lies what 2D games share.
  void CopyGames(const Lines& games) {
    folder.Write("built/games.txt", rt::Join("\n", games));
    for (const std::string& game : games) {
      for (const std::string& name : {game, game + ".dll.bytes"}) {
        const std::string built = GetBuiltGames() + "/" + name;
        if (fs::exists(built)) fs::copy(built, folder / "built/" + name, fs::copy_options::recursive);
      }
    }
    fs::create_directory(folder / "modules");
    fs::copy(GetBuiltGames() + "/../modules/app", folder / "modules/app", fs::copy_options::recursive);
  }

  test::TempFolder folder;
  std::string output, errors;
};

testing::AssertionResult Has(const std::string& text, const std::string& part) {
  if (text.find(part) != text.npos) return testing::AssertionSuccess();
  return testing::AssertionFailure() << "no \"" << part << "\" in:\n" << text;
}

TEST_F(HostTest, TheFirstGameDragsAndKeepsItsSavesThroughARebuild) {
  CopyGames({"hall", "stars"});
  const std::string stars = "stars --games built --storage phone --frames 2 ";
  ASSERT_EQ(Host(stars + "--touch 160,90,260,90 --picture shots/a.png"), 0) << errors;
  EXPECT_EQ(errors, "");
  EXPECT_EQ(output, "saves and installed games are kept in " + folder / "phone" + "\npicture: shots/a.png\n");
  const rt::Image picture = rt::DecodeImage(rt::File::ReadAllBytes(folder / "shots/a.png"), "a.png");
  auto isYellow = [&](int x) { return picture.pixels.at(90 * 320 + x).r > 200; };
  EXPECT_TRUE(isYellow(260));
  EXPECT_FALSE(isYellow(160));

  const std::string top = fs::current_path();
  for (const char* game : {"toybox", "stars"})
    fs::copy(top + "/games/" + game + "/content", folder / "content", fs::copy_options::recursive);
  const std::string table = folder / "content/_table/localization.csv";
  rt::File::WriteAllText(table, rt::Replace(rt::File::ReadAllText(table), "Quel vol !", "Built anew"));
  ASSERT_EQ(Run(GetBuiltProgram("kestrum-tunes") + " content content"), 0) << errors;
  ASSERT_EQ(Run(GetBuiltProgram("kestrum-pack") + " --app stars content built/stars"), 0) << errors;
  // The star is where it was left.
  ASSERT_EQ(Host(stars + "--touch 260,90,100,60 --tree --language fr"), 0) << errors;
  EXPECT_TRUE(Has(output, "text: \"2 ★ Built anew\""));
  EXPECT_TRUE(Has(output, "text: \"Déplace l’étoile !\""));
}

TEST_F(HostTest, TheHallHasADoorForEveryGameAndEachStartsWithoutAWord) {
  const Lines games = rt::File::ReadAllLines(GetBuiltGames() + "/games.txt");
  EXPECT_EQ(std::ranges::count(games, "stars"), 1);
  EXPECT_EQ(std::ranges::count(games, "clumsy"), 0);
  ASSERT_EQ(Host("--frames 2 --tree --milestones"), 0) << errors;
  EXPECT_EQ(errors, "");
  EXPECT_TRUE(Has(output, "\nstatus ExitSuccess\n"));
  const std::string hall = output;
  for (const std::string& game : games) {
    if (game == "hall") continue;
    if (game != "pond") EXPECT_TRUE(Has(hall, "object \"Door to " + game + "\""));
    EXPECT_EQ(Host(game + " --frames 5"), 0) << game;
    EXPECT_EQ(output + errors, "") << game;
  }
}

TEST_F(HostTest, AGameThatCouldNotBeBuiltStopsNoOther) {
  CopyGames({"hall", "stars", "pairs", "story"});
  fs::remove(folder / "built/story/catalog.json");
  fs::remove(folder / "built/pairs/catalog_ab.json");
  EXPECT_EQ(Host("--games built --frames 2 --tree"), 0) << errors;
  EXPECT_TRUE(Has(output, "object \"Door to stars\""));
  EXPECT_FALSE(Has(output, "Door to story") || Has(output, "Door to pairs"));
  EXPECT_TRUE(output.starts_with("not built, so that no game can open them: pairs, story\n")) << output;
  EXPECT_EQ(Host("story --games built"), 2);
}

TEST_F(HostTest, TellsEachMistakeOnceWithItsGameAndPlace) {
  CopyGames({"hall", "clumsy", "hollow"});
  EXPECT_EQ(Host("clumsy --games built --frames 5"), 1);
  const std::string source = "  host/desktop/tests/games/clumsy/Clumsy.cpp:";
  for (const std::string& part : Lines{
           "clumsy: error: scenes/clumsy.scene:2: there is no class Hotfix_clumsy.Stumblr\n",
           "clumsy: warning: scenes/clumsy.scene:5: Hotfix_clumsy.Stumbler has no \"speed\"\n",
           "PARTS toybox",
           "not awake yet\n  at Hotfix_clumsy::Yard::OnAwake()" + source + "27\n",
           "  on /Yard/Child (Hotfix_clumsy.Stumbler)\n  at Hotfix_clumsy::Stumbler::OnFrame()" + source + "17\n",
           "it wobbles\n  on /Yard/Child (Hotfix_clumsy.Stumbler)\n",
           "it falls\n  on /Yard/Child (Hotfix_clumsy.Stumbler)\n",
           "not in its RT_BASES\n  on /Yard/Child (Hotfix_clumsy.Stumbler)\n",
           "cannot be touched: its object has no collider, nor a picture on a canvas\n  on /Yard/Hoop (rt.Button)\n",
           "on a canvas\n  on /Yard/Kite (Kestrum.Modules.Touch.TouchEvent)\n",
           " times: clumsy: error: NullReferenceException",
       })
    EXPECT_TRUE(Has(errors, part));
  EXPECT_EQ(errors.find("OnFrame"), errors.rfind("OnFrame"));

  EXPECT_EQ(Host("hollow --games built --frames 5"), 1);
  EXPECT_TRUE(Has(errors, "hollow: error: the game could not be started"));
  EXPECT_TRUE(Has(errors, "uses Hotfix_hollow::AppBehaviour::ShowCount(), which is defined nowhere"));
}

TEST_F(HostTest, A2DGameThatCannotStartSaysWhyAndEnds) {
  CopyGames({"hall", "pairs"});
  folder.Write("built/pairs/entries.json", R"([{"resKey":"Nmbers.scene"}])");
  EXPECT_EQ(Host("pairs --games built --frames 5 --milestones"), 1);
  EXPECT_FALSE(Has(output, "status GameLoaded"));
  EXPECT_EQ(errors,
            "pairs: warning: There is no Scene at the address Nmbers.scene\n"
            "pairs: error: The game pairs cannot start: cannot enter the scene Nmbers.scene\n"
            "pairs: error: the game could not be started\n");
}

TEST_F(HostTest, SaysSoWhenTheDisplayCannotBeReached) {
  const std::string host = GetBuiltProgram("kestrum-host");
  EXPECT_EQ(Run("env -u WAYLAND_DISPLAY DISPLAY=:4711 timeout 120 " + host + " stars --size 320x180"), 0);
  EXPECT_TRUE(output.starts_with("no window: the display :4711 cannot be reached\npicture: ")) << output;
}

TEST_F(HostTest, RefusesWhatItCannotUnderstand) {
  const std::pair<const char*, const char*> cases[] = {
      {"strs", "there is no game \"strs\", only "},
      {"stars pond", "unknown argument \"pond\""},
      {"--pictur a.png", "unknown argument \"--pictur\""},
      {"--picture --tree", "--picture needs a value"},
      {"--size 0x5", "--size takes"},
      {"--touch 1,2,3", "--touch takes"},
      {"--language english", "--language takes one of ar de en"},
  };
  for (const auto& [arguments, message] : cases) {
    EXPECT_EQ(Host(arguments), 2) << arguments;
    EXPECT_TRUE(Has(errors, message));
  }
}

}  // namespace
