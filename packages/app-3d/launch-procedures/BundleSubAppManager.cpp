/*
 * Loads and unloads the asset catalogs of sub-apps. Each load asks the sub-app's data for the path
 * of a catalog file, hands that path to CatalogKit, and waits for a last update before it reports
 * success. Sub-catalogs are held under a key beneath the app id, so loading and removing have to
 * agree on how that key is spelled. The class also keeps the test mode flag and the cache of
 * install facts, and offers a cheat button that wipes the sub-app folders.
 */
#include "app-3d/launch-procedures/BundleSubAppManager.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Path.h"
#include "engine/tasks/Delay.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/asset-toolkit/CatalogKit.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

RT_CLASS(BundleSubAppManager,
         RT_BASES(Kestrum::Nimbo::SubAppSys::ISubAppManager, Kestrum::Nimbo::SubAppSys::ISubAppInfoCaching));

using namespace Kestrum::Nimbo::SubAppSys;
using Kestrum::Nimbo::AssetToolkit::CatalogKit;

namespace {

// Some segments are named with their folder: "res/intro". The place of the part behind it, 0 when there is no folder.
size_t FindNamePart(const std::string& identifier) {
  // For "res/intro" the slash is at 3 and the name begins at 4. A slash at 0 or 1, as in
  // "a/intro", does not count as a folder, so the result is 0.
  const size_t slash = identifier.rfind('/');
  return slash == std::string::npos || slash < 2 ? 0 : slash + 1;
}

// Without isSegment, "shop" gives "shop.catalog.json". The segment "intro" gives
// "segments/intro/intro.seg.catalog.json", while "res/tale" brings its own folder and gives
// "segments/res/tale.seg.catalog.json".
std::string GetSubCatalogFile(const std::string& key, bool isSegment) {
  if (!isSegment) return key + ".catalog.json";
  const std::string file = key + ".seg.catalog.json";
  return FindNamePart(key) != 0 ? "segments/" + file : "segments/" + key + "/" + file;
}

}  // namespace

BundleSubAppManager::BundleSubAppManager()
    : _isTestMode(ZQV::Sys::GetInfo()->IsDebugBuild()),
      ResourceRoot(rt::Path::Combine(SubAppMan::GetRootDataFolder(), rt::AppFolders::kGames3D)),
      _infoCache(rt::New<SubAppBasicInfoCache>(ZQV::Log::GetLogger("BundleSubAppManager", ZQV::LogLevel::Error))) {
  if (Kestrum::Zaziv::DidavUrezi::CheatEnabled) {
    // The button holds the manager weakly, so the cheat list does not keep it alive.
    ZQV::Cheat::GetGroup(ZQV::Cheat::GROUP_NIMBO)
        ->AddCheat(ZQV::Cheat::Entry::Button("清理子包", {rt::WeakRef(this), &BundleSubAppManager::DeleteAllSubApps}));
  }
}

void BundleSubAppManager::DeleteAllSubApps() {
  // Works on the disk only: catalogs already loaded and the info cache are left as they are, and
  // the log line advises a restart.
  for (const std::string& folder : {ResourceRoot, SubAppMan::CustomDataFolder}) {
    if (!folder.empty() && ZQV::FiDi::DirectoryExists(folder)) ZQV::FiDi::DeleteDirectory(folder);
  }
  ZQV::Log::Info("子包清理完毕！建议重启app！");
}

void BundleSubAppManager::SetIsTestMode(bool value) {
  if (ZQV::Sys::GetInfo()->IsDebugBuild()) _isTestMode = value;
}

rt::Task<bool> BundleSubAppManager::LoadCatalog(std::string appId, rt::CancelToken token) {
  const auto path = co_await SubAppMan::GetData(appId, true)->GetBetterPerfFilePathAsync("catalog.json");
  ZQV::Log::Info("LoadCatalog(" + appId + "):" + path.value_or(""));
  if (!path || !co_await CatalogKit::LoadCatalogAsync(*path, appId, token)) co_return false;
  co_await rt::LastUpdate(token);
  co_return true;
}

// The lower-case key serves both for the file name and as the name in CatalogKit, so "Res/Tale"
// and "res/tale" are the same catalog. An empty identifier fails before a file is looked for.
rt::Task<bool> BundleSubAppManager::LoadSubCatalog(std::string appId, std::string identifier, bool isSegment,
                                                   rt::CancelToken token) {
  if (identifier.empty()) co_return false;
  const std::string key = rt::ToLower(identifier);
  const std::string fileName = GetSubCatalogFile(key, isSegment);
  const auto path = co_await SubAppMan::GetData(appId, true)->GetBetterPerfFilePathAsync(fileName);
  if (!path) {
    // The message names the part behind the folder in its given case: "Res/Other" is logged as
    // "Other".
    const std::string name = isSegment ? identifier.substr(FindNamePart(identifier)) : identifier;
    ZQV::Log::Error(rt::Format("无法找到catalog文件, appId: {0}, identifier: {1}, isSegment: {2}, fileName: {3}", appId,
                               name, isSegment, fileName));
    co_return false;
  }
  ZQV::Log::Info("LoadCatalog(" + appId + ", " + key + "):" + *path);
  if (!co_await CatalogKit::LoadSubCatalogAsync(*path, appId, key, token)) co_return false;
  co_await rt::LastUpdate(token);
  co_return true;
}

rt::Task<bool> BundleSubAppManager::LoadLanguageCatalog(std::string appId, std::string language,
                                                        rt::CancelToken token) {
  if (language.empty()) {
    language = ZQV::Sys::GetInfo()->GetLanguage();
    ZQV::Log::Warning("语言参数为空，使用系统默认的语言" + language);
  }
  const SubAppMan::Data data = SubAppMan::GetData(appId, true);
  std::string fileName;
  std::optional<std::string> path;
  // Without a catalog for this language the path stays empty and the error below follows. The
  // language is not put in lower case; it becomes the catalog's key as given.
  if (data->HasLanguageCatalog(language, fileName)) path = co_await data->GetBetterPerfFilePathAsync(fileName);
  if (!path) {
    ZQV::Log::Error("无法找到catalog文件, appId: " + appId + ", language: " + language + ", fileName: " + fileName);
    co_return false;
  }
  ZQV::Log::Info("LoadLanguageCatalog(" + appId + ", " + language + "):" + *path);
  if (!co_await CatalogKit::LoadSubCatalogAsync(*path, appId, language, token)) co_return false;
  co_await rt::LastUpdate(token);
  co_return true;
}

bool BundleSubAppManager::RemoveCatalog(const std::string& appId) { return CatalogKit::RemoveCatalog(appId); }

bool BundleSubAppManager::RemoveSubCatalog(const std::string& appId, const std::string& identifier) {
  // By the key that it was loaded under; languages, and files that give the short id, go by the name as it is.
  const bool byKey = CatalogKit::RemoveSubCatalog(appId, rt::ToLower(identifier));
  // This removal stands left of ||, so it is tried even when the one by key has succeeded.
  return CatalogKit::RemoveSubCatalog(appId, identifier.substr(FindNamePart(identifier))) || byKey;
}

bool BundleSubAppManager::IsEmbedded(const SubAppMan::Data& data) {
  return data && data->GetStructInfo() && data->GetStructInfo()->IsPartial();
}

}  // namespace App::Main
