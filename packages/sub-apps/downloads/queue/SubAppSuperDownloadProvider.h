#pragma once
#include "services/zqv/log/Log.h"
#include "sub-apps/downloads/queue/SuperDownloadQueue.h"
#include "sub-apps/sub-app-system/super-download/SubAppSuperDownloadMan.h"

namespace App::Main {

class SubAppSuperDownloadEntry;

// The queue of sub-app downloads: as many run at a time as are allowed, and an urgent one takes the place of another,
// which goes on later.
//
//   auto queue = rt::New<SubAppSuperDownloadProvider>();
//   queue->SetConcurrentDownloadNumber(2);
//   queue->AddDownloadableMiddleware(rt::New<BasicDownloadableMiddleware>());
//   SubAppSuperDownloadMan::SetCurrent(queue);
class SubAppSuperDownloadProvider : public rt::Object,
                                    public ::Kestrum::Nimbo::SubAppSys::SuperDownload::ISubAppSuperDownloadProvider {
  RT_OBJECT(SubAppSuperDownloadProvider)
  using AnalyticsInfo = ::Kestrum::Nimbo::SubAppSys::SuperDownload::AnalyticsInfo;
  using IDownloadStageHandler = ::Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloadStageHandler;
  using IDownloadableMiddleware = ::Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloadableMiddleware;
  using Stage = ::Kestrum::Nimbo::SubAppSys::SuperDownload::SubAppSuperDownloadStage;

  SubAppSuperDownloadProvider();
  // Made with the first queue, and kept.
  static const rt::Ref<::ZQV::ILogger>& GetLogger() { return Logger; }

  std::vector<Entry> GetEntries() const override { return _queue.GetAll(); }
  int32_t GetConcurrentDownloadNumber() const override { return _queue.concurrentDownloadNumber; }
  // Stops nothing that runs.
  void SetConcurrentDownloadNumber(int32_t number) override { _queue.concurrentDownloadNumber = number; }
  const std::optional<std::string>& GetPriorityTag() const override { return _priorityTag; }
  void SetPriorityTag(std::optional<std::string> tag) override { _priorityTag = std::move(tag); }
  bool IsPaused() const override { return _isPaused; }
  void SetIsPaused(bool paused) override;
  void Pause() {}

  Entry AddDownload(const Options& options, bool overwrite) override;
  Entry AddDownload(const Options& options, const AnalyticsInfo& analytics, bool overwrite) override;
  Entry GetEntry(const Options& options) const override { return _queue.GetEntry(options); }
  Entry GetEntry(const std::string& appId) const override { return _queue.GetEntry(appId, ""); }
  Entry GetEntry(const std::string& appId, const std::string& segment) const override {
    return _queue.GetEntry(appId, segment);
  }
  bool IsInCharge(const Entry& entry) const override { return _queue.IsDownloading(entry) || _queue.IsWaiting(entry); }
  bool IsInCharge(const std::string& appId) const override { return bool(GetEntry(appId)); }
  bool IsInCharge(const std::string& appId, const std::string& segment) const override {
    return bool(GetEntry(appId, segment));
  }
  void StartDownload(const Entry& entry, bool forceDownload) override;
  void CancelDownload(const Entry& entry) override;
  void CancelAll() override;

  void AddStageHandler(const rt::Ref<IDownloadStageHandler>& handler) override;
  void RemoveStageHandler(const rt::Ref<IDownloadStageHandler>& handler) override;
  void AddDownloadableMiddleware(const rt::Ref<IDownloadableMiddleware>& middleware) override;
  void RemoveDownloadableMiddleware(const rt::Ref<IDownloadableMiddleware>& middleware) override;
  // Lets go of the hooks of a game that ends.
  void RemoveHooksOf(const rt::Module& module);
  // A new check cancels the one before, whichever entry that was for.
  rt::Task<std::exception_ptr> Downloadable(Entry entry, rt::CancelToken token) override;
  std::exception_ptr TriggerStageHandler(Stage stage, const Entry& entry) override;
  void ClearRefObj(const rt::Ref<::Kestrum::Brio::IDestroyable>& refObj) override;

 private:
  void Renew(const Entry& entry, const Options& options);
  bool IsUrgent(const Options& options) const;
  bool HasPriority(const Entry& entry) const;
  // Makes room for the entry, or tells that it has to wait.
  bool TakeSlot(const Entry& entry, bool forceDownload);
  // Interrupts the entry's download. The entry is passed by value, as it leaves the list where the caller found it.
  void GiveWay(Entry entry);
  // Stops a running entry and lets it wait, unless its callback takes it out of the queue.
  void Interrupt(const Entry& entry, bool jumpInLine);
  // Ends the entry. As at every end it counts as running until all have heard of it: nobody can start it meanwhile.
  void Remove(const rt::Ref<SubAppSuperDownloadEntry>& entry);
  void StartNext();
  void PauseAll();
  void ResumeAll();
  static rt::Ref<SubAppSuperDownloadEntry> Own(const Entry& entry);

  static inline rt::Ref<::ZQV::ILogger> Logger;
  std::vector<rt::Ref<IDownloadStageHandler>> _stageHandlers;
  std::vector<rt::Ref<IDownloadableMiddleware>> _downloadableMiddlewares;
  SuperDownloadQueue _queue;
  rt::Ref<rt::CancelSource> _cts;  // of the latest check
  bool _isPaused = false;
  int _interruptions = 0;  // that are going on: a slot that comes free meanwhile is spoken for
  std::optional<std::string> _priorityTag;
};

}  // namespace App::Main
