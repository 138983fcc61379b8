#pragma once
#include <deque>

#include "services-2d/assets/async-loader/Loaders.h"
#include "services-2d/base/Singleton.h"

namespace Kestrum::Modules::Addressable {

// Polls loads of assets, scripts and web addresses in every frame, and keeps the assets and scripts that they bring.
//
//   auto loader = AysncLoaderManger::GetInstance()->LoadAssetAsync("lamp.png", rt::Sprite::StaticType());
//   co_yield loader;
//   Use(loader->asset);
//   loader->Dispose();
class AysncLoaderManger : public Framework::Base::Singleton::Singleton<AysncLoaderManger> {
  RT_OBJECT(AysncLoaderManger)
  using Texts = std::vector<std::string>;
  // So many web requests run at once; the others wait in the order of their asking.
  static constexpr size_t MAX_ASSETBUNDLE_CREATE_NUM = 5;
  // The modules whose scripts ReleaseNonIgnoredLuaAssets keeps.
  static inline Texts ignoreClearModules;

  static void ClearEverything() { AddressablesAsyncLoader::ClearEverything(); }
  // Has the scheduler call Update from now on, once a frame however often this is run.
  rt::Routine Initialize();
  void Dispose() override;
  void Update();
  // Calls off all that runs or waits, and releases what it has brought.
  void ReleaseEverything();

  rt::Ref<BaseAssetAsyncLoader> LoadAssetAsync(const std::string& addressPath, rt::TypeRef assetType);
  std::vector<rt::Ref<BaseAssetAsyncLoader>> LoadAssetsAsync(const Texts& addresses, rt::TypeRef assetType);
  // The scripts enter the cache when the loader is done.
  rt::Ref<LuaAsyncLoader> LoadLuaAsync(const Texts& luaPaths);
  rt::Ref<ResourceWebRequester> DownloadWebResourceAsync(const std::string& url);
  // Tells whether any load of a single asset is under way.
  bool GetIsProsessRunning() const { return !processingAddressablesAsyncLoader.empty(); }

  void ReleaseAsset(rt::Ref<rt::EngineObject> asset);
  void ClearAssetsCache();
  // Waits for the loads of assets, and then clears their cache.
  rt::Routine Cleanup();

  // A path that the cache has keeps its text; the given one is then released, and the result is false.
  bool AddLuaCache(const std::string& luapath, rt::Ref<rt::TextAsset> textAsset);
  // Returns null for every path without "Assets" in it.
  rt::Ref<rt::TextAsset> GetLuaCache(const std::string& luapath) const;
  // It is true for a script whose load has failed too.
  bool IsAssetLoaded(const std::string& assetName) const { return luaCaching.contains(assetName); }
  // While scripts are being loaded these three only log an error.
  void ReleaseLuas();
  void ReleaseAllLuaAssets() { ReleaseLuas(); }
  void ReleaseNonIgnoredLuaAssets();
  void AddIgnoreModules(const std::string& name);
  void SetIgnoreModules(Texts names) { ignoreClearModules = std::move(names); }
  // These two forget scripts without releasing them: those whose paths begin with the name of this ignored module, and
  // those that do not end in ".lua.bytes".
  void ClearCahingPre(const std::string& preName);
  void ClearAssetsCacheExcludeLua();

 private:
  void StepAssetLoaders();
  void StepWebRequesters();
  void StepLuaLoaders();
  bool MayReleaseLuas() const;

  std::vector<rt::Ref<AddressablesAsyncLoader>> processingAddressablesAsyncLoader;
  std::deque<rt::Ref<ResourceWebRequester>> webRequesterQueue;
  std::vector<rt::Ref<ResourceWebRequester>> prosessingWebRequester;
  std::vector<rt::Ref<rt::EngineObject>> assetsCaching;
  std::unordered_map<std::string, rt::Ref<rt::TextAsset>> luaCaching;
  std::vector<rt::Ref<LuaAsyncLoader>> luaAsyncLoaders;
};

}  // namespace Kestrum::Modules::Addressable
