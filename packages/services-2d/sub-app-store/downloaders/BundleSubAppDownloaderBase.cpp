#include "services-2d/sub-app-store/downloaders/BundleSubAppDownloaderBase.h"

#include "engine/core/Describe.h"
#include "engine/files/Path.h"
#include "services-2d/app-data/AppUtil.h"
#include "services-2d/app-data/SubAppManageUtil.h"

namespace Kestrum::App {

RT_CLASS(BundleSubAppDownloaderBase, RT_BASES(SubAppDownloadRun));
RT_CLASS(BundleSubAppDownloaderSingle, RT_BASES(BundleSubAppDownloaderBase));

static void Tell(SubAppDownloadRun::KeyCallback callback, const std::string& key) {
  if (callback) rt::Guarded([&] { callback(key); });
}

void BundleSubAppDownloaderBase::SetSetpCallbacks(KeyCallback onStepStart, KeyCallback onStepComplete) {
  _onStartStep = std::move(onStepStart);
  _onCompleteStep = std::move(onStepComplete);
}

void BundleSubAppDownloaderBase::Dispose() {
  _onCompleteStep = nullptr;
  SubAppDownloadRun::Dispose();
}

int BundleSubAppDownloaderBase::GetIntertStatus() {
  return !AppUtil::IsNetEnabled() ? 0 : AppUtil::IsWifiEnabled() ? 2 : 1;
}

rt::Task<bool> BundleSubAppDownloaderBase::Run() {
  UpdateIntertStatus();
  _downFileInfosNum = int(_downFileInfos.size());
  while (!_downFileInfos.empty()) {
    const Archive archive = _downFileInfos.front();
    Tell(_onStartStep, archive->Key);
    if (IsDone() || !co_await Install(archive)) co_return false;
    _downFileInfos.pop_front();
    // Where there is no sub-app to lose, each archive counts at once.
    if (_downFileInfos.empty() || !SubAppManageUtil::IsValid(_resRoot, false)) PublishFolder();
    Tell(_onCompleteStep, archive->Key);
    if (IsDone()) co_return false;
  }
  co_return true;
}

rt::Task<bool> BundleSubAppDownloaderBase::Install(Archive archive) {
  _zipFiles.clear();
  if (!SaveMD5(GetWorkFolder(), archive->Key, "", false) || !co_await DownFileAsync(archive)) co_return false;
  const std::string folderName = rt::Path::GetFileName(_resRoot.substr(0, _resRoot.find_last_not_of('/') + 1));
  const std::string keyword = _subAppModel->DimensionID == "1" ? "" : folderName;
  if (!co_await UnzipFile(_zipFiles.at(0), GetWorkFolder(), 1, keyword)) co_return false;
  const int left = int(_downFileInfos.size()) - 1;
  _unzipPercent = (_downFileInfosNum - left) * 100 / _downFileInfosNum;
  co_return RecordArchive(archive, left == 0);
}

bool BundleSubAppDownloaderSingle::MayGoOn() {
  if (AppUtil::IsNetEnabled() && !IsChangeInternet()) return BundleSubAppDownloaderBase::MayGoOn();
  Error(ErrorType::NetworkError, "网络被改变");
  return false;
}

}  // namespace Kestrum::App
