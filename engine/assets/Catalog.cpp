#include "engine/assets/Catalog.h"

#include "engine/assets/CatalogContent.h"
#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/text/Json.h"

namespace rt {

RT_CLASS(CatalogContent::Bundle, RT_FIELD(name), RT_FIELD(path), RT_FIELD(crc), RT_FIELD(dependencies));
RT_CLASS(CatalogContent::Asset, RT_FIELD(name), RT_FIELD(types), RT_FIELD(bundle), RT_FIELD(nameInBundle));
RT_CLASS(CatalogContent::Label, RT_FIELD(name), RT_FIELD(assets));
RT_CLASS(CatalogContent::File, RT_FIELD(name), RT_FIELD(path));
RT_CLASS(CatalogContent, RT_FIELD(format), RT_FIELD(appId), RT_FIELD(id), RT_FIELD(languages), RT_FIELD(binary),
         RT_FIELD(bundles), RT_FIELD(assets), RT_FIELD(files), RT_FIELD(labels));
RT_CLASS(AssetLocation);
RT_CLASS(Catalog);

bool AssetLocation::Provides(const Type& type) const {
  return std::ranges::any_of(_resourceTypes, [&](const std::string& name) {
    const Type* own = Type::Find(name);
    return own && own->IsSubclassOf(type);
  });
}

Ref<Catalog> Catalog::Parse(std::string_view text, const std::string& path) {
  try {
    return New<Catalog>(FromJson<CatalogContent>(text), path);
  } catch (const std::exception& error) {
    throw InvalidDataException(path + " is no sound catalog: " + error.what(), std::current_exception());
  }
}

Catalog::Catalog(const CatalogContent& content, std::string path)
    : _appId(content.appId),
      _locatorId(content.id),
      _languages(content.languages),
      _isBinary(content.binary),
      _path(std::move(path)) {
  if (content.format != CatalogContent::kFormat) throw InvalidDataException("it has no format that is known here");
  if (_appId.empty() || _locatorId.empty()) throw InvalidDataException("it does not say whose it is");

  for (const CatalogContent::Bundle& bundle : content.bundles) {
    if (!bundle.name.ends_with(".bundle")) throw InvalidDataException("'" + bundle.name + "' is no bundle's name");
    Add(New<AssetLocation>(_appId, bundle.name, bundle.path, AssetLocation::kBundle,
                           std::vector<std::string>{"rt.AssetBundle"}, std::vector<Ref<AssetLocation>>(), bundle.crc));
  }
  auto findBundle = [&](const std::string& name) -> const Ref<AssetLocation>& {
    auto found = _locations.find(name);
    if (found == _locations.end()) throw InvalidDataException("it lacks the bundle '" + name + "'");
    return found->second;
  };
  // What the assets of each bundle need.
  std::unordered_map<std::string_view, std::vector<Ref<AssetLocation>>> needs;
  for (const CatalogContent::Bundle& bundle : content.bundles) {
    std::vector<Ref<AssetLocation>>& list = needs[bundle.name];
    for (const std::string& name : bundle.dependencies) list.push_back(findBundle(name));
    list.push_back(findBundle(bundle.name));
  }
  for (const CatalogContent::Asset& asset : content.assets) {
    auto found = needs.find(asset.bundle);
    if (found == needs.end()) throw InvalidDataException("it lacks the bundle '" + asset.bundle + "'");
    const std::string& inBundle = asset.nameInBundle.empty() ? asset.name : asset.nameInBundle;
    Add(New<AssetLocation>(_appId, asset.name, inBundle, AssetLocation::kAsset, asset.types, found->second));
  }
  for (const CatalogContent::File& file : content.files) {
    Add(New<AssetLocation>(_appId, file.name, file.path, AssetLocation::kFile, std::vector<std::string>()));
  }
  for (const CatalogContent::Label& label : content.labels) {
    for (const std::string& address : label.assets) {
      if (!_labelled[label.name].emplace_back(Find(address)))
        throw InvalidDataException("it lacks the labelled asset '" + address + "'");
    }
  }
}

void Catalog::Add(const Ref<AssetLocation>& location) {
  if (!_locations.insert(location->GetName(), location)) {
    throw InvalidDataException("'" + location->GetName() + "' is there twice");
  }
}

Ref<AssetLocation> Catalog::Find(const std::string& address, const Type* type) const {
  auto found = _locations.find(address);
  if (found == _locations.end() || (type && !found->second->Provides(*type))) return nullptr;
  return found->second;
}

std::vector<Ref<AssetLocation>> Catalog::FindLabelled(const std::string& label) const {
  auto found = _labelled.find(label);
  return found == _labelled.end() ? std::vector<Ref<AssetLocation>>() : found->second;
}

}  // namespace rt
