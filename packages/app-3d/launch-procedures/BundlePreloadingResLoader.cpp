/*
 * Registers a sub-app's catalogs with the resource system and keeps the resulting indexers on the
 * SubApp itself, as this class has no state. TryPreload adds the main catalog first and the
 * language catalogs only if that one is binary. TryUnloadAll takes back what was added, with
 * ResIndexer as the sign that there is something to undo. Caches shared by the whole app are
 * cleared only when no other sub-app runs beside this one.
 */
#include "app-3d/launch-procedures/BundlePreloadingResLoader.h"

#include "engine/assets/AssetBundle.h"
#include "engine/assets/Assets.h"
#include "engine/core/Describe.h"
#include "engine/scene/loading/UnusedAssets.h"
#include "engine/tasks/GuardedAsync.h"
#include "services/zqv/aud/AudioLoaders.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/res/Res.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/asset-toolkit/CatalogLoaderInfo.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace App::Main {

RT_CLASS(BundlePreloadingResLoader, RT_BASES(Kestrum::Nimbo::SubAppSys::ISubAppResPreloader));

using Kestrum::Nimbo::AssetToolkit::CatalogLoaderInfo;
using Kestrum::Nimbo::SubAppSys::SubAppManagementData;
using Kestrum::Nimbo::SubAppSys::SubAppSystem;
using ZQV::Res;

namespace {

// None when the sub-app has no catalog in that language. The kind is for the log.
rt::Task<rt::Ref<Res::IResIndexer>> AddLanguageCatalog(rt::Ref<SubAppManagementData> data, std::string language,
                                                       std::string kind) {
  std::string fileName;
  if (!data->HasLanguageCatalog(language, fileName)) co_return nullptr;
  const std::string path = (co_await data->GetBetterPerfFilePathAsync(fileName)).value_or("");
  auto indexer = co_await Res::AddIndexerAsync(
      CatalogLoaderInfo{.id = data->GetAppId(), .catalogPath = path, .language = language, .resPaths = {}});
  ZQV::Log::Info("[BundlePreloadingResLoader] appId: " + data->GetAppId() + " " + kind + " catalogPath: " + path);
  co_return indexer;
}

}  // namespace

rt::Task<> BundlePreloadingResLoader::TryPreload(SubApp subApp) {
  // These caches are global: clearing them beside a running sub-app would take its catalogs away
  // too.
  if (!SubAppSystem::IsBesideOthers(subApp)) {
    rt::AssetBundle::ClearDownloads();
    rt::Assets::ClearCatalogs();
  }
  const std::string& appId = subApp->GetAppId();
  const auto path = co_await subApp->GetData()->GetBetterPerfFilePathAsync("catalog.json");
  // Ends without setting ResIndexer, so a later unload finds nothing to undo.
  if (!path) {
    ZQV::Log::Error("无法找到子包" + appId + "的catalog文件！子包寻址资源初始化失败！");
    co_return;
  }
  ZQV::Log::Info("[BundlePreloadingResLoader] appId: " + appId + " catalogPath: " + *path);
  subApp->ResIndexer = co_await Res::AddIndexerAsync(
      CatalogLoaderInfo{.id = appId, .catalogPath = *path, .language = {}, .resPaths = {}});
  if (subApp->ResIndexer->GetUseBinary()) co_await TryLoadLanguageCatalogs(subApp);
}

rt::Task<> BundlePreloadingResLoader::TryLoadLanguageCatalogs(SubApp subApp) {
  const rt::Ref<SubAppManagementData> data = subApp->GetData();
  const std::string language = ZQV::Sys::GetInfo()->GetLanguage();
  subApp->InterResIndexer = co_await AddLanguageCatalog(data, language, "inter");
  // BackResIndexer is left as it was; the unload skips it when it is null.
  if (!SubAppManagementData::NeedBackLanguage()) co_return;
  const std::string backLanguage = data->GetBackLanguage();
  subApp->BackResIndexer = co_await AddLanguageCatalog(data, backLanguage, "back");
}

rt::Task<> BundlePreloadingResLoader::UnloadAll(SubApp subApp) {
  // The lambda may refer to the parameter, because this coroutine stays suspended, and keeps it
  // alive, until the guarded call is done.
  co_await rt::GuardedAsync([&] { return TryUnloadAll(subApp); });
}

rt::Task<> BundlePreloadingResLoader::TryUnloadAll(SubApp subApp) {
  // A second unload ends here too, as the first one leaves ResIndexer null.
  if (!subApp->ResIndexer) co_return;
  // Goes through pointers, so that the exchange empties the SubApp's own fields and not copies of
  // them.
  for (auto* indexer : {&subApp->ResIndexer, &subApp->InterResIndexer, &subApp->BackResIndexer})
    if (*indexer) Res::RemoveIndexer(std::exchange(*indexer, nullptr));
  // Sounds are held by a manager of their own, and each call releases those of one policy, hence
  // two calls.
  if (auto sounds = Res::FindManager(ZQV::Impl::Aud::Default::ResourceAudioLoader::kManagerName, subApp->GetAppId())) {
    sounds->UnloadAll(Res::ReleasePolicy::Manual);
    sounds->UnloadAll(Res::ReleasePolicy::OnSceneChange);
  }
  if (!SubAppSystem::IsBesideOthers(subApp)) rt::Assets::ClearCatalogs();
  // Comes last, when the indexers and sounds have been let go and their assets can count as
  // unused.
  co_await rt::UnusedAssets::ReleaseAsync();
}

}  // namespace App::Main
