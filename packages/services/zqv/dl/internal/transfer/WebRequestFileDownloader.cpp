#include "services/zqv/dl/internal/transfer/WebRequestFileDownloader.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "services/zqv/dl/streams/WorkFile.h"

namespace ZQV::Impl::DL {

RT_CLASS(IWebRequestDownloader, RT_BASES(rt::IDisposable));

float WebRequestFileDownloader::GetProgress() const {
  if (_finishing) return 1;
  return _isDownloading ? MeasureProgress() : _lastProgress;
}

rt::Task<> WebRequestFileDownloader::Start(std::string eTag, int64_t contentLength, bool resumable,
                                           rt::Ref<DownloadTokens> downloadToken) {
  if (_isDownloading) co_return;
  _isDownloading = true;
  _isDone = false;
  std::exception_ptr failure;
  try {
    _workPath = WorkFile::Choose(_destPath, _options->ThreadCount);
    if (!co_await IsThereAlready(contentLength, downloadToken))
      co_await Run(std::move(eTag), contentLength, resumable, downloadToken);
  } catch (...) {
    failure = std::current_exception();
  }
  if (rt::IsError<rt::OperationCanceledException>(failure)) std::rethrow_exception(failure);
  if (failure && !_exception) {
    auto type = rt::IsError<rt::IOException>(failure) ? ErrorType::StorageIOError : ErrorType::InternalError;
    _exception = rt::IsError<DownloadErrorException>(failure)
                     ? failure
                     : std::make_exception_ptr(DownloadErrorException(type, rt::MessageOf(failure), failure));
  }
  Stop();
}

void WebRequestFileDownloader::Stop() {
  _lastProgress = GetProgress();
  _isDownloading = false;
  _isDone = true;
  Release();
  _finishing = false;
}

void WebRequestFileDownloader::ThrowIfDone(const DownloadTokens& downloadToken) const {
  downloadToken.ThrowIfCancellationRequested();
  if (_isDone) throw rt::OperationCanceledException("下载已提前结束");
}

rt::Task<bool> WebRequestFileDownloader::IsThereAlready(int64_t contentLength, rt::Ref<DownloadTokens> downloadToken) {
  auto verifier = ChecksumVerifierFactory::Create(_options->ChecksumType);
  if (!verifier || !rt::File::Exists(_destPath) || rt::File::GetSize(_destPath) < contentLength) co_return false;
  auto check = [path = _destPath, options = _options, verifier] {
    return WorkFile::IsInPlace(path, *options, *verifier);
  };
  if (!co_await RunLong(check, downloadToken)) co_return false;
  WorkFile::Abandon(_workPath, _destPath);
  BeginTransfer(1);
  _finishing = true;
  co_return true;
}

rt::Task<> WebRequestFileDownloader::Transfer(rt::Ref<rt::WebRequest> request,
                                              rt::Ref<WebRequestDownloadHandler> handler,
                                              rt::Ref<DownloadTokens> downloadToken) {
  ThrowIfDone(*downloadToken);
  handler->SetRequest(request);
  request->SetTakesPacked(!rt::IsBlank(_options->ChecksumType));
  // The tokens count the silence, for all parts together; this ends one part that is silent alone for much longer.
  request->SetSilenceTimeout(::ZQV::DL::defaultRequestTimeout * 4);
  rt::CancelRegistration cancelled = downloadToken->GetToken().Register({request, &rt::WebRequest::Abort});
  co_await request->Send();
  cancelled.Unregister();
  ThrowIfDone(*downloadToken);
  rt::WebResult result = request->GetResult();
  if (result == rt::WebResult::Success) co_return;
  if (!_otherFile) _otherFile = handler->GetOtherFile();
  std::exception_ptr failure = handler->GetException();
  if (rt::IsError<DownloadErrorException>(failure)) std::rethrow_exception(failure);
  if (failure) throw DownloadErrorException(ErrorType::StorageIOError, rt::MessageOf(failure), failure);
  bool isTimeout = request->HasTimedOut();
  bool isStatus = result == rt::WebResult::ProtocolError || handler->IsRefused();
  throw DownloadErrorException(isTimeout  ? ErrorType::Timeout
                               : isStatus ? ErrorType::HttpError
                                          : ErrorType::NetworkError,
                               request->GetError());
}

rt::Task<> WebRequestFileDownloader::Finish(rt::Ref<DownloadStream> stream, rt::Ref<DownloadTokens> downloadToken) {
  _finishing = true;
  std::optional<std::string> result = co_await RunLong([stream] { return stream->Finish(); }, downloadToken);
  if (!WorkFile::Accept(_workPath, _destPath, *_options, result))
    throw DownloadErrorException(ErrorType::ChecksumMismatch, "校验码验证失败");
}

}  // namespace ZQV::Impl::DL
