#include "games-2d/lua/LuaScriptLoaderUtility.h"

#include "engine/assets/TextAsset.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/files/MemoryStream.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/WhenAll.h"
#include "games-2d/lua/LuaScriptManager.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/assets/AddressablesIdTransformer.h"
#include "services-2d/assets/AddressablesManager.h"

namespace Kestrum::Framework::Luas {
namespace {

using ::Kestrum::App::SubAppManageUtil;
using Bundle = rt::Ref<rt::AssetBundle>;

constexpr std::string_view kModules = "Assets/GameEngine/Modules";

int loading = 0;  // scripts on their way

struct Loading {
  Loading() { ++loading; }
  Loading(const Loading&) = delete;
  ~Loading() { --loading; }
};

// Closes the bundle, whose scripts were copied.
struct Closing {
  Bundle bundle;
  ~Closing() {
    if (bundle) bundle->Unload(true);
  }
};

// Bundles hold scripts under other paths than those by which a map lists them.
std::string ToBundlePath(const std::string& path, bool isModule) {
  return isModule ? rt::Replace(path, "Modules", "Modules/LuaBundle")
                  : rt::Replace(path, "LuaScripts", "LuaBundle/LuaScripts");
}
std::string FromBundlePath(const std::string& path, bool isModule) {
  return isModule ? rt::Replace(path, "Modules/LuaBundle", "Modules")
                  : rt::Replace(path, "LuaBundle/LuaScripts", "LuaScripts");
}
std::string ToModuleName(const std::string& path) {
  return rt::Replace(rt::Replace(rt::Replace(path, "Assets/", ""), ".lua.bytes", ""), "/", ".");
}

void Keep(const rt::Ref<rt::TextAsset>& script, const std::string& path, const std::string& groupId) {
  LuaScriptManager::GetInstance()->AddLuaCache(ToModuleName(path), script->GetBytes(), groupId);
}

rt::Ref<rt::AssetLocation> FindMap(const std::string& key) {
  auto location = ::Kestrum::Modules::Addressable::AddressablesManager::LoadResourceLocation<rt::TextAsset>(key);
  return location && !location->GetDependencies().empty() ? location : nullptr;
}

rt::Task<Bundle> OpenBundle(std::string path) {
  const rt::Ref<rt::Stream> file = SubAppManageUtil::OpenRead(path, SubAppManageUtil::IsStreamingAssetPath(path));
  std::vector<uint8_t> bytes = co_await rt::RunOnWorker([file] { return file->ReadToEnd(); });
  file->Close();
  const auto request = rt::AssetBundle::LoadAsync(rt::New<rt::MemoryStream>(std::move(bytes)));
  co_await request;
  co_return request->GetAssetBundle();
}

rt::Task<Bundle> OpenBundleOf(rt::Ref<rt::AssetLocation> map) {
  // The holder comes after the bundles that it needs.
  const rt::Ref<rt::AssetLocation>& holder = map->GetDependencies().back();
  return OpenBundle(::Kestrum::Modules::Addressable::AddressablesIdTransformer::Transform(holder));
}

rt::Task<> CacheOneByOne(rt::Ref<rt::AssetLocation> map, bool isModule, std::string groupId) {
  const Closing open{co_await OpenBundleOf(map)};
  if (!open.bundle) throw rt::FileLoadException("the scripts' bundle cannot be opened");
  const auto list = open.bundle->LoadAsset<rt::TextAsset>(map->GetInternalId());
  if (!list) throw rt::FileNotFoundException("no asset map " + map->GetInternalId());
  for (const std::string& path : LuaScriptLoaderUtility::ListScripts(list->GetText())) {
    const auto script = open.bundle->LoadAsset<rt::TextAsset>(ToBundlePath(path, isModule));
    if (!script) throw rt::FileNotFoundException("no script " + path);
    Keep(script, path, groupId);
  }
}

rt::Task<> CacheTogether(rt::Ref<rt::AssetLocation> map, bool isModule, std::string groupId) {
  const Closing open{co_await OpenBundleOf(map)};
  if (!open.bundle) co_return;
  const auto request = open.bundle->LoadAssetAsync<rt::TextAsset>(map->GetInternalId());
  co_await request;
  const auto list = rt::Cast<rt::TextAsset>(request->GetAsset());
  if (!list) co_return;
  std::vector<rt::Task<>> scripts;
  for (const std::string& path : LuaScriptLoaderUtility::ListScripts(list->GetText()))
    scripts.push_back(LuaScriptLoaderUtility::LoadLuaScriptAsync(open.bundle, path, isModule, groupId));
  co_await rt::WhenAll(scripts);
}

// A script by its path in the bundle, kept under the path of its map.
rt::Task<> LoadScript(Bundle bundle, std::string inBundle, std::string path, std::string groupId) {
  while (loading >= LuaScriptLoaderUtility::TaskNum) co_await rt::NextFrame();
  const Loading place;
  const auto request = bundle->LoadAssetAsync<rt::TextAsset>(inBundle);
  co_await request;
  if (const auto script = rt::Cast<rt::TextAsset>(request->GetAsset())) Keep(script, path, groupId);
}

// Waits for the task, and logs what has gone wrong unless it is to be kept quiet.
rt::Task<> Finish(rt::Task<> task, bool isQuiet) {
  try {
    co_await task;
  } catch (...) {
    if (!isQuiet) rt::LogError(rt::ToText(std::current_exception()));
  }
}

}  // namespace

std::vector<std::string> LuaScriptLoaderUtility::ListScripts(std::string_view map) {
  return rt::Split(rt::Replace(map, "\r", ""), "\n", true);
}

rt::Task<> LuaScriptLoaderUtility::CacheLuaByAssetsMap(std::string assetsMapKey, std::string groupId) {
  const auto map = FindMap(assetsMapKey);
  if (map) co_await Finish(CacheOneByOne(map, assetsMapKey.starts_with(kModules), groupId), false);
}

rt::Task<> LuaScriptLoaderUtility::CacheLuaByAssetsMapAsync(std::string assetsMapKey, std::string groupId) {
  const auto map = FindMap(assetsMapKey);
  if (map) co_await Finish(CacheTogether(map, assetsMapKey.starts_with(kModules), groupId), false);
}

rt::Task<> LuaScriptLoaderUtility::LoadLuaScriptAsync(rt::Ref<rt::AssetBundle> assetBundle, std::string lua,
                                                      bool isModule, std::string groupId) {
  return LoadScript(assetBundle, ToBundlePath(lua, isModule), lua, groupId);
}

static rt::Task<> CacheAll(std::string assetBundlePath, bool isModule, std::string groupId) {
  const Closing open{co_await OpenBundle(assetBundlePath)};
  if (!open.bundle) co_return;
  std::vector<rt::Task<>> scripts;
  for (const std::string& name : open.bundle->GetAssetNames())
    scripts.push_back(LoadScript(open.bundle, name, FromBundlePath(name, isModule), groupId));
  co_await rt::WhenAll(scripts);
}

rt::Task<> LuaScriptLoaderUtility::CacheLuaByBundlePath(std::string assetBundlePath, bool isModule,
                                                        std::string groupId) {
  return Finish(CacheAll(assetBundlePath, isModule, groupId), true);
}

}  // namespace Kestrum::Framework::Luas
