/*
 * Downloads one file through a DownloadRun and keeps its outcome for callers to read. Start
 * creates the run and numbers it, Run awaits it and sorts its end into success, cancellation or
 * error, and Stop detaches it. The pair of _run and _runNumber tells a run that resumes late
 * whether it still speaks for this object.
 */
#include "services-2d/download/default/ComplexDownloadDetail.h"

#include "engine/core/Describe.h"
#include "engine/text/Guid.h"
#include "services-2d/download/default/ChecksumVerifyRegistry.h"
#include "services/zqv/dl/http/DownloadRun.h"

namespace Kestrum::DownLoad::Default {

RT_CLASS(ComplexDownloadDetail, RT_BASES(DownloadDetailBase));

namespace {

constexpr const char* kCancelled = "下载任务被主动或被动取消";

// Adapts the shared downloader to this service. The error type is cast by its number, so both
// ErrorType enumerations have to keep the same values.
constexpr ::ZQV::Impl::DL::DownloadGeneration kGeneration{
    .makeError = [](::ZQV::DL::ErrorType type, const std::string& message,
                    std::exception_ptr inner) { return MakeError(static_cast<DL::ErrorType>(type), message, inner); },
    .makeVerifier = ChecksumVerifyRegistry::GetVerifier,
    .reportTraffic = ReportTraffic,
    .takesFileInPlace = false,
    .tellsOfBrokenConnection = false};

bool IsCancellationOrTimeout(const std::exception_ptr& failure) {
  bool isTimeout = false;
  // The function is called only for a DownloadErrorException, so another failure leaves isTimeout
  // false.
  rt::WithError<DL::DownloadErrorException>(
      failure, [&](const auto& error) { isTimeout = error.GetErrorType() == DL::ErrorType::Timeout; });
  return isTimeout || rt::IsError<rt::OperationCanceledException>(failure);
}

// A file without a tag is never taken for the one of an earlier attempt.
void DistrustWithoutTag(const rt::WebRequest& answer, ::ZQV::Impl::DL::RemoteFile& file) {
  if (answer.GetResponseHeader("ETag").value_or("").empty()) file.eTag = '"' + rt::Guid::New().ToText("N") + '"';
}

}  // namespace

ComplexDownloadDetail::ComplexDownloadDetail(std::string url, std::string destPath,
                                             rt::Ref<DL::ComplexDownloadOptions> options)
    : _url(std::move(url)),
      _destPath(std::move(destPath)),
      _options(options ? std::move(options) : rt::New<DL::ComplexDownloadOptions>()) {}

ComplexDownloadDetail::~ComplexDownloadDetail() = default;

rt::Task<> ComplexDownloadDetail::Start(rt::Ref<DownloadTokens> tokens, bool outerTokens) {
  // Stop is what clears _run, so a second Start without a Stop between gives a null task and
  // changes nothing.
  if (_run) return nullptr;
  // The service's start registers the verifiers.
  DL::GetStatistics();
  ::ZQV::Impl::DL::DownloadOrder order{_url, _destPath, _options, &kGeneration};
  _run = rt::New<DownloadRun>(std::move(order), std::move(tokens), outerTokens);
  _isDone = _hasTimedOut = false;
  _exception = nullptr;
  return Run(_run, ++_runNumber);
}

rt::Task<> ComplexDownloadDetail::Run(rt::Ref<DownloadRun> run, int number) {
  std::exception_ptr failure;
  try {
    co_await run->Run(&DistrustWithoutTag, {this, &ComplexDownloadDetail::ReportProgress});
  } catch (...) {
    // Every failure is caught here, so awaiting this task does not throw. A null failure means
    // success.
    failure = std::current_exception();
  }
  run->Dispose();
  // Another Start has come since, and the fields now belong to its run. For example, run 1 ends
  // after a restart has set the number to 2, and it must leave without a word.
  if (number != _runNumber) co_return;
  if (run != _run) {
    // The stop has been told already.
    _exception = MakeError(DL::ErrorType::Cancelled, kCancelled);
  } else if (IsCancellationOrTimeout(failure)) {
    // A timeout is reported as Cancelled too. When the operator's token was not cancelled, nobody
    // asked for the end, and this flag keeps the difference.
    _hasTimedOut = !run->GetTokens().GetOperatorToken().IsCancelled();
    Done(MakeError(DL::ErrorType::Cancelled, kCancelled, failure));
  } else {
    Done(ToDownloadError(failure));
  }
}

void ComplexDownloadDetail::Stop() {
  // The tokens of a run that is over may be the caller's, who may want to use them again.
  if (auto run = std::exchange(_run, nullptr); run && !_isDone) run->Stop();
  Done(MakeError(DL::ErrorType::Cancelled, "下载被主动取消"));
}

rt::Task<> ComplexDownloadDetail::RestartAsync(rt::Ref<DownloadTokens> tokens, bool outerTokens) {
  // Needed first, since Start refuses as long as _run is set.
  Stop();
  // A listener of the stop may have started it already.
  if (rt::Task<> run = Start(std::move(tokens), outerTokens)) co_await run;
}

float ComplexDownloadDetail::GetProgress() const {
  // Once done, only the outcome counts: a download that failed halfway shows 0, not 0.5.
  if (_isDone) return _exception ? 0 : 1;
  return _run ? _run->GetProgress() : 0;
}

int ComplexDownloadDetail::GetHttpCode() const { return _run ? _run->GetHttpCode() : 0; }

}  // namespace Kestrum::DownLoad::Default
