#include "sub-apps/asset-toolkit/AssetBundleManager.h"

#include "engine/assets/AssetBundleManifest.h"
#include "engine/core/StateReset.h"
#include "engine/core/TakeOut.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/sub-app-system/registry/SubAppManagementData.h"

namespace Kestrum::Nimbo::AssetToolkit {

using rt::AssetBundle;
using rt::Ref;

namespace {

// What one app has loaded.
struct State {
  Ref<SubAppSys::SubAppManagementData> data;
  Ref<AssetBundle> manifestBundle;
  Ref<rt::AssetBundleManifest> manifest;
  rt::OrderedMap<std::string, Ref<AssetBundle>> bundles;
};
// A load keeps the one that it began with, and leaves nothing behind when that is no longer this one.
std::shared_ptr<State> current;

rt::Task<Ref<AssetBundle>> LoadBundle(std::shared_ptr<State> state, std::string name) {
  if (state->bundles.contains(name)) co_return state->bundles[name];
  std::optional<std::string> path = co_await state->data->GetBetterPerfFilePathAsync(name);
  if (!path) co_return nullptr;
  Ref<rt::BundleRequest> opening = AssetBundle::LoadAsync(*path);
  co_await opening;
  Ref<AssetBundle> bundle = opening->GetAssetBundle();
  if (!bundle) co_return nullptr;
  // Somebody else may have been quicker. Only what is in the table is ever unloaded.
  if (state != current || !state->bundles.insert(name, bundle)) bundle->Unload(true);
  co_return state == current ? state->bundles[name] : nullptr;
}

}  // namespace

rt::Task<> AssetBundleManager::Init(Ref<SubAppSys::SubAppManagementData> data) {
  if (!current) current = std::make_shared<State>();
  const std::shared_ptr<State> state = current;
  state->data = data;
  std::optional<std::string> path = co_await data->GetBetterPerfFilePathAsync(kManifestName);
  if (!path || path->empty()) {
    ZQV::Log::Info("[3D] Failed to load AssetBundle0! The bundle file path is empty.");
    co_return;
  }
  Ref<rt::BundleRequest> opening = AssetBundle::LoadAsync(*path);
  co_await opening;
  const Ref<AssetBundle> bundle = opening->GetAssetBundle();
  if (!bundle) {
    ZQV::Log::Info("[3D] Failed to load AssetBundle1! The bundle is null.");
    co_return;
  }
  if (state != current) co_return bundle->Unload(true);
  state->manifestBundle = bundle;
  Ref<rt::AssetRequest> reading = bundle->LoadAssetAsync<rt::AssetBundleManifest>("AssetBundleManifest");
  co_await reading;
  if (auto manifest = rt::Cast<rt::AssetBundleManifest>(reading->GetAsset())) state->manifest = manifest;
}

rt::Task<Ref<AssetBundle>> AssetBundleManager::LoadAssetBundleAsync(std::string groupName) {
  if (!current) return rt::Task<Ref<AssetBundle>>::FromResult(nullptr);
  return LoadBundle(current, std::move(groupName));
}

rt::Task<Ref<rt::EngineObject>> AssetBundleManager::LoadAssetAsync(const rt::Type* type, std::string bundleName,
                                                                   std::string groupName) {
  const std::shared_ptr<State> state = current;
  if (!state || !state->manifest) throw rt::InvalidOperationException("Please Init First!");
  if (bundleName.empty() || groupName.empty()) co_return nullptr;
  const std::vector<std::string> dependencies = state->manifest->GetAllDependencies(groupName);
  for (const std::string& dependency : dependencies) {
    ZQV::Log::Info("load Dependencies: " + dependency);
    co_await LoadBundle(state, dependency);
  }
  Ref<AssetBundle> bundle = co_await LoadBundle(state, groupName);
  co_return bundle ? bundle->LoadAsset(bundleName, *type) : nullptr;
}

void AssetBundleManager::Unload(const std::string& groupName, bool unloadAllLoadedObjects) {
  if (!current) return;
  if (const Ref<AssetBundle> bundle = rt::TakeOutKey(current->bundles, groupName))
    bundle->Unload(unloadAllLoadedObjects);
}

void AssetBundleManager::Cleanup() {
  const std::shared_ptr<State> old = std::exchange(current, nullptr);
  if (!old) return;
  if (old->manifestBundle) old->manifestBundle->Unload(false);
  for (const auto& [name, bundle] : std::exchange(old->bundles, {})) bundle->Unload(true);
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &AssetBundleManager::Cleanup);

}  // namespace Kestrum::Nimbo::AssetToolkit
