#pragma once
#include <optional>
#include <string>

#include "engine/core/Object.h"

// What callers say about a download, alike for this service and for the older one of the 2D games.
namespace ZQV::Impl::DL {

class DownloadOptions : public rt::Object {
  RT_OBJECT(DownloadOptions)
  DownloadOptions() = default;
  DownloadOptions(std::string checksumType, std::optional<std::string> checksum, bool resumable = false,
                  int threadCount = 1)
      : ChecksumType(std::move(checksumType)),
        Checksum(std::move(checksum)),
        Resumable(resumable),
        ThreadCount(threadCount) {}
  explicit DownloadOptions(bool resumable) : Resumable(resumable) {}
  explicit DownloadOptions(int threadCount) : Resumable(true), ThreadCount(threadCount) {}

  void EnableResumable() { Resumable = true; }
  void EnableMultiThread(int threadCount) {
    ThreadCount = threadCount;
    if (threadCount > 1) Resumable = true;
  }
  bool WantsRanges() const { return Resumable || ThreadCount >= 2; }
  // A list's size of a file serves the progress, and the checksum decides. But what is far larger is something else.
  static bool IsFarLarger(int64_t size, int64_t listed) {
    return listed > 0 && double(size) > 2.0 * double(listed) + 1e7;
  }

  // "md5", "sha1" or "crc32". Blank: the file is not checked, and an older one in its place is always replaced.
  const std::string ChecksumType;
  const std::optional<std::string> Checksum;
  // Asks for it; what the server allows decides.
  bool Resumable = false;
  // The file is downloaded in this many parts at once.
  int ThreadCount = 1;
  // What a list says of the file's size, or 0. A server that announces far more is refused.
  int64_t ListedSize = 0;
};

template <class O>
struct QueueItemOf {
  QueueItemOf(std::string url) : Url(std::move(url)) {}
  QueueItemOf(const char* url) : Url(url) {}
  QueueItemOf(std::string url, std::string fileName, rt::Ref<O> options = nullptr)
      : Url(std::move(url)), FileName(std::move(fileName)), Options(std::move(options)) {}

  std::string Url;
  std::string FileName;       // blank: the last part of the address
  std::string DestDirectory;  // for callers; the queue has one directory for all
  rt::Ref<O> Options;         // none: those of the queue
};

}  // namespace ZQV::Impl::DL
