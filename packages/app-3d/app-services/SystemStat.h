#pragma once
#include "engine/math/Shapes.h"
#include "engine/scene/Behaviour.h"
#include "services/zqv/scene/PlainMiddleware.h"

namespace App::Main {

// A small window over the game with memory, frame rate and how long the last scene took to load.
class SystemStat : public rt::Behaviour {
  RT_OBJECT(SystemStat)
  using Phase = ::ZQV::Scene::MiddlewareProcessPhase;

  // Returns none while the window is closed.
  static rt::Ref<SystemStat> GetInstance();
  static void Open();
  static void Close();
  static void Show() { Open(); }
  static void Remove() { Close(); }
  static void Toggle() { GetInstance() ? Close() : Open(); }

  void BeginLoading();
  void EndLoading(const std::string& sceneName);

  // These two time every scene switch while the window is open.
  class LoadingEnterMiddleware
      : public ::ZQV::PlainMiddleware<Phase::PrepareUnloadPrevious, rt::NotImplementedException> {
    RT_OBJECT(LoadingEnterMiddleware)
    void Process(const Session& session) override;
  };
  class LoadingLeaveMiddleware : public ::ZQV::PlainMiddleware<Phase::Complete, rt::NotImplementedException> {
    RT_OBJECT(LoadingLeaveMiddleware)
    void Process(const Session& session) override;
  };

 protected:
  void OnStarted() override;
  void OnFrame() override;
  void OnImmediateGui() override;

 private:
  void DrawWindow(int id);

  int32_t frameCount = 0;
  double lastInterval = 0;
  float fps = 0;
  double startLoadingTime = 0;
  float loadTime = 0;
  std::string content;
  rt::Rect window;
};

// Fills the debug console's page about the system, when cheats are on.
class DebugConsoleSystemInfo {
 public:
  static void Initialize();
};

}  // namespace App::Main
