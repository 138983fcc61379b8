#pragma once
#include <string>

namespace App::Main {

// What all of the 3D app shares.
class AppGlobal {
 public:
  // Whether the running sub-app is the one that the app was started for.
  static bool IsRootSubApp();
  // A sub-app may know better what a device can do: "perf-whitelist.json" in its folder names models. Throws for a
  // broken one.
  static void TryEvaluatePerf(const std::string& subAppId);
};

}  // namespace App::Main
