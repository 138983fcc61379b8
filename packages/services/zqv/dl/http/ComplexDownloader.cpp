/*
 * Carries a file through request, reading and checking, while the derived classes decide in
 * Receive how it is fetched. Start has to end before TryFinishDownload is called; a successful
 * Start leaves IsDone false, and the finishing step sets it. Each of the two runs inside Attempt,
 * which turns whatever is thrown into the one kept exception and then calls Stop. The linked abort
 * token ties the steps together: Stop cancels it, and Request, ReadBody and RunLong check it again
 * after their waits.
 */
#include "services/zqv/dl/http/ComplexDownloader.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "engine/tasks/WhenAll.h"
#include "services/zqv/dl/common/RemoteFile.h"
#include "services/zqv/dl/streams/WorkFile.h"

namespace ZQV::Impl::DL {

RT_CLASS(IComplexDownloader, RT_BASES(rt::IDisposable));

rt::Task<> ComplexDownloader::Start(std::string eTag, int64_t contentLength, rt::Ref<ITransferTokens> tokens) {
  _eTag = std::move(eTag);
  _size = contentLength;
  _tokens = std::move(tokens);
  _abort = rt::CancelSource::Linked({_tokens->GetOperatorToken(), _tokens->GetTimeoutToken()});
  _abortToken = _abort->GetToken();
  _isDone = false;
  rt::Task<> transfer = Attempt(Transfer());
  while (!transfer.IsCompleted()) {
    co_await rt::WhenAny(transfer, rt::Delay(0.1, rt::Clock::Real));
    // Also runs after the last wait, so the bytes since the previous tick are reported too.
    ReportTraffic();
  }
}

rt::Task<> ComplexDownloader::Transfer() {
  CheckStopped();
  _workPath = WorkFile::Choose(_order.destPath, _order.options->ThreadCount);
  auto verifier = _order.generation->takesFileInPlace ? MakeVerifier() : nullptr;
  // The length is compared first, so that a file of another size is not read for its checksum.
  if (verifier && rt::File::Exists(_order.destPath) && rt::File::GetSize(_order.destPath) == _size) {
    bool isInPlace = false;
    co_await RunLong([&] { isInPlace = WorkFile::IsInPlace(_order.destPath, *_order.options, *verifier); });
    _isInPlace = isInPlace;
  }
  if (!_isInPlace) co_await Receive();
}

rt::Task<> ComplexDownloader::TryFinishDownload() {
  if (_isDone) co_return;
  _finishing = true;
  co_await Attempt(Finish());
  Stop();
}

rt::Task<> ComplexDownloader::Finish() {
  CheckStopped();
  if (_isInPlace) co_return WorkFile::Abandon(_workPath, _order.destPath);
  if (_downloadedBytes != _size) FailAsIncomplete();
  // In one go, so that no stop can leave a file that looks complete and was never checked.
  bool isGood = false;
  co_await RunLong(
      [&] { isGood = WorkFile::Accept(_workPath, _order.destPath, *_order.options, Complete(*_fileStream)); });
  if (!isGood) Fail(ErrorType::ChecksumMismatch, "校验码验证失败");
}

// May be called repeatedly and before Start. _abort is taken out before Cancel, so a call from
// within Cancel does not cancel again. _abortToken stays, because CheckStopped asks it later.
void ComplexDownloader::Stop() {
  _isDone = true;
  _finishing = false;
  if (auto abort = std::exchange(_abort, nullptr)) {
    abort->Cancel();
    abort->Dispose();
  }
  // The worker still uses the stream. RunLong then finds the token cancelled and throws, and
  // Attempt calls Stop again, which closes it.
  if (_isWorking) return;
  if (auto stream = std::exchange(_fileStream, nullptr)) stream->Close();
}

float ComplexDownloader::GetProgress() const {
  if (_finishing) return 1;
  // Divides in double, because a float cannot hold every byte count above 16,777,216.
  return _size > 0 ? static_cast<float>(static_cast<double>(_downloadedBytes) / static_cast<double>(_size)) : 0;
}

rt::Task<rt::Ref<rt::HttpResponse>> ComplexDownloader::Request(bool isRanged, int64_t first, int64_t end) {
  CheckStopped();
  _tokens->ResetTimeout();
  // 5000 ms with a patience of 4 allows 20 seconds of silence.
  rt::TransferRequest request{.url = _order.url,
                              .silenceTimeout = _tokens->GetRequestTimeout() / 1000.0 * _patience,
                              .takesPacked = !rt::IsBlank(_order.options->ChecksumType)};
  // A range names its last byte: 0 and 100 give bytes=0-99. Equal bounds would give an invalid
  // range, so callers must not pass them.
  if (isRanged) request.headers.Set("Range", fmt::format("bytes={}-{}", first, end - 1));
  // Where the server has no tag, ours would be another one to it, and the whole file would come.
  if (isRanged && _eTag.starts_with('"')) request.headers.Set("If-Range", _eTag);
  rt::Ref<rt::HttpResponse> response;
  try {
    response = co_await _order.http.SendAsync(std::move(request), _abortToken);
  } catch (const rt::HttpRequestException& error) {
    Fail(ErrorType::NetworkError, "网络不稳定: " + error.GetMessage());
  }
  CheckStopped();
  co_return response;
}

// Tags are compared by their end, so W/"abc" from the server fits a kept "abc". A missing total
// size or tag does not count against the answer.
bool ComplexDownloader::IsPartFrom(const rt::HttpResponse& response, int64_t first) const {
  RemoteFile file = RemoteFile::Read(response.GetStatus(), response.GetHeaders());
  std::string tag = response.GetHeaders().Get("ETag").value_or("");
  return file.isPart && file.start == first && (file.size < 0 || file.size == _size) &&
         (tag.empty() || tag.ends_with(_eTag));
}

rt::Task<BodyReader::End> ComplexDownloader::ReadBody(rt::Ref<rt::HttpResponse> response, int64_t limit,
                                                      BodyReader::Write write) {
  CheckStopped();
  _tokens->ResetTimeout();
  auto thread = rt::New<BodyReader>(response, limit, _order.bufferSize, [this, write](std::span<const uint8_t> bytes) {
    // Written before it is counted, so the count never runs ahead of the file.
    write(bytes);
    _downloadedBytes += std::ssize(bytes);
    _lastRead += std::ssize(bytes);
    _tokens->ResetTimeout();
  });
  rt::CancelRegistration aborted = _abortToken.Register({rt::WeakRef(thread), &BodyReader::Stop});
  rt::Task<BodyReader::End> end = thread->GetEnd();
  co_await end.End();
  aborted.Unregister();
  thread->Stop();
  std::exception_ptr failure = end.GetError();
  // A stop can itself make the reading fail, so it is checked before the failure and reported as a
  // cancellation.
  CheckStopped();
  if (failure) std::rethrow_exception(failure);
  if (end.GetResult() == BodyReader::End::Silent) Fail(ErrorType::Timeout, "请求超时");
  co_return end.GetResult();
}

rt::Task<> ComplexDownloader::RunLong(std::function<void()> work) {
  // No bytes arrive during this work. The next Request or ReadBody starts the time-out again.
  _tokens->SuspendTimeout();
  _isWorking = true;
  rt::Task<> job = rt::RunOnWorker(std::move(work));
  co_await job.End();
  // Must be reset before GetResult can throw, or Stop would go on leaving the stream open.
  _isWorking = false;
  job.GetResult();
  CheckStopped();
}

rt::Task<> ComplexDownloader::Attempt(rt::Task<> step) {
  try {
    co_await step;
  } catch (const rt::OperationCanceledException&) {
    // Without an abort it is the network that has given up waiting.
    if (_tokens->IsTimedout() || !_abortToken.IsCancelled())
      Error(ErrorType::Timeout, "请求超时");
    else
      Error(ErrorType::Cancelled, "下载被取消");
  } catch (const rt::ObjectDisposedException& error) {
    Error(ErrorType::Cancelled, "当前下载任务被主动或被动取消: " + error.GetMessage());
  } catch (const rt::IOException& error) {
    Error(ErrorType::StorageIOError, error.GetMessage());
  } catch (...) {
    Error(ErrorType::InternalError, rt::MessageOf(std::current_exception()));
  }
  // Cancels the parts that still run. The cancellations they end with come second, and Error
  // ignores them.
  if (_exception) Stop();
}

void ComplexDownloader::Error(ErrorType type, const std::string& message, int code) {
  if (_exception) return;
  _exception = _order.generation->makeError(type, message, nullptr);
  _httpCode = code;
}

// If an earlier error is kept, that one is thrown instead of the one described here.
void ComplexDownloader::Fail(ErrorType type, const std::string& message, int code) {
  Error(type, message, code);
  std::rethrow_exception(_exception);
}

void ComplexDownloader::FailAsRefused(const rt::HttpResponse& response) {
  Fail(ErrorType::HttpError, "无法获取到目标资源", response.GetStatus());
}

void ComplexDownloader::FailAsIncomplete() { Fail(ErrorType::InternalError, "下载的文件不完整"); }

rt::Ref<IChecksumVerifier> ComplexDownloader::MakeVerifier() const {
  return _order.generation->makeVerifier(_order.options->ChecksumType);
}

void ComplexDownloader::CheckStopped() const { _abortToken.ThrowIfCancelled(); }

void ComplexDownloader::ReportTraffic() {
  int64_t count = std::min<int64_t>(_lastRead, std::numeric_limits<int>::max());
  // Subtracts what was taken instead of setting zero, since the readers may add meanwhile. What
  // exceeds an int waits for the next call.
  _lastRead -= count;
  if (count > 0) _order.generation->reportTraffic(static_cast<int>(count));
}

}  // namespace ZQV::Impl::DL
