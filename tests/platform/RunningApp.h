#pragma once
#include "engine/core/text/Text.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/MainLoop.h"
#include "foundation/union/natives/RouteAsync.h"
#include "host/stage/Stage.h"
#include "services/zqv/scene/Scene.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "tests/support/Games.h"
#include "tests/support/KeepPicture.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace test {

// A phone with games on it, of which the first is the one that the app starts. No test leaves an exception in the log,
// or an object behind the exit.
class RunningApp : public testing::Test {
 protected:
  using Lines = std::vector<std::string>;
  using SubAppSystem = Kestrum::Nimbo::SubAppSys::SubAppSystem;

  // A release build logs nothing, not even exceptions.
  enum class Build { Release, Logging, Debug };

  explicit RunningApp(Build build = Build::Logging, const Lines& games = {"hall", "pond"},
                      const std::string& language = "en")
      : stage({.language = language,
               .games = GetBuiltGames(),
               .installed = games,
               .cheats = build != Build::Release,
               .isDebugBuild = build == Build::Debug}),
        _firstGame(games.at(0)) {
    // Drawing every frame in software would take minutes.
    std::vector<rt::LoopPhase> phases = rt::MainLoop::GetPhases();
    for (rt::LoopPhase& phase : phases)
      for (rt::LoopStep& step : phase.steps) {
        if (step.name != "Render" && step.name != "ImmediateGui") continue;
        step.run = [this, run = step.run, isGui = step.name != "Render"] {
          if (_isDrawing || (isGui && drawsGui)) run();
        };
      }
    rt::MainLoop::SetPhases(phases);
  }
  ~RunningApp() override {
    if (!_roots.empty()) Exit();
    EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines());
  }

  void Enter() { Enter(_firstGame); }
  void Enter(const std::string& game) {
    stage.Start();
    loop.Step();
    _roots = GetRoots();
    stage.LoadGame(game);
    WaitFor(game);
  }
  void Exit() {
    // What was drawn last is held until the next picture.
    _isDrawing = _hasDrawn;
    stage.ExitGame();
    EXPECT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
    _isDrawing = false;
    loop.Pass(2);
    EXPECT_EQ(GetRoots(), std::exchange(_roots, {}));
  }
  void WaitFor(const std::string& game) {
    ASSERT_TRUE(loop.RunUntil([&] {
      return SubAppSystem::IsCurrentValid() && SubAppSystem::GetCurrentSubApp()->GetAppId() == game &&
             SubAppSystem::GetCurrentSubApp()->GetIsStarted() && !ZQV::Scene::HasSession();
    })) << game;
  }
  void Launch(const std::string& game) {
    SubAppSystem::Launch(game);
    loop.Step();
    WaitFor(game);
  }
  static Lines GetRoots() {
    Lines names;
    for (const auto& root : rt::SceneManager::GetAllRoots()) names.push_back(root->GetName());
    return names;
  }
  size_t Count(const std::string& route) { return stage.GetHost().GetCalls(route).size(); }
  // What the analytics were told under that name, without backslashes.
  std::string GetRecords(const std::string& name) {
    Kestrum::Zaziv::Natives::RouteAsync::Destory();  // waits for what is on its way
    std::string all;
    for (const std::string& call : stage.GetHost().GetCalls("analysis/qastelRecordEvent"))
      if (call.find(name) != std::string::npos) all += rt::Replace(call, "\\", "") + "\n";
    return all;
  }
  rt::Image DrawOneFrame() {
    rt::GraphicsDevice& device = rt::GraphicsDevice::Get();
    _isDrawing = _hasDrawn = true;
    loop.StepWithWorkers();
    _isDrawing = false;
    return device.ReadPixels(rt::TargetId::CameraTarget());
  }
  // Lets things settle, and draws a frame. KESTRUM_PICTURES names a folder that gets the picture too.
  rt::Image Draw(const std::string& name) {
    rt::GraphicsDevice::Get();
    loop.Pass(0.05);
    rt::Image image = DrawOneFrame();
    KeepPicture(image, name);
    return image;
  }
  // The share of an area, given in shares of the screen from its lower left corner, that has changed much.
  static float Difference(const rt::Image& a, const rt::Image& b, rt::Rect area) {
    int changed = 0, all = 0;
    for (int y = int(area.y * float(a.height)); y < int((area.y + area.height) * float(a.height)); ++y)
      for (int x = int(area.x * float(a.width)); x < int((area.x + area.width) * float(a.width)); ++x, ++all) {
        const rt::Color32 p = a.pixels[y * a.width + x], q = b.pixels[y * a.width + x];
        changed += std::abs(p.r - q.r) + std::abs(p.g - q.g) + std::abs(p.b - q.b) > 60;
      }
    return float(changed) / float(all);
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  host::Stage stage;
  bool drawsGui = false;

 private:
  const std::string _firstGame;
  Lines _roots;
  bool _isDrawing = false, _hasDrawn = false;
};

inline bool Holds(const std::string& text, const std::string& part) { return text.find(part) != std::string::npos; }

}  // namespace test
