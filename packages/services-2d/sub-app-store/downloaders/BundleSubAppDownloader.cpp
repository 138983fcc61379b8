#include "services-2d/sub-app-store/downloaders/BundleSubAppDownloader.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Delay.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/sub-app-store/data/MissingArchives.h"

namespace Kestrum::App {

RT_CLASS(BundleSubAppDownloader, RT_BASES(SubAppDownloadRun));

static constexpr double kPause = 0.1;

int64_t BundleSubAppDownloader::GetDownLoadFilesSize(const std::string& /*subAppId*/) const {
  return SumSizes(WillDownloadFiles(_subAppId, _resRoot));
}

rt::Task<bool> BundleSubAppDownloader::Run() {
  // The language may change meanwhile.
  const auto current = FindMissingArchives(_subAppModel, nullptr);
  for (const Archive& archive : _downFileInfos) {
    if (!co_await FetchThroughFacade(archive, kPause)) co_return false;
  }
  if (!co_await UnzipFiles()) co_return false;
  SaveAllMD5(current);
  co_return true;
}

rt::Task<bool> BundleSubAppDownloader::UnzipFiles() {
  const size_t count = _zipFiles.size();
  for (size_t i = 0; i < count; ++i) {
    co_await rt::Delay(kPause, rt::Clock::Real);
    if (IsDone() || !SaveMD5(GetWorkFolder(), _downFileInfos[i]->Key, "", false)) co_return false;
    if (!co_await UnzipFile(_zipFiles[i], GetWorkFolder(), int(count), std::nullopt)) co_return false;
    if (!RecordArchive(_downFileInfos[i], i + 1 == count)) co_return false;
    _unzipPercent = int((i + 1) * 100 / count);
    ReportProgress();
  }
  co_return true;
}

void BundleSubAppDownloader::SaveAllMD5(const BundleSubAppDataModel::Archives& current) {
  const auto written = SubAppManageUtil::ReadData(GetWorkFolder());
  auto record = rt::New<SubAppSys::SubAppVersionInfo>();
  record->VersionCode = _subAppModel->VersionCode;
  record->LowestMainVersion = _subAppModel->LowestMainVersion.value_or("");
  for (const Archive& archive : current) {
    // The folder of a waiting update has only some of them.
    if (written->GetMD5(archive->Key) == archive->FileHash) record->SetMD5(archive->Key, archive->FileHash);
  }
  SubAppManageUtil::SaveData(GetWorkFolder(), record);
}

}  // namespace Kestrum::App
