#include "games-2d/sub-app-layer/products/IProduct.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/files/ClaimFolder.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/files/ScriptFiles.h"
#include "foundation/union/DidavUrezi.h"
#include "games-2d/framework/Global.h"
#include "games-2d/sub-app-layer/AudioNeighbour.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "games-2d/sub-app-layer/products/ProductUtil.h"
#include "services-2d/app-data/BuildInModulesCtrl.h"
#include "services-2d/app-data/CacheModulesCtrl.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/host-bridge/NativeProtocol.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/prefs/BinaryFilePreferences.h"

namespace Kestrum::Modules::SubAppSys::Products {

RT_CLASS(IProduct);

using App::BuildInModulesCtrl;
using App::Info;
using Native::NativeProtocol;
using Prefs::Preferences;
using Files = App::SubAppManageUtil;

static constexpr const char* kCommon = "Common";

static rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<IProduct>(); }

void IProduct::ResetCollisionRelations() { Zaziv::DidavUrezi::ResetAllCollisionRelations(); }

rt::Task<> IProduct::Prepare(LoadGameData loadGameData, Texts buildInModuleIds, bool isMix, bool usesDataPath) {
  ResetCollisionRelations();
  SetInfo(loadGameData);
  Info::IsMix = isMix;
  Info::GameDataPath = usesDataPath ? loadGameData->gameDataPath : "";
  Info::IsGameDataPath = !Info::GameDataPath.empty();
  loadGameData->ident = SubAppInfo::ExtractName(loadGameData->ident);
  if (const auto readSettings = AudioNeighbour::Get().readSettings) readSettings();
  co_await BuildInModulesCtrl::Initialize(std::move(buildInModuleIds));
  co_await App::CacheModulesCtrl::MergeAhead(loadGameData->ident);
}

void IProduct::SetGameFolders(const LoadGameData& loadGameData) {
  const App::LoadGameData& data = *loadGameData;
  Texts given{data.subpkgPath,     data.basepkgPath,        data.gameDataPath,
              data.titleImagePath, data.gameRecordDataPath, data.titleAudioPath};
  for (const App::ModulePathInfo& module : data.pkgPaths) given.insert(given.end(), {module.pkgPath, module.soundPath});
  // The game can make these two itself, but not the way to them: for a new child there is none yet.
  for (const std::string& folder : {data.gameDataPath, data.gameRecordDataPath})
    if (!folder.empty()) rt::Guarded([&] { rt::Directory::Create(rt::Path::GetDirectoryName(folder)); });
  rt::ScriptFiles::SetGiven(std::move(given));
}

void IProduct::SetInfo(const LoadGameData& loadGameData) {
  SetGameFolders(loadGameData);
  Info::Lang = loadGameData->language.empty() ? "zh" : loadGameData->language;
  Info::IsModuleSwich = false;
  Info::IsAllowExit = true;
  Info::LoadGameData = loadGameData;
  Info::GamePath = loadGameData->subpkgPath;
}

void IProduct::ReadVersion() {
  if (const auto version = SubAppInfo::GetVersionByPath(Info::GamePath)) Info::VersionCode = *version;
}

void IProduct::SetSaves(const std::string& folder, bool alwaysDeletesCache) {
  for (const std::string& needed : {Preferences::GetRootPath(), folder, Files::GetDownloadPath()})
    rt::ClaimFolder(needed);
  Preferences::RemoveCacheAll();
  Info::GameRecordDataPath = folder;
  const auto factory = rt::New<Prefs::BinaryFilePreferencesFactory>();
  factory->SetRoot(folder);
  Preferences::Register(factory);
  if (alwaysDeletesCache || std::exchange(SubAppInfo::IsDeleteCache, false)) SubAppInfo::PreferencesDeleteCache();
}

void IProduct::AddWorldModule(const std::string& id, const std::string& folderName, const std::string& root) {
  const auto module = rt::New<App::WorldBuildInModule>();
  module->SetSubappID(id);
  module->SetFolderName(folderName);
  module->ResourceRootersistantDataReplace = root;
  module->SetIsLaunchCopy(false);
  module->SetUseStreamingAssetsPath(false);
  BuildInModulesCtrl::AddBuildInModule(module);
}

void IProduct::ApplyGameSoundSettings() {
  const std::string answer = NativeProtocol::GameSoundingSetting().value_or("");
  Zaziv::SoundSettings settings;
  if (answer.empty() || !Zaziv::DidavUrezi::TryParseSoundSettings(answer, settings)) return;
  Framework::App::Global::AudioConfig = {settings.bgVolume, settings.soundEffectVolume};
  const auto setVolumes = AudioNeighbour::Get().setVolumes;
  if (setVolumes) setVolumes(settings.soundEffectVolume, settings.bgVolume);
}

// ---- The modules that a game names

std::optional<IProduct::Texts> IProduct::GetModules() {
  if (Info::GamePath.empty()) return {};
  return SubAppInfo::GetListOption(SubAppInfo::GetEntryByPath(Info::GamePath), "Modules");
}

bool IProduct::AddBuildInfo(const LoadGameData& loadGameData, ModuleRule rule) {
  const bool isWorld = rule == ModuleRule::World, isVyr = rule == ModuleRule::Vyr;
  if ((isWorld || isVyr) && NativeProtocol::IsInternationalApp()) return true;

  std::optional<Texts> found = GetModules();
  if (!found && rule != ModuleRule::DlmTest) return true;
  Texts modules = found.value_or(Texts());
  if (rule == ModuleRule::DlmTest) {
    const auto entry = SubAppInfo::GetEntryByPath(Info::GamePath);
    for (const std::string& id : SubAppInfo::GetListOption(entry, "WolrdBuildInModules").value_or(Texts())) {
      if (std::ranges::find(modules, id) == modules.end()) modules.push_back(id);
    }
  } else if (rule != ModuleRule::Dlm || BuildInModulesCtrl::GetBuildInModule(kCommon)) {
    if (const auto common = std::ranges::find(modules, kCommon); common != modules.end()) modules.erase(common);
  }
  if (modules.empty() && rule != ModuleRule::Dlm) return true;

  if (loadGameData->pkgPaths.empty()) {
    if (!isWorld && !isVyr) rt::LogError("AddBuildInfo: Missing pkgPaths");
    return isWorld;
  }
  for (const std::string& id : modules) {
    const auto given = std::ranges::find(loadGameData->pkgPaths, id, &App::ModulePathInfo::ident);
    if (given == loadGameData->pkgPaths.end()) {
      if (!isWorld && !isVyr) rt::LogWarning("Module " + id + " missing in pkgPaths");
      return false;
    }
    const std::string& folder = given->pkgPath;
    if (isWorld || isVyr) {
      if (!Utils::ProductUtil::SubValid(folder, Info::Lang)) {
        rt::Log("AddBuildInfo path error: " + folder);
        return false;
      }
    } else if (folder.empty() || !rt::File::Exists(rt::Path::Combine(folder, Files::FILE_NAME_CATALOG))) {
      rt::LogWarning("Invalid path for module " + id + ": " + folder);
      return false;
    }
    if (const auto old = BuildInModulesCtrl::GetBuildInModule(id); old && rule == ModuleRule::DlmTest) {
      BuildInModulesCtrl::RemoveBuildInModule(old);
      rt::LogWarning("修改内置子包为世界子包: " + id);
    }
    AddWorldModule(id, "", folder);
  }
  return true;
}

bool IProduct::TryAddBuildInfo(const LoadGameData& loadGameData, ModuleRule rule) {
  try {
    return AddBuildInfo(loadGameData, rule);
  } catch (const rt::Exception& error) {
    rt::LogError("OnUpdateWorldInfos error: " + error.GetMessage());
    return false;
  }
}

// ---- Saves

bool IProduct::HasFiles(const std::string& folder) {
  return rt::Directory::Exists(folder) &&
         !rt::Directory::GetFiles(folder, "*", rt::Directory::Search::AllBelow).empty();
}

void IProduct::MoveFileToDestination(const std::string& file, const std::string& oldPath, const std::string& savePath) {
  const size_t name = file.find_first_not_of('/', oldPath.size());
  const std::string destination = rt::Path::Combine(savePath, file.substr(name));
  try {
    rt::Directory::Create(rt::Path::GetDirectoryName(destination));
    rt::File::Move(file, destination, true);
  } catch (const rt::Exception& error) {
    rt::LogWarning("无法移动文件 " + file + " 到 " + destination + ": " + error.GetMessage());
  }
}

static std::string GetWaitingFolder(const std::string& path) { return path + ".moving"; }

void IProduct::MoveFiles(const std::string& oldPath, const std::string& newPath) {
  const std::string waiting = GetWaitingFolder(newPath);
  for (const std::string& file : rt::Directory::GetFiles(oldPath, "*", rt::Directory::Search::AllBelow))
    MoveFileToDestination(file, oldPath, waiting);
  if (!HasFiles(waiting)) return;
  rt::Directory::Delete(newPath);
  rt::Directory::Move(waiting, newPath);
}

void IProduct::MoveFilesToSavePath(const std::string& oldPath, const std::string& newPath) {
  if (!rt::Directory::Exists(oldPath)) return;
  if (HasFiles(newPath)) return Logger()->Debug("存档修复 新目录存在且存在文件: " + oldPath);
  try {
    const bool hasSaves = HasFiles(oldPath) || HasFiles(GetWaitingFolder(newPath));
    if (hasSaves) MoveFiles(oldPath, newPath);
    if (HasFiles(oldPath)) return;
    rt::Directory::Delete(oldPath);
    Logger()->Debug(hasSaves ? "存档修复完成，旧存档目录 " + oldPath + " 已删除"
                             : "存档修复 旧目录存在但没有文件: " + oldPath);
  } catch (const rt::Exception& error) {
    Logger()->Error("存档修复过程中发生错误: " + error.GetMessage(), std::current_exception());
  }
}

}  // namespace Kestrum::Modules::SubAppSys::Products
