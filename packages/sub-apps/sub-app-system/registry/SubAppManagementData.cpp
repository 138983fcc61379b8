/*
 * Keeps the picture of one sub-app on disk: a refresh reads the structure, version and part
 * hashes, and path lookups, reads and segment deletions then work from what it found. RefreshInfo
 * has to run first, because until then the record counts as not existing and its hashes as unread.
 * The structure decides whether the package folder takes part as well, so it is read before the
 * version and the other files. Lookups go through the writable folder, then the cache, then the
 * package. Deletions drop segments from the hashes in memory and from the record on disk before
 * their folders go.
 */
#include "sub-apps/sub-app-system/registry/SubAppManagementData.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"
#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/files/MemoryStream.h"
#include "engine/files/Path.h"
#include "foundation/union/DidavUrezi.h"
#include "foundation/union/package-reader/PathHelper.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/sub-app-system/registry/FolderChange.h"
#include "sub-apps/sub-app-system/registry/IntegrityRecord.h"
#include "sub-apps/sub-app-system/registry/PreparedUpdate.h"
#include "sub-apps/sub-app-system/registry/RegistryLog.h"

namespace Kestrum::Nimbo::SubAppSys {

using ::Kestrum::Zaziv::DidavUrezi;
using ::Kestrum::Zaziv::PackageReader::PathHelper;
using ZQV::FiDi;

namespace {

// The stream must not be null and must know its length, as the buffer is sized from it. The guard
// closes the stream on every way out, also when ReadExactly throws, and only after the returned
// bytes have been built.
std::vector<uint8_t> ReadWhole(const rt::Ref<rt::Stream>& stream) {
  struct Closer {
    rt::Stream& stream;
    ~Closer() { stream.Close(); }
  } closer{*stream};
  if (auto memory = rt::Cast<rt::MemoryStream>(stream)) return memory->GetBytes();
  std::vector<uint8_t> bytes(stream->GetLength());
  stream->ReadExactly(bytes);
  return bytes;
}

// Without the folder in front and its separator. A folder whose name merely begins alike is another one.
bool StripFolder(std::string& path, const std::string& folder) {
  // With the folder "/d/hall", "/d/hall/res/a.json" becomes "res/a.json" and "/d/hall" itself
  // becomes empty. "/d/hall2/a" has a "2" where the separator should be, so it is left as it was
  // and the answer is false.
  if (folder.empty() || !path.starts_with(folder)) return false;
  size_t length = folder.size();
  if (!folder.ends_with('/')) {
    if (path.size() > length && path[length] != '/' && path[length] != '\\') return false;
    length = std::min(length + 1, path.size());
  }
  path.erase(0, length);
  return true;
}

// None for a path that leads out of the sub-app's folder: nothing is copied there.
rt::Ref<ISubAppFileLoadingService> FindCopier(std::string_view relativePath) {
  while (relativePath.starts_with('/')) relativePath.remove_prefix(1);
  // Leading slashes are dropped for this test alone; the caller's path keeps its own. A null
  // result makes callers skip the copying and only look for a file that is already there.
  return rt::Path::StaysInside(relativePath) ? SubAppMan::GetFileService() : nullptr;
}

using FileHashes = SubAppManUtil::FileHashes;

// The loop runs over a copy, since erasing from the map that is being walked would upset the walk.
// Keys that are not of type "s" give an empty name and stay.
void ForgetSegments(FileHashes& hashes, const std::vector<std::string>& names) {
  for (const auto& [key, hash] : FileHashes(hashes)) {
    std::string_view name = SubAppManUtil::GetSectionName(key, "s");
    if (!name.empty() && std::ranges::find(names, name) != names.end()) hashes.erase(key);
  }
}

}  // namespace

SubAppManagementData::SubAppManagementData(std::string appId, Checkers checkers)
    : _appId(std::move(appId)), _checkers(std::move(checkers)) {
  // Tests the member, because the parameter has already been moved from.
  if (_appId.empty()) throw rt::ArgumentNullException("appId");
}

// Throws while the hashes are unread, which differs from an empty map: that one says it is known
// that nothing is recorded.
SubAppManagementData::FileHashes& SubAppManagementData::GetIntegrityFileHashes() {
  if (!_integrityFileHashes) throw rt::NullReferenceException(_appId + "数据尚未初始化");
  return *_integrityFileHashes;
}

// False also comes back while the hashes are unread, so ask IsRead first when that difference
// matters.
bool SubAppManagementData::IsUnfinished(const std::string& key) const {
  return _integrityFileHashes && _integrityFileHashes->contains(key) &&
         _integrityFileHashes->at(key) == SubAppManUtil::UNFINISHED_HASH;
}

bool SubAppManagementData::IsCurrentInPackage(const std::string& key) const {
  // ReadPackagePart fills _embededStructInfo only when there is a _structInfo, and RefreshInfo
  // clears both together. This test therefore covers the use of _structInfo below too.
  if (!_embededStructInfo || !IsRead()) return false;
  const std::string hash = _integrityFileHashes->contains(key) ? _integrityFileHashes->at(key) : "";
  if (!_embededStructInfo->CheckIsEmbeddedResourceWithEmptyHash(key, hash)) return false;
  // The installed structure may name up to two hashes for the part. If it names none the package's
  // part is accepted, otherwise one of the two must be a preset hash of the package.
  std::string x2 = _structInfo->GetFileHash(key, true), x4 = _structInfo->GetFileHash(key, false);
  return (x2.empty() && x4.empty()) || _embededStructInfo->IsPresetHash(key, x2) ||
         _embededStructInfo->IsPresetHash(key, x4);
}

void SubAppManagementData::RefreshInfo(RefreshFlag flags) {
  // A running check relies on the fields that a refresh clears and fills again, so the call does
  // nothing until the checks are over.
  if (_runningChecks) return;
  _writableFolder = SubAppMan::GetWritableFolder(_appId);
  _cacheFolder = PathHelper::Combine({_writableFolder, "_cached"});
  std::string refresh = "[3D] SubAppManagementData. Refresh SubApp: " + _appId;
  rt::Log(refresh + ", WritableFolder: " + _writableFolder);
  rt::Log(refresh + ", CacheFolder : " + _cacheFolder);
  // Comes before the mark is tested and any file is read, so that the refresh sees the folder as
  // this step leaves it.
  if (!_writableFolder.empty()) PreparedUpdate::FinishInterrupted(_writableFolder);
  // Returning here keeps the structure, version and hashes of the last refresh. If there was none,
  // the hashes stay unread and IsRead stays false.
  if (SubAppManUtil::HasUnsafeMark(_writableFolder, true))
    return RegistryLog::Error("当前子包：" + _appId + "，正在被修改中(大概率正在下载），无法刷新数据");

  // The host may name a sub-app without giving it a folder.
  _exists = !_writableFolder.empty() && FiDi::DirectoryExists(_writableFolder);
  // An empty map, not none: for a folder that does not exist it is known that nothing is
  // installed. It has to be set before the early return below.
  _integrityFileHashes.emplace();
  _structInfo = nullptr;
  _embededStructInfo = nullptr;
  _readOnlyFolder.clear();
  _versionInfo = nullptr;
  if (!_exists) return RegistryLog::Info("子包：" + _appId + "，存放目录不存在：" + _writableFolder);
  try {
    ReadFiles(flags);
  } catch (const rt::Exception& error) {
    RegistryLog::Error("子包：" + _appId + "，暂时无法读取：" + error.GetMessage());
    _exists = false;
    // A file that is there but cannot be read leaves the content unknown. Without this reset the
    // empty map from above would pass for a sub-app with nothing installed.
    _integrityFileHashes.reset();
  }
  // Checkers hear only of a sub-app that was found, and after its fields have been filled.
  if (!_exists) return;
  for (const auto& checker : _checkers) checker->RefreshInfo(this, flags);
}

void SubAppManagementData::ReadFiles(RefreshFlag flags) {
  if (Has(flags, RefreshFlag::StructInfo)) {
    _structInfo = SubAppManUtil::ReadStructureInfo(_writableFolder);
    if (!_structInfo) {
      RegistryLog::Info("子包：" + _appId + "，结构文件不存在");
      _exists = false;
    }
  }
  RegistryLog::Info(rt::Format("[3D] SubAppManagementData Check Exists: {0}, appId: {1}, folderName: {2}", _exists,
                               _appId, _writableFolder));
  if (!_exists) return;
  // Sets the package folder, which the searches for the version file and the essential files below
  // need in order to find what lies only in the package.
  if (_structInfo && _structInfo->IsPartial()) ReadPackagePart();
  if (Has(flags, RefreshFlag::VersionInfo)) LoadVersionInfo();
  if (Has(flags, RefreshFlag::IntegrityHash)) ReloadFileHashes();
  if (Has(flags, RefreshFlag::CheckEssentialFiles))
    CheckEssentialFiles(Has(flags, RefreshFlag::VersionInfo), bool(_structInfo));
}

void SubAppManagementData::ReadPackagePart() {
  _readOnlyFolder = SubAppMan::GetStreamingFolderForEmbededSubApp(_appId);
  RegistryLog::Info("子包" + _appId + "为半内置结构,已获取内置子包资源路径:" + _readOnlyFolder);
  // A null result leads to a lasting change below. A file that merely cannot be read at the moment
  // throws instead, which RefreshInfo catches, so the sub-app's type then stays as it is.
  _embededStructInfo = SubAppManUtil::ReadStructureInfo(_readOnlyFolder);
  if (_embededStructInfo) {
    _embededStructInfo->resourceType = "partial";
    return;
  }
  RegistryLog::Error("子包" + _appId + "的内置资源已经无法读取到，将会改为普通子包类型");
  _structInfo->resourceType = "normal";
  // Saved to the writable folder, so the changed type outlasts this run.
  SubAppManUtil::SaveStructureInfo(_structInfo, _writableFolder);
}

void SubAppManagementData::LoadVersionInfo() {
  // May first copy the file out of the package. A file that is missing gives an empty version
  // object, not null.
  Path path = GetBetterPerfFilePathSync(SubAppVersionInfo::FILE_NAME);
  if (!path) RegistryLog::Info("子包：" + _appId + "，版本文件不存在");
  _versionInfo = path ? SubAppManUtil::LoadVersionAtPath(*path) : rt::New<SubAppVersionInfo>();
}

void SubAppManagementData::ReloadFileHashes() {
  if (_writableFolder.empty()) return RegistryLog::Error(_appId + "数据尚未初始化");
  // Read into a local first: if reading throws, the hashes held so far remain. No record file, or
  // a sub-app that does not exist, gives an empty map.
  std::optional<FileHashes> hashes;
  if (_exists) hashes = SubAppManUtil::ReadIntegrityHashData(_writableFolder);
  _integrityFileHashes = std::move(hashes).value_or(FileHashes());
}

void SubAppManagementData::SaveFileHashes() {
  // Unread hashes are not saved, as that would replace a record whose content is unknown.
  if (!_integrityFileHashes) return RegistryLog::Error(_appId + "子包fileHashes为空，无法保存");
  SubAppManUtil::SaveIntegrityHashData(*_integrityFileHashes, _writableFolder);
}

void SubAppManagementData::CheckEssentialFiles(bool versionLoaded, bool structureLoaded) {
  auto require = [this](const char* name, const char* olderName = nullptr) {
    // The search covers the cache and the package too, so a sub-app that lies partly in the
    // package need not have these files in its writable folder.
    if (FileExists(name) || (olderName && FileExists(olderName))) return;
    _exists = false;
    rt::LogError("[CheckEssentialFiles] 子包" + _appId + "不存在! 缺失文件 " + name);
  };
  if (!structureLoaded) require(SubAppStructInfo::FILE_NAME);
  if (!versionLoaded) require(SubAppVersionInfo::FILE_NAME);
  require("catalog.json");
  require("hotfix.dll.bytes");
  // Either name will do; "entries.json" is looked for only when the first is not found.
  require("app.settings.json", "entries.json");
}

std::string SubAppManagementData::ConvertFromAbsPath(const std::string& path) const {
  std::string relative = path;
  // A path into the cache folder loses only the writable part, "/d/hall/_cached/a" becoming
  // "_cached/a", which joined to the writable folder names the same file again. Relative paths
  // pass through unchanged.
  if (_exists && !StripFolder(relative, _writableFolder) && _structInfo && _structInfo->IsPartial())
    StripFolder(relative, _readOnlyFolder);
  return relative;
}

std::string SubAppManagementData::CombinePath(const std::string& folder, const std::string& relativePath) {
  // Relative parts with a leading slash are appended as they are: "/d/hall" and "/catalog.json"
  // give "/d/hall/catalog.json".
  if (!relativePath.starts_with('/')) return PathHelper::Combine({folder, relativePath});
  return rt::Replace(folder + relativePath, "\\", "/");
}

SubAppManagementData::Path SubAppManagementData::GetExistingFilePath(const std::string& relativePath) const {
  if (!_exists) return {};
  std::string relative = ConvertFromAbsPath(relativePath);
  std::string path = CombinePath(_writableFolder, relative);
  // The writable folder comes first so that a downloaded file wins over the package's copy of it.
  if (FiDi::FileExists(path)) return path;
  if (!_structInfo || !_structInfo->IsPartial()) return {};
  path = CombinePath(_cacheFolder, relative);
  if (FiDi::FileExists(path)) return path;
  return _readOnlyFolder.empty() ? Path() : FiDi::GetRealPath(CombinePath(_readOnlyFolder, relative));
}

SubAppManagementData::Path SubAppManagementData::GetBetterPerfFilePathSync(const std::string& relativePath) {
  if (!_exists) return {};
  std::string relative = ConvertFromAbsPath(relativePath);
  // The copy is made before the search, which then meets it ahead of the file in the package.
  if (auto files = FindCopier(relative)) files->MakeSureFileReady(this, relative);
  return GetExistingFilePath(relative);
}
rt::Task<SubAppManagementData::Path> SubAppManagementData::GetBetterPerfFilePathAsync(std::string relativePath,
                                                                                      rt::CancelToken token) {
  // The path is taken by value because the caller's string may be gone when the task resumes. The
  // record itself is used after the wait and must live until the task ends.
  if (!_exists) co_return std::nullopt;
  std::string relative = ConvertFromAbsPath(relativePath);
  if (auto files = FindCopier(relative)) co_await files->MakeSureFileReadyAsync(this, relative, token);
  co_return GetExistingFilePath(relative);
}

rt::Ref<rt::Stream> SubAppManagementData::OpenRead(const std::string& relativePath) {
  return SubAppMan::GetFileService()->OpenRead(this, ConvertFromAbsPath(relativePath),
                                               SubAppMan::Options.loadToMemNoCopy);
}
rt::Task<rt::Ref<rt::Stream>> SubAppManagementData::OpenReadAsync(std::string relativePath, rt::CancelToken token) {
  return SubAppMan::GetFileService()->OpenReadAsync(this, ConvertFromAbsPath(relativePath),
                                                    SubAppMan::Options.loadToMemNoCopy, token);
}
std::vector<uint8_t> SubAppManagementData::ReadAllBytes(const std::string& relativePath) {
  return ReadWhole(OpenRead(relativePath));
}
rt::Task<std::vector<uint8_t>> SubAppManagementData::ReadAllBytesAsync(std::string relativePath,
                                                                       rt::CancelToken token) {
  // Only the opening is awaited; the bytes are then read in one go wherever the task resumes.
  rt::Ref<rt::Stream> stream = co_await OpenReadAsync(relativePath, token);
  co_return ReadWhole(stream);
}

// Gives the folders that are to go. Before they do the segments no longer count as installed, whatever happens then.
std::vector<std::string> SubAppManagementData::PrepareDeletion(const Segments& segments) {
  // Runs in full before DeleteFolders is called, also for the asynchronous deletions, so the
  // hashes have changed by the time the caller gets its task.
  std::vector<std::string> folders;
  if (segments.empty()) return folders;
  if (!SubAppMan::OwnsFolder(_appId)) {
    RegistryLog::Error("子包id:" + _appId + "没有自己的目录，无法删除片段");
    return folders;
  }
  for (const std::string& name : segments) {
    auto folderIn = [&name](const std::string& folder) { return PathHelper::Combine({folder, "segments", name}); };
    std::string folder;
    // A name such as "../x" leaves the folder empty and is never joined to a path, so the deletion
    // cannot reach outside "segments".
    if (SubAppManUtil::IsFolderName(name)) {
      folder = folderIn(_writableFolder);
      if (!FiDi::DirectoryExists(folder)) folder = folderIn(_cacheFolder);
    }
    if (!folder.empty() && FiDi::DirectoryExists(folder)) {
      RegistryLog::Info("子包id:" + _appId + "删除片段" + name);
      folders.push_back(folder);
    } else {
      RegistryLog::Info("子包id:" + _appId + "找不到片段" + name + ",无法删除");
    }
  }
  // All the given names are forgotten, including those without a folder, so no entry remains for
  // files that are already gone.
  if (_integrityFileHashes) ForgetSegments(*_integrityFileHashes, segments);
  IntegrityRecord::Change(_writableFolder, [&](FileHashes& hashes) { ForgetSegments(hashes, segments); });
  return folders;
}

std::vector<std::string> SubAppManagementData::PrepareDeletionOfAll() {
  std::vector<std::string> folders;
  if (SubAppMan::OwnsFolder(_appId)) folders = FiDi::GetDirectories(PathHelper::Combine({_writableFolder, "segments"}));
  if (folders.empty()) {
    RegistryLog::Info("子包id:" + _appId + "没有可删除的片段");
    return folders;
  }
  if (DidavUrezi::CheatEnabled)
    for (const std::string& folder : folders) RegistryLog::Info("子包id:" + _appId + "删除片段" + folder);
  auto forgetAll = [](FileHashes& hashes) {
    // Any key containing "[s$" goes, while others such as "default" stay. As in ForgetSegments,
    // the loop walks a copy.
    for (const auto& [key, hash] : FileHashes(hashes))
      if (key.find("[s$") != std::string::npos) hashes.erase(key);
  };
  if (_integrityFileHashes) forgetAll(*_integrityFileHashes);
  IntegrityRecord::Change(_writableFolder, forgetAll);
  return folders;
}

rt::Task<> SubAppManagementData::DeleteFolders(bool onWorker, std::vector<std::string> folders) {
  // Copied because a RefreshInfo during one of the waits below may assign the member anew.
  const std::string subAppFolder = _writableFolder;
  std::vector<std::string> names;
  for (const std::string& folder : folders) {
    // Without a worker no wait is ever reached, so the task runs through without suspending and
    // the synchronous callers can take its result directly.
    if (onWorker)
      co_await FolderChange::DeleteFolderAsync(folder);
    else
      FolderChange(folder).DeleteFolder();
    names.push_back(rt::Path::GetFileName(folder));
  }
  // A full disk may have refused the change before there was room.
  IntegrityRecord::Change(subAppFolder, [&](FileHashes& hashes) { ForgetSegments(hashes, names); });
}

bool SubAppManagementData::NeedBackLanguage() {
  return DidavUrezi::IsAndroid() && ZQV::Sys::GetInfo()->GetChannel() == "A005";
}

const std::string& SubAppManagementData::GetBackLanguage() {
  static const std::string none;
  // An empty result is remembered as well, so a failed search is not repeated. Nothing is stored
  // while the structure or its languages are missing, and a later call searches again.
  if (_backLanguage) return *_backLanguage;
  if (!_structInfo || _structInfo->languages.empty()) return none;
  return _backLanguage.emplace(FindBackLanguage());
}

std::string SubAppManagementData::FindBackLanguage() const {
  std::vector<std::string> candidates = _structInfo->languages;
  std::erase(candidates, ZQV::Sys::GetInfo()->GetLanguage());
  // Each hit moves to the front, so the last one tried ends up first. With fr current, {fr, en,
  // ja, zh} becomes {en, ja, zh}, then {zh, en, ja}, then {en, zh, ja}.
  for (const char* first : {"zh", "en"})
    if (std::erase(candidates, first)) candidates.insert(candidates.begin(), first);
  std::string catalog;
  for (const std::string& language : candidates)
    if (HasLanguageCatalog(language, catalog)) return language;
  rt::LogWarning("子包" + _appId + "不存在任何谷歌平台的语言包！");
  return "";
}

void SubAppManagementData::SetBackLanguage(const std::string& language) {
  // The first language that is not empty stays. Only an unset choice or the empty result of a
  // failed search can be replaced.
  if (NeedBackLanguage() && _backLanguage.value_or("").empty() && !language.empty()) _backLanguage = language;
}

bool SubAppManagementData::HasLanguageCatalog(const std::string& language, std::string& catalogPath) const {
  catalogPath.clear();
  if (language.empty()) return false;
  std::string file = "/" + language + "_catalog.json";
  // For "zht" this tries "res#lang_zh/zht_catalog.json" and then "res/zht_catalog.json": the
  // folder is shared with "zh" but the file keeps its own prefix.
  std::vector<std::string> candidates{"res#lang_" + (language == "zht" ? "zh" : language) + file};
  if (DidavUrezi::IsAndroid() && language == "id") candidates.push_back("res#lang_in/id_catalog.json");
  candidates.push_back("res" + file);
  for (std::string& candidate : candidates) {
    // Assigned before the test, so that after a failure the caller still has the last path tried,
    // for instance for a message.
    catalogPath = std::move(candidate);
    if (FileExists(catalogPath)) return true;
  }
  return false;
}

RT_CLASS(ISubAppInstallUpdateChecker);
RT_CLASS(ISubAppFileLoadingService);
RT_CLASS(IEmbededSubAppCopyHandler);
RT_CLASS(SubAppManagementData);

}  // namespace Kestrum::Nimbo::SubAppSys
