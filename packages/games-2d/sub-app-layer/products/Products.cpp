#include "games-2d/sub-app-layer/products/Products.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/files/Directory.h"
#include "engine/files/Path.h"
#include "foundation/union/crash-report/CrashReportHelper.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/prefs/Preferences.h"

namespace Kestrum::Modules::SubAppSys::Products {

RT_CLASS(PxtProduct, RT_BASES(IProduct));
RT_CLASS(VyrProduct, RT_BASES(IProduct));
RT_CLASS(DlmProduct, RT_BASES(IProduct));
RT_CLASS(DlmTestProduct, RT_BASES(IProduct));
RT_CLASS(DlmTestOldProduct, RT_BASES(DlmTestProduct));
RT_CLASS(WorldProduct, RT_BASES(IProduct));
RT_CLASS(WorldVyrProduct, RT_BASES(IProduct));
RT_CLASS(Kestrum::Modules::SubAppSys::Products::Recommends::VyrRecommend, RT_BASES(IProduct));

using App::BuildInModulesCtrl;
using App::EGameType;
using App::Info;
using Files = App::SubAppManageUtil;

namespace {

constexpr const char* kCommon = "Common";

// The name comes from the host, and must not lead out of the saves.
std::string SavesOf(const std::string& name) {
  return rt::Path::CombineInside(Prefs::Preferences::GetRootPath(), name);
}

// Returns the folder that the host names for a game's saves, or an empty text.
std::string GivenSaves(const App::LoadGameData& data) {
  const size_t end = data.gameRecordDataPath.find_last_not_of('/');
  return end == std::string::npos ? "" : data.gameRecordDataPath.substr(0, end + 1);
}

// Tells whether the folder is there for one game's saves alone. Only such a one may be deleted.
bool IsOneGamesSaves(const std::string& folder, const App::LoadGameData& data) {
  const std::string own = rt::Path::GetFullPath(folder) + "/";
  auto holds = [&](const std::string& path) {
    return !path.empty() && (rt::Path::GetFullPath(path) + "/").starts_with(own);
  };
  return !holds(Prefs::Preferences::GetRootPath()) && !holds(Files::PersistantDataPath) && !holds(data.subpkgPath) &&
         !holds(data.gameDataPath) && !holds(data.basepkgPath) &&
         std::ranges::none_of(data.pkgPaths, holds, &App::ModulePathInfo::pkgPath);
}

// Returns the shared modules that the game brings along. The second name is how most games write it.
std::vector<std::string> GetWorldModules(const SubAppInfo::Json& entry) {
  if (SubAppInfo::GetOption(entry, "WorldBuildInModules"))
    return SubAppInfo::GetListOption(entry, "WorldBuildInModules").value_or(std::vector<std::string>());
  return SubAppInfo::GetListOption(entry, "WolrdBuildInModules").value_or(std::vector<std::string>());
}

// Reads "Common" from a folder of its own where the host names one.
void PlaceCommon(const std::string& folder) {
  const auto common = rt::Cast<App::WorldBuildInModule>(BuildInModulesCtrl::GetBuildInModule(kCommon));
  if (folder.empty() || !common) return;
  common->SetFolderName("");
  common->ResourceRootersistantDataReplace = folder;
}

}  // namespace

rt::Task<bool> PxtProduct::OnUpdateWorldInfos(LoadGameData loadGameData) {
  co_await Prepare(loadGameData, {"Framework", "Common"});
  SetSaves(SavesOf("GRAFT_PXT"));
  ReadVersion();
  co_return true;
}

rt::Task<bool> VyrProduct::OnUpdateWorldInfos(LoadGameData loadGameData) {
  using Zaziv::CrashReport::CrashReportHelper;
  co_await Prepare(loadGameData, {"Framework", "Common"}, true, false);
  Info::SetGameType(EGameType::Vyr);
  if (loadGameData->graftType.empty()) loadGameData->graftType = "GRAFT_VYR";

  std::string saves = SavesOf("GRAFT_VYR");
  if (loadGameData->babyID.empty()) {
    CrashReportHelper::PrintLog("VyrProduct OnUpdateWorldInfos 11");
  } else {
    CrashReportHelper::PrintLog("VyrProduct OnUpdateWorldInfos 22");
    const std::string old = std::exchange(saves, SavesOf("GRAFT_VYR_" + loadGameData->babyID));
    if (rt::Directory::Exists(old) && !HasFiles(saves)) {
      MoveFiles(old, saves);
      for (const std::string& folder : rt::Directory::GetDirectories(old)) {
        if (!HasFiles(folder)) rt::Directory::Delete(folder);
      }
    }
  }
  SetSaves(saves);
  co_return TryAddBuildInfo(loadGameData, ModuleRule::Vyr);
}

rt::Task<bool> DlmProduct::OnUpdateWorldInfos(LoadGameData loadGameData) {
  return PrepareDlm(loadGameData, {"Framework", "Common"}, ModuleRule::Dlm);
}

rt::Task<bool> DlmTestProduct::OnUpdateWorldInfos(LoadGameData loadGameData) {
  return PrepareDlm(loadGameData, {"Framework"}, ModuleRule::DlmTest);
}

rt::Task<bool> DlmTestOldProduct::OnUpdateWorldInfos(LoadGameData loadGameData) {
  Info::SetGameType(EGameType::Single);
  return DlmTestProduct::OnUpdateWorldInfos(loadGameData);
}

rt::Task<bool> IProduct::PrepareDlm(LoadGameData loadGameData, Texts buildInModuleIds, ModuleRule rule) {
  co_await Prepare(loadGameData, std::move(buildInModuleIds));
  SetSaves(SavesOf("GRAFT_DLM"));
  co_return AddBuildInfo(loadGameData, rule);
}

rt::Task<> IProduct::PrepareWorld(LoadGameData loadGameData, bool isMix) {
  co_await Prepare(loadGameData, {"Framework"}, isMix);
  Info::CommonDataPath = rt::Path::Combine(Info::GamePath, "BuildInResources");
  ReadVersion();
  const SubAppInfo::Json entry = SubAppInfo::GetEntryByPath(Info::GamePath);
  if (const auto code = SubAppInfo::GetOption(entry, "PackageCode"))
    Info::SetPackageCode(code->AsString().value_or(""));
  std::vector<std::string> modules = GetWorldModules(entry);
  const auto common = SubAppInfo::GetOption(entry, kCommon);
  const bool hasCommon = common && common->AsBool();
  if (isMix || (hasCommon && std::ranges::find(modules, kCommon) == modules.end())) modules.push_back(kCommon);
  for (const std::string& id : modules) AddWorldModule(id, "E2dApp/" + id, Info::CommonDataPath);
  PlaceCommon(loadGameData->basepkgPath);
}

rt::Task<bool> WorldProduct::OnUpdateWorldInfos(LoadGameData loadGameData) {
  const App::LoadGameData& data = *loadGameData;
  const std::string fullName = data.ident;
  const bool hasGraftType = !data.graftType.empty();
  co_await PrepareWorld(loadGameData, hasGraftType);

  std::string saves = GivenSaves(data);
  if (saves.empty()) {
    const std::string& name = hasGraftType ? data.graftType : fullName;
    if (name.empty()) throw rt::ArgumentException("the game has no name");
    saves = SavesOf(name);
  }
  const bool isFirst = !hasGraftType && data.packageType == "1" && data.first == 1;
  if (isFirst && IsOneGamesSaves(saves, data)) rt::Directory::Delete(saves);
  SetSaves(saves, !hasGraftType);
  ApplyGameSoundSettings();
  co_return TryAddBuildInfo(loadGameData, ModuleRule::World);
}

rt::Task<bool> WorldVyrProduct::OnUpdateWorldInfos(LoadGameData loadGameData) {
  const App::LoadGameData& data = *loadGameData;
  const auto log = Log::LogManager::GetLogger<WorldVyrProduct>();
  co_await PrepareWorld(loadGameData, true);
  log->Debug("WorldVyrProduct init");
  log->Debug("WorldVyrProduct loadGameData.basepkgPath:" + data.basepkgPath);

  std::string saves = GivenSaves(data);
  if (saves.empty()) {
    saves = SavesOf("GRAFT_VYR");
    if (!data.babyID.empty()) {
      const std::string old = std::exchange(saves, SavesOf("GRAFT_VYR_" + data.babyID));
      MoveFilesToSavePath(old, saves);
    }
  }
  SetSaves(saves);
  ApplyGameSoundSettings();
  co_return TryAddBuildInfo(loadGameData, ModuleRule::Vyr);
}

rt::Task<bool> Recommends::VyrRecommend::OnUpdateWorldInfos(LoadGameData loadGameData) {
  ResetCollisionRelations();
  SetGameFolders(loadGameData);
  Info::Lang = loadGameData->language.empty() ? "zh" : loadGameData->language;
  Info::GamePath = loadGameData->subpkgPath;
  SetSaves(SavesOf("GRAFT_VYR"));
  co_return true;
}

}  // namespace Kestrum::Modules::SubAppSys::Products
