#include "services-2d/assets/AssertManager.h"

#include "engine/assets/Assets.h"
#include "engine/assets/TextAsset.h"
#include "engine/audio/AudioClip.h"
#include "engine/core/text/Text.h"
#include "engine/graphics/Sprite.h"
#include "engine/lua/LuaExport.h"
#include "engine/scene/Scene.h"
#include "engine/scene/SceneObject.h"
#include "engine/video/VideoClip.h"
#include "services-2d/assets/AddressableConfig.h"
#include "services-2d/assets/AddressablesIdTransformer.h"
#include "services-2d/assets/AssertLoader.h"
#include "services-2d/assets/internal/SceneNames.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::Modules::Addressable {

RT_CLASS(AddressableAsset);
RT_CLASS(AssertManager, RT_FIELD(Name), RT_METHOD(UnloadCatalogIdAssets), RT_METHOD(UnloadFollowSceneAssets),
         RT_METHOD(UnloadManualAssets), RT_METHOD(UnloadAllAsset), RT_METHOD(UnLoadAssets),
         RT_CALL(UnLoadAssets, Self::Keys), RT_METHOD(UnLoadAsset), RT_CALL(UnLoadAsset, std::string),
         RT_METHOD(LoadAssetByNumAsync), RT_CALL(LoadAssetByNumAsync, std::string, rt::TypeRef),
         RT_CALL(LoadAssetByNumAsync, std::string, rt::TypeRef, std::string), RT_METHOD(LoadAssetByNum),
         RT_CALL(LoadAssetByNum, std::string, rt::TypeRef),
         RT_CALL(LoadAssetByNum, std::string, rt::TypeRef, std::string));

}  // namespace Kestrum::Modules::Addressable
RT_LUA_ENUM(Kestrum::Modules::Addressable::LoadType);
RT_LUA(Kestrum::Modules::Addressable::AssertManager);

namespace Kestrum::Modules::Addressable {

using Handle = AssertManager::Handle;
using Entry = rt::Ref<AddressableAsset>;

namespace {

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<AssertManager>(); }

std::string TableKey(const std::string& key, const std::string& appId) {
  return appId.empty() ? key : key + "_" + appId;
}

const rt::Type& ChooseType(rt::TypeRef wanted) {
  for (const rt::Type* type :
       {&rt::Sprite::StaticType(), &rt::Texture2D::StaticType(), &rt::TextAsset::StaticType(),
        &rt::SceneObject::StaticType(), &rt::AudioClip::StaticType(), &rt::VideoClip::StaticType()}) {
    if (type == wanted.Get()) return *type;
  }
  return rt::EngineObject::StaticType();
}

}  // namespace

void WarnOfEarlyLoad(const std::string& key) {
  Logger()->Warn("Addressable LoadAssets on awake before scene loaded :" + key);
}

void AddressableAsset::Release() {
  if (!handle->IsValid()) return;
  handle->Release();
  isReleased = true;
  abName.clear();
}

Handle AssertManager::FindKnown(const std::string& address, const std::optional<std::string>& moduleId) {
  Handle known;
  if (!TryLoadFromCache(address, known)) return nullptr;
  if (!moduleId || _assetsHandleCache.at(address)->ModuleId == moduleId) return known;
  UnLoadAsset(address);
  return nullptr;
}

Handle AssertManager::LoadAs(const rt::Type& type, const std::string& key, const std::string& appId,
                             LoadType loadType) {
  const auto location = FindLocation(type, key, appId);
  const auto moduleId = location ? ExtractCatalogId(location) : std::nullopt;
  if (const Handle known = FindKnown(TableKey(key, appId), moduleId)) {
    try {
      known->CheckAssetType(type);
      return known;
    } catch (const rt::InvalidCastException&) {
      UnLoadAsset(key, appId);
      Logger()->DebugFormat("类型转换错误 {0} Exception: {1}", key, rt::ToText(std::current_exception()));
    }
  }
  if (AssertLoader::IsNotAwaked) WarnOfEarlyLoad(key);
  Handle handle = location ? rt::Assets::LoadAsync(location, type) : rt::AssetsByKey::LoadAsync(key, appId, type);
  AddAsset(TableKey(key, appId), handle, loadType, location ? moduleId : AssertLoader::GLOBAL_NAME);
  return handle;
}

Handle AssertManager::LoadAssetAsync(const std::string& key, rt::TypeRef assetType, const std::string& appId,
                                     LoadType loadType) {
  return LoadAs(ChooseType(assetType), key, appId, loadType);
}

Handle AssertManager::LoadAssetByNumAsync(const std::string& key, rt::TypeRef assetType, const std::string& appId,
                                          int loadType) {
  return LoadAssetAsync(key, assetType, appId, LoadType(loadType));
}

rt::Ref<rt::EngineObject> AssertManager::LoadAssetByNum(const std::string& key, rt::TypeRef assetType,
                                                        const std::string& appId, int loadType) {
  Handle handle = LoadAssetByNumAsync(key, assetType, appId, loadType);
  handle->WaitForCompletion();
  return handle->GetResult<rt::EngineObject>();
}

Handle AssertManager::LoadAllAs(const rt::Type& type, const Keys& keys, EachAsset callback, rt::MergeMode mode,
                                LoadType loadType) {
  const std::string key = AssetBundleUtility::FormatKey(keys);
  if (AssertLoader::IsNotAwaked) WarnOfEarlyLoad(key);
  const auto locations = rt::AssetsByKey::FindAll(keys, mode, "");
  const auto catalogId = locations.empty() ? std::nullopt : ExtractCatalogId(locations[0]);
  if (const Handle known = FindKnown(key, catalogId)) return known;
  Handle handle = rt::AssetsByKey::LoadAllAsync(locations, type, std::move(callback));
  AddAsset(key, handle, loadType, catalogId.value_or(AssertLoader::GLOBAL_NAME));
  return handle;
}

Handle AssertManager::LoadAssetsAsync(const Keys& keys, EachAsset callback, rt::TypeRef assetType, rt::MergeMode mode,
                                      LoadType loadType) {
  return LoadAllAs(ChooseType(assetType), keys, std::move(callback), mode, loadType);
}

std::vector<rt::Ref<rt::EngineObject>> AssertManager::LoadAssets(const Keys& keys, EachAsset callback,
                                                                 rt::TypeRef assetType, rt::MergeMode mode,
                                                                 LoadType loadType) {
  Handle handle = LoadAssetsAsync(keys, std::move(callback), assetType, mode, loadType);
  handle->WaitForCompletion();
  if (auto list = handle->GetResult<rt::AssetList>()) return list->assets;
  // A list of one key shares its entry with a load of that key alone.
  if (auto asset = handle->GetResult<rt::EngineObject>()) return {asset};
  return {};
}

void AssertManager::AddAsset(const std::string& address, Handle handle, LoadType loadType,
                             std::optional<std::string> moduleId) {
  if (!handle) throw rt::ArgumentNullException("handle");
  auto entry = rt::New<AddressableAsset>(std::move(handle), address);
  entry->LoadType = loadType;
  entry->scenePath = AssertLoader::ActiveScenePath;
  entry->ModuleId = std::move(moduleId);
  _assetsHandleCache.insert(address, entry);
}

bool AssertManager::TryLoadFromCache(const std::string& key, Handle& handle) {
  auto found = _assetsHandleCache.find(key);
  if (found == _assetsHandleCache.end()) return false;
  const Entry entry = found->second;
  if (!entry->handle->IsValid() || entry->handle->GetStatus() == rt::AssetStatus::Failed) {
    _assetsHandleCache.erase(key);
    return false;
  }
  entry->scenePath = AssertLoader::ActiveScenePath;
  handle = entry->handle;
  return true;
}

bool AssertManager::TryLoadFromCache(const std::string& key, const std::string& appId, Handle& handle) {
  return TryLoadFromCache(TableKey(key, appId), handle);
}

rt::Ref<rt::AssetLocation> AssertManager::FindLocation(const rt::Type& type, const std::string& key,
                                                       const std::string& appId) {
  const auto all = rt::AssetsByKey::FindAll(key, appId);
  auto exact = std::find_if(all.rbegin(), all.rend(), [&](const auto& location) {
    return std::ranges::count(location->GetResourceTypes(), type.GetFullName()) > 0;
  });
  return exact != all.rend() ? *exact : rt::Assets::Find(key, appId, &type);
}

std::optional<std::string> AssertManager::ExtractCatalogId(const rt::Ref<rt::AssetLocation>& location) {
  // The engine lists the bundle that holds the asset last, after those that it needs.
  const auto& bundles = location->GetDependencies();
  return bundles.empty() ? std::nullopt : FindModuleId(bundles.back()->GetInternalId());
}

void AssertManager::UnLoadAsset(const std::string& address, const std::string& appId) {
  auto found = _assetsHandleCache.find(TableKey(address, appId));
  if (found == _assetsHandleCache.end()) return;
  const Entry entry = found->second;
  _assetsHandleCache.erase(found);
  entry->Release();
}

void AssertManager::UnLoadAssets(const Keys& addresses, const std::string& appId) {
  for (const std::string& address : addresses) UnLoadAsset(address, appId);
}

void AssertManager::UnloadAllAsset() {
  Logger()->Debug("卸载资源 UnloadAllAsset");
  for (const auto& [key, entry] : std::exchange(_assetsHandleCache, {})) entry->Release();
}

void AssertManager::UnloadFollowSceneAssets() {
  Logger()->Debug("卸载资源 UnloadFollowSceneAssets");
  auto isLeftBehind = [](const Entry& entry) {
    return entry->LoadType == LoadType::Follow &&
           !rt::EqualsIgnoringCase(entry->scenePath, AssertLoader::ActiveScenePath);
  };
  UnloadAssets(isLeftBehind, "UnloadFollowSceneAssets");
}

void AssertManager::UnloadManualAssets() {
  Logger()->Debug("卸载资源 UnloadManualAssets");
  UnloadAssets([](const Entry& entry) { return entry->LoadType == LoadType::Manual; }, "UnloadManualAssets");
}

void AssertManager::UnloadCatalogIdAssets(const std::string& catalogId) {
  auto isOfCatalog = [catalogId](const Entry& entry) {
    return entry->LoadType == LoadType::Follow && entry->ModuleId == catalogId;
  };
  UnloadAssets(isOfCatalog, "UnloadCatalogIdAssets");
}

void AssertManager::UnloadAssets(Condition condition, const std::string& logTag) {
  UnloadAssetsByKeyList(GetAssetsToUnload(std::move(condition), logTag));
}

AssertManager::Keys AssertManager::GetAssetsToUnload(Condition condition, const std::string& /*logTag*/) {
  Keys keys;
  const auto entries = _assetsHandleCache;
  for (const auto& [key, entry] : entries) {
    if (condition(entry)) keys.push_back(key);
  }
  return keys;
}

void AssertManager::UnloadAssetsByKeyList(const Keys& keys) {
  for (const std::string& key : keys) {
    auto found = _assetsHandleCache.find(key);
    if (found == _assetsHandleCache.end() || !found->second->handle->IsDone()) continue;
    Logger()->Debug("卸载资源 UnloadAssetsByKeyList: " + key);
    UnLoadAsset(key);
  }
}

void AssertManager::OnActiveSceneChanged(const rt::Ref<rt::Scene>& oldScene, const rt::Ref<rt::Scene>& newScene) {
  Logger()->Debug("OnActiveSceneChanged " + NameOf(oldScene) + "   newScene: " + NameOf(newScene));
  AssertLoader::ActiveScenePath = PathOf(newScene);
  for (const auto& [key, entry] : _assetsHandleCache) {
    if (entry->LoadType == LoadType::Follow && rt::EqualsIgnoringCase(entry->scenePath, AssertLoader::DefaultScenePath))
      entry->scenePath = AssertLoader::ActiveScenePath;
  }
}

}  // namespace Kestrum::Modules::Addressable
