#include "sub-apps/cocos-applets/CocosAppletDownloader.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/files/AppFolders.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/tasks/Abandon.h"
#include "engine/tasks/Delay.h"
#include "foundation/core3d/CoreObject.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/core3d/extensions/CancellationTokenSourceExtensions.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/dl/DownloadErrors.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/google-gad/GoogleAssetDelivery.h"
#include "sub-apps/sub-app-system/registry/SubAppManUtil.h"

namespace Kestrum::Nimbo::CocosApplets {

using ::Tovu::E3D::GoogleGAD::GoogleAssetDelivery;
using ::ZQV::DL;
using ::ZQV::Log;
using ::ZQV::Sys;

namespace {

constexpr int kDownloadRetries = 3, kFileRetries = 2;

bool IsOffline() { return Sys::GetInfo()->GetNetworkInfo() == Sys::NetworkInfoValue::Disconnected; }

void RequireNetwork() {
  if (IsOffline()) throw CocosAppletDownloadException("网络被关闭");
}

bool IsWorthRetrying(const std::exception_ptr& error, const rt::CancelToken& token) {
  return !token.IsCancelled() && !rt::IsError<rt::OperationCanceledException>(error) && !IsOffline();
}

std::string GetErrorType(const std::exception_ptr& error) {
  const auto type = ::ZQV::GetDownloadErrorType(error);
  return type ? rt::EnumName(*type) : rt::MessageOf(error);
}

// Stops a transfer in whatever way its flow ends.
template <class T>
struct Disposing {
  rt::Ref<T> transfer;
  ~Disposing() {
    if (transfer && !transfer->IsDone()) transfer->Dispose();
  }
};

}  // namespace

CocosAppletDownloadOptions::CocosAppletDownloadOptions(std::string appId, std::string numberId,
                                                       SubAppSys::SubAppDownloadMode downloadMode, Text tag)
    : DownloadOptions(std::move(appId), false, downloadMode, false, {}, std::move(tag), {},
                      SubAppSys::SegmentsDownloadPolicy::None),
      NumberId(std::move(numberId)) {}

CocosAppletDownloader::CocosAppletDownloader(std::string id, std::string numberId, bool unzipOpenProtocol)
    : _packageId(std::move(id)),
      _numberId(std::move(numberId)),
      _unzipOpenProtocol(ReadUnzipSetting().value_or(unzipOpenProtocol)),
      _downloadPercent(_unzipOpenProtocol ? DOWNLOAD_PERCENT_OPEN_PROTOCOL : DOWNLOAD_PERCENT) {}

void CocosAppletDownloader::StartDownload(const rt::CancelToken& token) {
  if (IsDone() || _isRunning) return;
  _startTime = rt::DateTime::Now();
  _isRunning = true;
  Run(token).Forget();
}

void CocosAppletDownloader::Stop() { Zaziv::Core3D::SafeDispose(std::exchange(_tokenSrc, nullptr)); }

void CocosAppletDownloader::Report(float value) {
  const rt::Ref self(this);
  _onProgress.Raise(_progress = value);
}

rt::Task<> CocosAppletDownloader::Run(rt::CancelToken token) {
  const rt::Task<> download = Download(std::move(token));
  co_await download.End();
  End([&] {
    if (download.GetError()) Error(download.GetError());
    CleanUp();
  });
}

void CocosAppletDownloader::CleanUp() {
  _isRunning = false;
  if (auto source = std::exchange(_tokenSrc, nullptr)) source->Dispose();
}

rt::Task<> CocosAppletDownloader::Download(rt::CancelToken callersToken) {
  _tokenSrc = Zaziv::Core3D::CoreToken::Create({callersToken});
  const rt::CancelToken token = _tokenSrc->GetToken();
  _canUseGAD = GoogleAssetDelivery::CanDownload(_packageId);
  const Applet applet = CocosAppletsMan::GetData(_packageId, true);
  while (applet->IsBusy()) co_await rt::NextFrame(token);
  if (_canUseGAD && GoogleAssetDelivery::GetForceDownloadByGAD()) co_return co_await DownloadByGAD(token, std::nullopt);

  const rt::Task<> download = DownloadFromServer(token);
  co_await download.End();
  const std::exception_ptr error = download.GetError();
  if (!error) co_return;
  if (!_canUseGAD || token.IsCancelled() || rt::IsError<rt::OperationCanceledException>(error))
    std::rethrow_exception(error);
  co_await DownloadByGAD(token, GetErrorType(error));
}

rt::Task<> CocosAppletDownloader::DownloadFromServer(rt::CancelToken token) {
  for (int attempt = 0;; ++attempt) {
    const rt::Task<> action = DownloadAction(token);
    co_await action.End();
    const std::exception_ptr error = action.GetError();
    if (!error) co_return;
    if (!IsWorthRetrying(error, token)) std::rethrow_exception(error);
    _logger->Error("outer pipeline download error: " + rt::ToText(error));
    if (attempt == kDownloadRetries || !rt::IsError<CocosAppletDownloadException>(error) || !_context.CanRetry())
      std::rethrow_exception(error);
    --_context.networkRetryTimes;
    _logger->Info("outer pipeline retrying, id: " + _packageId);
  }
}

rt::Task<> CocosAppletDownloader::DownloadAction(rt::CancelToken token) {
  token.ThrowIfCancelled();
  _context.stage = "getInfo";
  RequireNetwork();
  const Applet applet = CocosAppletsMan::GetData(_packageId, true);
  std::optional<AppletUpdatePackageInfoResponse> update;
  if (applet->CheckIsInstalled(CocosAppletData::CheckAccuracy::High))
    update = CocosAppletsMan::GetService()->GetUpdateInfo(_packageId);
  if (!update && applet->CheckPlayable()) {
    _logger->Info("子包已可玩且不需要更新，跳过下载");
    Report(1);
    co_return;
  }
  co_await AskServer(token);
  _context.stage = "getFiles";
  const int64_t size = co_await Fetch(ChooseArchives(applet->Manifest, update), token);
  co_await Install(applet, token);
  Success(size);
}

rt::Task<> CocosAppletDownloader::AskServer(rt::CancelToken token) {
  const auto request = CocosAppletsMan::GetService()->GetDownloadInfo(
      _numberId, token, _context.downloadRetryCount + 1, _context.downloadInfo ? _context.downloadInfo->level : 0);
  rt::AllowAbandoning(request);
  while (!request.IsCompleted()) {
    co_await rt::NextFrame(token);
    RequireNetwork();
  }
  _context.downloadInfo = request.GetResult();
  ++_context.downloadRetryCount;
  // Without a version it would not count as installed, and the present one would be gone.
  const auto& main = _context.downloadInfo->packageFileInfo;
  if (!main || main->verID < 1) throw CocosAppletDownloadException("无法获取服务器信息");
}

std::vector<CocosAppletDownloader::Archive> CocosAppletDownloader::ChooseArchives(
    const CocosAppletManifest& manifest, const std::optional<AppletUpdatePackageInfoResponse>& update) {
  std::vector<Archive> chosen;
  auto choose = [&](const std::string& key, const AppletDownloadFileBasicInfoResponse& info, int32_t version) {
    if (std::ranges::count(_context.downloadedFiles, key, &Archive::key)) return;
    // The server's texts get into the name only as letters and digits, and no two archives share a name.
    const std::string name = GoogleAssetDelivery::ConvertId(_packageId + "_" + key + "_" + info.fileMD5) + ".zip";
    chosen.push_back({key, info, version, rt::Path::Combine(rt::AppFolders::GetTemporaryCache(), "dl_temp", name)});
  };
  const AppletDownloadFileInfoResponse& main = *_context.downloadInfo->packageFileInfo;
  if (!update || (update->packageFileInfo && update->packageFileInfo->fileMD5 != manifest.mainFileHash))
    choose(MAIN_KEY, main, main.verID);
  if (const auto& language = _context.downloadInfo->langFileInfo) {
    const bool isCurrent = update && update->langFileInfo && update->langFileInfo->lang == language->lang &&
                           update->langFileInfo->fileMD5 == manifest.GetLangFileHash(language->lang);
    if (!isCurrent) choose(language->lang, *language, 0);
  }
  return chosen;
}

// Returns the bytes that were to be fetched.
rt::Task<int64_t> CocosAppletDownloader::Fetch(std::vector<Archive> archives, rt::CancelToken token) {
  auto sizeOf = [](const Archive& archive) { return std::clamp<int64_t>(archive.info.fileSize, 0, int64_t(1) << 48); };
  _context.stage = "download";
  FileDownloadContext sizes;
  for (const Archive& held : _context.downloadedFiles) sizes.currentSize += sizeOf(held);
  int64_t wanted = 0;
  for (const Archive& archive : archives) wanted += sizeOf(archive);
  sizes.totalSize = sizes.currentSize + wanted;
  ReportBytes(double(sizes.currentSize), sizes.totalSize);

  for (const Archive& archive : archives) {
    Log::Info(rt::Format("Downloading: id={0}, key={1}, url={2}, size={3}", _packageId, archive.key,
                         archive.info.fileUrl, archive.info.fileSize));
    for (int attempt = 0;; ++attempt) {
      const rt::Task<> download = DownloadUrl(archive, sizes, token);
      co_await download.End();
      const std::exception_ptr error = download.GetError();
      if (!error) break;
      if (attempt == kFileRetries || !IsWorthRetrying(error, token)) std::rethrow_exception(error);
      _logger->Error("down url error: " + rt::ToText(error));
      _logger->Error(rt::Format("down url retry attempt: {0}", attempt));
    }
    _context.downloadedFiles.push_back(archive);
    if (archive.key != MAIN_KEY && _context.lang == "N/A") _context.lang = archive.key;
    sizes.currentSize += sizeOf(archive);
    ReportBytes(double(sizes.currentSize), sizes.totalSize);
  }
  co_return wanted;
}

rt::Task<> CocosAppletDownloader::DownloadUrl(Archive archive, FileDownloadContext sizes, rt::CancelToken token) {
  token.ThrowIfCancelled();
  const std::string& url = archive.info.fileUrl;
  if (url.empty()) throw CocosAppletDownloadException("url为空");
  const std::string which = "id=" + _packageId + ", key=" + archive.key + ", url=" + url;
  Log::Info("Download status: " + which);
  const auto options = rt::New<DL::ComplexDownloadOptions>("md5", archive.info.fileMD5, true, DL::defaultThreadCount);
  options->MayBeSlow = true;
  const Disposing<DL::IDownloadDetail> file{DL::DownloadFile(url, archive.path, options)};
  while (!file.transfer->IsDone()) {
    co_await rt::NextFrame(token);
    RequireNetwork();
    if (file.transfer->GetException()) break;
    const double part = std::clamp(file.transfer->GetProgress(), 0.0f, 1.0f) * double(archive.info.fileSize);
    ReportBytes(double(sizes.currentSize) + part, sizes.totalSize);
  }
  if (const std::exception_ptr error = file.transfer->GetException()) {
    Log::Info("Download error: " + which);
    std::rethrow_exception(error);
  }
}

void CocosAppletDownloader::ReportBytes(double bytes, int64_t total) {
  Report(total > 0 ? _downloadPercent * float(std::clamp(bytes / double(total), 0.0, 1.0)) : 0);
}

rt::Task<> CocosAppletDownloader::Install(Applet applet, rt::CancelToken token) {
  while (applet->IsBusy()) co_await rt::NextFrame(token);
  token.ThrowIfCancelled();
  _context.stage = "unzip";
  // It may have been deleted since the archives were chosen.
  applet->RefreshInfo(CocosAppletData::RefreshFlag::All);
  const CocosAppletManifest before = applet->Manifest;
  applet->DropNext();
  // Goes when the applet is deleted meanwhile. Where we cannot write, the unpacking tells so.
  const std::string mark = rt::Path::Combine(rt::Path::GetDirectoryName(applet->GetNextFolder()), "begun");
  rt::Guarded([&] {
    rt::Directory::Create(applet->GetNextFolder());
    rt::File::WriteAllText(mark, "");
  });
  const rt::Task<> unzip = Unzip(applet, token);
  co_await unzip.End();
  // A cancelled download leaves its archives to the workers, and to the next download.
  if (rt::IsError<rt::OperationCanceledException>(unzip.GetError())) unzip.GetResult();
  // They are forgotten also where they stay, so that another attempt looks at them anew.
  const std::vector<Archive> archives = std::exchange(_context.downloadedFiles, {});
  co_await DeleteArchives(archives);
  Report(1);
  // What has come is of no use then, and the disk may be full.
  if (unzip.GetError()) applet->DropNext();
  unzip.GetResult();

  _context.stage = "save";
  while (applet->IsBusy()) co_await rt::NextFrame(token);
  if (!rt::File::Exists(mark)) {
    applet->DropNext();
    throw rt::InvalidOperationException("The applet was deleted while it was installed: " + _packageId);
  }
  co_await applet->TakeNext(MakeManifest(before, archives));
  // It has replaced whatever a pack of the store had left half done.
  if (std::ranges::count(archives, MAIN_KEY, &Archive::key))
    SubAppSys::SubAppManUtil::RemoveUnsafeMark(applet->WritableFolder);
  if (!applet->CheckIsInstalled(CocosAppletData::CheckAccuracy::High))
    throw rt::InvalidDataException("The archives do not hold the applet " + _packageId + ".");
}

CocosAppletManifest CocosAppletDownloader::MakeManifest(CocosAppletManifest installed,
                                                        const std::vector<Archive>& archives) const {
  installed.id = _numberId;
  for (const Archive& archive : archives) {
    if (archive.key == MAIN_KEY) {
      installed.appletVersion = archive.version;
      installed.mainFileHash = archive.info.fileMD5;
    } else {
      installed.SetLangFileHash(archive.key, archive.info.fileMD5);
    }
  }
  return installed;
}

rt::Task<> CocosAppletDownloader::DownloadByGAD(rt::CancelToken token, std::optional<std::string> lastError) {
  _usedGAD = true;
  Log::Info("cocos子包" + _packageId + "开始启用GAD下载");
  Report(0);
  _context.stage = "gad";
  const Disposing<::Tovu::E3D::GoogleGAD::GoogleAssetDownloadInfo> pack{
      GoogleAssetDelivery::StartDownload(_packageId, token)};
  if (lastError) pack.transfer->AddMoreInfo("lastErrorType", *lastError);
  while (!pack.transfer->IsDone()) {
    co_await rt::Delay(0.1, rt::Clock::Unscaled, token);
    Report(pack.transfer->GetProgress());
  }
  if (pack.transfer->GetException()) std::rethrow_exception(pack.transfer->GetException());
  if (!CocosAppletsMan::GetData(_packageId, true)->CheckIsInstalled(CocosAppletData::CheckAccuracy::High))
    throw CocosAppletDownloadException("The store's pack does not hold the applet " + _packageId + ".");
  Success(pack.transfer->GetTotalSize());
}

void CocosAppletDownloader::Success(int64_t size) {
  CocosAppletsMan::GetService()->RemoveUpdateInfo(_packageId);
  _context.stage = "success";
  Report(1);
  SendRecord(size);
}

void CocosAppletDownloader::Error(const std::exception_ptr& error) {
  _exception = error;
  if (!::ZQV::GetDownloadErrorType(error) && !rt::IsError<CocosAppletDownloadException>(error) &&
      !rt::IsError<rt::OperationCanceledException>(error))
    Log::Error(::ZQV::LoggedError{error});
  // Nothing is recorded once the app has ended.
  if (!_isInterrupted && Zaziv::Core3D::CoreObject::Ins) SendRecord(0);
}

void CocosAppletDownloader::SendRecord(int64_t size) const {
  try {
    rt::OrderedMap<std::string, rt::Box> record;
    record["eventType"] = !_exception ? "SUCCESS" : ::ZQV::IsCancelledDownload(_exception) ? "CANCEL" : "ERROR";
    record["subAppId"] = _packageId;
    record["duration"] = int32_t((rt::DateTime::Now() - _startTime).GetTotalSeconds());
    if (_exception) record["errorType"] = GetErrorType(_exception);
    record["region"] = Sys::GetInfo()->GetRegion();
    record["network"] = int32_t(Sys::GetInfo()->GetNetworkInfo());
    if (_exception) {
      record["progress"] = int32_t(_progress * 10) * 10;
      record["stage"] = _context.stage;
    }
    record["lang"] = _context.lang;
    if (!_exception) record["sizeTotal"] = size / 1'048'576;
    record["spec"] = int32_t(Sys::GetPerf()->GetOverall());
    record["isOpenProtocol"] = int32_t(_unzipOpenProtocol);
    record["useGAD"] = int32_t(_canUseGAD) + int32_t(_usedGAD);
    for (const auto& [key, value] : _moreInfo) record[key] = value;
    Product::Analytics::GetQastel()->Record(EVENT_NAME, record);
  } catch (...) {
    Log::Exception(std::current_exception());
  }
}

RT_CLASS(CocosAppletDownloadOptions, RT_BASES(SubAppSys::SuperDownload::DownloadOptions), RT_FIELD(NumberId),
         RT_FIELD(UnzipUsingOpenProtocol));
RT_CLASS(CocosAppletDownloader, RT_BASES(SubAppSys::SuperDownload::ISubAppSuperDownloader));

}  // namespace Kestrum::Nimbo::CocosApplets
