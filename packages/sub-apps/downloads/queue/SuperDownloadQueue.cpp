/*
 * Keeps the running and the waiting downloads in two lists and finds entries in both. An entry
 * comes in through Enqueue, passes to the running list through MoveToDownloadQueue and leaves
 * through Dequeue. Nothing is started or stopped here, and MoveToDownloadQueue doesn't look at the
 * limit, so the caller has to ask CanDownload first.
 */
#include "sub-apps/downloads/queue/SuperDownloadQueue.h"

#include <algorithm>

#include "engine/core/text/Format.h"

namespace App::Main {

using ::Kestrum::Nimbo::SubAppSys::SubAppDownloadMode;

static bool Contains(const SuperDownloadQueue::Entries& list, const SuperDownloadQueue::Entry& entry) {
  return std::ranges::find(list, entry) != list.end();
}

// The result is a copy with the running entries in front, so both GetEntry methods find a running
// match before a waiting one.
SuperDownloadQueue::Entries SuperDownloadQueue::GetAll() const {
  Entries all = _downloadQueue;
  all.insert(all.end(), _waitQueue.begin(), _waitQueue.end());
  return all;
}

bool SuperDownloadQueue::IsDownloading(const Entry& entry) const { return Contains(_downloadQueue, entry); }
bool SuperDownloadQueue::IsWaiting(const Entry& entry) const { return Contains(_waitQueue, entry); }
// A limit of 0 or less counts as 1. After the limit is lowered from 3 to 1 with two running, this
// stays false until both have left.
bool SuperDownloadQueue::CanDownload() const {
  return std::ssize(_downloadQueue) < std::max(1, concurrentDownloadNumber);
}

SuperDownloadQueue::Entry SuperDownloadQueue::GetEntry(const Options& options) const {
  for (const Entry& entry : GetAll())
    if (entry->GetOptions()->ContentMatches(options)) return entry;
  return nullptr;
}

SuperDownloadQueue::Entry SuperDownloadQueue::GetEntry(const std::string& appId, const std::string& segment) const {
  for (const Entry& entry : GetAll()) {
    const auto& options = entry->GetOptions();
    if (options->GetAppId() != appId) continue;
    if (segment.empty()) return entry;
    const auto& segments = options->GetSegments();
    if (segments && std::ranges::find(*segments, segment) != segments->end()) return entry;
  }
  return nullptr;
}

// With a manual M and an automatic A waiting, a new manual entry goes between them, a new
// automatic one behind A, and one that jumps the line before M. If no automatic entry waits, the
// search ends at the end of the list, which is the right place too.
void SuperDownloadQueue::Enqueue(const Entry& entry, bool jumpInLine) {
  if (IsWaiting(entry)) return;
  if (IsDownloading(entry))
    throw rt::InvalidOperationException(
        rt::Format("当前entry {0}正在下载,调用Enqueue是流程性错误", entry->AsObject().ToString()));
  auto place = _waitQueue.end();
  if (jumpInLine)
    place = _waitQueue.begin();
  else if (entry->GetOptions()->DownloadMode == SubAppDownloadMode::Manual)
    place = std::ranges::find(_waitQueue, SubAppDownloadMode::Automatic,
                              [](const Entry& other) { return other->GetOptions()->DownloadMode; });
  _waitQueue.insert(place, entry);
}

// An entry that is in neither list is ignored.
void SuperDownloadQueue::Dequeue(const Entry& entry) {
  std::erase(_downloadQueue, entry);
  std::erase(_waitQueue, entry);
}

void SuperDownloadQueue::MoveToDownloadQueue(const Entry& entry) {
  if (!IsWaiting(entry)) throw rt::InvalidOperationException("应先调用Enqueue把entry加入下载队列，再调用本方法");
  std::erase(_waitQueue, entry);
  _downloadQueue.push_back(entry);
}

}  // namespace App::Main
