#pragma once
#include "engine/tasks/Task.h"

namespace App::Main {

// Returns the whole 3D app to its state before the start-up, so that the next game starts as in a fresh process.
class AppCleaner {
 public:
  // Once for each start-up.
  static rt::Task<> StartAsync();
};

}  // namespace App::Main
