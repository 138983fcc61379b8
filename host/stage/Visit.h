#pragma once
#include "engine/math/Vector.h"
#include "host/stage/Stage.h"

namespace host {

// What a child does on its first day, as a script: touches a friend in the hall, knocks at the door, goes through it to
// a game that has to be installed, plays there, comes back, does the same with each of the other sample games that the
// hall has a door for, and leaves.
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
  // Comes back after such a visit, finds what it has made, and leaves. The exception names what is lost.
  void Return();
  // In the middle of an object of the scene, or of a window.
  void Touch(const std::string& path);

 private:
  void PlayInHall();
  void PlayInPond();
  void PlayInKitchen();
  void WatchStory();
  void PlayInWorkshop();
  void PlayPairs();
  // Through the door to the game, which is installed if need be.
  void GoTo(const std::string& game);
  void AwaitHall();
  void Leave();

  void Tap(rt::Vector2 place);
  void Drag(rt::Vector2 from, rt::Vector2 to, bool lifts = true);
  void PressBackKey();
  void Pass(double seconds);
  void WaitFor(const std::string& what, const std::function<bool()>& condition);
  void WaitForObject(const std::string& path);

  Stage& _stage;
  const std::function<void()> _runFrame;
  const std::function<void(const std::string&)> _onScene;
};

}  // namespace host
