#pragma once
#include "engine/core/Delegate.h"

namespace Kestrum::Modules {

// Lets a program that tests the app from outside give orders to the running 2D game, whose scripts take them as
// ks.Cheat.onCommandReceived(group, button, argument).
class Automation {
 public:
  // Takes an order's group, button and argument.
  using OnAutomationCommandReceivedDelegate = rt::Action<const std::string&, const std::string&, const std::string&>;

  // Starts the agent in an app that was packed for such tests.
  static void Startup();
  // With `force` a new agent takes the place of one that is there.
  static void Initialize(bool force);
  // Nothing happens while no game runs that takes orders.
  static void OnCommandReceived(const std::string& groupName, const std::string& buttonName, const std::string& arg);
  // Ends the agent, so that the orders reach that of the next game.
  static void ClearEverything();
};

}  // namespace Kestrum::Modules
