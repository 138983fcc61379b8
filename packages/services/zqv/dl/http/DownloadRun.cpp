/*
 * Takes one file from a HEAD request through the wait for its destination to the transfer. Run
 * calls Probe, then Bring, which picks a downloader and hands it to Use. Errors found before a
 * transfer are thrown at once by Fail, whereas a downloader keeps its own failure until Run passes
 * it to FailLike at the end. _downloader is the latest one used, and progress, stops and the final
 * verdict all refer to it.
 */
#include "services/zqv/dl/http/DownloadRun.h"

#include "engine/core/Log.h"
#include "engine/files/Path.h"
#include "engine/net/HttpRequestException.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Turn.h"
#include "engine/tasks/WhenAll.h"
#include "services/zqv/dl/DownloadErrors.h"
#include "services/zqv/dl/http/Fetch.h"
#include "services/zqv/dl/internal/transfer/WebRequestFileDownloader.h"

namespace ZQV::Impl::DL {

using ErrorType = ::ZQV::DL::ErrorType;

DownloadRun::DownloadRun(DownloadOrder order, rt::Ref<ITransferTokens> tokens, bool outerTokens)
    : _order(std::move(order)), _tokens(std::move(tokens)), _outerTokens(outerTokens) {
  if (!_tokens) throw rt::ArgumentNullException("tokens");
}

DownloadRun::~DownloadRun() = default;

rt::Task<> DownloadRun::Run(OnFound onFound, rt::Action<> onPoll) {
  const rt::Ref<rt::WebRequest> answer = co_await Probe();
  // The turn is kept until the downloader has let go of the files, also after a stop.
  const std::string path = rt::Path::GetFullPath(_order.destPath);
  // The full path makes different spellings of one destination share a turn. A free turn is taken
  // without a log entry or a pause of the time-out.
  std::optional<rt::Turn> turn = rt::Turn::TryTake(path);
  if (!turn) {
    rt::Log("同样路径有文件正在下载: " + _order.destPath + ", 等待其下载完成");
    _tokens->SuspendTimeout();
    // The time-out is suspended during the wait, so only the operator's token is passed to end it.
    turn = co_await rt::Turn::Take(path, _tokens->GetOperatorToken());
    _tokens->ResetTimeout();
  }
  co_await Bring(answer, onFound, onPoll);
  if (const std::optional<RemoteFile> other = _downloader->GetOtherFile()) {
    // Either the file was changed after the probe, or somebody else has answered, such as the login page of a hotel.
    const rt::Ref<rt::WebRequest> second = co_await Probe();
    const RemoteFile now = RemoteFile::Read(*second);
    // The second try needs a probe that agrees with what the transfer met. If a web page has taken
    // the place of a file, the first failure stands. There is no third try.
    if (other->IsVersion(now.eTag, now.size) && now.isWebPage == RemoteFile::Read(*answer).isWebPage)
      co_await Bring(second, onFound, onPoll);
  }
  // After a second try this is the new downloader, so its success wipes out the first failure.
  if (_downloader->GetException()) FailLike(*_downloader);
}

rt::Task<rt::Ref<rt::WebRequest>> DownloadRun::Probe() {
  auto either = rt::CancelSource::Linked({_tokens->GetOperatorToken(), _tokens->GetTimeoutToken()});
  auto request = rt::WebRequest::Head(_order.url);
  try {
    co_await Fetch::Send(request, _tokens->GetRequestTimeout() / 1000.0, either->GetToken());
  } catch (const rt::HttpRequestException& error) {
    Fail(ErrorType::NetworkError, error.GetMessage(), std::current_exception());
  }
  // Fetch::Send has thrown for silence and for a lost connection, so what is left here is an
  // answer with an error status.
  if (request->GetResult() != rt::WebResult::Success) {
    _httpCode = request->GetResponseCode();
    Fail(ErrorType::HttpError, _order.isStrict ? "无法从服务器获取到正确的资源" : request->GetError());
  }
  _tokens->ResetTimeout();
  co_return request;
}

rt::Task<> DownloadRun::Bring(rt::Ref<rt::WebRequest> answer, OnFound onFound, rt::Action<> onPoll) {
  RemoteFile file = RemoteFile::Read(*answer);
  if (_order.isStrict && !file.IsResumable() && _order.options->WantsRanges())
    Fail(ErrorType::OptionNotSupported, "服务端不支持断点续传和多线程下载功能");
  if (DownloadOptions::IsFarLarger(file.size, _order.options->ListedSize))
    Fail(ErrorType::HttpError, "服务器上的文件远大于列表中的大小");
  // Comes before any downloader is started, because the callback may change the tag in `file`,
  // which is then passed on.
  onFound(*answer, file);
  rt::Ref<WebRequestFileDownloader> parts;
  if (file.IsResumable() && _order.options->ThreadCount >= 2)
    co_await Use(parts = MakeMultiThreadDownloader(_order), file, onPoll);
  // Where ranges are not what they seem, the file still can be had as a whole.
  if (!parts || parts->IsRefused()) co_await Use(MakeSingleThreadDownloader(_order), file, onPoll);
}

rt::Task<> DownloadRun::Use(rt::Ref<WebRequestFileDownloader> downloader, RemoteFile file, rt::Action<> onPoll) {
  // Whoever has heard of the file may have stopped the run.
  _tokens->ThrowIfCancellationRequested();
  // Must be read before _downloader is replaced, since GetTransferred asks the old one.
  _transferredBefore = GetTransferred();
  if (const auto before = std::exchange(_downloader, downloader)) before->Stop();
  rt::Task<> work = downloader->Start(file, _tokens);
  while (!work.IsCompleted()) {
    // The end is not waited for in steps: small files would take longer than their transfer.
    co_await rt::WhenAny(work, rt::Delay(0.1, rt::Clock::Unscaled));
    if (!downloader->IsDone()) rt::Guarded(onPoll);
  }
  work.GetResult();
}

void DownloadRun::FailLike(const WebRequestFileDownloader& downloader) {
  const ErrorType type = ::ZQV::GetDownloadErrorType(downloader.GetException()).value();
  const int status = downloader.GetHttpCode();
  // Stored before anything is thrown, so that GetHttpCode is right for strict and other orders
  // alike.
  if (type == ErrorType::HttpError) _httpCode = status;
  if (!_order.isStrict) std::rethrow_exception(downloader.GetException());
  std::exception_ptr cause;
  rt::WithError<rt::Exception>(downloader.GetException(), [&](const auto& error) { cause = error.GetInner(); });
  // The cases need no break after Fail, which never returns.
  switch (type) {
    case ErrorType::HttpError:
      Fail(type, "无法获取到目标资源");
    case ErrorType::ChecksumMismatch:
      Fail(type, "校验码验证失败");
    case ErrorType::Timeout:
      Fail(type, "请求超时");
    case ErrorType::NetworkError:
      if (status == 0) Fail(type, "网络不稳定: " + rt::MessageOf(cause));
      // With the current generation, a NetworkError with status 200 becomes an HttpError for one
      // thread, but for four threads it falls through to the incomplete file below.
      if (_order.generation->tellsOfBrokenConnection && _order.options->ThreadCount < 2)
        Fail(ErrorType::HttpError, "无法读取目标资源");
      break;
    default:
      if (cause) Fail(type, rt::MessageOf(cause));
  }
  Fail(ErrorType::InternalError, "下载的文件不完整");
}

void DownloadRun::Stop() {
  // Cancels first, because Dispose may dispose the tokens.
  _tokens->Cancel();
  Dispose();
}

void DownloadRun::Dispose() {
  if (_downloader) _downloader->Stop();
  if (!_outerTokens) _tokens->Dispose();
}

float DownloadRun::GetProgress() const {
  return _downloader && !_tokens->IsCancellationRequested() ? _downloader->GetProgress() : 0;
}

std::optional<double> DownloadRun::GetTransferred() const {
  const auto origin = _downloader ? _downloader->GetOriginProgress() : std::nullopt;
  // Leaves out what was on disk before: 0.25 from an earlier downloader and one that went from 0.1
  // to 0.6 give 0.75. Until the current downloader knows its origin, the earlier sum stands.
  return origin ? _transferredBefore.value_or(0) + _downloader->GetProgress() - *origin : _transferredBefore;
}

void DownloadRun::Fail(ErrorType type, const std::string& message, std::exception_ptr inner) {
  std::rethrow_exception(_order.generation->makeError(type, message, std::move(inner)));
}

}  // namespace ZQV::Impl::DL
