#pragma once
#include "engine/core/Enum.h"
#include "engine/tasks/TaskSource.h"

namespace Kestrum::Nimbo::AppStarter {

// How far the framework's start has come, for all who wait for it.
class AppStartupSystem {
 public:
  enum class StateValue : int32_t { NotStarted, Starting, Started };
  RT_NESTED_ENUM(StateValue, NotStarted, Starting, Started)

  static inline StateValue State = StateValue::NotStarted;
  static bool IsPlaying() { return State != StateValue::NotStarted; }
  static void Reset() { State = StateValue::NotStarted; }
};

// The same for the clean-up of the app.
class AppCleanerSystem {
 public:
  enum class Status : int32_t { Unknown, Begining, Ended };
  RT_NESTED_ENUM(Status, Unknown, Begining, Ended)

  static inline Status State = Status::Unknown;
  // Ends with true when the clean-up does; absent before the first one.
  static inline rt::TaskSource<bool> CompletionSource = nullptr;
};

}  // namespace Kestrum::Nimbo::AppStarter
