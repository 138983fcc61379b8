/*
 * Runs one HTTP download at a time and turns its outcome into status, exception and notifications.
 * Start makes a DownloadRun and Run awaits it, while Poll passes the progress on. The end comes
 * through Done, either from Run or from Stop. The field _run decides which: Stop empties it, so
 * the run that was stopped no longer reports when its coroutine finishes.
 */
#include "services/zqv/dl/http/ComplexDownloadDetail.h"

#include "engine/core/Describe.h"
#include "engine/text/DateTime.h"
#include "services/zqv/dl/DownloadErrors.h"
#include "services/zqv/dl/http/DownloadRun.h"

namespace ZQV::Impl::DL {

RT_CLASS(ComplexDownloadDetail, RT_BASES(BasicDownloadDetail));

using ErrorType = ::ZQV::DL::ErrorType;

namespace {

// Tells versions apart: the server's tag without its weak marker, else the time of the last change in seconds, else the
// size.
std::string MakeValidator(const rt::WebRequest& answer, int64_t size) {
  std::string tag = answer.GetResponseHeader("ETag").value_or("");
  if (!tag.empty()) return tag.starts_with("W/") ? tag.substr(2) : tag;
  auto changed = rt::DateTime::TryParse(answer.GetResponseHeader("Last-Modified").value_or(""), true);
  return std::to_string(changed ? changed->ToUnixSeconds() : size);
}

// Gives listeners a DownloadErrorException for each failure; null, meaning success, and errors of
// that class pass unchanged. Until an answer has been found, even a cancellation becomes an
// InternalError.
std::exception_ptr Explain(const std::exception_ptr& failure, const ITransferTokens& tokens, bool wasProbed) {
  if (!failure || rt::IsError<::ZQV::DL::DownloadErrorException>(failure)) return failure;
  if (!wasProbed || !rt::IsError<rt::OperationCanceledException>(failure))
    return MakeDownloadError(ErrorType::InternalError, rt::MessageOf(failure), failure);
  // Has to be asked before IsCancellationRequested, which is true after a time-out as well.
  if (tokens.IsTimedout()) return MakeDownloadError(ErrorType::Timeout, "下载超时");
  if (tokens.IsCancellationRequested()) return MakeDownloadError(ErrorType::HttpError, "");
  std::string trace;
  rt::WithError<rt::Exception>(failure, [&](const rt::Exception& error) { trace = error.GetStackTrace(); });
  return MakeDownloadError(ErrorType::Cancelled, "下载任务被主动或被动取消: " + rt::MessageOf(failure) + "\n" + trace);
}

}  // namespace

ComplexDownloadDetail::ComplexDownloadDetail(std::string url, std::string destPath,
                                             rt::Ref<::ZQV::DL::ComplexDownloadOptions> options)
    : _url(std::move(url)),
      _destPath(std::move(destPath)),
      _options(options ? std::move(options) : rt::New<::ZQV::DL::ComplexDownloadOptions>()) {}

ComplexDownloadDetail::~ComplexDownloadDetail() = default;

// Returns a null task when there is a run already. A run that ended by itself stays in _run, so
// only a stopped download can start again.
rt::Task<> ComplexDownloadDetail::Start() { return _run ? nullptr : Start(rt::New<DownloadTokens>(), false); }

rt::Task<> ComplexDownloadDetail::Start(rt::Ref<DownloadTokens> tokens, bool outerTokens) {
  if (_run) return nullptr;
  // The service's start registers the verifiers.
  ::ZQV::DL::CheckInit();
  _run = rt::New<DownloadRun>(DownloadOrder{_url, _destPath, _options}, std::move(tokens), outerTokens);
  _isDone = _stopped = false;
  _exception = nullptr;
  return Run(_run);
}

// The run is taken by value so that it outlives Stop, which lets go of the reference in _run while
// this coroutine may still be waiting.
rt::Task<> ComplexDownloadDetail::Run(rt::Ref<DownloadRun> run) {
  bool wasProbed = false;
  // Called with the server's answer: it publishes the version and size in the options before the
  // manager's listeners hear of the progress.
  auto onFound = [&](const rt::WebRequest& answer, RemoteFile& file) {
    wasProbed = true;
    _options->OutputInfo = {MakeValidator(answer, file.size), file.size};
    TriggerProgress(rt::Ref(this));
  };
  std::exception_ptr failure;
  try {
    co_await run->Run(onFound, {this, &ComplexDownloadDetail::Poll});
  } catch (...) {
    failure = Explain(std::current_exception(), run->GetTokens(), wasProbed);
  }
  run->Dispose();
  // After a stop _run is null or already a newer run. Done has then been called, and a second call
  // would end the wrong download.
  if (_run == run) Done(failure);
}

void ComplexDownloadDetail::Poll() {
  TriggerProgress(rt::Ref(this));
  _callbacks.ReportProgress(GetProgress());
}

float ComplexDownloadDetail::GetProgress() const {
  // A failed or stopped download falls back to 0, however much had arrived.
  if (_isDone) return _exception ? 0 : 1;
  return _run ? _run->GetProgress() : 0;
}

int ComplexDownloadDetail::GetHttpCode() const { return _run ? _run->GetHttpCode() : 0; }

void ComplexDownloadDetail::Stop(bool manually) {
  if (_isDone) return;
  // Without manually the status becomes Failed instead of Stopped, though the exception is the
  // same.
  _stopped = manually;
  // The field is emptied before the run is stopped, so that Run sees the change however soon it
  // resumes.
  if (auto run = std::exchange(_run, nullptr)) run->Stop();
  Done(MakeDownloadError(ErrorType::Cancelled, "下载被主动取消"));
}

void ComplexDownloadDetail::Done(std::exception_ptr exception) {
  // Keeps this object alive while listeners run, as one of them may release the last other
  // reference.
  rt::Ref<::ZQV::DL::IDownloadDetail> self(this);
  // The outcome is set first, so listeners that ask for the status see the final one.
  _isDone = true;
  _exception = exception;
  // A listener may start it again, with new listeners.
  DownloadCallbacks callbacks = std::exchange(_callbacks, {});
  // Handlers that are added during the call land in the fresh event and wait for the next end.
  std::exchange(_complete, {}).Raise();
  // The owner is checked only now because the handlers above may have destroyed it.
  if (callbacks.HasLivingOwner()) callbacks.ReportDone(!exception);
  TriggerDone(self);
}

}  // namespace ZQV::Impl::DL
