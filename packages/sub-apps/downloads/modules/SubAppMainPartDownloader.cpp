#include "sub-apps/downloads/modules/SubAppMainPartDownloader.h"

#include "engine/core/Describe.h"
#include "engine/files/Path.h"
#include "engine/tasks/Delay.h"
#include "services/zqv/fidi/FiDi.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using ::Kestrum::Nimbo::SubAppSys::CheckAccuracy;
using ::Kestrum::Nimbo::SubAppSys::SegmentsDownloadPolicy;
using ::Kestrum::Nimbo::SubAppSys::SubAppMan;
using ::Kestrum::Nimbo::SubAppSys::SubAppStructInfo;
using ::ZQV::DL;
using ::ZQV::FiDi;

static const std::string baseKey = "default";
static constexpr int structFileTries = 3;
static constexpr double structFileInterval = 1;

bool SubAppMainPartDownloader::CheckPlayable(const Data& data) const {
  return data->CheckPlayable(CheckAccuracy::Medium, SegmentsDownloadPolicy::None);
}

rt::Task<bool> SubAppMainPartDownloader::CheckNoServerData(rt::CancelToken) {
  _managementData->RefreshInfo();
  auto model = FindModel();
  auto isOffered = [](const auto& resource) { return resource && !resource->DownloadUrls.empty(); };
  co_return !model || !isOffered(model->DefaultResource) || !isOffered(model->CodeResource);
}

rt::Task<Resources> SubAppMainPartDownloader::GetDownloadFiles(rt::CancelToken token) {
  if (!_subAppModel) co_return Resources();
  co_return co_await _subAppModel->GetDownloadFilesSafe(_lang, _managementData, IncludeAllSegments, token);
}

rt::Task<> SubAppMainPartDownloader::RemoveIntegrityFiles(rt::CancelToken token) {
  co_await SubAppFilesDownloadModuleCommon::RemoveIntegrityFiles(token);
  // Whether the sub-app is installed goes by its base content. Between two parts of different versions it is not.
  auto& hashes = _managementData->GetIntegrityFileHashes();
  auto base = hashes.find(baseKey);
  _baseHash = base == hashes.end() ? "" : base->second;
  RemoveIntegrityForKey({baseKey});
}

rt::Task<> SubAppMainPartDownloader::WriteIntegrityFiles(rt::CancelToken token) {
  KeyFilePair base{baseKey};
  CreateUnsafeMark(base);
  if (GetFileDownloaded() > 0) co_await DownloadStructFile();
  RemoveUnsafeMark(base);
  if (!_baseHash.empty() && !_managementData->GetIntegrityFileHashes().contains(baseKey))
    SaveIntegrityForKey({.key = baseKey, .hash = _baseHash});
  if (SubAppMan::IsEmbededSubApp(_subAppId)) SubAppMan::CreatePartialSubApp(_subAppId);
  co_await SubAppFilesDownloadModuleCommon::WriteIntegrityFiles(token);
}

rt::Task<> SubAppMainPartDownloader::DownloadStructFile() {
  std::string target = rt::Path::Combine(_targetDir, SubAppStructInfo::FILE_NAME);
  std::exception_ptr error;
  for (const std::string& url : _subAppModel->StructFileUrls) {
    ::ZQV::Log::Info("正在下载app.struct.json文件, url:" + url + ", dir:" + target);
    for (int i = 0; i < structFileTries; ++i) {
      auto detail = co_await DL::GetUrlAsync(url);
      error = detail->GetException();
      if (!error) {
        std::string text = ::ZQV::DownloadDetailExtensions::ResultString(detail).value_or("");
        co_await FiDi::WriteAllTextAsync(target + ".download", text);
        FiDi::Move(target + ".download", target);
        co_return;
      }
      co_await rt::Delay(structFileInterval, rt::Clock::Unscaled);
    }
  }
  if (error) std::rethrow_exception(error);
}

void SubAppMainPartDownloader::SaveCacheInfo() {
  SubAppFilesDownloadModuleCommon::SaveCacheInfo();
  _managementData->RefreshInfo();
}

}  // namespace App::Main

RT_CLASS(App::Main::SubAppMainPartDownloader, RT_BASES(App::Main::SubAppFilesDownloadModuleCommon));
