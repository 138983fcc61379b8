#include "sub-apps/downloads/modules/SubAppFilesDownloadModuleCommon.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Text.h"
#include "engine/files/AppFolders.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/server-data/SubAppDataService.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using ::Kestrum::Nimbo::SubAppSys::FolderChange;
using ::Kestrum::Nimbo::SubAppSys::SubAppMan;
using ::Kestrum::Nimbo::SubAppSys::SubAppManUtil;
using ::ZQV::DL;

namespace {

constexpr double othersInterval = 0.5;

void CheckUnpacked(const std::vector<UnzippedFileInfo>& files) {
  auto fail = [](const std::string& message) {
    throw DL::DownloadErrorException(DL::ErrorType::FileNumberMismatch, message);
  };
  if (files.empty()) fail("没有成功解压任何文件");
  for (const UnzippedFileInfo& file : files) {
    if (!rt::File::Exists(file.Path)) fail("解压后的文件：" + file.Path + "消失不见了");
    int64_t size = rt::File::GetSize(file.Path);
    if (size != file.Size) fail(rt::Format("解压后的文件：{0}长度{1}与期望值{2}不匹配", file.Path, size, file.Size));
  }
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
  if (!_subAppModel && SubAppDataService::Current) _subAppModel = SubAppDataService::Current->GetData(_subAppId);
  return _subAppModel;
}

std::string SubAppFilesDownloadModuleCommon::GetDownloadTempDirectory() const {
  return rt::Path::Combine(rt::AppFolders::GetTemporaryCache(), "dl_temp", _subAppId);
}

rt::Task<> SubAppFilesDownloadModuleCommon::UnzipFile(rt::Ref<rt::Archive> archive, KeyFilePair file,
                                                      std::string targetDir, Progress progress, rt::CancelToken token) {
  RemoveIntegrityForKey(file);
  CreateUnsafeMark(file);
  rt::Task<> unpacking = BasicSubAppFilesDownloadModuleV2::UnzipFile(archive, file, targetDir, progress, token);
  co_await unpacking.End();
  // After any other failure the mark stays.
  if (unpacking.GetStatus() != rt::TaskStatus::Faulted) RemoveUnsafeMark(file);
  unpacking.GetResult();
  co_await rt::RunOnWorker([files = _unzippedFileNames] { CheckUnpacked(files); });
  SaveIntegrityForKey(file);
}

rt::Task<> SubAppFilesDownloadModuleCommon::WaitForOthers(rt::CancelToken token) {
  while (SubAppManUtil::HasUnsafeMark(_targetDir, true)) {
    ::ZQV::Log::Info("正在等待其他文件解压完毕,当前文件夹:" + _targetDir);
    co_await rt::Delay(othersInterval, rt::Clock::Unscaled, token);
  }
}

rt::Task<> SubAppFilesDownloadModuleCommon::RemoveIntegrityFiles(rt::CancelToken token) {
  co_await WaitForOthers(token);
  _managementData->ReloadFileHashes();
  // What an earlier download has left of a sub-app that never became whole proves nothing.
  if (!_managementData->GetExists()) ::ZQV::FiDi::DeleteFile(rt::Path::Combine(_targetDir, SubAppManUtil::HASH_FILE));
}
rt::Task<> SubAppFilesDownloadModuleCommon::WriteIntegrityFiles(rt::CancelToken) { co_return; }
void SubAppFilesDownloadModuleCommon::SaveCacheInfo() { _managementData->SaveFileHashes(); }

void SubAppFilesDownloadModuleCommon::RemoveIntegrityForKey(const KeyFilePair& file) {
  if (!_managementData->GetExists()) return;
  _managementData->GetIntegrityFileHashes().erase(file.key);
  _managementData->SaveFileHashes();
}
void SubAppFilesDownloadModuleCommon::SaveIntegrityForKey(const KeyFilePair& file) {
  _managementData->GetIntegrityFileHashes()[file.key] = file.hash;
  _managementData->SaveFileHashes();
}

void SubAppFilesDownloadModuleCommon::CreateUnsafeMark(const KeyFilePair& file) {
  size_t dollar = file.key.find('$');
  bool isSegment = dollar != std::string::npos && dollar > 0;
  _change = std::make_unique<FolderChange>(
      isSegment ? rt::Path::Combine(_targetDir, SubAppManUtil::GetSegmentSubDirectory(file.key)) : _targetDir);
}
void SubAppFilesDownloadModuleCommon::RemoveUnsafeMark(const KeyFilePair&) {
  if (!_change) return;
  _change->Finish();
  _change.reset();
}

}  // namespace App::Main

RT_CLASS(App::Main::SubAppFilesDownloadModuleCommon, RT_BASES(App::Main::BasicSubAppFilesDownloadModuleV2));
