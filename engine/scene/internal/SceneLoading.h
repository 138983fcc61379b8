#pragma once
#include "engine/scene/loading/SceneOperation.h"

namespace rt {

// The loads and unloads that are under way, one after the other.
class SceneLoading {
 public:
  static void Add(const Ref<SceneOperation>& operation);
  // Activates everything that was begun before, allowed or not, then this one.
  static void FinishNow(const Ref<SceneOperation>& operation);
  // The same for one that was added, as far as it is allowed.
  static void WaitFor(const Ref<SceneOperation>& operation);
  static void Cancel(const Ref<SceneOperation>& operation);
  static Ref<AsyncOperation> AddUnload(const Ref<Scene>& scene);
  // Logs the error and ends the operation with it.
  static void Fail(SceneOperation& operation, std::exception_ptr error);
  static void End(SceneOperation& operation, std::exception_ptr error);
  // Once a frame.
  static void Step();
  static void Clear();

 private:
  // Does what is due of the first one; false when nothing is.
  static bool StepFirst();
  static void Begin(SceneOperation& operation);
  static void Load(SceneOperation& operation);
  static void LoadNow(SceneOperation& operation);
  static void Activate(SceneOperation& operation);
};

}  // namespace rt
