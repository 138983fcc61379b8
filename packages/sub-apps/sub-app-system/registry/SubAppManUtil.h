#pragma once
#include <optional>

#include "engine/core/OrderedMap.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "sub-apps/sub-app-system/registry/SegmentKeyInfo.h"
#include "sub-apps/sub-app-system/registry/SubAppStructInfo.h"
#include "sub-apps/sub-app-system/registry/SubAppVersionInfo.h"

namespace Kestrum::Nimbo::SubAppSys {

class SubAppManagementData;

// The files that describe a sub-app, and the paths inside its folder. Files that are missing, damaged or in a folder
// that is being changed read as none or empty; nothing is written into such a folder. One that is there but cannot be
// read at the moment throws: whoever took it for missing would delete or replace what it describes.
class SubAppManUtil {
 public:
  using FileHashes = rt::OrderedMap<std::string, std::string>;  // keys of parts and the hashes of their archives
  using LaunchOptions = rt::Ref<Brio::KSJsonDictionary>;
  using Data = rt::Ref<SubAppManagementData>;
  static constexpr const char* HASH_FILE = "integrity.dat";
  // Stands in the record in place of a part's hash while the part's files cannot be trusted. In place of the base
  // content's it says so of the whole sub-app, which is then between two versions.
  static constexpr const char* UNFINISHED_HASH = "!";
  static constexpr const char* UNSAFE_FILE = "unsafe.mk";
  static constexpr const char* COMMON_SEGMENT = "_segment";

  static void CheckInit();
  static void ClearEverything();

  // The application package's streaming files, the data and the cache folder, with "/" alone.
  static const std::string& GetStreamingAssetDataPath();
  static const std::string& GetPersistantDataPath();
  static const std::string& GetCacheDataPath();

  static rt::Ref<SubAppVersionInfo> LoadVersion(const std::string& folder,
                                                const std::string& fileName = SubAppVersionInfo::FILE_NAME);
  static rt::Ref<SubAppVersionInfo> LoadVersion(const Data& data);
  static rt::Ref<SubAppVersionInfo> LoadVersionQuick(const std::string& folder,
                                                     const std::string& fileName = SubAppVersionInfo::FILE_NAME) {
    return LoadVersion(folder, fileName);
  }
  static rt::Ref<SubAppVersionInfo> LoadVersionAtPath(const std::string& path);
  static rt::Ref<SubAppStructInfo> ReadStructureInfo(const std::string& folder,
                                                     const std::string& fileName = SubAppStructInfo::FILE_NAME);
  static void SaveStructureInfo(const rt::Ref<SubAppStructInfo>& info, const std::string& folder,
                                const std::string& fileName = SubAppStructInfo::FILE_NAME);
  static std::optional<FileHashes> ReadIntegrityHashData(const std::string& folder,
                                                         const std::string& fileName = HASH_FILE);
  static void SaveIntegrityHashData(const FileHashes& hashes, const std::string& folder,
                                    const std::string& fileName = HASH_FILE);

  // The mark in a folder that is being changed. With the time-out one older than a minute is taken for a left-over and
  // deleted, unless a FolderChange still works there.
  static void CreateUnsafeMark(const std::string& folder);
  static void RemoveUnsafeMark(const std::string& folder);
  static bool HasUnsafeMark(const std::string& folder, bool withTimeout);

  // Reads the sub-app's launch options file. Returns null when the sub-app has no such file.
  static LaunchOptions ReadLaunchOptions(const Data& data);
  static LaunchOptions ReadLaunchOptionsById(const std::string& appId);
  static LaunchOptions ReadLaunchOptionsInternal(const std::string& path);
  // The launch option "jitFlags" of the sub-app that runs, else 0.
  static int32_t GetCurrentSubAppJitFlags();

  // These return whether a segment supports the language, by default the current one. What all languages share supports
  // none of them.
  static bool CheckSegmentSupportsLang(const rt::Ref<SubAppStructInfo>& info, const std::string& segment,
                                       const std::optional<std::string>& language = {});
  static bool CheckSegmentSupportsLang(int32_t languageBits, const std::optional<std::string>& language = {});

  // A segment's folder in that of the sub-app, by the segment's key or name: "segments/intro", and for a language
  // "res#lang_zh/segments/zht_intro".
  static std::string GetSegmentSubDirectory(const std::string& key);
  static std::string GetSegmentSubDirectory(const std::string& key, const std::optional<std::string>& language);
  static std::optional<std::string> GetVideoPath(const std::string& appId, const std::string& fileName,
                                                 const std::optional<std::string>& language = {});
  static rt::Task<std::optional<std::string>> GetVideoRootPathAsync(std::string appId, rt::CancelToken token = {},
                                                                    std::optional<std::string> language = {});
  // It cannot wait for the files. NotSupportedException, which names the way that can.
  [[noreturn]] static void GetVideoRootPath(const std::string& appId, const std::string& language = {});

  static SegmentKeyInfo GetSegmentInfo(const std::string& key);  // empty for what is no segment's key
  static std::string BuildSegmentIdentifier(const std::string& segment, const std::string& language = {});
  // The segment's name when the key is of that type ("s" without one), else "".
  static std::string_view GetSectionName(std::string_view key, std::string_view sectionType);
  static bool MatchSectionName(std::string_view key, std::string_view sectionType, std::string_view sectionName);

  // Whether a sub-app's or segment's name can be that of a folder: one part of a path, which leads nowhere else.
  static bool IsFolderName(std::string_view name);
};

}  // namespace Kestrum::Nimbo::SubAppSys
