#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

#include <map>

#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/text/DateTime.h"
#include "engine/text/Json.h"
#include "engine/text/Version.h"
#include "foundation/app-starter/AppLanguages.h"
#include "foundation/core3d/AppCfg3D.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PathHelper.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "sub-apps/sub-app-system/registry/FolderChange.h"
#include "sub-apps/sub-app-system/registry/IntegrityRecord.h"
#include "sub-apps/sub-app-system/registry/RegistryLog.h"

namespace Kestrum::Nimbo::SubAppSys {

using ::Kestrum::Zaziv::DidavUrezi;
using ::Kestrum::Zaziv::Core3D::AppCfg3D;
using ::Kestrum::Zaziv::PackageReader::PathHelper;
using ZQV::FiDi;

namespace {

std::string streamingAssetDataPath, persistantDataPath, cacheDataPath;
std::map<std::string, int> languageBits;  // by code, from 1

std::string Join(const std::string& folder, const std::string& name) { return PathHelper::Combine({folder, name}); }
std::string FolderOf(const std::string& path) { return rt::Path::GetDirectoryName(path); }

// A file with the new text or the old one, also when the app dies meanwhile.
void Save(const std::string& folder, const std::string& fileName, const std::string& text) {
  rt::Directory::Create(folder);
  rt::File::ReplaceAllText(Join(folder, fileName), text);
}

std::string CurrentLanguage() { return ZQV::Sys::GetInfo()->GetLanguage(); }
// Traditional and simplified Chinese share their folder.
std::string ResourceLanguage(const std::string& language) { return language == "zht" ? "zh" : language; }

void LogMark(const char* text, const std::string& path) {
  if (DidavUrezi::CheatEnabled) rt::LogError("[SubAppManUtil] " + (text + path));
}

// Where a language's videos may lie, in order.
std::vector<std::string> VideoFolders(const std::optional<std::string>& wanted) {
  std::string language = rt::ToLower(wanted ? *wanted : CurrentLanguage());
  if (language == "default") return {"video/default"};
  std::string resource = ResourceLanguage(language);
  std::vector<std::string> folders{"res#lang_" + resource + "/video/" + language};
  if (resource == "id") folders.push_back("res#lang_in/video/" + language);
  folders.push_back("res/video/" + language);
  return folders;
}

std::string SegmentName(const std::string& key) {
  if (rt::IsBlank(key)) throw rt::ArgumentNullException("key");
  if (!SegmentKeyInfo::IsValidSegmentFormat(key)) return key;
  return std::string(SegmentKeyInfo::GetPiece(key, SegmentKeyInfo::PieceType::SegmentName));
}

}  // namespace

void SubAppManUtil::CheckInit() {
  streamingAssetDataPath = rt::Replace(rt::AppFolders::GetStreamingAssets(), "\\", "/");
  persistantDataPath = rt::Replace(rt::AppFolders::GetPersistentData(), "\\", "/");
  cacheDataPath = rt::Replace(rt::AppFolders::GetTemporaryCache(), "\\", "/");
  if (languageBits.empty())
    for (const std::string& language : AppStarter::AppLanguages::ToList(true))
      languageBits.emplace(language, int(languageBits.size()) + 1);
}
void SubAppManUtil::ClearEverything() { languageBits.clear(); }

const std::string& SubAppManUtil::GetStreamingAssetDataPath() { return streamingAssetDataPath; }
const std::string& SubAppManUtil::GetPersistantDataPath() { return persistantDataPath; }
const std::string& SubAppManUtil::GetCacheDataPath() { return cacheDataPath; }

rt::Ref<SubAppVersionInfo> SubAppManUtil::LoadVersion(const std::string& folder, const std::string& fileName) {
  std::string path = Join(folder, fileName.empty() ? SubAppVersionInfo::FILE_NAME : fileName);
  return FiDi::FileExists(path) ? LoadVersionAtPath(path) : rt::New<SubAppVersionInfo>();
}
rt::Ref<SubAppVersionInfo> SubAppManUtil::LoadVersion(const Data& data) {
  std::optional<std::string> path = data->GetBetterPerfFilePathSync(SubAppVersionInfo::FILE_NAME);
  return path ? LoadVersionAtPath(*path) : rt::New<SubAppVersionInfo>();
}
rt::Ref<SubAppVersionInfo> SubAppManUtil::LoadVersionAtPath(const std::string& path) {
  auto version = rt::New<SubAppVersionInfo>();
  if (HasUnsafeMark(FolderOf(path), true)) return version;
  const std::string text = FiDi::ReadAllText(path);
  try {
    rt::FillFromJson(text, *version);
    rt::Version::Parse(version->GetVersion());  // else every later comparison would throw
    return version;
  } catch (...) {
    rt::LogException(std::current_exception());
    return rt::New<SubAppVersionInfo>();
  }
}

rt::Ref<SubAppStructInfo> SubAppManUtil::ReadStructureInfo(const std::string& folder, const std::string& fileName) {
  if (HasUnsafeMark(folder, true)) return nullptr;
  std::string path = Join(folder, fileName);
  if (FiDi::FileExists(path)) {
    const std::string text = FiDi::ReadAllText(path);
    try {
      auto info = rt::New<SubAppStructInfo>();
      rt::FillFromJson(text, *info);
      return info;
    } catch (...) {
      rt::Log(rt::MessageOf(std::current_exception()));
    }
  }
  rt::Log("[SubAppMan] 无法读取子包文件结构：" + path);
  return nullptr;
}
void SubAppManUtil::SaveStructureInfo(const rt::Ref<SubAppStructInfo>& info, const std::string& folder,
                                      const std::string& fileName) {
  if (!HasUnsafeMark(folder, true)) Save(folder, fileName, rt::ToJson(info));
}

std::optional<SubAppManUtil::FileHashes> SubAppManUtil::ReadIntegrityHashData(const std::string& folder,
                                                                              const std::string& fileName) {
  if (HasUnsafeMark(folder, true)) return {};
  return IntegrityRecord::Read(folder, fileName);
}
void SubAppManUtil::SaveIntegrityHashData(const FileHashes& hashes, const std::string& folder,
                                          const std::string& fileName) {
  if (!HasUnsafeMark(folder, true)) Save(folder, fileName, Brio::KSJson::Serialize(hashes));
}

void SubAppManUtil::CreateUnsafeMark(const std::string& folder) {
  try {
    Save(folder, UNSAFE_FILE, rt::DateTime::Now().ToText("s"));
  } catch (const rt::Exception&) {
  }
  RegistryLog::Info("解压标签文件已创建: " + folder);
}
void SubAppManUtil::RemoveUnsafeMark(const std::string& folder) {
  std::string path = Join(folder, UNSAFE_FILE);
  try {
    rt::File::Delete(path);
  } catch (const rt::Exception&) {
  }
  LogMark("解压标签文件已移除at: ", path);
}

bool SubAppManUtil::HasUnsafeMark(const std::string& folder, bool withTimeout) {
  std::string path = Join(folder, UNSAFE_FILE);
  if (!FiDi::FileExists(path)) return false;
  LogMark("解压标签文件at: ", path);
  if (!withTimeout || FolderChange::IsGoingOn(folder)) return true;
  try {
    std::optional<rt::DateTime> written = rt::DateTime::TryParse(rt::Trim(FiDi::ReadAllText(path)));
    if (written && rt::DateTime::Now() - *written <= rt::TimeSpan::FromMinutes(1)) return true;
  } catch (...) {
    rt::LogError("[SubAppManUtil] 检测到解压标签文件1at: " + path);
    return true;
  }
  LogMark("解压标签文件已过时，正在删除at: ", path);
  FiDi::DeleteFile(path);
  return false;
}

SubAppManUtil::LaunchOptions SubAppManUtil::ReadLaunchOptions(const Data& data) {
  if (!data) throw rt::ArgumentNullException("data");
  static const std::string kPlain = "launchOptions.json", kUnion = "launchOptions.union.json";
  auto find = [&](const std::string& name) {
    if (data->FileExists(name)) return true;
    rt::LogWarning("[SubAppManUtil] " + data->GetAppId() + " Can not find launchOptions file: ");
    return false;
  };
  std::string name = kUnion;
  if (!AppCfg3D::IsDozari() || !data->FileExists(name)) {
    const std::string& appType = AppCfg3D::Default->appType;
    name = appType.empty() ? kPlain : "launchOptions." + appType + ".json";
    if (!find(name)) {
      if (name == kPlain || !find(kPlain)) return nullptr;
      name = kPlain;
    }
  }
  std::optional<std::string> path = data->GetBetterPerfFilePathSync(name);
  return path ? ReadLaunchOptionsInternal(*path) : nullptr;
}
SubAppManUtil::LaunchOptions SubAppManUtil::ReadLaunchOptionsById(const std::string& appId) {
  return ReadLaunchOptions(SubAppMan::GetData(appId, true));
}
SubAppManUtil::LaunchOptions SubAppManUtil::ReadLaunchOptionsInternal(const std::string& path) {
  if (HasUnsafeMark(FolderOf(path), true)) return nullptr;
  if (!FiDi::FileExists(path)) {
    rt::Log("[SubAppManUtil] launchOptions.json not found. path：" + path);
    return nullptr;
  }
  rt::Ref<Brio::KSJsonObject> json = Brio::KSJson::DeserializeSafeMode(FiDi::ReadAllText(path));
  LaunchOptions options = json ? json->AsDictionary() : nullptr;
  rt::Log(std::string("[SubAppManUtil] launchOptions.json read ") + (options ? "success" : "failed") + ". path：" +
          path);
  return options;
}

int32_t SubAppManUtil::GetCurrentSubAppJitFlags() {
  if (!SubAppSystem::IsCurrentValid()) return 0;
  try {
    const LaunchOptions& options = SubAppSystem::GetCurrentSubApp()->GetLaunchArgs()->Options;
    return options && options->contains("jitFlags") ? options->at("jitFlags")->AsInt() : 0;
  } catch (...) {
    RegistryLog::Exception(std::current_exception());
    return 0;
  }
}

bool SubAppManUtil::CheckSegmentSupportsLang(int32_t bits, const std::optional<std::string>& wanted) {
  std::string language = wanted ? *wanted : CurrentLanguage();
  if (language == "default") return false;
  auto bit = languageBits.find(language);
  if (bit != languageBits.end()) return bits >> bit->second & 1;
  RegistryLog::Error("不支持的语言：" + language);
  return false;
}
bool SubAppManUtil::CheckSegmentSupportsLang(const rt::Ref<SubAppStructInfo>& info, const std::string& segment,
                                             const std::optional<std::string>& language) {
  if (!info) throw rt::ArgumentNullException("subAppStructInfo");
  std::optional<int32_t> bits = info->TryGetSegmentLanguageValue(segment);
  return bits && CheckSegmentSupportsLang(*bits, language);
}

std::string SubAppManUtil::GetSegmentSubDirectory(const std::string& key) { return "segments/" + SegmentName(key); }
std::string SubAppManUtil::GetSegmentSubDirectory(const std::string& key, const std::optional<std::string>& wanted) {
  std::string name = SegmentName(key);
  std::string language = wanted ? *wanted : CurrentLanguage();
  std::string resource = ResourceLanguage(language);
  return (resource == "en" ? "res" : "res#lang_" + resource) + "/segments/" + language + "_" + name;
}

std::optional<std::string> SubAppManUtil::GetVideoPath(const std::string& appId, const std::string& fileName,
                                                       const std::optional<std::string>& language) {
  Data data = SubAppMan::GetData(appId, true);
  for (const std::string& folder : VideoFolders(language))
    if (auto path = data->GetBetterPerfFilePathSync(folder + "/" + fileName)) return path;
  return {};
}
void SubAppManUtil::GetVideoRootPath(const std::string&, const std::string&) {
  throw rt::NotSupportedException("此方法以过时，请重新预备资源，或GetVideoPath(appId, fileName, language)代替");
}
rt::Task<std::optional<std::string>> SubAppManUtil::GetVideoRootPathAsync(std::string appId, rt::CancelToken token,
                                                                          std::optional<std::string> language) {
  Data data = SubAppMan::GetData(appId, true);
  for (const std::string& folder : VideoFolders(language)) {
    std::string own = SubAppManagementData::CombinePath(data->GetWritableFolder(), folder);
    if (data->GetExists() && FiDi::DirectoryExists(own)) co_return own;
    std::optional<std::string> path = co_await data->GetBetterPerfFilePathAsync(folder, token);
    if (path) co_return path;
  }
  co_return std::nullopt;
}

SegmentKeyInfo SubAppManUtil::GetSegmentInfo(const std::string& key) {
  return SegmentKeyInfo::IsValidSegmentFormat(key) ? SegmentKeyInfo(key) : SegmentKeyInfo();
}
std::string SubAppManUtil::BuildSegmentIdentifier(const std::string& segment, const std::string& language) {
  return (language.empty() ? "default" : language) + "[s$" + segment + "]";
}
std::string_view SubAppManUtil::GetSectionName(std::string_view key, std::string_view sectionType) {
  using Piece = SegmentKeyInfo::PieceType;
  if (!SegmentKeyInfo::IsValidSegmentFormat(key)) return {};
  if (sectionType.empty()) sectionType = "s";
  if (!rt::EqualsIgnoringCase(SegmentKeyInfo::GetPiece(key, Piece::SegmentType), sectionType)) return {};
  return SegmentKeyInfo::GetPiece(key, Piece::SegmentName);
}
bool SubAppManUtil::MatchSectionName(std::string_view key, std::string_view sectionType, std::string_view sectionName) {
  return rt::EqualsIgnoringCase(GetSectionName(key, sectionType), sectionName);
}

bool SubAppManUtil::IsFolderName(std::string_view name) {
  return rt::Path::StaysInside(name) && name != "." && name.find_first_of("/\\") == std::string_view::npos;
}

}  // namespace Kestrum::Nimbo::SubAppSys
