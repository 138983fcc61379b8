#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "engine/core/Delegate.h"

namespace rt {

// One call a frame. Its name marks whose it is.
struct LoopStep {
  std::string name;
  Action<> run;
};
struct LoopPhase {
  std::string name;
  std::vector<LoopStep> steps;
  bool atPhysicsRate = false;  // runs as often as physics steps are due, not once a frame
};

// What happens in a frame, in order. The phases are a list that anybody may read, edit and put back; a change counts
// from the next frame on. A step that fails is logged, and the frame goes on.
//
//   MainLoop::AddFirst(MainLoop::kEarlyUpdate, {"BeginCycle", &BeginCycle});
//   MainLoop::AddBefore(MainLoop::kUpdate, MainLoop::kRoutines, {"Components", &UpdateComponents});
class MainLoop {
 public:
  // Phases, each with the engine's own steps in it.
  static constexpr const char* kEarlyUpdate = "EarlyUpdate";
  static constexpr const char* kPhysicsUpdate = "PhysicsUpdate";  // Simulation, PhysicsWaits
  static constexpr const char* kUpdate = "Update";                // Waits, Routines, Posted, LastUpdate
  static constexpr const char* kLateUpdate = "LateUpdate";
  static constexpr const char* kPostLateUpdate = "PostLateUpdate";  // EndOfFrame
  // Steps that others place theirs beside.
  static constexpr const char* kPhysicsWaits = "PhysicsWaits";  // tasks and routines that wait for a physics step
  static constexpr const char* kWaits = "Waits";                // tasks that wait for a frame or a time
  static constexpr const char* kRoutines = "Routines";          // after the components' per-frame calls
  static constexpr const char* kPosted = "Posted";              // what other threads sent
  static constexpr const char* kLastUpdate = "LastUpdate";
  static constexpr const char* kEndOfFrame = "EndOfFrame";  // after the cameras have drawn

  static const std::vector<LoopPhase>& GetPhases();
  static void SetPhases(std::vector<LoopPhase> phases);
  // These throw ArgumentException for a phase or step that does not exist.
  static void AddFirst(std::string_view phase, LoopStep step);
  static void AddLast(std::string_view phase, LoopStep step);
  static void AddBefore(std::string_view phase, std::string_view other, LoopStep step);
  // A step that belongs to the engine itself: every fresh list of phases has it. Made while the program starts, by
  // static objects of engine packages. "Input", "Scenes", "Components", "Physics" and "Render" have their fixed places;
  // others go before `other`, or last when that is empty.
  struct OwnStep {
    OwnStep(const char* phase, const char* other, LoopStep step);
  };
  // Takes out every step of that name.
  static void Remove(std::string_view phase, std::string_view step);

  static void RunFrame();
  // The phases, the clocks and their settings as in a fresh process. Who waits for the loop never goes on.
  static void Reset();

  // Called once, in the order of adding, when the first scene has loaded. Later ones are called at once.
  static void AddLoadHook(Action<> hook);
  // The scene package calls it; only the first call does anything.
  static void RunLoadHooks();
};

}  // namespace rt
