/*
 * Describes the manifest's fields to the engine and looks up a bundle's dependencies by a linear
 * search for the first record of that name.
 */
#include "engine/assets/AssetBundleManifest.h"

#include "engine/core/Describe.h"

namespace rt {

RT_CLASS(AssetBundleManifest::Bundle, RT_FIELD(name), RT_FIELD(dependencies));
RT_CLASS(AssetBundleManifest, RT_BASES(DataAsset), RT_FIELD(bundles));

std::vector<std::string> AssetBundleManifest::GetAllDependencies(std::string_view name) const {
  auto found = std::ranges::find(bundles, name, &Bundle::name);
  return found == bundles.end() ? std::vector<std::string>() : found->dependencies;
}

}  // namespace rt
