/*
 * Checks that components get their callbacks in a valid order even when a callback itself
 * destroys, moves or switches objects or loads scenes. Each play builds a small World, lets one
 * probe do a deed inside a chosen callback, then runs an ending and resets everything. The probes
 * write to the shared list of calls, and FindDisorder replays that list through a small state
 * machine per label.
 */
#include <map>

#include "engine/core/Log.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "engine/scene/tests/Probe.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace scene_tests {
namespace {

using namespace rt;

// The object is inactive while it is put together, so that the label is set before the probe is
// told anything; otherwise its first note would read "probe created". Below an inactive parent the
// probe stays asleep even after the last SetActive.
Ref<Probe> MakeProbe(const std::string& label, const Ref<SceneObject>& parent = nullptr) {
  auto object = New<SceneObject>(label);
  object->SetActive(false);
  if (parent) object->GetTransform()->SetParent(parent->GetTransform());
  Ref<Probe> probe = object->AddComponent<Probe>();
  probe->label = label;
  object->SetActive(true);
  return probe;
}

// Two scenes; in the second a hall with a door, whose first probe acts. Probes are held by their objects alone.
struct World {
  // The hall is switched off before the door is built below it, so the actor and its neighbours
  // sleep until Play wakes them, after the deed has been hung on the actor.
  World() {
    MakeProbe("outside");
    Ref<Scene> second = SceneManager::CreateScene("second");
    scene = second;
    hall = MakeProbe("hall")->GetSceneObject();
    SceneManager::MoveToScene(hall, second);
    hall->SetActive(false);
    Ref<Probe> probe = MakeProbe("actor", hall);
    actor = probe;
    door = probe->GetSceneObject();
    door->AddComponent<Probe>()->label = "neighbour";
    MakeProbe("knob", door);
    stranger = MakeProbe("stranger")->GetSceneObject();
  }
  // Weak, so that the test itself does not keep the scene alive after an unload.
  WeakRef<Scene> scene;
  Ref<SceneObject> hall, door, stranger;
  WeakRef<Probe> actor;
};

// An object that a deed has already destroyed tests as false and is left alone. A missing or
// destroyed parent makes the object a root.
void Move(const Ref<SceneObject>& object, const Ref<SceneObject>& below) {
  if (object) object->GetTransform()->SetParent(below ? below->GetTransform() : nullptr);
}

struct Deed {
  const char* name;
  void (*run)(World&);
};
// These serve both as deeds and as endings, so an ending may come upon things that the deed has
// already removed.
const Deed kEnds[] = {
    {"destroys the component", [](World& w) { DestroyImmediate(w.actor.Lock()); }},
    {"destroys the object", [](World& w) { DestroyImmediate(w.door); }},
    {"destroys the parent", [](World& w) { DestroyImmediate(w.hall); }},
    {"loads a scene", [](World&) { SceneManager::LoadScene("__Empty__"); }},
    {"unloads the scene", [](World& w) { SceneManager::UnloadSceneAsync(w.scene.Lock()); }},
    {"resets", [](World&) { SceneManager::Reset(); }},
};
const Deed kOthers[] = {
    {"adds a scene", [](World&) { SceneManager::LoadScene("__Loading__", LoadSceneMode::Additive); }},
    {"makes an object", [](World&) { MakeProbe("made"); }},
    {"makes a child", [](World& w) { MakeProbe("made", w.door); }},
    {"adopts an object", [](World& w) { Move(w.stranger, w.door); }},
    {"leaves its parent", [](World& w) { Move(w.door, nullptr); }},
    {"switches its object",
     [](World& w) {
       w.door->SetActive(false);
       w.door->SetActive(true);
     }},
    {"switches its parent",
     [](World& w) {
       w.hall->SetActive(false);
       w.hall->SetActive(true);
     }},
    {"switches itself",
     [](World& w) {
       w.actor.Lock()->SetEnabled(false);
       w.actor.Lock()->SetEnabled(true);
     }},
};

// The first call that is out of its turn, or a probe that never came to its end; "" when all is well.
std::string FindDisorder(const Lines& lines) {
  // Each label goes from "" to off, on, off and at last gone, and may switch between off and on
  // many times. Labels must differ within a play and hold no space, since the first space ends the
  // label.
  std::map<std::string, std::string> states;
  for (const std::string& line : lines) {
    std::string& state = states[line.substr(0, line.find(' '))];
    std::string call = line.substr(line.find(' ') + 1);
    // Sets the new state in any case and answers whether the old one fitted. A second "enabled" in
    // a row finds "on" instead of "off", and that line is returned.
    auto step = [&](const char* from, const char* to) { return std::exchange(state, to) == from; };
    bool isDue = call == "created"     ? step("", "off")
                 : call == "enabled"   ? step("off", "on")
                 : call == "disabled"  ? step("on", "off")
                 : call == "destroyed" ? step("off", "gone")
                 : call == "parent"    ? state == "on" || state == "off"
                                       : state == "on";
    if (!isDue) return line;
  }
  // Reached when each call came in turn; what remains is to find probes that were never destroyed.
  for (auto& [label, state] : states) {
    if (state != "gone") return label + " is left";
  }
  return "";
}

void Play(const char* call, const Deed& deed, const Deed& end) {
  SCOPED_TRACE(fmt::format("in \"{}\" it {}; at last somebody {}", call, deed.name, end.name));
  // Locals die in reverse order, so the loop and the log outlive the world.
  TestLoop loop;
  LogCapture log;
  World world;
  // The deed runs once. The flag drops before the deed starts, because a deed such as switching
  // the object inside "enabled" causes the same callback again and would recurse without end.
  bool isArmed = true;
  world.actor.Lock()->actsIn = call;
  world.actor.Lock()->act = [&] {
    if (std::exchange(isArmed, false)) deed.run(world);
  };
  // It wakes by coming below an active parent.
  Ref<SceneObject> porch = New<SceneObject>("porch");
  SceneManager::MoveToScene(porch, world.scene.Lock());
  // Going below the active porch wakes the door while the hall still sleeps. Going back below the
  // hall afterwards gives another change of parent, this time while awake.
  Move(world.door, porch);
  if (world.hall) world.hall->SetActive(true);
  Move(world.door, world.hall);
  loop.Step(0.02);
  end.run(world);
  loop.Step(0.02);
  // Destroys what the ending left over, so that FindDisorder may demand that each probe is gone.
  SceneManager::Reset();
  loop.Step(0.02);
  EXPECT_EQ(FindDisorder(Take()), "");
  EXPECT_EQ(log.Lines(LogType::Exception), Lines{});
  EXPECT_EQ(log.Lines(LogType::Error), Lines{});
}

// Eight callbacks, six endings and fourteen deeds make 672 plays. The list of calls is shared with
// other tests in the program, so it is emptied first.
TEST(Reentry, WhateverACallbackDoesEveryComponentGetsItsCallsInTurn) {
  calls.clear();
  for (const char* call : {"created", "enabled", "parent", "started", "step", "frame", "disabled", "destroyed"}) {
    for (const Deed& end : kEnds) {
      for (const Deed& deed : kEnds) Play(call, deed, end);
      for (const Deed& deed : kOthers) Play(call, deed, end);
    }
  }
}

}  // namespace
}  // namespace scene_tests
