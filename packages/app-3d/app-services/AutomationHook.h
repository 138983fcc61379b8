#pragma once
#include <string>

namespace App::Main {

// Lets a program that tests the app from outside press the debug panel's buttons and set its values.
class AutomationHook {
 public:
  // Starts the agent in an app that was packed for such tests.
  static void Startup();
  // With `force` a new agent takes the place of one that is there.
  static void Initialize(bool force);
  static void OnCommandReceived(const std::string& groupName, const std::string& buttonName, const std::string& arg);
  static void ClearEverything();
};

}  // namespace App::Main
