#pragma once
#include <cstdint>
#include <string>

namespace Kestrum::Zaziv::Core3D {

// The running sub-app and what it runs on.
class SubAppInfo {
 public:
  static inline std::string CurrentSubAppId;  // "null" when none runs any more
  static inline std::string CurrentSubAppVersion;
  static inline std::string Language;

  // The country that the host's configuration names.
  static std::string GetRegion();
  // Asked of the host every 5 seconds at most. 2147483647 when it gives no number.
  static int32_t GetFreeMemoryMB();
  static void ClearEverything();
};

}  // namespace Kestrum::Zaziv::Core3D
