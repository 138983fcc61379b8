/*
 * Carries one queued download from request to result. Starting and cancelling go to the provider,
 * which manages the queue and calls back DownloadEngineStart and DownloadEngineStop. A start asks
 * the provider for permission, tells the listeners and hooks, and creates a transfer whose events
 * come back to the entry. Results and failures meet in End, which either starts another attempt or
 * tells the listeners and leaves the queue. Callbacks can re-enter the entry or the queue at
 * nearly every step, so state is set before they run and checked again afterwards.
 */
#include "sub-apps/downloads/queue/SubAppSuperDownloadEntry.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "foundation/ks-brio/SimpleEvent.h"
#include "foundation/ksjson/KSJson.h"
#include "services/zqv/dl/DownloadErrors.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/downloads/SubAppSuperDownloadException.h"
#include "sub-apps/downloads/modules/internal/ModuleSteps.h"
#include "sub-apps/downloads/queue/SubAppSuperDownloadProvider.h"

namespace App::Main {

using ::Kestrum::Nimbo::SubAppSys::SuperDownload::SubAppSuperDownloadMan;
using ::ZQV::DL;

static std::exception_ptr Cancelled() { return ::ZQV::MakeDownloadError(DL::ErrorType::Cancelled, "下载被取消"); }

SubAppSuperDownloadEntry::SubAppSuperDownloadEntry(const rt::Ref<SubAppSuperDownloadProvider>& provider,
                                                   rt::Ref<DownloadOptions> options,
                                                   std::exception_ptr predefinedException)
    : _logger(SubAppSuperDownloadProvider::GetLogger()),
      _provider(provider),
      _predefinedException(std::move(predefinedException)),
      _options(std::move(options)) {}

void SubAppSuperDownloadEntry::StartDownload(bool) {
  auto provider = _provider.Lock();
  if (provider && !GetDestroyed()) provider->StartDownload(this, false);
}
void SubAppSuperDownloadEntry::CancelDownload() {
  auto provider = _provider.Lock();
  if (provider && !GetDestroyed()) provider->CancelDownload(this);
}

// The info is kept for transfers created later and also handed to the current one, if there is
// one.
void SubAppSuperDownloadEntry::SetAnalyticsInfo(const AnalyticsInfo& info) {
  _analyticsInfo = info;
  if (!_downloader) return;
  for (const auto& [key, value] : info) _downloader->AddMoreInfo(key, value);
}

rt::Task<> SubAppSuperDownloadEntry::DownloadEngineStart() {
  if (_isDownloading || GetDestroyed()) co_return;
  _exception = nullptr;
  _isDone = false;
  // The local reference stands for this attempt alone. A retry or restart puts a new source into
  // _cts while this coroutine may still be waiting.
  rt::Ref<rt::CancelSource> source = _cts = rt::New<rt::CancelSource>();
  _isDownloading = true;
  rt::Task<> attempt = Attempt(source);
  co_await attempt.End();
  // No error does not mean the download is finished: the transfer may still be running and reports
  // through OnTransferComplete.
  if (!attempt.GetError()) co_return;
  _logger->Exception(attempt.GetError());
  // A cancelled source means that the attempt was already ended or stopped, so a late error is
  // only logged and cannot end a newer attempt.
  if (!source->IsCancelled()) End(attempt.GetError(), Retry::Allowed, Then::LeaveQueue);
}

rt::Task<> SubAppSuperDownloadEntry::Attempt(rt::Ref<rt::CancelSource> source) {
  if (_predefinedException) {
    End(_predefinedException, Retry::Allowed, Then::LeaveQueue);
    co_return;
  }
  std::exception_ptr refusal;
  if (auto provider = _provider.Lock()) refusal = co_await provider->Downloadable(this, source->GetToken());
  // The queue has stopped the entry meanwhile, and may have started it anew.
  if (source->IsCancelled()) co_return;
  // A refusal is final and not retried, even when its error type is one that MayRetry would
  // accept.
  if (refusal) {
    End(refusal, Retry::No, Then::LeaveQueue);
    co_return;
  }
  // The start callback may itself cancel the download, so the token is checked once more before a
  // transfer is created.
  if (TellStart() && !source->IsCancelled()) BeginTransfer();
}

bool SubAppSuperDownloadEntry::TellStart() {
  // A restart after an interruption stays quiet unless the policy asks for the event. A retry
  // without an interruption does not take this way, so listeners hear of the start again.
  if (_isStillDownloading && !Has(_interruptPolicy, Policy::CallEventOnRestart)) return true;
  Call(_onStarted);
  if (std::exception_ptr error = Trigger(Stage::OnStart)) {
    End(error, Retry::No, Then::LeaveQueue);
    return false;
  }
  _isStillDownloading = false;
  return true;
}

void SubAppSuperDownloadEntry::BeginTransfer() {
  // After a failed attempt that is retried, the old transfer is still held here, because End does
  // not release it.
  ReleaseTransfer();
  _downloader = SubAppSuperDownloadMan::GetFactory()->CreateDownloader(_options, _analyticsInfo);
  // The factory may return a transfer that is already finished. Its result is taken directly,
  // without waiting for a complete event.
  if (_downloader->IsDone()) return End(_downloader->GetException(), Retry::Allowed, Then::LeaveQueue);
  _downloader->OnProgress().Add({rt::WeakRef(this), &SubAppSuperDownloadEntry::OnTransferProgress});
  _downloader->AddComplete({rt::WeakRef(this), &SubAppSuperDownloadEntry::OnTransferComplete});
}

void SubAppSuperDownloadEntry::ReleaseTransfer() {
  // The field is cleared before anything else, so a nested call finds nothing to release and
  // OnTransferComplete ignores an event that still arrives. The handlers come off before Dispose
  // for the same reason.
  auto downloader = std::exchange(_downloader, nullptr);
  if (!downloader) return;
  downloader->OnProgress().Remove({rt::WeakRef(this), &SubAppSuperDownloadEntry::OnTransferProgress});
  downloader->RemoveComplete({rt::WeakRef(this), &SubAppSuperDownloadEntry::OnTransferComplete});
  downloader->Dispose();
}

void SubAppSuperDownloadEntry::OnTransferProgress(float progress) {
  _progress = progress;
  Call(_onProgress);
  // A failing hook ends the entry here; the transfer itself is released when the provider, on the
  // way out of the queue, calls DownloadEngineStop.
  if (std::exception_ptr error = Trigger(Stage::OnProgress)) End(error, Retry::No, Then::LeaveQueue);
}
void SubAppSuperDownloadEntry::OnTransferComplete() {
  if (_downloader) End(_downloader->GetException(), Retry::Allowed, Then::LeaveQueue);
}

std::exception_ptr SubAppSuperDownloadEntry::Trigger(Stage stage) {
  auto provider = _provider.Lock();
  return provider ? provider->TriggerStageHandler(stage, this) : nullptr;
}

bool SubAppSuperDownloadEntry::MayRetry(const std::exception_ptr& error) const {
  using enum DL::ErrorType;
  const auto type = ::ZQV::GetDownloadErrorType(error);
  const bool mayPass = type == Timeout || type == HttpError || type == NetworkError || type == ChecksumMismatch ||
                       type == ContentIncomplete || type == FileNumberMismatch;
  // The count is never refilled, not even by a restart from the queue. It goes 3, 2, 1, 0, so the
  // fourth failure of this kind ends the entry. Without a network it ends at once and keeps the
  // attempts that are left.
  return mayPass && _retryTimes >= 1 && ModuleSteps::HasNetwork();
}

void SubAppSuperDownloadEntry::End(const std::exception_ptr& error, Retry retry, Then then) {
  // Only the first end of an attempt counts. DownloadEngineStop can therefore follow a finished
  // download without the listeners hearing of it twice.
  if (_isDone || GetDestroyed()) return;
  // The callbacks below may drop the last outside reference to the entry, so it holds itself until
  // the method returns.
  rt::Ref<SubAppSuperDownloadEntry> self(this);
  std::string request = _options->ToString();
  // The error's text ends with its stack trace.
  _logger->Info(error ? rt::Format("下载失败: {0}\n{1}", request, rt::ToText(error)) : "下载成功: " + request);
  _exception = error;
  _isDownloading = false;
  _isDone = true;
  // Makes an attempt that is still waiting for permission give up. This has to come before the
  // retry, which puts a new source into _cts.
  if (_cts && !_cts->IsCancelled()) _cts->Cancel();
  // Decided before anyone is told, so listeners hear only of the final result. The entry keeps its
  // place among the running downloads meanwhile.
  if (retry == Retry::Allowed && MayRetry(error)) {
    _logger->Info(rt::Format("正在重试下载({0})：{1}", _retryTimes, request));
    --_retryTimes;
    return DownloadEngineStart().Forget();
  }
  _complete.Raise();
  Call(_onDone);
  // An error returned by an OnDone hook is dropped, since the result is settled. The guard is
  // there so that a throwing hook does not keep the entry from leaving the queue.
  rt::Guarded([this] { Trigger(Stage::OnDone); });
  if (then == Then::LeaveQueue) CancelDownload();
}

// A manual stop ends a running entry as cancelled. Any other stop only interrupts it, and the
// listeners hear of that just when the policy asks for it. Both use Then::Stay, because the
// provider that calls this takes the entry out of its lists itself. Cancelled is not among the
// errors MayRetry accepts, so a manual stop does not start a new attempt.
void SubAppSuperDownloadEntry::DownloadEngineStop(bool manual) {
  if (GetDestroyed()) return;
  rt::Ref<SubAppSuperDownloadEntry> self(this);
  if (_isDownloading) {
    if (manual) {
      End(Cancelled(), Retry::Allowed, Then::Stay);
    } else {
      _isStillDownloading = true;
      if (_downloader) _downloader->Interrupt();
      if (Has(_interruptPolicy, Policy::CallEventOnInterrupt))
        End(std::make_exception_ptr(SubAppSuperDownloadException(SubAppSuperDownloadException::ErrorType::Interrupted)),
            Retry::Allowed, Then::Stay);
    }
    _isDownloading = false;
  } else if (!_isDone) {
    // A waiting entry has no transfer to stop, but its listeners still get their done event.
    End(_exception ? _exception : Cancelled(), Retry::Allowed, Then::Stay);
    _isStillDownloading = false;
  }
  if (_cts && !_cts->IsCancelled()) _cts->Cancel();
  // Reached for finished entries too, whose transfer is still held after End.
  ReleaseTransfer();
}

void SubAppSuperDownloadEntry::OnDispose() {
  CancelDownload();
  ClearCallbacks();
}

// An owner or a token has to be set before any callback, otherwise this throws. With both present
// the owner wins. The binding is made here, so a later change of owner does not move callbacks
// already set.
void SubAppSuperDownloadEntry::SetListener(Listener& listener, Callback callback) {
  auto owner = _refObj.Lock();
  if (!owner.IsNull())
    listener.ofOwner = rt::New<::Kestrum::Brio::SafeAction<Entry>>(owner, std::move(callback));
  else if (_token)
    listener.ofToken = ::Kestrum::Zaziv::Core3D::SecureAction<Entry>::Create(std::move(callback), *_token);
  else
    throw rt::InvalidOperationException("请先调用SetCancellationToken方法");
}

void SubAppSuperDownloadEntry::Call(const Listener& listener) {
  // The callback may clear or replace this very listener while it runs; the copy keeps the action
  // alive until it returns.
  Listener kept = listener;
  try {
    if (kept.ofOwner)
      kept.ofOwner->Invoke(this);
    else if (kept.ofToken)
      kept.ofToken->Invoke(this);
  } catch (...) {
    _logger->Exception(std::current_exception());
  }
}

// Takes the destroy handler off the old owner, so that its end no longer clears callbacks meant
// for a new one. An owner that is already gone needs no removal.
void SubAppSuperDownloadEntry::ForgetOwner() {
  auto owner = _refObj.Lock();
  _refObj = nullptr;
  auto onDestroy = owner.IsNull() ? nullptr : owner->GetOnDestroy();
  if (onDestroy) onDestroy->RemoveListener({rt::WeakRef(this), &SubAppSuperDownloadEntry::OnOwnerDestroyed});
}

void SubAppSuperDownloadEntry::ClearCallbacks() {
  ForgetOwner();
  for (Listener* listener : {&_onStarted, &_onProgress, &_onDone}) {
    Listener old = std::exchange(*listener, {});
    if (old.ofToken) old.ofToken->Dispose();
  }
}
void SubAppSuperDownloadEntry::ClearCallbacks(const rt::Ref<IDestroyable>& refObj) {
  // Does nothing unless the object is the current owner. If it is, all three callbacks go,
  // including those bound to a token.
  if (!refObj.IsNull() && _refObj.Lock() == refObj) ClearCallbacks();
}

SubAppSuperDownloadEntry::Entry SubAppSuperDownloadEntry::SetRefObject(const rt::Ref<IDestroyable>& refObj) {
  ForgetOwner();
  _refObj = refObj;
  if (::Kestrum::Brio::IsValid(refObj))
    refObj->GetOnDestroy()->AddListener({rt::WeakRef(this), &SubAppSuperDownloadEntry::OnOwnerDestroyed});
  return this;
}
SubAppSuperDownloadEntry::Entry SubAppSuperDownloadEntry::SetCancellationToken(const rt::CancelToken& token) {
  _token = token;
  return this;
}
SubAppSuperDownloadEntry::Entry SubAppSuperDownloadEntry::SetCallbackStarted(Callback callback) {
  SetListener(_onStarted, std::move(callback));
  // Someone who subscribes late is told at once, also while the entry is interrupted and waits for
  // its restart. SetCallbackDone does the same for a finished entry.
  if (_isDownloading || _isStillDownloading) Call(_onStarted);
  return this;
}
SubAppSuperDownloadEntry::Entry SubAppSuperDownloadEntry::SetCallbackProgress(Callback callback) {
  SetListener(_onProgress, std::move(callback));
  return this;
}
SubAppSuperDownloadEntry::Entry SubAppSuperDownloadEntry::SetCallbackDone(Callback callback) {
  SetListener(_onDone, std::move(callback));
  if (_isDone) Call(_onDone);
  return this;
}

std::string SubAppSuperDownloadEntry::ToString() const {
  if (!::ZQV::Sys::GetInfo()->IsDebugBuild()) return Object::ToString();
  return ::Kestrum::Brio::KSJson::Serialize(rt::OrderedMap<std::string, rt::Box>{
      {"Options", _options->ToString()},
      {"IsDownloading", _isDownloading},
      {"IsDone", _isDone},
      {"Exception", _exception ? rt::Box(rt::TypeNameOf(_exception)) : rt::Box()}});
}

RT_CLASS(SubAppSuperDownloadEntry,
         RT_BASES(Kestrum::Brio::Destroyable, Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloadEntry));

}  // namespace App::Main
