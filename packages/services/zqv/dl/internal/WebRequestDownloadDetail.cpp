#include "services/zqv/dl/internal/WebRequestDownloadDetail.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/files/Path.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Time.h"
#include "engine/tasks/WhenAll.h"
#include "foundation/ksjson/KSJson.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/dl/internal/DownloadDetailCenter.h"
#include "services/zqv/dl/internal/transfer/WebRequestDownloaderMultiThread.h"
#include "services/zqv/dl/internal/transfer/WebRequestDownloaderSingleThread.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/request/Request.h"

namespace ZQV::Impl::DL {

RT_CLASS(WebRequestDownloadDetail, RT_BASES(BasicDownloadDetail));

using ::Kestrum::Nimbo::Product::Analytics;
using DownloadErrorException = ::ZQV::DL::DownloadErrorException;

namespace {

// How long a transfer has until its speed is looked at. Slow networks get more each time.
float slowCheckTime = 5;
constexpr float maxSlowCheckTime = 20;
constexpr double SLOW_BYTES_PER_SEC = 50000;

std::string GetDns() {
  std::optional<std::string> text;
  bool answered = ::ZQV::Request::Route("kestrum://custom/getDns", text);
  return answered && text && !text->empty() ? *text : "无法获取dns";
}

}  // namespace

void WebRequestDownloadDetail::Start(rt::CancelToken cancellationToken) {
  if (_isDone || (_downloadToken && !_downloadToken->IsCancellationRequested())) return;
  _downloadToken =
      rt::New<DownloadTokens>(std::move(cancellationToken), static_cast<int>(::ZQV::DL::defaultRequestTimeout * 1000));
  Run(_downloadToken).Forget();
}

rt::Task<> WebRequestDownloadDetail::Run(rt::Ref<DownloadTokens> tokens) {
  _infoStartTime = rt::DateTime::Now();
  std::exception_ptr failure;
  try {
    DownloadDetailCenter::AddDetail(rt::Ref(this));
    co_await Download(tokens);
  } catch (...) {
    failure = std::current_exception();
  }
  if (_isDone) co_return;
  if (failure) _exception = Explain(failure, *tokens);
  Done();
}

rt::Task<> WebRequestDownloadDetail::Download(rt::Ref<DownloadTokens> tokens) {
  RemoteFile file = co_await Probe(tokens);
  RaiseProgress();
  if (!file.IsResumable() && (_options->Resumable || _options->ThreadCount >= 2))
    ::ZQV::Log::Warning("服务端不支持断点续传和多线程下载功能 for: " + _url);
  // Kept until the downloader has let go of the files.
  const rt::Turn turn = co_await TakeTurn(tokens);
  // A listener may have stopped it.
  tokens->ThrowIfCancellationRequested();

  if (std::optional<RemoteFile> other = co_await Fetch(file, tokens)) {
    // Either the file was changed after the probe, or somebody else has answered, such as the login page of a hotel.
    std::exception_ptr failure = std::exchange(_exception, nullptr);
    RemoteFile now = co_await Probe(tokens);
    if (other->IsVersion(now.eTag, now.size) && now.isWebPage == file.isWebPage)
      co_await Fetch(now, tokens);
    else
      _exception = failure;
  }
  CollectDownloadInfo("");
}

rt::Task<std::optional<RemoteFile>> WebRequestDownloadDetail::Fetch(RemoteFile file, rt::Ref<DownloadTokens> tokens) {
  _options->OutputInfo = {file.eTag, file.size};
  _infoContentLength = file.size;
  const DownloadOrder order{_url, _destinationPath, _options};
  if (file.IsResumable() && _options->ThreadCount >= 2) {
    auto parts = rt::New<WebRequestDownloaderMultiThread>(order);
    co_await Transfer(parts, file, tokens);
    // Where ranges are not what they seem, the file still can be had as a whole.
    if (!parts->IsRefused()) co_return parts->GetOtherFile();
  }
  auto whole = rt::New<WebRequestDownloaderSingleThread>(order);
  co_await Transfer(whole, file, tokens);
  co_return whole->GetOtherFile();
}

rt::Task<> WebRequestDownloadDetail::Transfer(rt::Ref<IWebRequestDownloader> downloader, RemoteFile file,
                                              rt::Ref<DownloadTokens> tokens) {
  _downloader = downloader;
  _exception = nullptr;
  co_await WatchDownloader(downloader->Start(file.eTag, file.size, file.IsResumable(), tokens), tokens);
  tokens->ThrowIfCancellationRequested();
  _exception = downloader->GetException();
  DisposeDownloader();
}

rt::Task<RemoteFile> WebRequestDownloadDetail::Probe(rt::Ref<DownloadTokens> tokens) {
  auto request = rt::WebRequest::Head(_url);
  request->SetSilenceTimeout(::ZQV::DL::defaultRequestTimeout);
  request->Send();
  rt::CancelRegistration cancelled = tokens->GetToken().Register({request, &rt::WebRequest::Abort});
  co_await request;
  cancelled.Unregister();
  tokens->ThrowIfCancellationRequested();
  if (request->GetResult() == rt::WebResult::ProtocolError) {
    _httpCode = request->GetResponseCode();
    throw DownloadErrorException(ErrorType::HttpError, request->GetError());
  }
  if (request->HasTimedOut()) throw DownloadErrorException(ErrorType::Timeout, "下载超时");
  if (request->GetResult() != rt::WebResult::Success)
    throw DownloadErrorException(ErrorType::NetworkError, request->GetError());
  tokens->ResetTimeout();
  _infoResponseCode = request->GetResponseCode();
  for (auto& [name, value] : request->GetResponseHeaders()) _infoHeader[name] = value;
  co_return RemoteFile::Read(*request);
}

rt::Task<rt::Turn> WebRequestDownloadDetail::TakeTurn(rt::Ref<DownloadTokens> tokens) {
  const std::string path = rt::Path::GetFullPath(_destinationPath);
  std::optional<rt::Turn> turn = rt::Turn::TryTake(path);
  if (turn) co_return std::move(*turn);
  ::ZQV::Log::Info("同样路径有文件正在下载: " + _destinationPath + ", 等待其下载完成");
  tokens->SuspendTimeout();
  turn = co_await rt::Turn::Take(path, tokens->GetToken());
  tokens->ResetTimeout();
  co_return std::move(*turn);
}

rt::Task<> WebRequestDownloadDetail::WatchDownloader(rt::Task<> work, rt::Ref<DownloadTokens> tokens) {
  std::optional<double> begun;
  float checkTime = slowCheckTime;
  bool isChecked = false;
  while (!work.IsCompleted()) {
    // The end is not waited for in steps: small files would take longer than their transfer.
    co_await rt::WhenAny(work, rt::Delay(0.1, rt::Clock::Unscaled, tokens->GetToken()));
    if (work.IsCompleted()) break;
    tokens->ThrowIfCancellationRequested();
    RaiseProgress();
    _callbacks.ReportProgress(GetProgress());
    tokens->ThrowIfCancellationRequested();
    if (!begun && _downloader->GetOriginProgress()) begun = rt::Time::GetUnscaledTime();
    // Once all is there, the parts are joined and checked.
    if (isChecked || !begun || _downloader->GetProgress() >= 1 || rt::Time::GetUnscaledTime() - *begun < checkTime)
      continue;
    isChecked = true;
    if (!IsTooSlow(checkTime)) continue;
    slowCheckTime = std::min(slowCheckTime * 2, maxSlowCheckTime);
    throw DownloadErrorException(ErrorType::TooSlow, "下载速度缓慢");
  }
  work.GetResult();
}

bool WebRequestDownloadDetail::IsTooSlow(double seconds) const {
  double share = _downloader->GetProgress() - _downloader->GetOriginProgress().value_or(0);
  return share * static_cast<double>(_infoContentLength) / seconds < SLOW_BYTES_PER_SEC;
}

void WebRequestDownloadDetail::RaiseProgress() { TriggerProgress(rt::Ref(this)); }

std::exception_ptr WebRequestDownloadDetail::Explain(const std::exception_ptr& failure,
                                                     const DownloadTokens& tokens) const {
  if (rt::IsError<DownloadErrorException>(failure)) return failure;
  auto make = [&](ErrorType type, const std::string& message) {
    return std::make_exception_ptr(DownloadErrorException(type, message, failure));
  };
  if (!rt::IsError<rt::OperationCanceledException>(failure))
    return make(ErrorType::InternalError, rt::MessageOf(failure));
  if (_downloader && _downloader->GetException()) return _downloader->GetException();
  if (tokens.IsTimedout()) return make(ErrorType::Timeout, "下载超时");
  std::string trace;
  rt::WithError<rt::Exception>(failure, [&](const rt::Exception& error) { trace = error.GetStackTrace(); });
  return make(ErrorType::Cancelled, "下载任务被主动或被动取消： " + rt::MessageOf(failure) + "\n" + trace);
}

void WebRequestDownloadDetail::Fail(ErrorType type, const std::string& message) {
  if (_isDone) return;
  if (!_exception) _exception = std::make_exception_ptr(DownloadErrorException(type, message));
  Done();
}

void WebRequestDownloadDetail::Done() {
  if (std::exchange(_isDone, true)) return;
  rt::Ref<::ZQV::DL::IDownloadDetail> self(this);
  // Whoever hears of the end may ask for the same file again at once, and then must not get this download.
  DisposeDownloader();
  DownloadDetailCenter::RemoveDetail(self);
  CollectDownloadInfo(_exception ? rt::MessageOf(_exception) : "");
  if (_downloadToken) {
    _downloadToken->Cancel();
    _downloadToken->Dispose();
  }
  _complete.Raise();
  _complete.Clear();
  if (_callbacks.HasDeadOwner()) _callbacks.Drop();
  _callbacks.ReportDone(!_exception);
  TriggerDone(self);
}

void WebRequestDownloadDetail::DisposeDownloader() {
  auto downloader = std::exchange(_downloader, nullptr);
  if (!downloader) return;
  auto origin = downloader->GetOriginProgress();
  if (origin) _infoTransferred += static_cast<double>(downloader->GetProgress()) - *origin;
  downloader->Dispose();
}

void WebRequestDownloadDetail::CollectDownloadInfo(const std::string& message) {
  if (std::exchange(_infoCollected, true)) return;
  bool withHeader = !_infoHeader.empty() && !message.empty();
  rt::OrderedMap<std::string, rt::Box> record{
      {"url", _url.substr(0, _url.find('?'))},
      {"code", _infoResponseCode},
      {"header", withHeader ? ::Kestrum::Brio::KSJson::Serialize(_infoHeader) : std::string()},
      {"size", static_cast<int64_t>(std::clamp(static_cast<double>(_infoContentLength) * _infoTransferred, 0.0, 9e18))},
      {"latency", static_cast<int>((rt::DateTime::Now() - _infoStartTime).GetTotalMilliseconds())},
      {"message", message},
      {"dns", GetDns()},
      {"type", "res"}};
  Analytics::GetQastel()->Record("netDataRecord", record);
}

float WebRequestDownloadDetail::GetProgress() const {
  if (_isDone) return _exception ? 0 : 1;
  return _downloader ? _downloader->GetProgress() : 0;
}

void WebRequestDownloadDetail::Stop() {
  _stopped = true;
  Fail(ErrorType::Cancelled, "下载被取消");
}

static const rt::StateReset reset(rt::Until::ProcessEnds, [] { slowCheckTime = 5; });

}  // namespace ZQV::Impl::DL
