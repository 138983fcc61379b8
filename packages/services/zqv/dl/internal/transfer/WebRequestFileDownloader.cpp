/*
 * Carries a download from the choice of a work path to a checked file in its place. Start first
 * looks whether the wanted file is there already and otherwise calls the derived Run, which
 * fetches through Transfer and ends with Finish. Stop frees what the derived class holds, at the
 * end of Start or earlier from outside. Transfer therefore calls ThrowIfDone on both sides of its
 * wait.
 */
#include "services/zqv/dl/internal/transfer/WebRequestFileDownloader.h"

#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "engine/files/FileReplacement.h"
#include "engine/net/HttpRequestException.h"
#include "services/zqv/dl/DownloadErrors.h"
#include "services/zqv/dl/streams/MultiFileStream.h"

namespace ZQV::Impl::DL {

namespace {

// Returns the path to which a download in so many parts is written. It never costs a file that is there; an unfinished
// one goes on where it lies.
std::string ChooseWorkPath(const std::string& destPath, int parts) {
  if (MultiFileStream::ReadHead(destPath)) return destPath;
  std::string beside = destPath + ".zdl-next";
  // For a.bin in 2 parts, a.bin, a.bin.0 or a.bin.1 on disk sends the download to a.bin.zdl-next,
  // as does one already begun there.
  bool isTaken = rt::File::Exists(destPath) || MultiFileStream::Exists(beside);
  for (int part = 0; part < parts; ++part) isTaken |= rt::File::Exists(destPath + "." + std::to_string(part));
  return isTaken ? beside : destPath;
}

bool IsWantedFile(const DownloadOrder& order, IChecksumVerifier& verifier) {
  auto file = rt::File::OpenRead(order.destPath);
  std::vector<uint8_t> buffer(1 << 17);
  while (size_t count = file->Read(buffer)) verifier.Write(std::span(buffer).first(count));
  return MatchesChecksum(order.options->ChecksumType, order.options->Checksum, verifier.GetResult());
}

}  // namespace

float WebRequestFileDownloader::GetProgress() const {
  if (_finishing) return 1;
  return _isDone ? _lastProgress : MeasureProgress();
}

rt::Task<> WebRequestFileDownloader::Start(RemoteFile file, rt::Ref<ITransferTokens> downloadToken) {
  _tokens = std::move(downloadToken);
  std::exception_ptr failure;
  try {
    _workPath = ChooseWorkPath(_order.destPath, _order.options->ThreadCount);
    if (!co_await IsThereAlready(file.size)) co_await Run(file);
  } catch (...) {
    failure = std::current_exception();
  }
  Stop();
  // Only a cancellation leaves as an exception; other failures are kept in _exception, which a
  // success leaves null.
  if (rt::IsError<rt::OperationCanceledException>(failure)) std::rethrow_exception(failure);
  if (!failure || rt::IsError<DownloadErrorException>(failure)) {
    _exception = failure;
  } else {
    auto type = rt::IsError<rt::IOException>(failure) ? ErrorType::StorageIOError : ErrorType::InternalError;
    _exception = MakeDownloadError(type, rt::MessageOf(failure), failure);
  }
}

void WebRequestFileDownloader::Stop() {
  // Read before _isDone is set and before Release takes away the requests that it is measured
  // from. A repeated Stop keeps the value.
  _lastProgress = GetProgress();
  _isDone = true;
  Release();
  _finishing = false;
}

void WebRequestFileDownloader::ThrowIfDone() const {
  _tokens->ThrowIfCancellationRequested();
  // A Stop from outside does not cancel the tokens, so it has to be looked for separately.
  if (_isDone) throw rt::OperationCanceledException("下载已提前结束");
}

rt::Task<bool> WebRequestFileDownloader::IsThereAlready(int64_t contentLength) {
  auto verifier = _order.generation->takesFileInPlace ? MakeVerifier() : nullptr;
  // Without a verifier no file counts as the wanted one. An unknown, negative length leaves the
  // decision to the checksum.
  if (!verifier || !rt::File::Exists(_order.destPath) || rt::File::GetSize(_order.destPath) < contentLength)
    co_return false;
  if (!co_await RunLong([order = _order, verifier] { return IsWantedFile(order, *verifier); })) co_return false;
  MultiFileStream::Delete(_workPath);
  // If both paths are one, this is the file that was just checked, and it has to stay.
  if (_workPath != _order.destPath) rt::File::Delete(_workPath);
  BeginTransfer(1);
  _finishing = true;
  co_return true;
}

rt::Task<> WebRequestFileDownloader::Transfer(rt::Ref<rt::WebRequest> request,
                                              rt::Ref<WebRequestDownloadHandler> handler) {
  ThrowIfDone();
  handler->Serve(request, _order.generation->reportTraffic);
  request->SetTakesPacked(!rt::IsBlank(_order.options->ChecksumType));
  // The tokens count the silence, for all parts together; this ends one part that is silent alone for much longer.
  request->SetSilenceTimeout(_tokens->GetRequestTimeout() / 1000.0 * 4);
  request->Send();
  const rt::Action<> abort{request, &rt::WebRequest::Abort};
  rt::CancelRegistration cancelled = _tokens->GetOperatorToken().Register(abort);
  rt::CancelRegistration timedOut = _tokens->GetTimeoutToken().Register(abort);
  co_await request;
  cancelled.Unregister();
  timedOut.Unregister();
  // Looked at before the result, because a request aborted by a stop or a token would otherwise
  // pass for a network error.
  ThrowIfDone();
  rt::WebResult result = request->GetResult();
  if (result == rt::WebResult::Success) co_return;
  // With several parts, the first code found stays; parts that fail later do not overwrite it.
  if (!_httpCode) _httpCode = request->GetResponseCode();
  if (!_otherFile) _otherFile = handler->GetOtherFile();
  std::exception_ptr failure = handler->GetException();
  if (rt::IsError<DownloadErrorException>(failure)) std::rethrow_exception(failure);
  // A refusal is not kept by the handler, so what is left here counts as a failure of the storage.
  if (failure) throw DownloadErrorException(ErrorType::StorageIOError, rt::MessageOf(failure), failure);
  bool isTimeout = request->HasTimedOut();
  bool isStatus = result == rt::WebResult::ProtocolError || handler->IsRefused();
  throw DownloadErrorException(isTimeout  ? ErrorType::Timeout
                               : isStatus ? ErrorType::HttpError
                                          : ErrorType::NetworkError,
                               request->GetError(),
                               std::make_exception_ptr(rt::HttpRequestException(request->GetError())));
}

rt::Task<> WebRequestFileDownloader::Finish(rt::Ref<DownloadStream> stream) {
  _finishing = true;
  // In one go, so that no stop can leave a file that looks complete and was never checked.
  bool isGood = co_await RunLong([order = _order, workPath = _workPath, stream] {
    // The job holds its own copies of order, path and stream, as a Stop meanwhile empties the
    // derived class's reference.
    const std::string& type = order.options->ChecksumType;
    if (!MatchesChecksum(type, order.options->Checksum, stream->Finish()) ||
        (rt::IsBlank(type) && IsPageInPlaceOfFile(order.destPath, *rt::File::OpenRead(workPath)))) {
      // Deleted so that a later attempt cannot go on from bytes that failed the check.
      rt::File::Delete(workPath);
      return false;
    }
    // A file that lay at destPath before is replaced only now, after the new one has passed.
    if (workPath != order.destPath) rt::FileReplacement::MoveIntoPlace(workPath, order.destPath);
    return true;
  });
  if (!isGood) throw DownloadErrorException(ErrorType::ChecksumMismatch, "校验码验证失败");
}

}  // namespace ZQV::Impl::DL
