/*
 * Unpacks archives into the folder of one sub-app and keeps a record there of which archive is in
 * place. For each archive UnzipFile takes the entry out of the record, sets the mark, lets the
 * base class unpack, removes the mark, checks the files and only then writes the hash, so an
 * interruption at any step leaves the part recorded as not there. The record is read from disk
 * before each change and written back through WriteRecord, which also brings the copy in the
 * shared management data up to date.
 */
#include "sub-apps/downloads/modules/SubAppFilesDownloadModuleCommon.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/server-data/SubAppDataService.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using namespace ::Kestrum::Nimbo::SubAppSys;
using ::ZQV::DL;

namespace {

constexpr double othersInterval = 0.5;

// Compares presence and length, not content: a file listed with 120 bytes that has 80 on disk
// throws. An empty list throws as well, so after a return there is at least one file.
void CheckUnpacked(const std::vector<rt::UnzippedFileInfo>& files) {
  auto fail = [](const std::string& message) {
    throw DL::DownloadErrorException(DL::ErrorType::FileNumberMismatch, message);
  };
  if (files.empty()) fail("没有成功解压任何文件");
  for (const rt::UnzippedFileInfo& file : files) {
    if (!rt::File::Exists(file.Path)) fail("解压后的文件：" + file.Path + "消失不见了");
    int64_t size = rt::File::GetSize(file.Path);
    if (size != file.Size) fail(rt::Format("解压后的文件：{0}长度{1}与期望值{2}不匹配", file.Path, size, file.Size));
  }
}

// The dollar sign must have something before it: "a$b" is a segment, "$b" and "ab" are not.
bool IsSegmentKey(const std::string& key) {
  size_t dollar = key.find('$');
  return dollar != std::string::npos && dollar > 0;
}

// Whether the sub-app's own code would be loaded from this path in its folder.
bool IsMainCode(const std::string& path) {
  // The names are compared exactly, so the caller has to pass a full path in lower case.
  // "/_cached/hotfix.dll.bytes" counts, "/maps/hotfix.dll.bytes" does not.
  std::string name = rt::Path::GetFileName(path), folder = rt::Path::GetDirectoryName(path);
  return (name == "hotfix.dll.bytes" || name == "daemon.dll.bytes") && (folder == "/" || folder == "/_cached");
}

}  // namespace

SubAppFilesDownloadModuleCommon::SubAppFilesDownloadModuleCommon(std::string appId, std::string lang)
    : _subAppId(std::move(appId)), _lang(rt::IsBlank(lang) ? ::ZQV::Sys::GetInfo()->GetLanguage() : std::move(lang)) {
  if (rt::IsBlank(_subAppId)) throw rt::ArgumentNullException("appId");
  if (!SubAppMan::OwnsFolder(_subAppId))
    throw rt::InvalidOperationException("子包" + _subAppId + "没有自己的目录，无法下载");
  _managementData = SubAppMan::GetData(_subAppId, true);
  _targetDir = _managementData->GetWritableFolder();
  FindModel();
}

const rt::Ref<SubAppModel>& SubAppFilesDownloadModuleCommon::FindModel() {
  // The first model found is kept for the life of the module, so one run does not mix two answers
  // of the server.
  if (!_subAppModel && SubAppDataService::Current) _subAppModel = SubAppDataService::Current->GetData(_subAppId);
  return _subAppModel;
}

std::string SubAppFilesDownloadModuleCommon::GetDownloadTempDirectory() const {
  return rt::Path::Combine(rt::AppFolders::GetTemporaryCache(), "dl_temp", _subAppId);
}

rt::Task<> SubAppFilesDownloadModuleCommon::StartDownload(rt::CancelToken token, Progress progress) {
  co_await BasicSubAppFilesDownloadModuleV2::StartDownload(token, progress);
  if (!_subAppModel) co_return;
  // A download that was interrupted goes on where it was, as long as the server offers the archive.
  rt::Guarded([&] {
    const FileHashes record = ReadRecord();
    Resources missing;
    auto addMissing = [&](const rt::Ref<KeyResourceModel>& part) {
      if (!part) return;
      // A part is missing when the record has no entry for its key or another hash. Case does not
      // matter: "AB12" on the server matches "ab12" in the record.
      auto recorded = record.find(part->Key);
      if (recorded == record.end() || !rt::EqualsIgnoringCase(recorded->second, part->FileHash))
        missing.push_back(part);
    };
    addMissing(_subAppModel->DefaultResource);
    addMissing(_subAppModel->CodeResource);
    for (const Resources* parts : {&_subAppModel->LangResources, &_subAppModel->SegmentResources})
      for (const auto& part : *parts) addMissing(part);
    DeleteTemporaryFiles(missing);
  });
}

bool SubAppFilesDownloadModuleCommon::IsStillUnpacked(const KeyFilePair& file) const {
  const FileHashes record = ReadRecord();
  // The hash is looked for under every key, not just the file's own, and the files themselves are
  // not looked at.
  return std::ranges::any_of(record, [&](const auto& part) { return rt::EqualsIgnoringCase(part.second, file.hash); });
}

rt::Task<bool> SubAppFilesDownloadModuleCommon::CheckDelivered(rt::CancelToken token) {
  co_await WaitUntilNobodyUnpacks(token);
  // The refresh has to follow the wait, or it could read a folder that is still changing.
  _managementData->RefreshInfo();
  co_return IsDelivered();
}

rt::Task<> SubAppFilesDownloadModuleCommon::CheckArchives(std::vector<OpenedArchive> archives, rt::CancelToken token) {
  for (const auto& [file, archive] : archives)
    for (const rt::ArchiveEntry& entry : archive->GetEntries()) {
      // Names are brought to one form first, so that "x\..\HotFix.dll.bytes" is judged as
      // "/hotfix.dll.bytes". A segment with a vouched hash may bring other code files, but not
      // those that IsMainCode names.
      std::string path = rt::ToLower(rt::Path::GetFullPath("/" + rt::Replace(entry.name, "\\", "/")));
      if (path.ends_with(".dll.bytes") && (!IsVouchedFor(file) || (IsSegmentKey(file.key) && IsMainCode(path))))
        throw DL::DownloadErrorException(DL::ErrorType::Confused, file.key + "不允许包含代码文件：" + entry.name);
    }
  co_await BasicSubAppFilesDownloadModuleV2::CheckArchives(std::move(archives), token);
}

rt::Task<> SubAppFilesDownloadModuleCommon::UnzipFile(rt::Ref<rt::Archive> archive, KeyFilePair file,
                                                      std::string targetDir, Progress progress, rt::CancelToken token) {
  // The entry goes before the first file is touched. If the app ends halfway, the record does not
  // claim an archive that is only partly there.
  RemoveIntegrityForKey(file);
  CreateUnsafeMark(file);
  rt::Task<> unpacking = BasicSubAppFilesDownloadModuleV2::UnzipFile(archive, file, targetDir, progress, token);
  // End waits without throwing, so the mark is removed after a failure too. GetResult then throws
  // the error, before anything is checked or recorded.
  co_await unpacking.End();
  // After a failure the record tells what is missing. A mark that stayed would hold up the next try for a minute.
  RemoveUnsafeMark(file);
  unpacking.GetResult();
  co_await CheckUnpackedFiles();
  // The sub-app may have been deleted since they were looked at.
  CheckUnpacked({_unzippedFileNames.back()});
  SaveIntegrityForKey(file);
}
rt::Task<> SubAppFilesDownloadModuleCommon::CheckUnpackedFiles() const {
  // The worker gets its own copy of the list, as the member may change while it runs.
  return rt::RunOnWorker([files = _unzippedFileNames] { CheckUnpacked(files); });
}

rt::Task<> SubAppFilesDownloadModuleCommon::WaitForOthers(rt::CancelToken token) {
  // There is no limit of its own on the waiting: it ends when the mark is gone or the token is
  // cancelled.
  while (SubAppManUtil::HasUnsafeMark(_targetDir, true)) {
    ::ZQV::Log::Info("正在等待其他文件解压完毕,当前文件夹:" + _targetDir);
    co_await rt::Delay(othersInterval, rt::Clock::Unscaled, token);
  }
}

rt::Task<> SubAppFilesDownloadModuleCommon::RemoveIntegrityFiles(rt::CancelToken token) {
  co_await WaitForOthers(token);
  FileHashes hashes = ReadRecord();
  // The record is not deleted, despite the method's name. Only for a sub-app that is not there as
  // a whole are hashes dropped that the server no longer offers.
  if (!_managementData->GetExists()) InstallPlan::KeepOffered(hashes, _subAppModel);
  WriteRecord(std::move(hashes));
}
// Nothing is left to write here, since each archive was recorded as soon as it had been checked.
rt::Task<> SubAppFilesDownloadModuleCommon::WriteIntegrityFiles(rt::CancelToken) { co_return; }
void SubAppFilesDownloadModuleCommon::SaveCacheInfo() { _managementData->ReloadFileHashes(); }

SubAppFilesDownloadModuleCommon::FileHashes SubAppFilesDownloadModuleCommon::ReadRecord() const {
  return SubAppManUtil::ReadIntegrityHashData(_targetDir).value_or(FileHashes());
}
void SubAppFilesDownloadModuleCommon::WriteRecord(FileHashes hashes) {
  // The disk is written only when something differs, and before the copy in memory, so a failed
  // write leaves that copy as it was.
  if (hashes != ReadRecord()) SubAppManUtil::SaveIntegrityHashData(hashes, _targetDir);
  _managementData->GetIntegrityFileHashes() = std::move(hashes);
}

void SubAppFilesDownloadModuleCommon::RemoveIntegrityForKey(const KeyFilePair& file) {
  FileHashes hashes = ReadRecord();
  InstallPlan::Forget(hashes, _managementData, file.key);
  WriteRecord(std::move(hashes));
}
void SubAppFilesDownloadModuleCommon::SaveIntegrityForKey(const KeyFilePair& file) {
  FileHashes hashes = ReadRecord();
  hashes[file.key] = file.hash;
  WriteRecord(std::move(hashes));
}

void SubAppFilesDownloadModuleCommon::CreateUnsafeMark(const KeyFilePair& file) {
  _change = std::make_unique<FolderChange>(
      IsSegmentKey(file.key) ? rt::Path::Combine(_targetDir, SubAppManUtil::GetSegmentSubDirectory(file.key))
                             : _targetDir);
}
void SubAppFilesDownloadModuleCommon::RemoveUnsafeMark(const KeyFilePair&) {
  // Without a held mark this does nothing, so it may be called twice.
  if (!_change) return;
  _change->Finish();
  _change.reset();
}

RT_CLASS(SubAppFilesDownloadModuleCommon, RT_BASES(BasicSubAppFilesDownloadModuleV2));

}  // namespace App::Main
