#pragma once
#include "engine/core/EngineObject.h"

namespace rt {

class AssetBundle;

// What ships with the app itself, by path and without the file's ending:
//
//   auto list = rt::Resources::Load<rt::TextAsset>("Perf/Whitelist");
//
// The files lie in the folder "resources" of the app's package, and while the app is being built in the folder of that
// name of each package of code.
class Resources {
 public:
  // It keeps them apart from the bundles of apps: what those refer to is found here too, but not the other way.
  static constexpr const char* kAppId = "resources";

  // Loads the asset at the path. Returns none when the asset is missing or damaged.
  template <class T>
  static Ref<T> Load(std::string_view path) {
    return Cast<T>(Load(path, T::StaticType()));
  }
  static Ref<EngineObject> Load(std::string_view path, const Type& type);
  // Looks there first from now on. A path, or "jar:file://…!/assets/…".
  static void AddFolder(const std::string& address);
  // Destroys everything that was loaded. The folders are looked for afresh with the next call.
  static void Clear();
};

}  // namespace rt
