#include "services-2d/assets/async-loader/AysncLoaderManger.h"

#include "engine/assets/Assets.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/lua/LuaExport.h"
#include "services-2d/base/Scheduler.h"
#include "services-2d/log/LogManager.h"

RT_CLASS(Kestrum::Modules::Addressable::AysncLoaderManger, RT_STATIC_FIELD(ignoreClearModules), RT_METHOD(GetInstance),
         RT_METHOD(Init), RT_METHOD(Initialize), RT_METHOD(Dispose), RT_METHOD(LoadAssetAsync),
         RT_METHOD(LoadAssetsAsync), RT_METHOD(LoadLuaAsync), RT_METHOD(DownloadWebResourceAsync),
         RT_GETTER(IsProsessRunning), RT_METHOD(ReleaseAsset), RT_METHOD(ClearAssetsCache), RT_METHOD(Cleanup),
         RT_METHOD(AddLuaCache), RT_METHOD(GetLuaCache), RT_METHOD(IsAssetLoaded), RT_METHOD(ReleaseLuas),
         RT_METHOD(ReleaseAllLuaAssets), RT_METHOD(ReleaseNonIgnoredLuaAssets), RT_METHOD(AddIgnoreModules),
         RT_METHOD(SetIgnoreModules), RT_METHOD(ClearCahingPre), RT_METHOD(ClearAssetsCacheExcludeLua),
         RT_METHOD(ClearEverything));
RT_LUA(Kestrum::Modules::Addressable::AysncLoaderManger);

namespace Kestrum::Modules::Addressable {

using Framework::Schedulers::Scheduler;

static const rt::StateReset reset([] { AysncLoaderManger::ignoreClearModules.clear(); });

rt::Routine AysncLoaderManger::Initialize() {
  Dispose();
  Scheduler::GetInstance()->AddUpdateEvent({this, &AysncLoaderManger::Update});
  co_return;
}

void AysncLoaderManger::Dispose() {
  if (Scheduler::HasInstance()) Scheduler::GetInstance()->RemoveUpdateEvent({this, &AysncLoaderManger::Update});
}

void AysncLoaderManger::Update() {
  StepAssetLoaders();
  StepWebRequesters();
  StepLuaLoaders();
}

void AysncLoaderManger::ReleaseEverything() {
  for (const auto& loader : std::exchange(processingAddressablesAsyncLoader, {})) loader->Abandon();
  for (const auto& loader : std::exchange(luaAsyncLoaders, {})) loader->Abandon();
  webRequesterQueue.clear();
  for (const auto& requester : std::exchange(prosessingWebRequester, {})) requester->Dispose();
  ClearAssetsCache();
  ReleaseLuas();
}

void AysncLoaderManger::StepAssetLoaders() {
  auto& loaders = processingAddressablesAsyncLoader;
  for (size_t i = loaders.size(); i-- > 0;) {
    const rt::Ref<AddressablesAsyncLoader> loader = loaders[i];
    loader->Update();
    if (!loader->IsDone()) continue;
    loaders.erase(loaders.begin() + ptrdiff_t(i));
    if (loader->asset) assetsCaching.push_back(loader->asset);
  }
}

void AysncLoaderManger::StepWebRequesters() {
  auto& running = prosessingWebRequester;
  for (size_t i = running.size(); i-- > 0;) {
    rt::Ref(running[i])->Update();
    if (running[i]->IsDone()) running.erase(running.begin() + ptrdiff_t(i));
  }
  while (running.size() < MAX_ASSETBUNDLE_CREATE_NUM && !webRequesterQueue.empty()) {
    running.push_back(webRequesterQueue.front());
    webRequesterQueue.pop_front();
    running.back()->Start();
  }
}

void AysncLoaderManger::StepLuaLoaders() {
  for (size_t i = luaAsyncLoaders.size(); i-- > 0;) {
    const rt::Ref<LuaAsyncLoader> loader = luaAsyncLoaders[i];
    loader->Update();
    if (!loader->IsDone()) continue;
    luaAsyncLoaders.erase(luaAsyncLoaders.begin() + ptrdiff_t(i));
    for (const auto& [path, text] : loader->luaAssets) AddLuaCache(path, text);
    return loader->Dispose();
  }
}

rt::Ref<BaseAssetAsyncLoader> AysncLoaderManger::LoadAssetAsync(const std::string& addressPath, rt::TypeRef assetType) {
  auto loader = AddressablesAsyncLoader::Get();
  // Its last owner may have given it back before its end.
  std::erase(processingAddressablesAsyncLoader, loader);
  loader->Init(addressPath, assetType);
  processingAddressablesAsyncLoader.push_back(loader);
  return loader;
}

std::vector<rt::Ref<BaseAssetAsyncLoader>> AysncLoaderManger::LoadAssetsAsync(const Texts& addresses,
                                                                              rt::TypeRef assetType) {
  std::vector<rt::Ref<BaseAssetAsyncLoader>> loaders;
  for (const std::string& address : addresses) loaders.push_back(LoadAssetAsync(address, assetType));
  return loaders;
}

rt::Ref<LuaAsyncLoader> AysncLoaderManger::LoadLuaAsync(const Texts& luaPaths) {
  auto loader = LuaAsyncLoader::Get();
  loader->Init(luaPaths);
  return luaAsyncLoaders.emplace_back(loader);
}

rt::Ref<ResourceWebRequester> AysncLoaderManger::DownloadWebResourceAsync(const std::string& url) {
  auto requester = ResourceWebRequester::Get();
  std::erase(webRequesterQueue, requester);
  std::erase(prosessingWebRequester, requester);
  requester->Init(url, url, rt::New<rt::DownloadBuffer>(), true);
  return webRequesterQueue.emplace_back(requester);
}

void AysncLoaderManger::ReleaseAsset(rt::Ref<rt::EngineObject> asset) {
  if (auto found = std::ranges::find(assetsCaching, asset); found != assetsCaching.end()) assetsCaching.erase(found);
  rt::Assets::Release(asset);
}

void AysncLoaderManger::ClearAssetsCache() {
  for (const auto& asset : std::exchange(assetsCaching, {})) rt::Assets::Release(asset);
}

rt::Routine AysncLoaderManger::Cleanup() {
  while (GetIsProsessRunning()) co_yield nullptr;
  ClearAssetsCache();
}

bool AysncLoaderManger::AddLuaCache(const std::string& luapath, rt::Ref<rt::TextAsset> textAsset) {
  if (luaCaching.try_emplace(luapath, textAsset).second) return true;
  rt::Assets::Release(textAsset);
  return false;
}

rt::Ref<rt::TextAsset> AysncLoaderManger::GetLuaCache(const std::string& luapath) const {
  if (luapath.find("Assets") == std::string::npos) return nullptr;
  auto found = luaCaching.find(luapath);
  return found != luaCaching.end() && found->second ? found->second : nullptr;
}

bool AysncLoaderManger::MayReleaseLuas() const {
  if (!luaAsyncLoaders.empty()) rt::LogError("正在预加载Lua..不能进行销毁..");
  return luaAsyncLoaders.empty();
}

void AysncLoaderManger::ReleaseLuas() {
  Log::LogManager::GetLogger<AysncLoaderManger>()->Debug("ReleaseLuas");
  if (!MayReleaseLuas()) return;
  for (const auto& [path, text] : std::exchange(luaCaching, {})) rt::Assets::Release(text);
}

void AysncLoaderManger::ReleaseNonIgnoredLuaAssets() {
  if (!MayReleaseLuas()) return;
  for (const auto& [path, text] : std::exchange(luaCaching, {})) {
    auto isInPath = [&](const std::string& module) { return path.find(module) != std::string::npos; };
    if (!text || std::ranges::any_of(ignoreClearModules, isInPath))
      luaCaching[path] = text;
    else
      rt::Assets::Release(text);
  }
}

void AysncLoaderManger::AddIgnoreModules(const std::string& name) {
  if (std::ranges::count(ignoreClearModules, name) == 0) ignoreClearModules.push_back(name);
}

void AysncLoaderManger::ClearCahingPre(const std::string& preName) {
  if (std::ranges::count(ignoreClearModules, preName) == 0) return;
  std::erase_if(luaCaching, [&](const auto& script) { return script.first.starts_with(preName); });
}

void AysncLoaderManger::ClearAssetsCacheExcludeLua() {
  std::erase_if(luaCaching, [](const auto& script) { return !script.first.ends_with(".lua.bytes"); });
}

}  // namespace Kestrum::Modules::Addressable
