#include "sub-apps/asset-toolkit/AssetKit.h"

#include "engine/assets/Assets.h"
#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/TakeOut.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Delay.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/asset-toolkit/AssetKitTelemetry.h"

namespace Kestrum::Nimbo::AssetToolkit {

RT_CLASS(AssetKit, RT_BASES(IAssetKit));

using rt::Assets;
using rt::New;
using rt::Ref;

namespace {

Ref<ZQV::ILogger> logger;

template <class E>
std::exception_ptr MakeError(const std::string& message) {
  return std::make_exception_ptr(E(message));
}

bool IsLoaded(const Ref<rt::AssetHandle>& handle) {
  return handle->IsValid() && handle->GetStatus() == rt::AssetStatus::Succeeded;
}

}  // namespace

// A load on its way. Unless somebody keeps what it loads, the end of it releases that, however the end comes.
class AssetKit::AsyncRecord {
 public:
  AsyncRecord(AssetKit& kit, const Ref<rt::AssetHandle>& handle, const std::string& key, LoadType loadType)
      : _kit(kit), _asset(New<BundleAsset>(&kit, key, kit._appId)) {
    _asset->SetScene(rt::SceneManager::GetActiveScene());
    _asset->SetLoadType(loadType);
    _asset->SetHandle(handle);
    kit._loadingBundles.push_back(_asset);
  }
  ~AsyncRecord() {
    std::erase(_kit._loadingBundles, _asset);
    if (!_isKept) _asset->GetHandle()->Release();
  }
  AsyncRecord(const AsyncRecord&) = delete;
  void Keep() { _isKept = true; }

 private:
  AssetKit& _kit;
  Asset _asset;
  bool _isKept = false;
};

AssetKit::AssetKit(std::string name, std::string appId)
    : _name(std::move(name)), _appId(std::move(appId)), _languages(_appId) {
  if (!logger) logger = ZQV::Log::GetLogger("AssetKitetKit", ZQV::LogLevel::Error);
  // Not when another becomes the active one: a sub-scene stands before a scene that goes on.
  rt::SceneManager::SceneUnloaded.Add({rt::WeakRef(this), &AssetKit::UnloadFollowSceneAssets});
}

void AssetKit::ClearUp() {
  _destroyed = true;
  UnloadAll();
  rt::SceneManager::SceneUnloaded.Remove({rt::WeakRef(this), &AssetKit::UnloadFollowSceneAssets});
}

void AssetKit::ClearEverything() { logger = nullptr; }

void AssetKit::ThrowIfDestoryed() const {
  if (_destroyed) throw AssetKitDestoryedException(_name);
}

std::string AssetKit::GetKey(const std::string& address, const rt::Type& type, const std::string& appId) {
  std::string key = address + "-" + std::string(type.GetFullName());
  return appId.empty() ? key : appId + "-" + key;
}

Ref<rt::AssetLocation> AssetKit::FindLocation(const rt::Type& type, const std::string& name) const {
  Ref<rt::AssetLocation> location = Assets::Find(name, _appId, &type);
  return location ? location : Assets::Find(name, _appId);
}

AssetKit::Asset AssetKit::LoadAsset(const rt::Type* type, const std::string& abPath, LoadType loadType) {
  ThrowIfDestoryed();
  if (rt::IsBlank(abPath)) {
    LogError("[LoadAsset] Param assetName is null");
    return BundleAsset::Empty(this, "", _appId,
                              std::make_exception_ptr(rt::ArgumentNullException(std::string(type->GetFullName()))));
  }
  const Ref<rt::Scene> start = rt::SceneManager::GetActiveScene();
  std::exception_ptr lastError;
  for (const std::string& name : _languages.BuildAddressNames(abPath)) {
    const std::string key = GetKey(name, *type, _appId);
    if (Asset cached = LoadFromCache(key, loadType)) return cached;
    Ref<rt::AssetLocation> location = FindLocation(*type, name);
    if (!location) {
      lastError = LogForMissing("[LoadAsset] 无效的Key", name, "无效的Key: " + key);
      continue;
    }
    if (!location->Provides(*type)) {
      LogForLoadFailed("[LoadAsset] 不支持加载类型: " + std::string(type->GetFullName()), name);
      continue;
    }
    Ref<rt::AssetHandle> handle = Assets::LoadAsync(location, *type);
    handle->WaitForCompletion();
    if (!IsLoaded(handle)) {
      lastError = LogForBroken("[LoadAsset]", name, name, handle, lastError);
      continue;
    }
    _languages.SetRollbackLanguage(abPath, name);
    const Ref<rt::Scene> current = rt::SceneManager::GetActiveScene();
    if (current == start || loadType != LoadType::Follow) return CompleteLoadAsset(handle, key, loadType);
    handle->Release();
    std::string refusal = "[LoadAsset] " + name + " 加载过程中场景已经切换。加载时场景为" + start.Get()->GetPath() +
                          "，当前场景为" + current->GetPath();
    lastError = MakeError<rt::InvalidOperationException>(refusal);
    LogForLoadFailed(refusal, name, lastError, true);
  }
  return CreateErrorAsset(abPath, lastError);
}

rt::Task<AssetKit::Asset> AssetKit::LoadAssetAsync(const rt::Type* type, std::string abPath, rt::CancelToken token,
                                                   LoadType loadType) {
  ThrowIfDestoryed();
  token.ThrowIfCancelled();
  if (rt::IsBlank(abPath)) {
    LogError("[LoadAssetAsync] Param assetName is null");
    co_return BundleAsset::Empty(this, "", _appId,
                                 std::make_exception_ptr(rt::ArgumentNullException(std::string(type->GetFullName()))));
  }
  std::exception_ptr lastError;
  const std::vector<std::string> names = _languages.BuildAddressNames(abPath);
  for (const std::string& name : names) {
    token.ThrowIfCancelled();
    const std::string key = GetKey(name, *type, _appId);
    if (Asset cached = LoadFromCache(key, loadType)) co_return cached;
    for (const Asset& loading : _loadingBundles) {
      if (loading->GetFullName() == key) CheckLoadType(loading, loadType);
    }
    Ref<rt::AssetLocation> location = FindLocation(*type, name);
    if (!location) {
      lastError = LogForMissing("[LoadAssetAsync] invalid address", name, "invalid address: " + key);
      continue;
    }
    if (!location->Provides(*type)) {
      LogForLoadFailed("[LoadAssetAsync] 不支持加载类型: " + std::string(type->GetFullName()), name);
      continue;
    }
    Ref<rt::AssetHandle> handle = Assets::LoadAsync(location, *type);
    AsyncRecord record(*this, handle, key, loadType);
    co_await handle;
    co_await rt::LastUpdate(token);
    // An unload or the game's end has released it meanwhile.
    if (!handle->IsValid()) {
      std::string warning = "[LoadAssetAsync] 异步记录中未找到，直接释放： " + key;
      LogWarning(warning);
      co_return CreateErrorAsset(key, handle->GetError() ? handle->GetError() : MakeError<rt::Exception>(warning));
    }
    if (IsLoaded(handle)) {
      record.Keep();
      _languages.SetRollbackLanguage(abPath, name);
      co_return CompleteLoadAsset(handle, key, loadType);
    }
    lastError = LogForBroken("[LoadAssetAsync]", name, name, handle, lastError);
  }
  co_return CreateErrorAsset(GetKey(abPath, *type, _appId), lastError);
}

void AssetKit::CheckLoadType(const Asset& asset, LoadType loadType) {
  const LoadType old = asset->GetLoadType();
  if (old == loadType) return;
  const bool isAllowed = loadType == LoadType::Manual;
  LogWarning(rt::Format(isAllowed ? "[LoadAssetAsync] 资源加载方式改变，旧：{0}，新：{1}"
                                  : "[LoadAssetAsync] 资源加载方式不允许改变，旧：{0}，新：{1}",
                        rt::EnumName(old), rt::EnumName(loadType)));
  if (isAllowed) asset->SetLoadType(loadType);
}

AssetKit::Asset AssetKit::LoadFromCache(const std::string& key, LoadType loadType) {
  auto found = _finishedBundles.find(key);
  if (found == _finishedBundles.end()) return nullptr;
  Asset asset = found->second;
  CheckLoadType(asset, loadType);
  if (!asset->GetHandle()->IsValid()) {
    _finishedBundles.erase(found);
    return nullptr;
  }
  LogInfo("[FindInFinished] 从缓存中加载: " + key);
  return asset;
}

AssetKit::Asset AssetKit::CompleteLoadAsset(const Ref<rt::AssetHandle>& handle, const std::string& key,
                                            LoadType loadType) {
  // Another load of the same may have been quicker. Who wanted to keep the asset goes on keeping it.
  Asset& finished = _finishedBundles[key];
  if (!finished) finished = New<BundleAsset>(this, key, _appId);
  if (loadType == LoadType::Manual) finished->SetLoadType(loadType);
  Asset asset = finished;
  asset->SetIsDone(true);
  asset->SetScene(rt::SceneManager::GetActiveScene());
  asset->SetHandle(handle);
  return asset;
}

AssetKit::Asset AssetKit::CreateErrorAsset(const std::string& name, const std::exception_ptr& error) {
  return BundleAsset::Empty(this, name, _appId, error);
}

bool AssetKit::HasAsset(const rt::Type* type, const std::string& abPath, const std::string& appId) {
  ThrowIfDestoryed();
  if (rt::IsBlank(abPath)) return false;
  return std::ranges::any_of(_languages.BuildAddressNames(abPath), [&](const std::string& name) {
    return _finishedBundles.contains(GetKey(name, *type, appId)) || Assets::Find(name, appId, type);
  });
}

rt::Task<bool> AssetKit::HasAssetAsync(const rt::Type* type, std::string abPath) {
  co_return HasAsset(type, abPath, _appId);
}

template <class F>
void AssetKit::UnloadFinished(F isMeant) {
  // What ends with an asset may come back to the kit: the table is in order by then.
  std::vector<Asset> unloaded;
  std::erase_if(_finishedBundles, [&](const auto& entry) {
    if (!isMeant(*entry.second)) return false;
    unloaded.push_back(entry.second);
    return true;
  });
  for (const Asset& asset : unloaded) asset->Cleanup();
}

void AssetKit::UnloadAsset(const std::string& abPath, const std::string& appId) {
  if (abPath.empty()) return;
  for (const std::string& name : _languages.BuildAddressNames(abPath)) {
    const std::string start = (appId.empty() ? name : appId + "-" + name) + "-";
    UnloadFinished([&](const BundleAsset& asset) { return asset.GetFullName().starts_with(start); });
  }
}

void AssetKit::UnloadAsset(const rt::Type* type, const std::string& abPath, const std::string& appId) {
  if (abPath.empty()) return;
  for (const std::string& name : _languages.BuildAddressNames(abPath)) {
    const std::string key = GetKey(name, *type, appId);
    UnloadFinished([&](const BundleAsset& asset) { return asset.GetFullName() == key; });
  }
}

void AssetKit::UnloadAsset(const Ref<IAsset>& asset) {
  UnloadFinished([&](const BundleAsset& each) { return &each == asset.GetObject(); });
}

void AssetKit::UnloadFollowSceneAssets(const Ref<rt::Scene>& scene) {
  auto follows = [&](const BundleAsset& asset) {
    return asset.GetLoadType() == LoadType::Follow && (scene.IsNull() || asset.GetScene() == scene);
  };
  auto isDropped = [&](const Asset& asset) { return follows(*asset); };
  for (const Asset& asset : rt::TakeOut(_loadingBundles, isDropped)) asset->Cleanup();
  UnloadFinished(follows);
}

void AssetKit::UnloadManualAssets(const std::string& appId) {
  UnloadFinished([&](const BundleAsset& asset) {
    return asset.GetLoadType() == LoadType::Manual && (appId.empty() || asset.GetFullName().starts_with(appId + "-"));
  });
}

void AssetKit::UnloadAll() {
  for (const Asset& asset : std::exchange(_loadingBundles, {})) asset->Cleanup();
  UnloadFinished([](const BundleAsset&) { return true; });
}

std::exception_ptr AssetKit::LogForMissing(const std::string& msg, const std::string& name, const std::string& error) {
  LogForLoadFailed(msg, name);
  return MakeError<rt::InvalidDataException>(error);
}

std::exception_ptr AssetKit::LogForBroken(const std::string& caller, const std::string& name,
                                          const std::string& address, const Ref<rt::AssetHandle>& handle,
                                          const std::exception_ptr& lastError) {
  std::exception_ptr error =
      handle->IsValid() ? handle->GetError() : MakeError<rt::InvalidDataException>("Invalid handle");
  LogForLoadFailed(caller + " 加载" + name + "失败", address, error);
  return error ? error : lastError;
}

void AssetKit::LogForLoadFailed(const std::string& msg, const std::string& address, const std::exception_ptr& exception,
                                bool showWarning) {
  if (_languages.IsBackSeeking()) return;
  std::string text = msg;
  if (!_appId.empty()) text += ", appId: " + _appId;
  if (!address.empty()) text += ", address：" + address;
  if (exception) text += ", exception：" + rt::ToText(exception);
  showWarning ? LogWarning(text) : LogError(text);
  AssetKitTelemetry::Report("asset", address, msg, exception);
}

void AssetKit::LogInfo(const std::string& text) {
  if (logger) logger->Info(text);
}
void AssetKit::LogWarning(const std::string& text) {
  if (logger) logger->Warning(text);
}
void AssetKit::LogError(const std::string& text) {
  if (logger) logger->Error(text);
}

static const rt::StateReset reset(rt::Until::ProcessEnds, &AssetKit::ClearEverything);

}  // namespace Kestrum::Nimbo::AssetToolkit
