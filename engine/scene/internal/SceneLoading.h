#pragma once
#include "engine/scene/loading/SceneOperation.h"

namespace rt {

// The loads and unloads that are under way, one after the other.
class SceneLoading {
 public:
  static void Add(const Ref<SceneOperation>& operation);
  // Loads and activates everything that was added before this one, allowed or not, then this one as far as it is
  // allowed. What is added meanwhile comes later.
  static void FinishUpTo(const Ref<SceneOperation>& last);
  // The same for one that was not added.
  static void FinishNow(const Ref<SceneOperation>& operation);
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
  static bool IsAdded(const SceneOperation& operation);
  // Loads it or, when it is loaded, activates it.
  static void GoOn(const Ref<SceneOperation>& operation);
  static void Load(SceneOperation& operation);
  static void Activate(SceneOperation& operation);
  static void DestroyRoots(SceneOperation& operation);
};

}  // namespace rt
