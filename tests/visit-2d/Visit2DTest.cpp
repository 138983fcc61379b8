/*
 * Plays the host app for the 2D games: it sends load, start and exit messages to a framework
 * running on a host::Stage and checks the statuses that come back, the scene, the Lua state and
 * the module catalogs. Enter and Exit make up one whole visit, while Load alone lets a test break
 * off the start after a chosen number of frames. Several tests compare the counts of LookAround
 * before and after such visits, so that whatever a game leaves behind shows as a difference. The
 * fixture's tests share the games that its constructor installs, and each Load clears the statuses
 * of the visit before.
 */
#include <thread>

#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Time.h"
#include "engine/text/Json.h"
#include "foundation/union/DizerUzevudu.h"
#include "games-2d/boot/LaunchGame2D.h"
#include "games-2d/boot/SceneInit.h"
#include "games-2d/boot/SubManager.h"
#include "games-2d/framework/Global.h"
#include "games-2d/framework/localization/LocalizationHelper.h"
#include "games-2d/lua/LuaManager.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "host/stage/Remains.h"
#include "host/stage/Stage.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/assets/CatalogKit.h"
#include "services-2d/sub-app-launch/SubAppSystem.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace {

using host::Remains;
using Kestrum::App::SubManager;
using Kestrum::Framework::Luas::LuaManager;
using Kestrum::Modules::Addressable::CatalogKit;
using Lines = std::vector<std::string>;

const std::string kModules = rt::Path::Combine(GetBuiltGames(), "../modules/visit-2d");

// The crash log opens its file on a thread of its own, whenever it likes: of some looks the least counts.
Remains LookAround() {
  // A Remains counts at the moment it is made, so this is the first look and the loop adds ten
  // more.
  Remains least;
  for (int i = 0; i < 10; ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
    const Remains now;
    // Looks are compared by their sums: 40 objects and 3 files lose to 40 objects and 2 files, and
    // the whole look is taken over, not the least of each count.
    if (now.objects + now.files < least.objects + least.files) least = now;
  }
  return least;
}

// An app that ships with the modules of modules/, on a phone with 2D and 3D games. The test plays the host app.
class Visit2DTest : public testing::Test {
 protected:
  Visit2DTest() {
    // The isle gets its hotfix bytes and its three app files by hand, on top of what was built.
    // WriteMessage also announces it with a pack type different from that of the other games.
    Install("isle");
    rt::File::WriteAllBytes(GetPath("isle", "hotfix.dll.bytes"), ReadGame("isle"));
    rt::File::WriteAllText(GetPath("isle", "app.struct.json"), R"({"appId":"isle"})");
    rt::File::WriteAllText(GetPath("isle", "app.version.json"), R"({"version":"1.2.0","revision":"7"})");
    rt::File::WriteAllText(GetPath("isle", "app.settings.json"),
                           R"({"entries":[{"label":"Home","resKey":"beach.scene"}]})");
    Install("garden");
    Install("barn");
    stage.Start();
    loop.Step();
  }

  // What was logged explains a failure.
  void TearDown() override {
    if (HasFailure()) fmt::print("{}\n", rt::Join("\n", log.Lines()));
  }

  std::string GetPath(const std::string& game, const std::string& file = "") {
    return rt::Path::Combine(stage.GetStorage(), "games", game, file);
  }
  void Install(const std::string& game) {
    rt::WriteFiles(rt::ReadFiles(rt::Path::Combine(GetBuiltGames(), game)), GetPath(game));
  }

  std::string WriteMessage(const std::string& game, const std::string& language = "en") {
    using Values = rt::OrderedMap<std::string, rt::Box>;
    // The path of all games comes from the member gameDataPath, so a test that wants it in the
    // message has to set it before Load or Enter.
    return rt::ToJson(Values{{"ident", game},
                             {"packType", std::string(game == "isle" ? "2" : "3")},
                             {"packageType", std::string("1")},
                             {"language", language},
                             {"gameDataPath", gameDataPath},
                             {"subpkgPath", GetPath(game)}});
  }
  void Load(const std::string& game, const std::string& language = "en") {
    // Within a second of the last load another one counts as a repeated tap, so the time has to
    // pass before the message is sent.
    loop.Pass(1.1);  // no second tap
    // From here on the statuses belong to this visit alone. Tests rely on that when they compare
    // the whole list, and RunUntilStatus when it searches it.
    stage.GetHost().ClearCalls();
    rt::ScriptedHost::SendAction("LoadGame", WriteMessage(game, language));
  }
  [[nodiscard]] bool RunUntilStatus(const std::string& status) {
    return loop.RunUntil([&] { return std::ranges::count(stage.GetHost().GetStatuses(), status) > 0; });
  }
  // Goes through the whole handshake: the load is answered with "1", only then is the start sent,
  // and that is answered with "2". Failures are noted but don't stop the visit.
  void Enter(const std::string& game) {
    Load(game);
    EXPECT_TRUE(RunUntilStatus("1")) << game;
    rt::ScriptedHost::SendAction("StartGame");
    EXPECT_TRUE(RunUntilStatus("2")) << game;
    loop.Pass(1);
  }
  void Exit() {
    rt::ScriptedHost::SendAction("ExitGame");
    EXPECT_TRUE(RunUntilStatus("100"));
    // The "100" may come while work outside the loop still goes on. Waiting for its count to reach
    // 0 keeps it out of the next visit and out of the counts of LookAround.
    EXPECT_TRUE(loop.RunUntil([] { return rt::OutsideWork::GetCount() == 0; }));
    loop.Pass(1);
  }
  // The scripts note their steps in the Lua global `seen`. It belongs to one Lua environment, so
  // the list tells whether a change of game went on in the old environment or began a new one.
  static std::string Seen() {
    const auto lua = LuaManager::GetInstance()->GetLuaEnvInstance();
    return lua->DoString("return table.concat(seen, ', ')", "test")[0].Get<std::string>();
  }
  static std::string Scene() { return rt::SceneManager::GetActiveScene()->GetName(); }

  rt::TestLoop loop;
  rt::LogCapture log;
  // Declared after the loop and the log, the stage is destroyed before them.
  host::Stage stage{{.modules = kModules}};
  std::string gameDataPath;  // the folder of all games, where the host gives it
};

TEST_F(Visit2DTest, AGameRunsFromTheLoadMessageToItsExit) {
  Enter("garden");
  EXPECT_EQ(Scene(), "Day");
  EXPECT_EQ(Seen(), "framework, modules, start garden, scene Day, began");
  EXPECT_EQ(stage.GetHost().GetStatuses(), (Lines{"1", "2"}));
  // Besides the game's own catalog, those of the modules have to be there too.
  for (const char* id : {"garden", "Framework", "Cards", "Dice"}) EXPECT_TRUE(CatalogKit::HasCatelog(id)) << id;
  Exit();
  EXPECT_EQ(stage.GetHost().GetStatuses(), (Lines{"1", "2", "100"}));
  // The host may say it again.
  stage.GetHost().ClearCalls();
  rt::ScriptedHost::SendAction("ExitGame");
  EXPECT_TRUE(loop.RunUntil([&] { return !stage.GetHost().GetStatuses().empty(); }));
  EXPECT_EQ(stage.GetHost().GetStatuses(), Lines{"100"});
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines{});
  EXPECT_EQ(log.Lines(rt::LogType::Error), Lines{});
}

// A child leaves a game while it starts, and the host installs an update of it.
TEST_F(Visit2DTest, TheNextStartRunsTheNewScripts) {
  // Both versions are packed once and kept in memory, so each round can write them to the game's
  // folder again. Their scripts differ in one number, which tells afterwards which version ran.
  rt::GameFiles versions[2];
  for (const std::string version : {"0", "1"}) {
    const std::string content = stage.GetStorage() + "/content" + version,
                      packed = stage.GetStorage() + "/packed" + version;
    const std::string script = "Assets/MainGame/shed/LuaScripts/ModuleInit.lua.bytes";
    auto bytes = [](const std::string& text) { return std::vector<uint8_t>(text.begin(), text.end()); };
    rt::WriteFiles({{"Day.scene", bytes("object Sun\n")},
                    {"Assets/Map.txt", bytes(script + "\n")},
                    {script, bytes("version = " + version)}},
                   content);
    ASSERT_TRUE(PackModule("shed", content, packed));
    versions[std::stoi(version)] = rt::ReadFiles(packed);
    versions[std::stoi(version)].push_back({"res/en", {}});
    // The entry leads from the scene to Map.txt, and that file holds the path of the script.
    versions[std::stoi(version)].push_back(
        {"entries.json", bytes(R"([{"resKey":"Day.scene","options":{"AssetsMaps":["Assets/Map.txt"]}}])")});
  }
  // The old version gets 0, 2, 4 and 6 frames before the child leaves, and after each of these the
  // new one has to start fully.
  for (int frames = 0; frames < 8; frames += 2) {
    SCOPED_TRACE(frames);
    for (const rt::GameFiles& version : versions) {
      // Without this the new version would be written over the files of the old one, and those it
      // doesn't replace would stay.
      rt::Directory::Delete(GetPath("shed"));
      rt::WriteFiles(version, GetPath("shed"));
      Load("shed");
      // The address tells the two apart: `versions` is the place of the first element, which is
      // the old version.
      if (&version == versions) {
        for (int i = 0; i < frames; ++i) loop.StepWithWorkers();
      } else {
        EXPECT_TRUE(loop.RunUntil([] { return Scene() == "Day"; }));
        const auto lua = LuaManager::GetInstance()->GetLuaEnvInstance();
        EXPECT_EQ(lua->DoString("return version", "test")[0].ToString(), "1");
      }
      Exit();
    }
  }
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines{});
}

TEST(Stage2DTest, TheStagePlaysTheHostFor2DGamesToo) {
  rt::TestLoop loop;
  rt::LogCapture log;
  // The phone speaks "fr" here, while the game is expected to run in "en".
  host::Stage stage({.language = "fr", .modules = kModules, .games = GetBuiltGames(), .installed = {"garden"}});
  stage.Start();
  loop.Step();
  stage.LoadGame("garden");
  EXPECT_TRUE(loop.RunUntil([&] { return std::ranges::count(stage.GetHost().GetStatuses(), "2") > 0; }));
  EXPECT_EQ(Kestrum::App::Info::Lang, "en") << "the game does not speak the phone's language";
  stage.ExitGame();
  EXPECT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
}

// By the layer's own downloader, from the server's list for 2D games.
TEST(Stage2DTest, AGameHasAnotherDownloadedAndTheHostOpensItThere) {
  rt::TestLoop loop;
  rt::LogCapture log;
  host::Stage stage({.modules = kModules, .games = GetBuiltGames(), .installed = {"garden"}, .offered = {"barn"}});
  stage.Start();
  loop.Step();
  auto runUntilScene = [&](const std::string& name) {
    return loop.RunUntil([&] { return rt::SceneManager::GetActiveScene()->GetName() == name; });
  };
  stage.LoadGame("garden");
  ASSERT_TRUE(loop.RunUntil([&] { return std::ranges::count(stage.GetHost().GetStatuses(), "2") > 0; }));
  loop.Pass(1);
  stage.GetHost().Answer("util/getNetworkType", "4G");  // a parent is asked first
  // The callback is registered before the download is asked for, so that no state is missed. It
  // opens the module itself once the action id is 3.
  LuaManager::GetInstance()->SafeDoString(R"(
      local downloads = Kestrum.Modules.SubAppSys.SubAppDownloadManager.Instance
      downloads:RegisterCallback(function(id, state)
        if state.actionId == 3 then downloads:OpenModule(id, '') end
      end)
      downloads:DownloadVertify('barn', false))",
                                          "test");
  EXPECT_TRUE(runUntilScene("Night"));
  // The barn was offered but not installed, so this path shows that the download ended up among
  // the installed games.
  EXPECT_EQ(Kestrum::App::Info::GamePath, rt::Path::Combine(stage.GetInstalledGames(), "barn"));
  stage.ExitGame();
  EXPECT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines{});
  EXPECT_EQ(log.Lines(rt::LogType::Error), Lines{});
  // A plain TEST has no fixture whose TearDown would print the log, so it does that itself.
  if (testing::Test::HasFailure()) fmt::print("{}\n", rt::Join("\n", log.Lines()));
}

// The host loads another game into the framework that runs.
TEST_F(Visit2DTest, TheNextGameKeepsTheModulesThatItSharesWithTheLast) {
  Enter("garden");
  // Holding on to the old environment makes it possible to ask below whether it was disposed.
  const auto lua = LuaManager::GetInstance()->GetLuaEnvInstance();
  // `auto` makes a copy here, so the entries from before the change can be compared with those
  // after it.
  const auto catalogs = CatalogKit::GetCatalogDic();
  const auto launcher = Kestrum::Zaziv::DizerUzevudu::FrameLauncher->Launcher;
  // The launcher is called directly instead of through a host message, so the test can wait for
  // the load itself and, further down, catch what it throws.
  loop.Run(launcher->LoadGameAsync({"CommonAction", "LoadGame", WriteMessage("barn")}, {}));
  EXPECT_EQ(Scene(), "Night");
  EXPECT_FALSE(CatalogKit::HasCatelog("Cards"));
  // The catalogs of the shared modules have to equal the ones from before, while Cards is dropped
  // and Drums is added.
  for (const char* id : {"Dice", "Framework"}) EXPECT_EQ(CatalogKit::GetCatalogDic().at(id), catalogs.at(id)) << id;
  EXPECT_TRUE(CatalogKit::HasCatelog("Drums"));
  EXPECT_TRUE(lua->IsDisposed());
  EXPECT_EQ(Seen(), "framework, modules, start barn, scene Night");
  // The shared module kept its catalog but the Lua environment is new, so its scripts have to be
  // found from there as well.
  EXPECT_EQ(
      LuaManager::GetInstance()->GetLuaEnvInstance()->DoString("return require('Dice.Name')", "test")[0].ToString(),
      "Dice");

  // A lone bracket is no whole JSON text. The error has to reach the caller as well as the log,
  // and the exit after it still has to work.
  EXPECT_THROW(loop.Run(launcher->LoadGameAsync({"CommonAction", "LoadGame", "["}, {})), rt::InvalidOperationException);
  EXPECT_TRUE(log.Contains("Deserialization of params failed"));
  Exit();
  EXPECT_EQ(CatalogKit::GetCatalogDic().size(), 1u);
  EXPECT_FALSE(Kestrum::Framework::App::Global::isInitialization);
}

TEST_F(Visit2DTest, TheMergedUpdateOfASharedModuleStaysInUse) {
  // A complete copy of the module with a higher version is laid into the cache before the first
  // start.
  const std::string waiting = stage.GetStorage() + "/cache/app_temp/Cards";
  rt::WriteFiles(rt::ReadFiles(rt::Path::Combine(kModules, "Cards")), waiting);
  rt::File::WriteAllText(rt::Path::Combine(waiting, "app.version.json"),
                         R"({"VersionCode":"2.0.0","KeyHashs":[{"Key":"base","FileHash":"x"}]})");
  // The first start has to take up the waiting copy, and the second has to go on using it instead
  // of the one that ships with the app.
  for (int start = 0; start < 2; ++start) {
    Enter("garden");
    const auto cards = Kestrum::App::BuildInModulesCtrl::GetBuildInModule("Cards");
    EXPECT_FALSE(cards->GetUseStreamingAssetsPath()) << start;
    EXPECT_EQ(cards->GetVersion()->VersionCode, "2.0.0") << start;
    EXPECT_TRUE(CatalogKit::HasCatelog("Cards"));
    EXPECT_EQ(Seen(), "framework, modules, start garden, scene Day, began");
    Exit();
  }
}

TEST_F(Visit2DTest, TheHostHearsWhyAGameDoesNotRun) {
  // The good text is read before anything is broken, since the last visit needs it back.
  const std::string entries = GetPath("garden", "entries.json"), good = rt::File::ReadAllText(entries);
  auto tryLoad = [&](const std::string& language) {
    Load("garden", language);
    // The first status of any kind ends the wait, and Exit then adds the "100". The list is thus
    // the reason followed by the end, such as "405", "100".
    EXPECT_TRUE(loop.RunUntil([&] { return !stage.GetHost().GetStatuses().empty(); }));
    Exit();
    return stage.GetHost().GetStatuses();
  };
  EXPECT_EQ(tryLoad("fr"), (Lines{"405", "100"}));
  // An entry that can't be entered or read gives "404", while the unknown language above and the
  // deleted file below give "405".
  rt::File::WriteAllText(entries, R"([{"resKey": "Gone.scene"}])");
  EXPECT_EQ(tryLoad("en"), (Lines{"404", "100"}));
  EXPECT_TRUE(log.Contains("cannot enter the scene Gone.scene"));
  rt::File::WriteAllText(entries, "[");
  EXPECT_EQ(tryLoad("en"), (Lines{"404", "100"}));
  rt::File::Delete(entries);
  EXPECT_EQ(tryLoad("en"), (Lines{"405", "100"}));
  rt::File::WriteAllText(entries, good);
  // After four failed loads a normal visit still has to succeed.
  Enter("garden");
  Exit();
}

// KESTRUM_TURNS=100 plays on for so long.
TEST_F(Visit2DTest, GamesOfBothKindsInTurnLeaveNothing) {
  const char* wanted = std::getenv("KESTRUM_TURNS");
  std::optional<Remains> first;
  // Without the variable there are 3 turns. A text that is no number counts as 0 turns, as atoi
  // gives 0 for it.
  for (int turn = 0; turn < (wanted ? std::atoi(wanted) : 3); ++turn) {
    SCOPED_TRACE(turn);
    for (const char* game : {"garden", "isle", "barn"}) {
      Enter(game);
      Exit();
      log.Clear();
    }
    if (first) ASSERT_EQ(LookAround(), *first);
    // The look is renewed after each turn, so a turn is compared with the one before it and the
    // first turn with nothing.
    first = LookAround();
  }
}

TEST_F(Visit2DTest, AnExitInAnyFrameOfTheStartLeavesNothing) {
  auto playOnce = [&] {
    Enter("garden");
    Exit();
  };
  // Whole visits come before the first count, so that what they load for good is already part of
  // it.
  playOnce();
  playOnce();
  const Remains clean = LookAround();
  bool hasLoaded = false;
  // The exit comes after 0 frames, then 1, then 2, until the game has reported "1" before it. If
  // that takes 40 frames, the loop makes 41 visits.
  for (int frames = 0; !hasLoaded; ++frames) {
    SCOPED_TRACE(frames);
    log.Clear();
    Load("garden");
    for (int i = 0; i < frames; ++i) loop.Step();
    // Asked before Exit, which runs further frames.
    hasLoaded = std::ranges::count(stage.GetHost().GetStatuses(), "1") > 0;
    Exit();
    // A start that the child breaks off must not be reported as a failed one.
    EXPECT_EQ(std::ranges::count(stage.GetHost().GetStatuses(), "404"), 0);
    EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines{});
    EXPECT_EQ(Scene(), "__Empty__");
    ASSERT_EQ(LookAround(), clean);
  }
  playOnce();
  EXPECT_EQ(LookAround(), clean);
}

// The host sends "LoadGame" while another game runs.
TEST_F(Visit2DTest, TheHostGoesFromOneGameToTheNext) {
  std::optional<Remains> first;
  for (int turn = 0; turn < 2; ++turn) {
    // There is no Exit between the games, so each load after the first has to end the game that
    // still runs.
    for (const char* game : {"garden", "isle", "barn", "garden"}) Enter(game);
    rt::ScriptedHost::SendAction("WillPauseGame");
    // The last Enter cleared the list, so it holds one visit. No frame passes after the message,
    // so the "14" has to come at once.
    EXPECT_EQ(stage.GetHost().GetStatuses(), (Lines{"1", "2", "14"}));
    Exit();
    EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines{});
    if (first) EXPECT_EQ(LookAround(), *first);
    first = LookAround();
  }
}

// It does so from its pause menu, where the child has chosen a language.
TEST_F(Visit2DTest, AScriptGoesToAModuleThatItsGameHasListed) {
  rt::WriteFiles(rt::ReadFiles(rt::Path::Combine(GetBuiltGames(), "barn")), stage.GetStorage() + "/files/E2dApp/barn");
  rt::File::WriteAllText(GetPath("garden", "entries.json"),
                         R"([{"resKey": "Day.scene", "options": {"Modules": ["barn"]}}])");
  Enter("garden");
  EXPECT_TRUE(CatalogKit::HasCatelog("barn"));
  // The script leaves a stopped clock, an object that outlives scene changes and a chosen
  // language. The change has to get through although the clock stands, and of the three only the
  // language may remain.
  LuaManager::GetInstance()->SafeDoString(
      "rt.Time.TimeScale = 0 rt.SceneManager.KeepAcrossLoads(rt.SceneObject('kept')) "
      "Kestrum.Modules.Localization.LocalizationHelper.SetSelectedCode('fr') "
      "Kestrum.Modules.SubAppSys.SubAppInfo.LoadModuleReLuaEnvAsync('barn', '', false)",
      "test");
  EXPECT_TRUE(loop.RunUntil([] { return Scene() == "Night"; }));
  EXPECT_EQ(rt::Time::GetTimeScale(), 1);
  EXPECT_FALSE(rt::SceneObject::Find("kept"));
  EXPECT_EQ(Kestrum::Modules::Localization::LocalizationHelper::GetSelectedCode(), "fr");
  Exit();
  EXPECT_EQ(log.Lines(rt::LogType::Error), Lines{});
}

// While the child leaves, the script follows up the end of its scene with another one.
TEST_F(Visit2DTest, NoSceneOutlivesTheExit) {
  // The first way loads the scene directly, the second asks for two asynchronous loads, one of
  // them additive.
  for (const char* load : {"LoadScene('Day.scene')",
                           "LoadSceneAsync('Day.scene') rt.SceneManager.LoadSceneAsync('Day.scene', "
                           "rt.LoadSceneMode.Additive)"}) {
    Enter("garden");
    // Exit unloads the scene Day, which calls this function, so the new loads are asked for in the
    // middle of the exit.
    LuaManager::GetInstance()->SafeDoString(
        "GameBase.OnSceneUnloaded = function(scene) if scene.name == 'Day' then rt.SceneManager." + std::string(load) +
            " end end",
        "test");
    Exit();
    EXPECT_EQ(Scene(), "__Empty__");
    EXPECT_EQ(rt::SceneManager::GetScenes().size(), 1u);
  }
}

TEST_F(Visit2DTest, AScriptGoesToAnotherGameInTheHostsFolderAndComesBack) {
  gameDataPath = rt::Path::GetDirectoryName(GetPath("garden"));
  Enter("garden");
  // The % stands for the game, so the first call becomes LoadModuleAsync('barn', '').
  for (const char* way : {"LoadModuleAsync('%', '')", "LoadModuleReLuaEnvAsync('%', '', true)"}) {
    for (const auto& [game, scene] : {std::pair("barn", "Night"), {"garden", "Day"}}) {
      LuaManager::GetInstance()->SafeDoString("Kestrum.Modules.SubAppSys.SubAppInfo." + rt::Replace(way, "%", game),
                                              "test");
      // The scene may be there before the change is over, so both are waited for. The next call
      // would otherwise come into a change that still runs.
      EXPECT_TRUE(loop.RunUntil([&] { return Scene() == scene && !Kestrum::App::Info::IsModuleSwich; })) << way;
    }
  }
  Exit();
  EXPECT_FALSE(log.Contains("still held")) << "functions of a game are kept beyond its end";
  EXPECT_EQ(log.Lines(rt::LogType::Error), Lines{});
}

TEST_F(Visit2DTest, AScriptGoesToAnotherModuleAndTheHostMayExitMeanwhile) {
  rt::WriteFiles(rt::ReadFiles(rt::Path::Combine(GetBuiltGames(), "barn")), stage.GetStorage() + "/files/E2dApp/barn");
  // `visit` reads both through references, so each way sets them before it calls.
  std::string call, seen;
  // Gives whether the module was entered within so many frames.
  auto visit = [&](int frames) {
    Enter("garden");
    LuaManager::GetInstance()->SafeDoString("Kestrum.Modules.SubAppSys.SubAppInfo." + call, "test");
    for (int i = 0; i < frames; ++i) loop.StepWithWorkers();
    const bool hasArrived = Scene() == "Night" && !Kestrum::App::Info::IsModuleSwich;
    if (hasArrived) EXPECT_EQ(Seen(), seen);
    Exit();
    EXPECT_EQ(std::ranges::count(stage.GetHost().GetStatuses(), "404"), 0);
    EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines{});
    return hasArrived;
  };
  // The first way begins a new Lua environment, so its list starts over with the barn. The second
  // keeps the garden's, so the barn only adds "scene Night" at the end.
  const std::pair<const char*, const char*> ways[] = {
      {"LoadModuleReLuaEnvAsync('barn', '', true)", "framework, modules, start barn, scene Night"},
      {"LoadModuleAsync('barn', '', {}, {})", "framework, modules, start garden, scene Day, began, scene Night"}};
  for (const auto& way : ways) {
    SCOPED_TRACE(way.first);
    std::tie(call, seen) = way;
    log.Clear();
    ASSERT_TRUE(visit(60));
    EXPECT_EQ(log.Lines(rt::LogType::Error), Lines{}) << "the module's scripts were not found";
    // Counted after one complete visit, so that what the first change loads for good is included.
    const Remains clean = LookAround();
    // Each round gives the change one more frame before the exit. The body runs for visits that
    // were broken off, and the loop ends with the first that arrives.
    for (int frames = 0; !visit(frames); ++frames) {
      EXPECT_EQ(Scene(), "__Empty__") << frames;
      EXPECT_FALSE(LuaManager::HasInstance()) << frames;
      // The count to compare with was taken after a complete visit, so another one comes before
      // the look.
      visit(60);
      EXPECT_EQ(LookAround(), clean) << frames;
    }
  }
}

}  // namespace
