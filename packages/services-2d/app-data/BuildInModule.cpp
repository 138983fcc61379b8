#include "services-2d/app-data/BuildInModule.h"

#include <algorithm>
#include <set>

#include "engine/core/Describe.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/text/Version.h"
#include "services-2d/app-data/internal/ModuleFiles.h"
#include "services-2d/log/LogManager.h"
#include "services-2d/util/KSFileUtility.h"

namespace Kestrum::App {

RT_CLASS(BuildInModule);
RT_CLASS(WorldBuildInModule, RT_BASES(BuildInModule));

using rt::Path::Combine;
using Files = SubAppManageUtil;

namespace {

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<BuildInModule>(); }

// Returns the folders of the languages in which there is any file: "res", "res#lang_fr", "res#lang_zh/zht".
std::set<std::string> GetLanguageFolders(const std::string& root, bool isStreamingAssets) {
  const size_t rootLength = Files::NormalizePath(root, isStreamingAssets).size();
  std::set<std::string> folders;
  for (std::string file : Files::GetFiles(root, isStreamingAssets, "*", Files::Search::AllBelow)) {
    file.erase(0, file.find_first_not_of('/', rootLength));
    const size_t start = file.starts_with("res#lang_zh/") ? file.find('/') + 1 : 0, end = file.find('/', start);
    if (file.starts_with("res") && end != std::string::npos) folders.insert(file.substr(0, end));
  }
  return folders;
}

rt::Task<> CopyOut(std::string from, std::string to) {
  Logger()->Debug("TryCopyFromStreamingAssetsFolderTask: " + from + " to " + to);
  if (!Files::DirectoryExists(from, true)) co_return;
  auto record = Files::LoadSubAppVersionInfo(from, true);
  // Half a copy must not pass for current.
  rt::File::Delete(Combine(to, Files::FILE_NAME_VERSION));
  co_await ModuleFiles::ForEachFile(from, true, [&](const std::string& file) {
    Util::KSFileUtility::CopyOrMoveFile(Combine(from, file), Combine(to, file), true, false).GetResult();
  });
  record->IsBuildInModule = true;
  Files::SaveData(to, record);
  Logger()->Debug("Copyed from: " + from + " to " + to);
}

}  // namespace

void BuildInModule::SetUseStreamingAssetsPath(bool value) {
  _useStreamingAssets = value;
  m_version = nullptr;
}

std::string BuildInModule::GetResourceRoot() const {
  return _useStreamingAssets ? ResourceRootFromStreamingAssets() : GetPersistantRoot();
}

std::string BuildInModule::ResourceRootFromStreamingAssets() const {
  return Combine(Files::StreamingAssetDataPath, _folderName);
}

std::string BuildInModule::ResourceRootFromPersistantData(const std::string& folderName) const {
  return Combine(Files::PersistantDataPath, folderName.empty() ? _folderName : folderName);
}

std::pair<std::string, bool> BuildInModule::GetVersionFilePath() const {
  return {Combine(GetResourceRoot(), Files::FILE_NAME_VERSION), _useStreamingAssets};
}

BuildInModule::VersionInfo BuildInModule::GetVersion() {
  if (!m_version) UpdateVersion();
  return m_version;
}

void BuildInModule::UpdateVersion() {
  if (_useStreamingAssets && m_version) return;
  const VersionInfo record = Files::TryReadData(GetResourceRoot());
  m_version = record ? record->Copy() : rt::New<SubAppSys::SubAppVersionInfo>();
  if (_useStreamingAssets || !record) m_version->IsBuildInModule = true;
}

bool BuildInModule::CheckUseSteam() {
  SetUseStreamingAssetsPath(!CheckPer2SteamVersion(false));
  return _useStreamingAssets;
}

bool BuildInModule::CheckPer2SteamVersion(bool isRevision) {
  const std::string persistent = GetPersistantRoot(), packaged = ResourceRootFromStreamingAssets();
  if (!Files::IsValid(persistent, false)) return false;
  if (!Files::IsValid(packaged, true)) {
    Logger()->Warn("$" + _subappID + "配置的内置子包没有放资源 path: $" + packaged);
    return true;
  }
  VersionInfo record = ModuleFiles::UnlessDamaged([&] { return Files::LoadSubAppVersionInfo(persistent, false); });
  if (!record || !CompareVersions(record, Files::LoadSubAppVersionInfo(packaged, true), isRevision)) return false;
  return !record->IsBuildInModule || CheckLanguageFiles();
}

bool BuildInModule::CompareVersions(const VersionInfo& persistent, const VersionInfo& packaged, bool isRevision) {
  auto read = [](const VersionInfo& info) {
    return rt::Version::TryParse(info->VersionCode).value_or(rt::Version(0, 0, 0));
  };
  auto order = read(persistent) <=> read(packaged);
  return order > 0 || (order == 0 && isRevision && persistent->Revision == packaged->Revision);
}

bool BuildInModule::CheckLanguageFiles() const {
  return std::ranges::includes(GetLanguageFolders(GetPersistantRoot(), false),
                               GetLanguageFolders(ResourceRootFromStreamingAssets(), true));
}

rt::Task<> BuildInModule::CheckCopyFromStreamingAssets(bool isCheck, bool isRevision, bool isCopy) {
  bool usePackage = !(CheckPer2SteamVersion(isRevision) && isCheck);
  if (usePackage && isCopy) usePackage = co_await CopyFromStreamingAssets();
  SetUseStreamingAssetsPath(usePackage);
}

rt::Task<bool> BuildInModule::CopyFromStreamingAssets() {
  try {
    co_await TryCopyFromStreamingAssetsFolderTask();
    co_return false;
  } catch (...) {
    Logger()->Warn("Cannot copy the built-in module " + _subappID, std::current_exception());
  }
  co_return true;
}

rt::Task<> BuildInModule::TryCopyFromStreamingAssetsFolderTask() {
  const std::string to = GetPersistantRoot();
  return ModuleFiles::JoinOrStart(to, [&] { return CopyOut(ResourceRootFromStreamingAssets(), to); });
}

std::string WorldBuildInModule::ResourceRootFromStreamingAssets() const {
  if (ResourceRootStreamingAssetsReplace.empty()) return BuildInModule::ResourceRootFromStreamingAssets();
  return Combine(ResourceRootStreamingAssetsReplace, GetFolderName());
}

std::string WorldBuildInModule::ResourceRootFromPersistantData(const std::string& folderName) const {
  if (ResourceRootersistantDataReplace.empty()) return BuildInModule::ResourceRootFromPersistantData(folderName);
  return Combine(ResourceRootersistantDataReplace, folderName.empty() ? GetFolderName() : folderName);
}

}  // namespace Kestrum::App
