#include "services/zqv/dl/http/DownloadRun.h"

#include <set>

#include "engine/files/Path.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/WhenAll.h"
#include "services/zqv/dl/http/ComplexDownloaderMultiThread.h"
#include "services/zqv/dl/http/ComplexDownloaderSingleThread.h"

namespace ZQV::Impl::DL {

using ErrorType = ::ZQV::DL::ErrorType;

namespace {

// While one lives and has been taken, no other run writes to its destination.
class Turn {
 public:
  explicit Turn(const std::string& path) : _path(rt::Path::GetFullPath(path)) {}
  Turn(const Turn&) = delete;
  ~Turn() {
    if (_isTaken) _taken.erase(_path);
  }
  bool TryTake() { return _isTaken = _taken.insert(_path).second; }

 private:
  static inline std::set<std::string>& _taken = *new std::set<std::string>;
  const std::string _path;
  bool _isTaken = false;
};

}  // namespace

DownloadRun::DownloadRun(DownloadOrder order, rt::Ref<ITransferTokens> tokens, bool outerTokens)
    : _order(std::move(order)), _tokens(std::move(tokens)), _outerTokens(outerTokens) {
  if (!_tokens) throw rt::ArgumentNullException("tokens");
}

rt::Task<rt::Ref<rt::HttpResponse>> DownloadRun::Probe() {
  auto either = rt::CancelSource::Linked({_tokens->GetOperatorToken(), _tokens->GetTimeoutToken()});
  rt::TransferRequest request{
      .url = _order.url, .method = "HEAD", .silenceTimeout = _tokens->GetRequestTimeout() / 1000.0};
  try {
    co_return co_await _order.http.SendAsync(std::move(request), either->GetToken());
  } catch (const rt::HttpRequestException& error) {
    Fail(ErrorType::NetworkError, error.GetMessage(), std::current_exception());
  }
}

RemoteFile DownloadRun::Describe(const rt::HttpResponse& answer) {
  if (!answer.IsSuccess()) {
    _httpCode = answer.GetStatus();
    Fail(ErrorType::HttpError, "无法从服务器获取到正确的资源");
  }
  RemoteFile file = RemoteFile::Read(answer.GetStatus(), answer.GetHeaders());
  file.eTag = answer.GetHeaders().Get("ETag").value_or("");
  if (file.eTag.starts_with("W/")) file.eTag.erase(0, 2);
  if (!file.IsResumable() && (_order.options->Resumable || _order.options->ThreadCount >= 2))
    Fail(ErrorType::OptionNotSupported, "服务端不支持断点续传和多线程下载功能");
  return file;
}

rt::Task<> DownloadRun::Transfer(RemoteFile file, rt::Action<> onPoll) {
  CheckStopped();
  Turn turn(_order.destPath);
  while (!turn.TryTake()) {
    _tokens->SuspendTimeout();
    co_await rt::Delay(0.1, rt::Clock::Real);
    CheckStopped();
  }
  if (_order.options->ThreadCount >= 2)
    _downloader = rt::New<ComplexDownloaderMultiThread>(_order);
  else
    _downloader = rt::New<ComplexDownloaderSingleThread>(_order, file.IsResumable());
  const rt::Ref<IComplexDownloader> downloader = _downloader;

  // The turn is kept until the downloader has let go of the files, also after a stop.
  rt::Task<> work = downloader->Start(file.eTag, file.size, _tokens);
  while (!work.IsCompleted()) {
    co_await rt::WhenAny(work, rt::Delay(0.1, rt::Clock::Real));
    if (!downloader->IsDone()) rt::Guarded(onPoll);
  }
  co_await downloader->TryFinishDownload();
  CheckStopped();
  if (downloader->GetException()) std::rethrow_exception(downloader->GetException());
}

void DownloadRun::Stop() {
  _tokens->Cancel();
  Dispose();
}

void DownloadRun::Dispose() {
  if (_downloader) _downloader->Dispose();
  if (!_outerTokens) _tokens->Dispose();
}

float DownloadRun::GetProgress() const {
  return _downloader && !_tokens->IsCancellationRequested() ? _downloader->GetProgress() : 0;
}

void DownloadRun::Fail(ErrorType type, const std::string& message, std::exception_ptr inner) {
  std::rethrow_exception(_order.generation->makeError(type, message, std::move(inner)));
}

void DownloadRun::CheckStopped() const { _tokens->ThrowIfCancellationRequested(); }

}  // namespace ZQV::Impl::DL
