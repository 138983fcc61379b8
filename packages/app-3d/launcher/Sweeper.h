#pragma once
#include <map>

#include "app-3d/launcher/SweeperInfo.h"

namespace Tovu::E3D::Sweepers {

// A reset of the app, put together from the steps of many services and run once, phase after phase. A step that fails
// is logged and stops nothing.
//
//   auto sweeper = rt::New<Sweeper>();
//   sweeper->Front("CoreToken", &CoreToken::ClearEverything);
//   sweeper->Back("Scenes", &Scenes::UnloadAllAsync);               gives a task: the next step waits for it
//   co_await sweeper->RunAsync();
class Sweeper : public rt::Object {
  RT_OBJECT(Sweeper)

  // What a step does: any function without arguments. Null ones are ignored.
  struct Step {
    template <class F>
      requires std::is_invocable_v<F&>
    Step(F function) {
      if constexpr (std::is_same_v<std::invoke_result_t<F&>, rt::Task<>>)
        taskFunc = std::move(function);
      else
        action = std::move(function);
    }
    rt::Action<> action;
    rt::Delegate<rt::Task<>()> taskFunc;
  };
  // In place of the phase's earlier step of that name, at the end of the phase.
  void Add(const std::string& name, Step step, Phase phase, int priority);
  void Front(const char* name, Step step, int priority = -1) { Add(name, std::move(step), Phase::Front, priority); }
  void Middle(const char* name, Step step, int priority = -1) { Add(name, std::move(step), Phase::Middle, priority); }
  void Back(const char* name, Step step, int priority = -1) { Add(name, std::move(step), Phase::Back, priority); }
  void Final(const char* name, Step step, int priority = -1) { Add(name, std::move(step), Phase::Final, priority); }

  // Steps may add others meanwhile: they run if their phase has not begun. Nothing is left in the end.
  rt::Task<> RunAsync();
  // These give the milliseconds that the steps took.
  rt::Task<int64_t> RunStageAsync(Phase phase);
  rt::Task<int64_t> RunStageAsync(Phase phase, std::vector<SweeperInfo> sweepers);

 private:
  std::map<Phase, std::vector<SweeperInfo>> m_Sweepers;
};

}  // namespace Tovu::E3D::Sweepers
