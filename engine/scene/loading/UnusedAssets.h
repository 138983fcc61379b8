#pragma once
#include "engine/core/EngineObject.h"
#include "engine/core/Event.h"
#include "engine/tasks/AsyncOperation.h"

namespace rt {

// An asset lives as long as somebody refers to it, caches included. This asks the caches to let go of what only they
// hold.
class UnusedAssets {
 public:
  // In the next frame; several calls until then are one.
  static Ref<AsyncOperation> ReleaseAsync();
  // Whoever keeps assets for later use listens.
  static Event<> Releasing;
  // Gives these references up. Assets that nothing but each other refers to go as well.
  static void LetGo(std::vector<Ref<EngineObject>> assets);
};

}  // namespace rt
