#include "engine/assets/AssetBundleManifest.h"

#include "engine/core/Describe.h"

RT_CLASS(rt::AssetBundleManifest::Bundle, RT_FIELD(name), RT_FIELD(dependencies));
RT_CLASS(rt::AssetBundleManifest, RT_BASES(rt::DataAsset), RT_FIELD(bundles));

namespace rt {

std::vector<std::string> AssetBundleManifest::GetAllAssetBundles() const {
  std::vector<std::string> names;
  for (const Bundle& bundle : bundles) names.push_back(bundle.name);
  return names;
}

std::vector<std::string> AssetBundleManifest::GetAllDependencies(std::string_view name) const {
  auto found = std::ranges::find(bundles, name, &Bundle::name);
  return found == bundles.end() ? std::vector<std::string>() : found->dependencies;
}

}  // namespace rt
