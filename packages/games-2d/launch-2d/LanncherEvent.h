#pragma once
#include <optional>

#include "engine/tasks/Task.h"

namespace Kestrum::E2d::Launcher {

// Who answers the host's actions for 2D games. The launcher calls them, and waits until they are done. Main thread
// only.
//
//   LanncherEvent::AddHandler("CommonAction", "LoadGame", {this, &Helper::LoadGameAsync});
class LanncherEvent {
 public:
  // Gets the host's message as JSON.
  using Handler = rt::Delegate<rt::Task<>(std::string message)>;
  // A handler without an action takes all that come to it.
  using ActionName = std::optional<std::string>;

  // Returns false without a handler, and when the action has one.
  static bool AddHandler(const std::string& actionType, const ActionName& action, Handler handler);
  static bool RemoveHandler(const std::string& actionType, const ActionName& action);
  static void ClearHandlers(const std::string& actionType);
  static void Clear();

  // Runs the first handler that takes the action. Gives false when there is none or it fails, which is logged.
  static rt::Task<bool> TryTrigger(std::string actionType, std::string action, std::string message);
};

}  // namespace Kestrum::E2d::Launcher
