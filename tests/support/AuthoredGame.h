#pragma once
#include <gtest/gtest.h>

#include "engine/device/InputFeed.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/scene/SceneManager.h"
#include "games-2d/lua/LuaManager.h"
#include "host/stage/Stage.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempFolder.h"
#include "tests/support/TestLoop.h"

namespace test {

// Plays a 2D game as an author writes it: the objects of its scene, and what it does at its start. It is packed, and the
// host launches it. Its scripts have find(path), and note(...), which Told() returns.
//
//   AuthoredGame game("object Ball\n", "note(find('/Ball').name)");
//   EXPECT_EQ(game.Told(), "Ball");
//
// For the programs that depend on kestrum-pack and framework.game, such as tests/visit-2d.
class AuthoredGame {
 public:
  using Files = std::vector<std::pair<std::string, std::string>>;

  // `begin` is Lua. Further files lie below "content" or "scripts/MainGame/demo/LuaScripts".
  explicit AuthoredGame(const std::string& scene, const std::string& begin = "", const Files& files = {}) {
    _folder.Write("source/content/Main.scene", kEye + scene);
    _folder.Write("source/scripts/MainGame/demo/LuaScripts/ModuleInit.lua",
                  "local game = {} local seen = {} function find(path) return rt.SceneObject.Find(path) end\n"
                  "function note(...) local t = {...} for i = 1, #t do t[i] = tostring(t[i]) end "
                  "seen[#seen + 1] = table.concat(t, ' ') end\n"
                  "function told() local t = table.concat(seen, ' | ') seen = {} return t end\n"
                  "function game.begin()\n" + begin + "\nend\nreturn game\n");
    for (const auto& [name, text] : files) _folder.Write("source/" + name, text);
    _folder.Write("built/demo/res/en", "");
    _folder.Write("built/demo/entries.json", R"([{"label": "Demo", "resKey": "Main.scene"}])");
    const std::string source = _folder / "source", game = _folder / "built/demo";
    EXPECT_TRUE(PackModule("demo", source + "/content", game));
    const std::string pack = GetBuiltProgram("kestrum-pack") + " --scripts '" + source + "/scripts' '" + game;
    EXPECT_EQ(std::system((pack + "/LuaScripts'").c_str()), 0);

    rt::Screen::Get().SetResolution(kWidth, kHeight, false);
    rt::GraphicsDevice::Get();
    stage = std::make_unique<host::Stage>(host::Stage::Options{
        .modules = GetBuiltGames() + "/../modules/app", .games = _folder / "built", .installed = {"demo"}});
    stage->Start();
    loop.Step();
    Enter();
  }
  ~AuthoredGame() { Exit(); }
  AuthoredGame(const AuthoredGame&) = delete;

  void Enter() {
    stage->GetHost().ClearCalls();
    stage->LoadGame("demo");
    EXPECT_TRUE(loop.RunUntil([&] { return std::ranges::count(stage->GetHost().GetStatuses(), "2") > 0; }));
    loop.Pass(0.2);
  }
  void Exit() {
    stage->ExitGame();
    EXPECT_TRUE(loop.RunUntil([&] { return stage->HasExited(); }));
  }

  // Runs the text in the game, and returns its first result.
  std::string Run(const std::string& lua) {
    const auto environment = Kestrum::Framework::Luas::LuaManager::GetInstance()->GetLuaEnvInstance();
    const auto results = environment->DoString(lua, "test");
    return results.empty() ? "" : results[0].ToString();
  }
  // What note() was given since the last call.
  std::string Told() { return Run("return told()"); }

  // Places are pixels from the upper left corner of 1068 x 600.
  void Drag(rt::Vector2 from, rt::Vector2 to) {
    auto flip = [](rt::Vector2 place) { return rt::Vector2(place.x, kHeight - 1 - place.y); };
    rt::InputFeed::TouchDown(0, flip(from));
    loop.Step();
    for (int step = 1; step <= 10 && from != to; ++step) {
      rt::InputFeed::TouchMove(0, flip(rt::Lerp(from, to, float(step) / 10)));
      loop.Step();
    }
    rt::InputFeed::TouchUp(0);
    loop.Step();
  }
  void Tap(rt::Vector2 place) { Drag(place, place); }

 private:
  static constexpr int kWidth = 1068, kHeight = 600;
  static constexpr const char* kEye = R"(object Eye
  tag: MainCamera
  Transform
    localPosition: 0 0 -10
  Camera
    orthographic: true
    orthographicSize: 3
    clearFlags: SolidColor
    backgroundColor: 0.5 0.82 0.96 1
  Physics2DRaycaster
)";

  TempFolder _folder;

 public:
  rt::TestLoop loop;
  rt::LogCapture log;
  std::unique_ptr<host::Stage> stage;
};

}  // namespace test
