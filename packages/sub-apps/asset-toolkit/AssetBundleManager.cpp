#include "sub-apps/asset-toolkit/AssetBundleManager.h"

#include "engine/assets/AssetBundleManifest.h"
#include "engine/core/StateReset.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/sub-app-system/registry/SubAppManagementData.h"

namespace Kestrum::Nimbo::AssetToolkit {

using rt::AssetBundle;
using rt::Ref;

namespace {

Ref<AssetBundle> _assetBundle;
Ref<rt::AssetBundleManifest> _manifest;
rt::OrderedMap<std::string, Ref<AssetBundle>> _assetBundleMap;
bool _initialized = false;
int _cleanups = 0;  // what was asked for before one is not used after it
Ref<SubAppSys::SubAppManagementData> _data;

}  // namespace

rt::Task<> AssetBundleManager::Init(Ref<SubAppSys::SubAppManagementData> data) {
  _data = data;
  std::optional<std::string> path = co_await data->GetBetterPerfFilePathAsync(kManifestName);
  if (!path || path->empty()) {
    ZQV::Log::Info("[3D] Failed to load AssetBundle0! The bundle file path is empty.");
    co_return;
  }
  Ref<rt::BundleRequest> opening = AssetBundle::LoadAsync(*path);
  co_await opening;
  _assetBundle = opening->GetAssetBundle();
  if (!_assetBundle) {
    ZQV::Log::Info("[3D] Failed to load AssetBundle1! The bundle is null.");
    co_return;
  }
  Ref<rt::AssetRequest> reading = _assetBundle->LoadAssetAsync<rt::AssetBundleManifest>("AssetBundleManifest");
  co_await reading;
  auto manifest = rt::Cast<rt::AssetBundleManifest>(reading->GetAsset());
  if (!manifest) co_return;
  _manifest = manifest;
  _initialized = true;
}

rt::Task<Ref<AssetBundle>> AssetBundleManager::LoadAssetBundleAsync(std::string groupName) {
  if (_assetBundleMap.contains(groupName)) co_return _assetBundleMap[groupName];
  const int cleanups = _cleanups;
  std::optional<std::string> path = co_await _data->GetBetterPerfFilePathAsync(groupName);
  if (!path) co_return nullptr;
  Ref<rt::BundleRequest> opening = AssetBundle::LoadAsync(*path);
  co_await opening;
  Ref<AssetBundle> bundle = opening->GetAssetBundle();
  if (bundle && cleanups != _cleanups) bundle->Unload(true);
  if (!bundle || cleanups != _cleanups) co_return nullptr;
  // Somebody else may have been quicker. Only what is in the table is ever unloaded.
  if (!_assetBundleMap.insert(groupName, bundle)) bundle->Unload(true);
  co_return _assetBundleMap[groupName];
}

rt::Task<Ref<rt::EngineObject>> AssetBundleManager::LoadAssetAsync(const rt::Type* type, std::string bundleName,
                                                                   std::string groupName) {
  if (!_initialized) throw rt::InvalidOperationException("Please Init First!");
  if (bundleName.empty() || groupName.empty() || !_assetBundle || !_manifest) co_return nullptr;
  const std::vector<std::string> dependencies = _manifest->GetAllDependencies(groupName);
  for (const std::string& dependency : dependencies) {
    ZQV::Log::Info("load Dependencies: " + dependency);
    co_await LoadAssetBundleAsync(dependency);
  }
  Ref<AssetBundle> bundle = co_await LoadAssetBundleAsync(groupName);
  co_return bundle ? bundle->LoadAsset(bundleName, *type) : nullptr;
}

void AssetBundleManager::Unload(const std::string& groupName, bool unloadAllLoadedObjects) {
  auto found = _assetBundleMap.find(groupName);
  if (found == _assetBundleMap.end()) return;
  Ref<AssetBundle> bundle = found->second;
  _assetBundleMap.erase(found);
  bundle->Unload(unloadAllLoadedObjects);
}

void AssetBundleManager::Cleanup() {
  _initialized = false;
  ++_cleanups;
  if (_assetBundle) _assetBundle->Unload(false);
  _assetBundle = nullptr;
  _manifest = nullptr;
  for (const auto& [name, bundle] : std::exchange(_assetBundleMap, {})) bundle->Unload(true);
}

static const rt::StateReset reset(&AssetBundleManager::Cleanup, rt::Until::ProcessEnds);

}  // namespace Kestrum::Nimbo::AssetToolkit
