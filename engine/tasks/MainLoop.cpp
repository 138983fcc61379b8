#include "engine/tasks/MainLoop.h"

#include "engine/core/EngineObject.h"
#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"
#include "engine/files/ScriptFiles.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/RoutineRunner.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/Time.h"

namespace rt {
namespace {

using Phases = std::vector<LoopPhase>;

template <LoopPoint P>
void RunWaits() {
  detail::RunWaits(P);
  detail::StepRoutines(P);
}

struct OwnStepEntry {
  std::string phase;
  std::string other;
  LoopStep step;
};
std::vector<OwnStepEntry>& OwnSteps() {
  static std::vector<OwnStepEntry> steps;
  return steps;
}

void Insert(std::vector<LoopStep>& steps, std::string_view other, LoopStep step) {
  auto found = std::find_if(steps.begin(), steps.end(), [&](const LoopStep& each) { return each.name == other; });
  if (found == steps.end() && !other.empty()) {
    throw ArgumentException("the phase has no step " + std::string(other), "other");
  }
  steps.insert(found, std::move(step));
}

Phases MakePhases() {
  // Steps without a function are the places of other packages, see OwnStep.
  Phases phases = {
      {MainLoop::kEarlyUpdate, {{"Scenes", nullptr}, {"Input", nullptr}}},
      {MainLoop::kPhysicsUpdate,
       {{"Components", nullptr}, {"Physics", nullptr}, {MainLoop::kPhysicsWaits, &RunWaits<LoopPoint::PhysicsStep>}},
       true},
      {MainLoop::kUpdate,
       {{"TimedCancels", &detail::CancelTimedSources},
        {MainLoop::kWaits, &RunWaits<LoopPoint::Update>},
        {"Components", nullptr},
        {MainLoop::kRoutines, &RunWaits<LoopPoint::Routines>},
        {MainLoop::kPosted, &detail::RunPosted},
        {MainLoop::kLastUpdate, &RunWaits<LoopPoint::LastUpdate>}}},
      {MainLoop::kLateUpdate, {{"Components", nullptr}}},
      // What is destroyed goes before the cameras draw, so that nobody sees the old beside the new.
      {MainLoop::kPostLateUpdate,
       {{"Destroy", [] { DestroyDue(Time::GetTime(), Time::kTolerance); }},
        {"Render", nullptr},
        {MainLoop::kEndOfFrame, &RunWaits<LoopPoint::EndOfFrame>}}},
  };
  for (LoopPhase& phase : phases) {
    for (const OwnStepEntry& entry : OwnSteps()) {
      if (phase.name != entry.phase) continue;
      auto isPlace = [&](const LoopStep& step) { return step.name == entry.step.name; };
      auto place = std::find_if(phase.steps.begin(), phase.steps.end(), isPlace);
      if (place != phase.steps.end())
        place->run = entry.step.run;
      else
        Insert(phase.steps, entry.other, entry.step);
    }
    std::erase_if(phase.steps, [](const LoopStep& step) { return !step.run; });
  }
  return phases;
}

struct State {
  // A running frame keeps the list that it began with.
  std::shared_ptr<const Phases> phases = std::make_shared<Phases>(MakePhases());
  bool running = false;
  bool loaded = false;
  std::vector<Action<>> loadHooks;
};
State& Instance() {
  static State* state = new State;
  return *state;
}

void Edit(std::string_view name, auto&& edit) {
  Phases phases = MainLoop::GetPhases();
  for (LoopPhase& phase : phases) {
    if (phase.name != name) continue;
    edit(phase.steps);
    return MainLoop::SetPhases(std::move(phases));
  }
  throw ArgumentException("the main loop has no phase " + std::string(name), "phase");
}

}  // namespace

const Phases& MainLoop::GetPhases() { return *Instance().phases; }
void MainLoop::SetPhases(Phases phases) { Instance().phases = std::make_shared<Phases>(std::move(phases)); }

void MainLoop::AddFirst(std::string_view phase, LoopStep step) {
  Edit(phase, [&](auto& steps) { steps.insert(steps.begin(), std::move(step)); });
}
void MainLoop::AddLast(std::string_view phase, LoopStep step) {
  Edit(phase, [&](auto& steps) { steps.push_back(std::move(step)); });
}
void MainLoop::AddBefore(std::string_view phase, std::string_view other, LoopStep step) {
  Edit(phase, [&](auto& steps) { Insert(steps, other, std::move(step)); });
}
MainLoop::OwnStep::OwnStep(const char* phase, const char* other, LoopStep step) {
  OwnSteps().push_back({phase, other, std::move(step)});
}
void MainLoop::Remove(std::string_view phase, std::string_view step) {
  Edit(phase, [&](auto& steps) { std::erase_if(steps, [&](const LoopStep& each) { return each.name == step; }); });
}

void MainLoop::RunFrame() {
  State& state = Instance();
  if (std::exchange(state.running, true)) throw InvalidOperationException("a frame is already running");
  // The host's own files end here: what runs in a frame may be a game's.
  const ScriptFiles::OwnWork noOwnWork(false);
  std::shared_ptr<const Phases> phases = state.phases;
  Time::BeginFrame();
  for (const LoopPhase& phase : *phases) {
    while (!phase.atPhysicsRate || Time::BeginPhysicsStep()) {
      for (const LoopStep& step : phase.steps) Guarded(step.run);
      if (!phase.atPhysicsRate) break;
    }
  }
  state.running = false;
}

void MainLoop::Reset() {
  detail::DropWaits();
  detail::StopAllRoutines();
  SetPhases(MakePhases());
  Time::Reset();
  Instance().loaded = false;
}

void MainLoop::AddLoadHook(Action<> hook) {
  if (Instance().loaded)
    Guarded(hook);
  else
    Instance().loadHooks.push_back(std::move(hook));
}
void MainLoop::RunLoadHooks() {
  if (std::exchange(Instance().loaded, true)) return;
  for (Action<>& hook : std::exchange(Instance().loadHooks, {})) Guarded(hook);
}

static const StateReset reset(Until::ProcessEnds, &MainLoop::Reset);

}  // namespace rt
