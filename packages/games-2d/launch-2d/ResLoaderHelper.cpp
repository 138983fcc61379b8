/*
 * Brings catalogs, script folders, script caches and the Lua environment into the state that the
 * next 2D game needs. LoadCatalogs compares the modules that the options want with those that
 * CatalogKit retains, drops and loads the difference, and adds the game's own catalog last. Script
 * folders are filed under the same ids as catalogs, so the two are removed together. This state
 * outlives a game, so a launch has to reckon with whatever the game before left. LoadLuaEnv comes
 * last, after DisposeLuaEnv has finished.
 */
#include "games-2d/launch-2d/ResLoaderHelper.h"

#include <algorithm>

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/files/Path.h"
#include "engine/tasks/WhenAll.h"
#include "games-2d/launch-2d/LaunchProcedures.h"
#include "games-2d/launch-2d/PreloadingResLoaders.h"
#include "games-2d/lua/LuaManager.h"
#include "games-2d/lua/LuaScriptLoaderUtility.h"
#include "games-2d/lua/LuaScriptManager.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "services-2d/app-data/AppConfig.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/luabundle/LuaScriptPathManager.h"

namespace Kestrum::Framework::Launcher {

using ::Kestrum::App::AppConfig;
using ::Kestrum::App::BuildInModulesCtrl;
using Files = ::Kestrum::App::SubAppManageUtil;
using Luas::LuaManager;
using Luas::LuaScriptManager;
using Modules::Addressable::CatalogKit;
using Modules::SubAppSys::SubAppInfo;
using Tovu::LuaBundle::LuaScriptPathManager;
using Texts = ResLoaderHelper::Texts;

namespace {

constexpr const char* kLuaFolder = "LuaScripts";

const rt::StateReset reset(rt::Until::ProcessEnds, [] { ResLoaderHelper::LuaEnv = nullptr; });
// The value itself does not matter. Its initializer runs with the other statics and hands
// LoadAssetMaps to SubAppInfo as a function pointer.
const bool isConnected = [] {
  SubAppInfo::GetNeighbours().loadAssetMaps = &ResLoaderHelper::LoadAssetMaps;
  return true;
}();

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<BundlePreloadingResLoader>(); }

std::string CatalogIn(const std::string& folder) { return rt::Path::Combine(folder, Files::FILE_NAME_CATALOG); }

// A member that is missing or cannot be read as a list of strings counts as an empty list.
Texts ReadList(const ResLoaderHelper::Json& options, const char* name) {
  const auto list = SubAppInfo::GetMember(options, name);
  return list ? list->AsList<std::string>().value_or(Texts()) : Texts();
}

// Keeps the order of first appearance: {"B", "C"} with {"C", "Framework"} becomes {"B", "C",
// "Framework"}.
void AddNew(Texts& texts, const Texts& more) {
  for (const std::string& text : more) {
    if (std::ranges::find(texts, text) == texts.end()) texts.push_back(text);
  }
}

void RemoveModule(const std::string& id) {
  LuaScriptPathManager::GetInstance()->RemoveLuaPath(id);
  CatalogKit::RemoveCatalog(id);
}

// Takes the place of the folder that a game before has left under this id.
void AddScripts(const ResLoaderHelper::CatalogLoaderInfo& info) {
  const auto paths = LuaScriptPathManager::GetInstance();
  paths->RemoveLuaPath(info.ID);
  paths->AddLuaPath(info.Path, info.ID, info.IsStreamingAssetsPath, kLuaFolder);
}

// Takes the info by value, so the coroutine has its own copy while it waits.
rt::Task<> LoadCatalogOf(ResLoaderHelper::CatalogLoaderInfo info) {
  co_await CatalogKit::LoadCatalog(CatalogIn(info.Path), info.ID, info.IsStreamingAssetsPath);
}

}  // namespace

// ---- The Lua environment

rt::Task<> ResLoaderHelper::DisposeLuaEnv() {
  Logger()->Debug("DisposeLuaEnv");
  if (LuaManager::GetIsInit()) co_await LuaManager::GetInstance()->DisposeAsync();
}

rt::Task<> ResLoaderHelper::CrateLuaEnv() {
  if (LuaManager::GetIsInit()) LuaEnv = LuaManager::CreatLuaEnv();
  co_return;
}

void ResLoaderHelper::LoadLuaEnv() {
  // A new manager boots by itself.
  const bool isNew = !LuaManager::HasInstance();
  // Must come after the HasInstance check, because it makes the instance when there is none, and
  // the two cases could no longer be told apart.
  const auto lua = LuaManager::GetInstance();
  if (!isNew) lua->Restart(nullptr);
}

// ---- Catalogs

rt::Task<> ResLoaderHelper::LoadCatalogs(Json options, CatalogLoaderInfo catalogLoaderInfo, Texts updatedModules) {
  // These go before the retained modules are looked at, so that a wanted one is read from its new
  // files and not passed over.
  for (const std::string& id : updatedModules) RemoveModule(id);
  // The game before may have listed this one among its modules. It is no longer one of those.
  RemoveModule(catalogLoaderInfo.ID);
  AddScripts(catalogLoaderInfo);

  // With "Modules" ["B", "C"] and "Common" true this becomes B, C, Framework, Common.
  Texts wanted;
  AddNew(wanted, ReadList(options, SpecialProjectCodes::ModuleCode));
  AddNew(wanted, SpecialProjectCodes::DefaultModules);
  const auto common = SubAppInfo::GetMember(options, SpecialProjectCodes::CommonCode);
  if (::Kestrum::App::Info::IsMix || (common && common->AsBool())) AddNew(wanted, {SpecialProjectCodes::CommonCode});
  // A game may name itself among its modules. Its own catalog is loaded at the end and must not be
  // retained as a shared one.
  std::erase(wanted, catalogLoaderInfo.ID);

  std::set<std::string>& retained = CatalogKit::RetainCatalogs;
  // Walks a copy, since RemoveModule may change the retained set during the loop.
  for (const std::string& id : std::set(retained)) {
    if (std::ranges::find(wanted, id) == wanted.end()) RemoveModule(id);
  }
  // The first list holds each wanted module that has a catalog file, the second only those to load
  // now. If B is retained and C and Framework are not, they are B, C, Framework and C, Framework.
  CatalogLoaderInfos infos, missing;
  for (const std::string& id : wanted) {
    const auto info = GetCatalogPath(id);
    if (info) infos.push_back(*info);
    if (!info || retained.contains(id)) continue;
    // What the scripts of a game before have put under this name serves no other game.
    RemoveModule(id);
    missing.push_back(*info);
  }
  // Must finish before HasCatelog is asked below, which tells what may be retained.
  co_await LoadCatalogAsync(missing);
  for (const CatalogLoaderInfo& info : infos) {
    // One that is missing now may be downloaded until the next launch.
    if (CatalogKit::HasCatelog(info.ID)) retained.insert(info.ID);
    // The scripts of the game before may have removed the folder of a module that stays.
    AddScripts(info);
  }
  // The latest catalog is asked first: where addresses are the same, the game's own assets count.
  co_await LoadCatalogOf(catalogLoaderInfo);
}

std::optional<ResLoaderHelper::CatalogLoaderInfo> ResLoaderHelper::GetCatalogPath(const std::string& id) {
  // Null is allowed here: the folder then counts as an ordinary one, outside the streaming assets.
  const auto module = BuildInModulesCtrl::GetBuildInModule(id);
  const CatalogLoaderInfo info{id, BuildInModulesCtrl::GetResourceRoot(id),
                               module && module->GetUseStreamingAssetsPath()};
  const std::string path = CatalogIn(info.Path);
  if (Files::FileExists(path, info.IsStreamingAssetsPath)) return info;
  Logger()->Error("cannot find file:" + path);
  return {};
}

rt::Task<> ResLoaderHelper::LoadCatalogAsync(CatalogLoaderInfos infos) {
  std::vector<rt::Task<>> loadTasks;
  for (const CatalogLoaderInfo& info : infos) loadTasks.push_back(LoadCatalogOf(info));
  co_await rt::WhenAll(std::move(loadTasks));
}

// Does not go through LoadCatalogOf, which would add the catalog's file name to a path that
// already ends with it.
rt::Task<> ResLoaderHelper::LoadCatalog(CatalogLoaderInfos infos) {
  for (const CatalogLoaderInfo& info : infos)
    co_await CatalogKit::LoadCatalog(info.Path, info.ID, info.IsStreamingAssetsPath);
}

rt::Task<> ResLoaderHelper::LoadCatalog(std::string id) {
  // An id without a catalog is passed over, so it does not stop the others of a list.
  if (const auto info = GetCatalogPath(id)) co_await LoadCatalogOf(*info);
}

rt::Task<> ResLoaderHelper::LoadCatalogsAsync(Texts ids) {
  std::vector<rt::Task<>> loadTasks;
  for (const std::string& id : ids) loadTasks.push_back(LoadCatalog(id));
  co_await rt::WhenAll(std::move(loadTasks));
}

rt::Task<> ResLoaderHelper::LoadCatalogs(Texts ids) {
  for (const std::string& id : ids) co_await LoadCatalog(id);
}

// ---- Scripts that are read ahead

void ResLoaderHelper::UpdateLuaGroupInfo(const Json& options) {
  const auto scripts = LuaScriptManager::GetInstance();
  // With false, groups marked as kept survive, even those that this game does not ask for.
  scripts->ClearLuaCacheGroup(false);
  Texts ids = ReadList(options, SpecialProjectCodes::DirtyAssetsCode);
  AddNew(ids, SpecialProjectCodes::DefaultDirtyAssetsMaps);
  // The mark carries the group over the clearing at the next launch.
  for (const std::string& id : ids) scripts->CreatLuaGroup(id, false)->IsKeep = true;
}

rt::Task<> ResLoaderHelper::LoadAssetMaps(Json options) {
  Texts maps = ReadList(options, SpecialProjectCodes::LuaAssetsCode);
  constexpr const char* kMore = "VyrCommonAssetsMaps";
  if (const auto config = AppConfig::GetApp(); config->ContainsKey(kMore)) {
    const auto more = config->GetArray<std::string>(kMore);
    AddNew(maps, more);
    Logger()->DebugFormat("VyrCommonAssetsMap:{0}", more.size());
  }
  AddNew(maps, SpecialProjectCodes::DefaultAssetsMaps);
  // One after the other, in merged order: the game's own maps, those of the app's configuration,
  // then the defaults.
  for (const std::string& map : maps) co_await LuaManager::CacheLuas(map, {});
}

rt::Task<> ResLoaderHelper::CacheLuaByAssetsMaps(Texts keys) {
  for (const std::string& key : keys) {
    // The key is both the map and the id of its group, so a map whose group is there is not read
    // again.
    if (!LuaScriptManager::GetInstance()->HasGroupIds(key))
      co_await Luas::LuaScriptLoaderUtility::CacheLuaByAssetsMap(key, key);
  }
}

void ResLoaderHelper::PrintArray(const std::string& title, const Texts& texts) {
  std::string all = title + ":";
  for (const std::string& text : texts) all += "\n" + text;
  rt::Log(all);
}

}  // namespace Kestrum::Framework::Launcher
