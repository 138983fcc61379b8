#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/core/Type.h"

namespace Kestrum::App {

// The build target, addresses, and the state of the network.
class AppUtil {
 public:
  RT_RECORD(AppUtil)
  static std::string GetBuildTargetName() { return "android"; }
  // Always throws: there is no such target.
  static std::string GetStandaloneTargetName();
  // Joins the parts with one "/" between them and none at the end. An empty base throws.
  static std::string UrlCombine(const std::string& baseUrl, const std::vector<std::string>& urls = {});

  // Returns Info::NetState, or the host's answer while that is empty.
  static std::string GetNetworkType();
  // A host that does not answer counts as connected.
  static bool IsNetEnabled() { return GetNetworkType() != "无网络"; }
  static bool IsWifiEnabled() { return GetNetworkType() == "WIFI"; }
  static bool IsMobileNet();
  // Asks the host anew, if a state is kept.
  static void FreshNetworkType();
};

class DeviceInfo {
 public:
  RT_RECORD(DeviceInfo)
  static void Init() {}
  static std::string GetPlatform() { return "android"; }
  // Returns none: models are not told apart on this platform.
  static std::optional<std::string> GetModel() { return {}; }
};

}  // namespace Kestrum::App
