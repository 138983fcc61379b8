/*
 * Gets a 2D game's resources ready before its entry scene and lets them go after it. Preload calls
 * for the end of the old Lua environment, loads catalogs and script lists, and boots the scripts
 * only when that end has come. UnloadAll takes away the game's own catalog and script folder,
 * while shared modules stay until the next launch sorts them out. The developer variant skips the
 * preparation for "__dev__" and "Main" and hands other ids to the bundle variant.
 */
#include "games-2d/launch-2d/PreloadingResLoaders.h"

#include "engine/assets/Assets.h"
#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/files/Path.h"
#include "engine/scene/loading/UnusedAssets.h"
#include "engine/tween/Tweens.h"
#include "foundation/union/DidavUrezi.h"
#include "games-2d/launch-2d/LaunchProcedures.h"
#include "games-2d/launch-2d/ResLoaderHelper.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/CacheModulesCtrl.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/luabundle/LuaScriptPathManager.h"

namespace Kestrum::Framework::Launcher {

RT_CLASS(BundlePreloadingResLoader, RT_BASES(SubAppSys::ISubAppResPreloader));
RT_CLASS(DevModePreloadingResLoader, RT_BASES(BundlePreloadingResLoader));

using ::Kestrum::App::BuildInModulesCtrl;
using ::Kestrum::App::CacheModulesCtrl;
using Files = ::Kestrum::App::SubAppManageUtil;

namespace {

// Shared by all preloaders. The first UnloadAll of a developed sub-app turns it off, and
// ClearEverything turns it on again.
bool _firstLoad = true;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { _firstLoad = true; });

void ClearTweens() {
  rt::Tweens::KillAll();
  rt::Tweens::Clear();
}

bool IsDeveloped(const rt::Ref<SubAppSys::SubApp>& subApp) {
  return subApp->GetId() == SpecialProjectCodes::DevMode || subApp->GetId() == SpecialProjectCodes::MainCode;
}

}  // namespace

rt::Task<> BundlePreloadingResLoader::Preload(rt::Ref<SubAppSys::SubApp> subApp) {
  const rt::CancelToken gameExit = Zaziv::DidavUrezi::GetGameExitToken();
  const rt::Task<> disposal = ResLoaderHelper::DisposeLuaEnv();
  // Takes the ids and leaves the list empty, so that an updated module is loaded anew by one
  // launch and not by each later one.
  const auto updated = std::exchange(CacheModulesCtrl::CacheModuleIDs, {});
  const std::string& id = subApp->GetId();
  const std::string& root = subApp->GetLaunchArgs()->GetResourceRoot();
  const bool isStreamingAssets =
      BuildInModulesCtrl::IsBuildInModule(id) && BuildInModulesCtrl::GetBuildInModule(id)->GetUseStreamingAssetsPath();
  const std::string catalog = rt::Path::Combine(root, Files::FILE_NAME_CATALOG);
  if (!Files::FileExists(catalog, isStreamingAssets)) {
    rt::LogError("无法在路径:\"" + catalog + "\"找到子包的catalog文件！子包寻址资源初始化失败！");
    co_return;
  }
  const auto options = subApp->entry ? subApp->entry->options : nullptr;
  // Clearing comes before this game's scripts are cached, so that it meets only what was there
  // before.
  ResLoaderHelper::UpdateLuaGroupInfo(options);
  co_await ResLoaderHelper::LoadCatalogs(options, {id, root, isStreamingAssets}, updated);
  co_await ResLoaderHelper::LoadAssetMaps(options);
  co_await disposal;
  // One that is told to exit meanwhile does not begin.
  if (!gameExit.IsCancelled()) ResLoaderHelper::LoadLuaEnv();
}

rt::Task<> BundlePreloadingResLoader::UnloadAll(rt::Ref<SubAppSys::SubApp> subApp) {
  ClearTweens();
  // LoadCatalogs has filed the catalog and the script folder under this same id.
  Modules::Addressable::CatalogKit::RemoveCatalog(subApp->GetId());
  Tovu::LuaBundle::LuaScriptPathManager::GetInstance()->RemoveLuaPath(subApp->GetId());
  co_await rt::UnusedAssets::ReleaseAsync();
}

rt::Task<> DevModePreloadingResLoader::Preload(rt::Ref<SubAppSys::SubApp> subApp) {
  return IsDeveloped(subApp) ? rt::Task<>::Completed() : BundlePreloadingResLoader::Preload(subApp);
}

rt::Task<> DevModePreloadingResLoader::UnloadAll(rt::Ref<SubAppSys::SubApp> subApp) {
  if (!IsDeveloped(subApp)) return BundlePreloadingResLoader::UnloadAll(subApp);
  ClearTweens();
  if (std::exchange(_firstLoad, false)) {
    rt::Assets::ClearCatalogs();
  } else {
    rt::Assets::RemoveCatalog(_resLocator);
  }
  return rt::Task<>::Completed();
}

void DevModePreloadingResLoader::ClearEverything() { _firstLoad = true; }

}  // namespace Kestrum::Framework::Launcher
