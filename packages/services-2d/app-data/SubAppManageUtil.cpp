#include "services-2d/app-data/SubAppManageUtil.h"

#include "engine/core/StateReset.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/MemoryStream.h"
#include "engine/files/Path.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/VersionCache.h"
#include "services-2d/app-data/internal/ModuleFiles.h"
#include "services-2d/luabundle/LuaBinUtil.h"
#include "services-2d/util/KSFileUtility.h"
#include "services-2d/util/TimeUtilities.h"

namespace Kestrum::App {

using rt::Path::Combine;
using SubAppSys::SubAppVersionInfo;
using Zaziv::PackageReader::PackageAssetsLoader;

namespace {

class SubAppFileOperations : public rt::Object, public Tovu::LuaBundle::IFileOperations {
  RT_LOCAL_OBJECT(SubAppFileOperations, Tovu::LuaBundle::IFileOperations)
  using Files = SubAppManageUtil;
  bool IsStreamingAssetPath(const std::string& path) override { return Files::IsStreamingAssetPath(path); }
  std::vector<uint8_t> ReadAllBytes(const std::string& path, bool packed) override {
    return Files::ReadAllBytes(path, packed);
  }
  std::string ReadAllText(const std::string& path, bool packed) override { return Files::ReadAllText(path, packed); }
  bool FileExists(const std::string& path, bool packed) override { return Files::FileExists(path, packed); }
  rt::Ref<rt::Stream> OpenRead(const std::string& path, bool packed) override {
    // Bundles are read at any place, which a deflated entry of the package does not allow.
    auto stream = Files::OpenRead(path, packed);
    if (stream->CanSeek()) return stream;
    return rt::New<rt::MemoryStream>(stream->ReadToEnd());
  }
  std::vector<std::string> GetFiles(const std::string& path, bool packed, const std::string& pattern,
                                    Files::Search search) override {
    return Files::GetFiles(path, packed, pattern, search);
  }
  bool DirectoryExists(const std::string& path, bool packed) override { return Files::DirectoryExists(path, packed); }
};

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  SubAppManageUtil::StreamingAssetDataPath = SubAppManageUtil::PersistantDataPath = "";
});

}  // namespace

void SubAppManageUtil::CheckInit() {
  StreamingAssetDataPath = rt::Replace(rt::AppFolders::GetStreamingAssets(), "\\", "/");
  PersistantDataPath = rt::Replace(rt::AppFolders::GetPersistentData(), "\\", "/");
  Tovu::LuaBundle::LuaBinUtil::SetFileOps(rt::New<SubAppFileOperations>());
}

std::string SubAppManageUtil::GetDownloadPath() { return Combine(rt::AppFolders::GetTemporaryCache(), "dl_temp"); }

std::string SubAppManageUtil::GetSubAppCachePath() {
  return Combine(Info::IsGameDataPath ? Info::GameDataPath : rt::AppFolders::GetTemporaryCache(), APP_TEMP_FOLDER_NAME);
}

std::string SubAppManageUtil::GetResFolder(const std::string& code) {
  if (code == "en") return "res";
  if (code == "zh") return "res#lang_zh/zh";
  if (code == "zh-Hant") return "res#lang_zh/zht";
  if (code == "id") return "res#lang_in";
  if (code == "x2" || code == "x4") return "";
  return "res#lang_" + code;
}

bool SubAppManageUtil::IsStreamingAssetPath(const std::string& path) {
  return Util::KSFileUtility::IsStreamingAssetPath(path);
}

std::string SubAppManageUtil::NormalizePath(const std::string& path, bool isStreamingAssets) {
  const std::string& root = StreamingAssetDataPath;
  if (!isStreamingAssets || root.empty() || !path.starts_with(root)) return path;
  return path.substr(std::min(root.size() + 1, path.size()));
}

bool SubAppManageUtil::FileExists(const std::string& path, bool isStreamingAssets) {
  return isStreamingAssets ? PackageAssetsLoader::FileExists(NormalizePath(path, true)) : rt::File::Exists(path);
}

bool SubAppManageUtil::DirectoryExists(const std::string& path, bool isStreamingAssets) {
  return isStreamingAssets ? PackageAssetsLoader::DirectoryExists(NormalizePath(path, true))
                           : rt::Directory::Exists(path);
}

rt::Ref<rt::Stream> SubAppManageUtil::OpenRead(const std::string& path, bool isStreamingAssets) {
  if (isStreamingAssets) return PackageAssetsLoader::OpenRead(NormalizePath(path, true));
  return rt::File::OpenRead(path);
}

std::string SubAppManageUtil::ReadAllText(const std::string& path, bool isStreamingAssets) {
  return isStreamingAssets ? PackageAssetsLoader::ReadAllText(NormalizePath(path, true)) : rt::File::ReadAllText(path);
}

std::vector<uint8_t> SubAppManageUtil::ReadAllBytes(const std::string& path, bool isStreamingAssets) {
  return isStreamingAssets ? PackageAssetsLoader::ReadAllBytes(NormalizePath(path, true))
                           : rt::File::ReadAllBytes(path);
}

std::vector<std::string> SubAppManageUtil::GetFiles(const std::string& path, bool isStreamingAssets,
                                                    const std::string& searchPattern, Search searchOption) {
  return isStreamingAssets ? PackageAssetsLoader::GetFiles(NormalizePath(path, true), searchPattern, searchOption)
                           : rt::Directory::GetFiles(path, searchPattern, searchOption);
}

std::vector<std::string> SubAppManageUtil::GetDirectories(const std::string& path, const std::string& searchPattern,
                                                          Search searchOption, bool isStreamingAssets) {
  if (!isStreamingAssets) return rt::Directory::GetDirectories(path, searchPattern, searchOption);
  auto directories = PackageAssetsLoader::GetDirectories(NormalizePath(path, true), searchPattern, searchOption);
  for (std::string& directory : directories) {
    directory.pop_back();
    directory = Combine(rt::AppFolders::GetStreamingAssets(), directory);
  }
  return directories;
}

uint32_t SubAppManageUtil::GetLastWriteTime(const std::string& path, bool isStreamingAssets) {
  if (isStreamingAssets) return 0;
  return Framework::Utilities::TimeUtilities::ToTimeStamp(rt::File::GetLastWriteTime(path).ToLocal());
}

bool SubAppManageUtil::IsValid(const std::string& folder, bool isStreamingAssets) {
  return FileExists(Combine(folder, FILE_NAME_ENTRIES), isStreamingAssets) &&
         FileExists(Combine(folder, FILE_NAME_CATALOG), isStreamingAssets);
}

bool SubAppManageUtil::IsValidVersion(const std::string& folder, bool isStreamingAssets) {
  return FileExists(Combine(folder, FILE_NAME_VERSION), isStreamingAssets);
}

std::string SubAppManageUtil::LoadEntry(const std::string& folder, bool isStreamingAssets) {
  return IsValid(folder, isStreamingAssets) ? ReadAllText(Combine(folder, FILE_NAME_ENTRIES), isStreamingAssets) : "{}";
}

std::string SubAppManageUtil::LoadVersion(const std::string& folder, bool isStreamingAssets) {
  if (!IsValid(folder, isStreamingAssets) || !IsValidVersion(folder, isStreamingAssets)) return "0.0.0";
  return LoadSubAppVersionInfo(folder, isStreamingAssets)->VersionCode;
}

SubAppManageUtil::VersionInfo SubAppManageUtil::LoadSubAppVersionInfo(const std::string& folder, bool isStreamingAssets,
                                                                      bool defaultIsBuildInModule) {
  if (!IsValid(folder, isStreamingAssets) || !IsValidVersion(folder, isStreamingAssets))
    return rt::New<SubAppVersionInfo>();
  const std::string text = ReadAllText(Combine(folder, FILE_NAME_VERSION), isStreamingAssets);
  VersionInfo info = SubAppVersionInfo::FromJson(text);
  if (isStreamingAssets || (defaultIsBuildInModule && text.find("IsBuildInModule") == std::string::npos))
    info->IsBuildInModule = true;
  return info;
}

SubAppManageUtil::VersionInfo SubAppManageUtil::ReadData(const std::string& resRoot) {
  return Cache::VersionCache::GetInstance()->GetOrCreate(Combine(resRoot, FILE_NAME_VERSION));
}

SubAppManageUtil::VersionInfo SubAppManageUtil::TryReadData(const std::string& resRoot) {
  return ModuleFiles::UnlessDamaged([&] { return ReadData(resRoot); });
}

void SubAppManageUtil::SaveData(const std::string& resRoot, const VersionInfo& data) {
  const std::string path = Combine(resRoot, FILE_NAME_VERSION);
  if (!IsStreamingAssetPath(path)) rt::Directory::Create(resRoot);
  Cache::VersionCache::GetInstance()->Update(path, data);
}

}  // namespace Kestrum::App
