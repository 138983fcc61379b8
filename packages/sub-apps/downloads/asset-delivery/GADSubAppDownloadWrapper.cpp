#include "sub-apps/downloads/asset-delivery/GADSubAppDownloadWrapper.h"

#include "engine/core/Describe.h"
#include "engine/tasks/Delay.h"
#include "services/zqv/dl/DownloadErrors.h"
#include "sub-apps/downloads/SubAppSuperDownloadException.h"
#include "sub-apps/downloads/modules/internal/ModuleSteps.h"
#include "sub-apps/google-gad/GoogleAssetDelivery.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace App::Main {

using ::Kestrum::Nimbo::SubAppSys::SubAppMan;
using ::Tovu::E3D::GoogleGAD::GoogleAssetDelivery;

namespace {

// The content server could not be reached, or knows nothing.
bool MayStoreHelp(const std::exception_ptr& error) {
  using enum ::ZQV::DL::ErrorType;
  const auto type = ::ZQV::GetDownloadErrorType(error);
  bool mayHelp = type == Timeout || type == HttpError || type == NetworkError || type == ContentIncomplete ||
                 rt::IsError<rt::SocketException>(error);
  rt::WithError<SubAppSuperDownloadException>(
      error, [&](const auto& e) { mayHelp = e.Type == SubAppSuperDownloadException::ErrorType::NoServerData; });
  return mayHelp;
}

}  // namespace

GADSubAppDownloadWrapper::GADSubAppDownloadWrapper(rt::Ref<SubAppMainPartDownloader> mainPartDownloader, bool forceGAD)
    : _mainPartDownloader(std::move(mainPartDownloader)),
      _subAppId(_mainPartDownloader->GetSubAppId()),
      _forceGADDownload(forceGAD || GoogleAssetDelivery::GetForceDownloadByGAD()) {}

rt::Task<> GADSubAppDownloadWrapper::StartDownload(rt::CancelToken token, Progress progress) {
  if (_forceGADDownload) {
    co_await DownloadByGAD(token, progress, "noServerData");
    co_return;
  }
  rt::Task<> download = DownloadInOrder(token, progress);
  co_await download.End();
  std::exception_ptr error = download.GetError();
  if (!error) co_return;
  _stage = _mainPartDownloader->GetStage();
  if (token.IsCancelled() || !ModuleSteps::HasNetwork()) std::rethrow_exception(error);
  if (!MayStoreHelp(error)) {
    ::ZQV::Log::Info("子包" + _subAppId + "主体下载失败且失败原因不满足GAD重试");
    std::rethrow_exception(error);
  }
  co_await DownloadByGAD(token, progress, NameDownloadError(error));
}

rt::Task<bool> GADSubAppDownloadWrapper::CheckDelivered(rt::CancelToken token) {
  if (_isFromStore) co_return SubAppMan::GetData(_subAppId, true)->GetExists();
  co_return co_await _mainPartDownloader->CheckDelivered(token);
}

rt::Task<> GADSubAppDownloadWrapper::DownloadInOrder(rt::CancelToken token, Progress progress) {
  if (GoogleAssetDelivery::DownloadByGADFirst) {
    rt::Task<> download = DownloadByGAD(token, progress, "noServerData");
    co_await download.End();
    if (!download.GetError()) co_return;
    if (token.IsCancelled() || !ModuleSteps::HasNetwork()) download.GetResult();
  }
  co_await DownloadMainPart(token, progress);
}

rt::Task<> GADSubAppDownloadWrapper::DownloadMainPart(rt::CancelToken token, Progress progress) {
  co_await _mainPartDownloader->StartDownload(token, progress);
  if (_mainPartDownloader->GetNoServerData())
    throw SubAppSuperDownloadException(SubAppSuperDownloadException::ErrorType::NoServerData);
  _fileDownloaded = _mainPartDownloader->GetFileDownloaded();
  _sizeTotal = _mainPartDownloader->GetSizeTotal();
}

rt::Task<> GADSubAppDownloadWrapper::DownloadByGAD(rt::CancelToken token, Progress progress, std::string lastError) {
  auto report = [&](float value) {
    _progress = value;
    if (progress) progress(value);
  };
  _activated = true;
  ::ZQV::Log::Info("子包" + _subAppId + "开始启用GAD下载");
  report(0);
  _stage = "gad";
  struct Pack {
    rt::Ref<::Tovu::E3D::GoogleGAD::GoogleAssetDownloadInfo> info;
    ~Pack() { info->Dispose(); }
  } pack{GoogleAssetDelivery::StartDownload(_subAppId, token)};
  pack.info->AddMoreInfo("lastErrorType", lastError);
  while (!pack.info->IsDone()) {
    co_await rt::NextFrame(token);
    _sizeTotal = pack.info->GetTotalSize();
    report(pack.info->GetProgress());
  }
  if (pack.info->GetException()) std::rethrow_exception(pack.info->GetException());
  report(1);
  _fileDownloaded = 1;
  _isFromStore = true;
}

RT_CLASS(GADSubAppDownloadWrapper, RT_BASES(ISubAppDownloadModule));

}  // namespace App::Main
