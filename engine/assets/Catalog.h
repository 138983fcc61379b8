#pragma once
#include "engine/assets/AssetLocation.h"
#include "engine/core/OrderedMap.h"

namespace rt {

struct CatalogContent;

// What can be found by address: the assets, scenes and files of an app, or of a part of one. Assets::AddCatalog makes
// it count.
class Catalog : public Object {
  RT_OBJECT(Catalog)
  // From JSON. InvalidDataException, naming the path, for what is no sound catalog. Bundles are looked for in the
  // folder of the app's first catalog, unless the app finds them itself.
  static Ref<Catalog> Parse(std::string_view text, const std::string& path);
  Catalog(const CatalogContent& content, std::string path);

  const std::string& GetAppId() const { return _appId; }
  // "main" for an app's first catalog.
  const std::string& GetLocatorId() const { return _locatorId; }
  const std::vector<std::string>& GetLanguages() const { return _languages; }
  // Its languages have catalogs of their own.
  bool IsBinary() const { return _isBinary; }
  const std::string& GetPath() const { return _path; }

  // By address; in front of all others the bundles, by names that end in ".bundle".
  const OrderedMap<std::string, Ref<AssetLocation>>& GetLocations() const { return _locations; }
  // Returns the location at the address, or none when the address is unknown or does not provide the given type.
  Ref<AssetLocation> Find(const std::string& address, const Type* type = nullptr) const;
  std::vector<Ref<AssetLocation>> FindLabelled(const std::string& label) const;

 private:
  void Add(const Ref<AssetLocation>& location);
  std::string _appId, _locatorId;
  std::vector<std::string> _languages;
  bool _isBinary;
  std::string _path;
  OrderedMap<std::string, Ref<AssetLocation>> _locations;
  std::unordered_map<std::string, std::vector<Ref<AssetLocation>>> _labelled;
};

}  // namespace rt
