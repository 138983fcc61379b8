#pragma once
#include "sub-apps/sub-app-system/registry/ISubAppFileLoadingService.h"
#include "sub-apps/sub-app-system/registry/ISubAppInstallUpdateChecker.h"
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace Kestrum::Nimbo::SubAppSys {

// What the app knows of one sub-app on disk: its folders and files, and whether it is installed, up to date and
// playable. SubAppMan makes the records and keeps them.
//
//   auto data = SubAppMan::GetData("hall", true);
//   if (data->CheckPlayable(true, SegmentsDownloadPolicy::None)) auto bytes = data->ReadAllBytes("catalog.json");
class SubAppManagementData : public rt::Object {
  RT_OBJECT(SubAppManagementData)
  using Checkers = std::vector<rt::Ref<ISubAppInstallUpdateChecker>>;
  using FileHashes = SubAppManUtil::FileHashes;
  using Segments = std::vector<std::string>;
  using Path = std::optional<std::string>;

  // In a check true stands for High and false for Medium.
  struct Accuracy {
    Accuracy(CheckAccuracy accuracy) : value(accuracy) {}
    template <std::same_as<bool> T>
    Accuracy(T accurately) : value(accurately ? CheckAccuracy::High : CheckAccuracy::Medium) {}
    CheckAccuracy value;
  };

  explicit SubAppManagementData(std::string appId, Checkers checkers = {});

  const std::string& GetAppId() const { return _appId; }
  // Present, and complete enough to be used.
  bool GetExists() const { return _exists; }
  // Whether it is known what is installed. It is not while the folder is being changed, or a file in it cannot be read.
  // Nothing there may then be deleted or written anew.
  bool IsRead() const { return _integrityFileHashes.has_value(); }
  const std::string& GetWritableFolder() const { return _writableFolder; }
  // Copies of files that lie in the package.
  const std::string& GetCacheFolder() const { return _cacheFolder; }
  // The parts that are installed. Who changes it calls SaveFileHashes.
  FileHashes& GetIntegrityFileHashes();
  // Whether the record says that this part was left half replaced. For the base content that means the whole sub-app.
  bool IsUnfinished(const std::string& key = "default") const;
  // Whether the part is used out of the package: it is there as the installed structure names it, and none has been
  // downloaded in its place. After an update the package may have an older one.
  bool IsCurrentInPackage(const std::string& key) const;
  // These return the sub-app's structure and version info, or null for a sub-app that does not exist.
  const rt::Ref<SubAppStructInfo>& GetStructInfo() const { return _structInfo; }
  const rt::Ref<SubAppVersionInfo>& GetVersionInfo() const { return _versionInfo; }
  // Returns the package's structure when a part of the sub-app lies there, and else the sub-app's own.
  const rt::Ref<SubAppStructInfo>& GetEmbededStructInfoFirst() const {
    return _embededStructInfo ? _embededStructInfo : _structInfo;
  }
  const Checkers& GetCheckers() const { return _checkers; }

  // Reads everything from disk. Nothing changes while a check goes on, or while the folder is being changed.
  void RefreshInfo(RefreshFlag flags = RefreshFlag::All);
  void LoadVersionInfo();
  void ReloadFileHashes();
  void SaveFileHashes();

  // Returns where a file can be read: in the writable folder, the cache folder or the package. Paths are relative to
  // the sub-app's folder; full ones inside it are made so.
  Path GetExistingFilePath(const std::string& relativePath) const;
  bool FileExists(const std::string& relativePath) const { return GetExistingFilePath(relativePath).has_value(); }
  // These return the path of a plain file, which is copied out of the package if need be.
  Path GetBetterPerfFilePathSync(const std::string& relativePath);
  rt::Task<Path> GetBetterPerfFilePathAsync(std::string relativePath, rt::CancelToken token = {});
  std::string ConvertFromAbsPath(const std::string& path) const;
  static std::string CombinePath(const std::string& folder, const std::string& relativePath);

  rt::Ref<rt::Stream> OpenRead(const std::string& relativePath);
  rt::Task<rt::Ref<rt::Stream>> OpenReadAsync(std::string relativePath, rt::CancelToken token = {});
  std::vector<uint8_t> ReadAllBytes(const std::string& relativePath);
  rt::Task<std::vector<uint8_t>> ReadAllBytesAsync(std::string relativePath, rt::CancelToken token = {});

  void DeleteSegment(const std::string& segment) { DeleteSegments({segment}); }
  rt::Task<> DeleteSegmentAsync(std::string segment) { return DeleteSegmentsAsync({std::move(segment)}); }
  void DeleteSegments(const Segments& segments) { DeleteFolders(false, PrepareDeletion(segments)).GetResult(); }
  rt::Task<> DeleteSegmentsAsync(Segments segments) { return DeleteFolders(true, PrepareDeletion(segments)); }
  void DeleteAllSegments() { DeleteFolders(false, PrepareDeletionOfAll()).GetResult(); }
  rt::Task<> DeleteAllSegmentsAsync() { return DeleteFolders(true, PrepareDeletionOfAll()); }

  // On one distribution channel a sub-app without the current language falls back to another of its own.
  static bool NeedBackLanguage();
  const std::string& GetBackLanguage();
  void SetBackLanguage(const std::string& language);
  // The path is that of the catalog, or of the last one that was looked for.
  bool HasLanguageCatalog(const std::string& language, std::string& catalogPath) const;

  // These judge the whole sub-app, or segments with one answer for each. With `alsoCheckBase` the sub-app without
  // segments is judged first. They throw NotSupportedException for a structure that is missing or too old.
  bool CheckIsInstalled(Accuracy accuracy, SegmentsDownloadPolicy policy);
  bool CheckIsInstalled(const std::string& segment, Accuracy accuracy, bool alsoCheckBase) {
    return CheckIsInstalled(Segments{segment}, accuracy, alsoCheckBase).front();
  }
  std::vector<bool> CheckIsInstalled(const Segments& segments, Accuracy accuracy, bool alsoCheckBase) {
    return AskEach(&SubAppManagementData::JudgeInstalled, segments, accuracy, alsoCheckBase);
  }
  bool CheckNeedsUpdate(Accuracy accuracy, SegmentsDownloadPolicy policy);
  bool CheckNeedsUpdate(const std::string& segment, Accuracy accuracy, bool alsoCheckBase) {
    return CheckNeedsUpdate(Segments{segment}, accuracy, alsoCheckBase).front();
  }
  std::vector<bool> CheckNeedsUpdate(const Segments& segments, Accuracy accuracy, bool alsoCheckBase) {
    return AskEach(&SubAppManagementData::JudgeNeedsUpdate, segments, accuracy, alsoCheckBase);
  }
  // Installed, and in no need of an update.
  bool CheckPlayable(Accuracy accuracy, SegmentsDownloadPolicy policy);
  bool CheckPlayable(const std::string& segment, Accuracy accuracy, bool alsoCheckBase) {
    return CheckPlayable(Segments{segment}, accuracy, alsoCheckBase).front();
  }
  std::vector<bool> CheckPlayable(const Segments& segments, Accuracy accuracy, bool alsoCheckBase) {
    return AskEach(&SubAppManagementData::JudgePlayable, segments, accuracy, alsoCheckBase);
  }
  bool CheckPlayableAll(const Segments& segments, Accuracy accuracy, bool alsoCheckBase);
  // What the sub-app's own files say about a segment.
  bool SegmentHashExists(const std::string& segment, const std::string& language);

 private:
  class CheckScope;
  using Names = std::span<const std::string>;
  using Answers = std::span<bool>;
  using Judge = void (SubAppManagementData::*)(Names segments, Answers answers, CheckAccuracy accuracy,
                                               bool alsoCheckBase);

  void ReadFiles(RefreshFlag flags);
  void ReadPackagePart();
  void CheckEssentialFiles(bool versionLoaded, bool structureLoaded);
  std::string FindBackLanguage() const;
  std::string NameCheck(const char* check, Names segments = {}) const;
  void RequireNewStructure(const char* check, Names segments = {}) const;
  bool HasCommonSegment() const;
  void JudgeInstalled(Names segments, Answers answers, CheckAccuracy accuracy, bool alsoCheckBase);
  void JudgeNeedsUpdate(Names segments, Answers answers, CheckAccuracy accuracy, bool alsoCheckBase);
  void JudgePlayable(Names segments, Answers answers, CheckAccuracy accuracy, bool alsoCheckBase);
  std::vector<bool> AskEach(Judge judge, const Segments& segments, Accuracy accuracy, bool alsoCheckBase);
  std::vector<std::string> PrepareDeletion(const Segments& segments);
  std::vector<std::string> PrepareDeletionOfAll();
  rt::Task<> DeleteFolders(bool onWorker, std::vector<std::string> folders);

  const std::string _appId;
  const Checkers _checkers;
  int _runningChecks = 0;
  bool _exists = false;
  std::string _writableFolder;
  std::string _cacheFolder;
  std::string _readOnlyFolder;  // in the package
  std::optional<FileHashes> _integrityFileHashes;
  rt::Ref<SubAppStructInfo> _structInfo;
  rt::Ref<SubAppStructInfo> _embededStructInfo;
  rt::Ref<SubAppVersionInfo> _versionInfo;
  std::optional<std::string> _backLanguage;
};

}  // namespace Kestrum::Nimbo::SubAppSys
