#pragma once
#include <string>
#include <vector>

#include "engine/core/Object.h"

namespace Kestrum::Zaziv::Core3D {

// A sub-app's settings file.
struct AppSetting {
  RT_RECORD(AppSetting)
  static constexpr const char* FILE_NAME = "app.settings.json";
  static constexpr const char* OLD_NAME = "entries.json";                              // held the entries alone
  static constexpr const char* FILE_PATH = "Assets/Hotfix/~Config/app.settings.json";  // while it is being made

  struct Entry {
    RT_RECORD(Entry)
    std::string label;
    std::string resKey;
  };
  std::vector<Entry> entries;
  int layerCollisionMatrix = 0;  // nobody reads it
  std::vector<int> ignorePairs;  // layers that do not collide, each pair as first * 32 + second

  // Layers collide as this file says, whatever the sub-app before had set.
  void ApplyCollisionMatrix() const;
};

}  // namespace Kestrum::Zaziv::Core3D
