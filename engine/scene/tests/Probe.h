#pragma once
#include "engine/scene/Behaviour.h"

namespace scene_tests {

// Everything that probes were told, in order.
inline std::vector<std::string> calls;
inline std::vector<std::string> Take() { return std::exchange(calls, {}); }
using Lines = std::vector<std::string>;

// Notes each call that it gets, with its label; does what a test hangs on a call.
class Probe : public rt::Behaviour {
  RT_OBJECT(Probe)
  std::string label = "probe";
  std::string failsIn;
  std::string actsIn;
  rt::Action<> act;

 private:
  void Note(const char* what) {
    calls.push_back(label + " " + what);
    if (actsIn == what) act();
    if (failsIn == what) throw rt::InvalidOperationException(what);
  }
  void OnCreated() override { Note("created"); }
  void OnEnabled() override { Note("enabled"); }
  void OnStarted() override { Note("started"); }
  void OnPhysicsStep() override { Note("step"); }
  void OnFrame() override { Note("frame"); }
  void OnLateFrame() override { Note("late"); }
  void OnDisabled() override { Note("disabled"); }
  void OnDestroyed() override { Note("destroyed"); }
  void OnParentChanged() override { Note("parent"); }
  void OnPaused(bool paused) override { Note(paused ? "paused" : "resumed"); }
  void OnFocused(bool focused) override { Note(focused ? "focused" : "unfocused"); }
  void OnQuitting() override { Note("quitting"); }
};

class EarlyProbe : public Probe {
  RT_OBJECT(EarlyProbe)
};

}  // namespace scene_tests
