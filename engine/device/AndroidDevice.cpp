#include "engine/device/AndroidDevice.h"

#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"

namespace rt {

AndroidDevice& AndroidDevice::Get() {
  static AndroidDevice device;
  return device;
}

void AndroidDevice::RequestPermissions(std::vector<std::string> permissions, int code) {
  for (const std::string& permission : permissions)
    if (!deniedPermissions.contains(permission)) grantedPermissions.insert(permission);
  requests.push_back({std::move(permissions), code});
}

void AndroidDevice::StartActivity(const std::string& action, std::optional<int> code) {
  if (missingActivities.contains(action)) throw NotSupportedException("No activity found to handle " + action);
  starts.push_back({action, code});
}

static const StateReset reset(Until::ProcessEnds, [] { AndroidDevice::Get() = {}; });

}  // namespace rt
