#pragma once
#include "engine/core/Event.h"
#include "sub-apps/sub-app-system/super-download/DownloadHooks.h"

namespace Kestrum::Nimbo::SubAppSys::SuperDownload {

// The transfer behind one entry. Already started when somebody gets it.
class ISubAppSuperDownloader : public virtual rt::IDisposable, public virtual ZQV::IYieldableAndAwaitable {
 public:
  RT_INTERFACE(ISubAppSuperDownloader)
  virtual void Interrupt() = 0;
  virtual rt::Event<float>& OnProgress() = 0;           // of everything together, 0 to 1
  virtual std::exception_ptr GetException() const = 0;  // none after success
  // Adds a value to what the analytics are told of this download.
  virtual void AddMoreInfo(const std::string& /*key*/, const rt::Box& /*value*/) {}
};

class IDownloaderFactory : public rt::Interface {
 public:
  RT_INTERFACE(IDownloaderFactory)
  virtual rt::Ref<ISubAppSuperDownloader> CreateDownloader(const rt::Ref<DownloadOptions>& options,
                                                           const AnalyticsInfo& analytics) = 0;
  rt::Ref<ISubAppSuperDownloader> CreateDownloader(const rt::Ref<DownloadOptions>& options) {
    return CreateDownloader(options, {});
  }
};

// The queue of sub-app downloads.
class ISubAppSuperDownloadProvider : public rt::Interface {
 public:
  RT_INTERFACE(ISubAppSuperDownloadProvider)
  using Entry = rt::Ref<IDownloadEntry>;
  using Options = rt::Ref<DownloadOptions>;

  // Returns the running entries, followed by the waiting ones.
  virtual std::vector<Entry> GetEntries() const = 0;
  virtual int32_t GetConcurrentDownloadNumber() const = 0;
  virtual void SetConcurrentDownloadNumber(int32_t number) = 0;
  // Requests with this tag go first.
  virtual const std::optional<std::string>& GetPriorityTag() const = 0;
  virtual void SetPriorityTag(std::optional<std::string> tag) = 0;
  virtual bool IsPaused() const = 0;
  virtual void SetIsPaused(bool paused) = 0;

  // The entry that asks for the same content already, or a new one.
  virtual Entry AddDownload(const Options& options, bool overwrite) = 0;
  virtual Entry AddDownload(const Options& options, const AnalyticsInfo& analytics, bool overwrite) = 0;
  virtual Entry GetEntry(const Options& options) const = 0;
  virtual Entry GetEntry(const std::string& appId) const = 0;
  virtual Entry GetEntry(const std::string& appId, const std::string& segment) const = 0;
  virtual bool IsInCharge(const Entry& entry) const = 0;
  virtual bool IsInCharge(const std::string& appId) const = 0;
  virtual bool IsInCharge(const std::string& appId, const std::string& segment) const = 0;
  virtual void StartDownload(const Entry& entry, bool forceDownload) = 0;
  virtual void CancelDownload(const Entry& entry) = 0;

  virtual void AddStageHandler(const rt::Ref<IDownloadStageHandler>& handler) = 0;
  virtual void RemoveStageHandler(const rt::Ref<IDownloadStageHandler>& handler) = 0;
  virtual void AddDownloadableMiddleware(const rt::Ref<IDownloadableMiddleware>& middleware) = 0;
  virtual void RemoveDownloadableMiddleware(const rt::Ref<IDownloadableMiddleware>& middleware) = 0;
  // What the hooks say: none, or the error that refuses or ends the entry.
  virtual rt::Task<std::exception_ptr> Downloadable(Entry entry, rt::CancelToken token) = 0;
  virtual std::exception_ptr TriggerStageHandler(SubAppSuperDownloadStage stage, const Entry& entry) = 0;

  virtual void CancelAll() = 0;
  // Drops the callbacks that entries have for this owner.
  virtual void ClearRefObj(const rt::Ref<Brio::IDestroyable>& refObj) = 0;
};

// Where everybody finds the queue, and the queue what makes its transfers. Absent until the app's start-up sets them.
class SubAppSuperDownloadMan {
 public:
  static const rt::Ref<ISubAppSuperDownloadProvider>& GetCurrent();
  static void SetCurrent(rt::Ref<ISubAppSuperDownloadProvider> current);
  static const rt::Ref<IDownloaderFactory>& GetFactory();
  static void SetFactory(rt::Ref<IDownloaderFactory> factory);
  // Cancels all downloads too.
  static void ClearEverything();
};

}  // namespace Kestrum::Nimbo::SubAppSys::SuperDownload
