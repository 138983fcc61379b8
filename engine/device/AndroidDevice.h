#pragma once
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "engine/core/Box.h"
#include "engine/core/OrderedMap.h"

namespace rt {

// Stands in for the app's Android activity: answers as it was told to, and records what was asked of it.
struct AndroidDevice {
  static AndroidDevice& Get();

  int sdkVersion = 33;
  // Data of the app's manifest: bools, ints, floats, texts. Absent: asking for it fails on this device.
  std::optional<OrderedMap<std::string, Box>> metaData = OrderedMap<std::string, Box>();
  std::set<std::string> grantedPermissions;
  std::set<std::string> deniedPermissions;     // refused when asked for; all others are granted then
  std::set<std::string> explainedPermissions;  // the system wants a reason shown first
  std::set<std::string> missingActivities;     // actions that no installed app takes

  struct Request {
    std::vector<std::string> permissions;
    int code = 0;
  };
  struct Start {
    std::string action;
    std::optional<int> code;  // given when a result is wanted
  };
  std::vector<Request> requests;
  std::vector<Start> starts;
  std::vector<std::string> scannedFiles;  // pictures that the gallery was told of
  int backPresses = 0;

  bool HasPermission(const std::string& permission) const { return grantedPermissions.contains(permission); }
  void RequestPermissions(std::vector<std::string> permissions, int code);
  bool ShouldExplainPermission(const std::string& permission) const {
    return explainedPermissions.contains(permission);
  }
  void ScanFile(std::string path) { scannedFiles.push_back(std::move(path)); }
  void PressBack() { ++backPresses; }
  // Throws for an action that nothing on the device takes.
  void StartActivity(const std::string& action, std::optional<int> code = {});
};

}  // namespace rt
