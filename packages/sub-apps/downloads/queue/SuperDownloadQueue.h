#pragma once
#include "sub-apps/sub-app-system/super-download/IDownloadEntry.h"

namespace App::Main {

// The two lists of the download queue: entries that run, in the order of their start, and entries that wait, the next
// one first. An entry is in one of them at most.
class SuperDownloadQueue {
 public:
  using Entry = rt::Ref<::Kestrum::Nimbo::SubAppSys::SuperDownload::IDownloadEntry>;
  using Options = rt::Ref<::Kestrum::Nimbo::SubAppSys::SuperDownload::DownloadOptions>;
  using Entries = std::vector<Entry>;

  // How many may run; one at least.
  int32_t concurrentDownloadNumber = 0;

  const Entries& GetDownloadings() const { return _downloadQueue; }
  const Entries& GetWaitings() const { return _waitQueue; }
  Entries GetAll() const;
  bool IsDownloading(const Entry& entry) const;
  bool IsWaiting(const Entry& entry) const;
  bool CanDownload() const;

  // These return the matching entry, or null when there is none. With an empty segment any entry of the sub-app
  // matches.
  Entry GetEntry(const Options& options) const;
  Entry GetEntry(const std::string& appId, const std::string& segment) const;

  // Manual entries wait before automatic ones. One that waits already stays where it is; one that runs is an
  // InvalidOperationException.
  void Enqueue(const Entry& entry, bool jumpInLine = false);
  void Dequeue(const Entry& entry);
  // InvalidOperationException for one that doesn't wait.
  void MoveToDownloadQueue(const Entry& entry);

 private:
  Entries _downloadQueue;
  Entries _waitQueue;
};

}  // namespace App::Main
