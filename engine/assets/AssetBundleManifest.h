#pragma once
#include "engine/scene/content/DataAsset.h"

namespace rt {

// Which bundles were made together, and what each needs. It is the asset "AssetBundleManifest" of the bundle
// "AssetBundles" that lies beside them.
class AssetBundleManifest : public DataAsset {
  RT_OBJECT(AssetBundleManifest)
  struct Bundle {
    RT_RECORD(Bundle)
    std::string name;
    std::vector<std::string> dependencies;  // all, in the order in which to load them
  };
  std::vector<Bundle> bundles;

  // Returns the names of the bundles that `bundle` needs. The list is empty for a bundle that the manifest lacks.
  std::vector<std::string> GetAllDependencies(std::string_view bundle) const;
};

}  // namespace rt
