#pragma once
#include <span>

#include "engine/core/Type.h"

namespace rt {

// Where an asset, a scene, a bundle or a plain file is to be found. Catalogs give them out; they can also be made by
// hand, for instance a bundle with others as its dependencies.
class AssetLocation : public Object {
  RT_OBJECT(AssetLocation)
  // What a provider's id says of the internal id.
  static constexpr const char* kAsset = "asset";    // its name in the bundle that is the last dependency
  static constexpr const char* kBundle = "bundle";  // the bundle's path; beginning with "/" in the app's own folders
  static constexpr const char* kFile = "file";      // the same for a file that is read directly

  AssetLocation(std::string appId, std::string name, std::string internalId, std::string providerId,
                std::vector<std::string> resourceTypes, std::vector<Ref<AssetLocation>> dependencies = {},
                uint32_t crc = 0)
      : _appId(std::move(appId)),
        _name(std::move(name)),
        _internalId(std::move(internalId)),
        _providerId(std::move(providerId)),
        _resourceTypes(std::move(resourceTypes)),
        _dependencies(std::move(dependencies)),
        _crc(crc) {}

  const std::string& GetAppId() const { return _appId; }
  // The address that finds it, or the bundle's name.
  const std::string& GetName() const { return _name; }
  const std::string& GetInternalId() const { return _internalId; }
  const std::string& GetProviderId() const { return _providerId; }
  // The full names of classes: "rt.Texture2D". A scene is an "rt.Scene".
  const std::vector<std::string>& GetResourceTypes() const { return _resourceTypes; }
  // The bundles that it needs, in the order of loading; an asset's own is the last.
  const std::vector<Ref<AssetLocation>>& GetDependencies() const { return _dependencies; }
  // A bundle's checksum, 0 where nobody knows it.
  uint32_t GetCrc() const { return _crc; }

  // Whether there is such an asset here: of that class, or of one derived from it.
  bool Provides(const Type& type) const;
  template <class T>
  bool Provides() const {
    return Provides(T::StaticType());
  }

 private:
  std::string _appId, _name, _internalId, _providerId;
  std::vector<std::string> _resourceTypes;
  std::vector<Ref<AssetLocation>> _dependencies;
  uint32_t _crc;
};

}  // namespace rt
