/*
 * Wraps an item of the default pool in a request that reports its end once. The request starts at
 * once, fetches only if no copy exists, and turns every failure on the way into the exception its
 * listeners see.
 */
#include "services/caching/UrlCaching.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "services/caching/NimboCaching.h"
#include "services/zqv/fidi/FiDi.h"

namespace Kestrum::Nimbo::Caching {
namespace {

const rt::StateReset reset(rt::Until::ProcessEnds, [] { std::exchange(UrlCachingQueue::queue, {}); });
const rt::StateReset gameReset([] { UrlCachingQueue::maxConcurrentNumber = 5; });

}  // namespace

rt::Task<> UrlCachingDetail::Run(std::string url, rt::CancelToken token) {
  std::exception_ptr error;
  try {
    const auto item = NimboCaching::GetCacheFile(url);
    if (!item->IsCached()) {
      const auto operation = item->StartCache(token);
      co_await operation;
      // The fetch may go on for others who joined it, but this request then ends as cancelled.
      token.ThrowIfCancelled();
      error = operation->GetException();
    }
    if (!error) _filePath = item->GetFilePath();
  } catch (...) {
    error = std::current_exception();
  }
  // Leaves the list before the listeners are told, so that one who starts the next request finds
  // the place free. The path is set by then too.
  std::erase(UrlCachingQueue::queue, rt::Ref(this));
  SetIsDone(error);
}

rt::Ref<rt::Stream> UrlCachingDetail::OpenRead() const {
  if (_filePath.empty()) throw rt::InvalidOperationException("缓存加载失败或尚未缓存完毕");
  if (!::ZQV::FiDi::FileExists(_filePath)) throw rt::FileNotFoundException(_filePath);
  return ::ZQV::FiDi::Open(_filePath, false);
}

rt::Ref<UrlCachingDetail> UrlCaching::GetFile(const std::string& url, rt::CancelToken token) {
  const auto detail = rt::New<UrlCachingDetail>();
  detail->Run(url, std::move(token)).Forget();
  return detail;
}

std::string UrlCaching::GetCachePath(const std::string& url) { return NimboCaching::GetCachePath(url); }

RT_CLASS(UrlCachingDetail, RT_BASES(NimboCacheOperation));

}  // namespace Kestrum::Nimbo::Caching
