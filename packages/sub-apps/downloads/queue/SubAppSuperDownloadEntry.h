#pragma once
#include "engine/core/ThreadSafeEvent.h"
#include "foundation/core3d/SecureAction.h"
#include "foundation/ks-brio/Destroyable.h"
#include "foundation/ks-brio/SafeAction.h"
#include "services/zqv/log/Log.h"
#include "sub-apps/sub-app-system/super-download/SubAppSuperDownloadMan.h"

namespace App::Main {

class SubAppSuperDownloadProvider;

// A download in the queue: the request, who wants to hear of it, and the transfer of the moment. Failures of the
// network are tried again, three times in all.
class SubAppSuperDownloadEntry : public ::Kestrum::Brio::Destroyable,
                                 public ::Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloadEntry {
  RT_OBJECT(SubAppSuperDownloadEntry)
  using IDestroyable = ::Kestrum::Brio::IDestroyable;
  using DownloadOptions = ::Kestrum::Nimbo::SubAppSys::SuperDownload::DownloadOptions;
  using Policy = ::Kestrum::Nimbo::SubAppSys::SuperDownload::InterruptPolicy;
  using AnalyticsInfo = ::Kestrum::Nimbo::SubAppSys::SuperDownload::AnalyticsInfo;
  static constexpr int32_t RETRY_TIMES = 3;

  // With a predefined exception every start ends at once with it.
  SubAppSuperDownloadEntry(const rt::Ref<SubAppSuperDownloadProvider>& provider, rt::Ref<DownloadOptions> options,
                           std::exception_ptr predefinedException = nullptr);

  float GetProgress() const override { return _progress; }
  bool IsDownloading() const override { return _isDownloading; }
  bool IsDone() const override { return _isDone; }
  std::exception_ptr GetException() const override { return _exception; }
  const rt::Ref<DownloadOptions>& GetOptions() const override { return _options; }
  Policy GetInterruptPolicy() const override { return _interruptPolicy; }
  void SetInterruptPolicy(Policy policy) override { _interruptPolicy = policy; }
  void AddComplete(rt::Action<> handler) override { _complete.Add(std::move(handler)); }
  void RemoveComplete(const rt::Action<>& handler) override { _complete.Remove(handler); }

  void StartDownload(bool forceDownload) override;
  void CancelDownload() override;
  void SetAnalyticsInfo(const AnalyticsInfo& info) override;
  void ClearCallbacks() override;
  void ClearCallbacks(const rt::Ref<IDestroyable>& refObj) override;
  Entry SetRefObject(const rt::Ref<IDestroyable>& refObj) override;
  Entry SetCancellationToken(const rt::CancelToken& token) override;
  Entry SetCallbackStarted(Callback callback) override;
  Entry SetCallbackProgress(Callback callback) override;
  Entry SetCallbackDone(Callback callback) override;
  std::string ToString() const override;

  // The queue calls these to start and stop the download. A manual stop is the entry's end; after another stop the
  // entry can be started again.
  rt::Task<> DownloadEngineStart();
  void DownloadEngineStop(bool manual);

 protected:
  void OnDispose() override;

 private:
  using Stage = ::Kestrum::Nimbo::SubAppSys::SuperDownload::SubAppSuperDownloadStage;
  enum class Retry { No, Allowed };
  enum class Then { Stay, LeaveQueue };

  // One who hears of a stage: bound to an owner, or to a token.
  struct Listener {
    rt::Ref<::Kestrum::Brio::SafeAction<Entry>> ofOwner;
    rt::Ref<::Kestrum::Zaziv::Core3D::SecureAction<Entry>> ofToken;
  };
  void SetListener(Listener& listener, Callback callback);
  // What it throws is logged.
  void Call(const Listener& listener);
  void OnOwnerDestroyed() { ClearCallbacks(); }
  void ForgetOwner();

  rt::Task<> Attempt(rt::Ref<rt::CancelSource> source);
  // Calls the start callback and the OnStart hooks. Returns false when a hook failed, which ends the entry.
  bool TellStart();
  void BeginTransfer();
  void ReleaseTransfer();
  void OnTransferProgress(float progress);
  void OnTransferComplete();
  void End(const std::exception_ptr& error, Retry retry, Then then);
  bool MayRetry(const std::exception_ptr& error) const;
  std::exception_ptr Trigger(Stage stage);

  const rt::Ref<::ZQV::ILogger> _logger;
  const rt::WeakRef<SubAppSuperDownloadProvider> _provider;
  const std::exception_ptr _predefinedException;
  rt::Ref<::Kestrum::Nimbo::SubAppSys::SuperDownload::ISubAppSuperDownloader> _downloader;
  bool _isStillDownloading = false;  // the queue has interrupted it
  rt::WeakRef<IDestroyable> _refObj;
  std::optional<rt::CancelToken> _token;
  Listener _onStarted, _onProgress, _onDone;
  rt::Ref<rt::CancelSource> _cts;  // of the attempt
  AnalyticsInfo _analyticsInfo;
  int32_t _retryTimes = RETRY_TIMES;
  rt::ThreadSafeEvent<> _complete;
  bool _isDone = false;
  const rt::Ref<DownloadOptions> _options;
  float _progress = 0;
  bool _isDownloading = false;
  std::exception_ptr _exception;
  Policy _interruptPolicy = Policy::None;
};

}  // namespace App::Main
