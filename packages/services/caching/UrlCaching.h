#pragma once
#include "services/caching/NimboCacheItem.h"

namespace Kestrum::Nimbo::Caching {

// A request of UrlCaching. It ends once, with a path or an exception.
class UrlCachingDetail : public NimboCacheOperation {
  RT_OBJECT(UrlCachingDetail)

  // Returns the path of the cached file, which is empty until the operation has succeeded.
  const std::string& GetFilePath() const { return _filePath; }
  // 1 once it has succeeded, else 0.
  float GetProgress() const { return _filePath.empty() ? 0 : 1; }
  // The caller closes the stream. Throws an InvalidOperationException unless the request has succeeded.
  rt::Ref<rt::Stream> OpenRead() const;

 private:
  friend class UrlCaching;
  rt::Task<> Run(std::string url, rt::CancelToken token);

  std::string _filePath;
};

// The older and simpler way to the default pool.
//
//   auto file = UrlCaching::GetFile(url, token);
//   co_await file;
//   if (!file->GetException()) Use(file->GetFilePath());
class UrlCaching {
 public:
  static rt::Ref<UrlCachingDetail> GetFile(const std::string& url, rt::CancelToken token = {});
  static std::string GetCachePath(const std::string& url);
};

// A list in which callers may count their requests. Those that end leave it.
struct UrlCachingQueue {
  static inline int32_t maxConcurrentNumber = 5;
  static inline std::vector<rt::Ref<UrlCachingDetail>> queue;

  static bool CanStartCache() { return std::ssize(queue) < maxConcurrentNumber; }
};

}  // namespace Kestrum::Nimbo::Caching
