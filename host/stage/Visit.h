#pragma once
#include "host/stage/Stage.h"

namespace host {

// What a child does in its first minutes, as a script: touches a friend, knocks at the door, goes through it to a game
// that has to be installed, plays there, comes back, and leaves. Then it turns a card of the 2D game "pairs", if that is
// installed.
//
//   host::Visit visit(stage, &rt::MainLoop::RunFrame, [](const std::string& scene) { ...a picture... });
//   visit.Run();
class Visit {
 public:
  // `runFrame` passes a frame. `onScene` hears when there is something new to see.
  Visit(Stage& stage, std::function<void()> runFrame, std::function<void(const std::string& scene)> onScene)
      : _stage(stage), _runFrame(std::move(runFrame)), _onScene(std::move(onScene)) {}

  // From "LoadGame" to the end of "ExitGame". A TimeoutException names what did not happen.
  void Run();
  // In the middle of an object of the scene, or of a window.
  void Touch(const std::string& path);

 private:
  void RunPairs();
  void PressBackKey();
  void Pass(double seconds);
  void WaitFor(const std::string& what, const std::function<bool()>& condition);
  void WaitForObject(const std::string& path);
  void WaitForStatus(int status);

  Stage& _stage;
  const std::function<void()> _runFrame;
  const std::function<void(const std::string&)> _onScene;
};

}  // namespace host
