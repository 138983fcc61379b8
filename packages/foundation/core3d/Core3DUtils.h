#pragma once
#include <string>

namespace Kestrum::Zaziv::Core3D {

class Core3DUtils {
 public:
  // Known after Initialize.
  static inline std::string TemporaryCachePath;
  static inline std::string PersistentDataPath;
  // A game sets it to false while the host must not end it; it is true again for the next one.
  static inline bool CanQuitGame = true;

  static void Initialize();
  // "android", "ios" or "windows": how content for each is told apart.
  static std::string GetPlatformName();
};

}  // namespace Kestrum::Zaziv::Core3D
