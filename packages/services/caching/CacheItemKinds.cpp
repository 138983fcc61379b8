#include "services/caching/CacheItemKinds.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "engine/files/FileReplacement.h"
#include "engine/math/Random.h"
#include "engine/net/WebRequest.h"
#include "engine/tasks/Delay.h"
#include "foundation/union/DidavUrezi.h"
#include "services/caching/internal/CacheFiles.h"
#include "services/caching/internal/RemoteChecksumJobRunner.h"
#include "services/zqv/dl/DL.h"
#include "services/zqv/dl/common/RemoteFile.h"
#include "services/zqv/fidi/FiDi.h"
#include "services/zqv/fidi/FinalStreamingAssetsLoader.h"

namespace Kestrum::Nimbo::Caching {
namespace {

using ::Kestrum::Zaziv::DidavUrezi;
using ::ZQV::DL;
using ::ZQV::FiDi;

template <class T>
rt::Task<> PollUntilDone(rt::Ref<T> work, rt::CancelToken token) {
  while (!work->IsDone()) co_await rt::Delay(0.05, rt::Clock::Unscaled, token);
}

}  // namespace

HttpCacheItem::HttpCacheItem(const rt::Ref<NimboCachePool>& pool, std::string url, std::string filePath,
                             rt::TimeSpan expireDuration, const std::string& externalChecksum)
    : NimboCacheItem(pool, std::move(url), std::move(filePath)) {
  Restore(expireDuration, externalChecksum);
  if (!IsCached() || !CheckRequired()) return;
  RemoteChecksumJobRunner::Add(_url, _checksum, _filePath, rt::Random::Range(5.0f, 10.0f));
  MarkChecked();
}

bool HttpCacheItem::CheckRequired() const {
  const std::string marker = _filePath + ".chk";
  return !rt::File::Exists(marker) ||
         rt::DateTime::UtcNow() - rt::File::GetLastWriteTime(marker) >= rt::TimeSpan::FromMinutes(86'400);
}

void HttpCacheItem::MarkChecked() const { rt::File::ReplaceAllText(_filePath + ".chk", "", false); }

void HttpCacheItem::UpdateMetaData() {
  NimboCacheItem::UpdateMetaData();
  MarkChecked();
}

std::string HttpCacheItem::GetChecksum(const rt::WebRequest& request) {
  for (const char* header : {"ETag", "Last-Modified", "Content-Length"}) {
    if (const auto value = request.GetResponseHeader(header); value && !rt::IsBlank(*value)) return *value;
  }
  return "*";
}

rt::Task<> HttpCacheItem::BeginCacheOperation(rt::CancelToken token) {
  for (int32_t left = std::max(Settings.retryTimes, 1) - 1;; --left) {
    try {
      co_return co_await Download(token);
    } catch (...) {
      if (token.IsCancelled() || left == 0 || IsOffline()) throw;
      LogInfo(fmt::format("cache error: {}, retrying {}...", _url, left));
    }
  }
}

rt::Task<> HttpCacheItem::Download(rt::CancelToken token) {
  token.ThrowIfCancelled();
  rt::FileReplacement next(_filePath);
  // A copy that needs more than the whole pool would be the first to go.
  const auto pool = _pool.Lock();
  const int64_t room = pool ? pool->GetMaxCapacityInMB() * int64_t{1'000'000} : 0;
  const auto request = rt::New<rt::WebRequest>(_url, "GET", rt::New<rt::DownloadFile>(next.GetPath(), room));
  request->SetSilenceTimeout(Settings.timeOut);
  rt::CancelRegistration cancelled = token.Register({request, &rt::WebRequest::Abort});
  co_await request->Send();
  cancelled.Unregister();
  token.ThrowIfCancelled();
  if (request->HasTimedOut()) throw DL::DownloadErrorException(DL::ErrorType::Timeout, request->GetError());
  if (request->GetResult() != rt::WebResult::Success) {
    const bool isStatus = request->GetResult() == rt::WebResult::ProtocolError;
    throw DL::DownloadErrorException(isStatus ? DL::ErrorType::HttpError : DL::ErrorType::NetworkError,
                                     request->GetError());
  }
  if (::ZQV::Impl::DL::IsPageInPlaceOfFile(_filePath, *rt::File::OpenRead(next.GetPath())))
    throw DL::DownloadErrorException(DL::ErrorType::NetworkError, "a web page came in place of the file");
  _checksum = GetChecksum(*request);
  UpdateMetaData();
  next.Commit();
}

StreamingAssetsFileItem::StreamingAssetsFileItem(const rt::Ref<NimboCachePool>& pool, std::string url,
                                                 std::string filePath, rt::TimeSpan expireDuration,
                                                 const std::string& externalChecksum)
    : NimboCacheItem(pool, std::move(url), std::move(filePath)) {
  Restore(expireDuration, externalChecksum);
  if (!FiDi::FileExists(_url)) return;
  const std::string size = GetSizeText();
  if (std::exchange(_checksum, size) != size) DropOutdated();
}

std::string StreamingAssetsFileItem::GetSizeText() const { return fmt::format("{:02X}", FiDi::GetFileSize(_url)); }

rt::Task<> StreamingAssetsFileItem::BeginCacheOperation(rt::CancelToken token) {
  if (!FiDi::FileExists(_url)) throw rt::FileNotFoundException(_url);
  bool isInPackage = false;
  const std::string path = FiDi::NormalizePath(_url, isInPackage);
  if (!isInPackage) throw rt::InvalidOperationException("URL:" + _url + "不是StreamingAssets路径");
  _checksum = GetSizeText();
  UpdateMetaData();
  const auto loader = rt::New<::ZQV::Defaults::FinalStreamingAssetsLoader>(path, _filePath);
  loader->BeginCache(token);
  const rt::Task<> copy = PollUntilDone(loader, token);
  co_await copy.End();
  loader->Dispose();
  co_await copy;
  if (loader->GetException()) std::rethrow_exception(loader->GetException());
}

LocalFileItem::LocalFileItem(const rt::Ref<NimboCachePool>& pool, std::string url, std::string filePath,
                             rt::TimeSpan expireDuration, const std::string& externalChecksum)
    : NimboCacheItem(pool, std::move(url), std::move(filePath)) {
  Restore(expireDuration, externalChecksum);
}

rt::Task<> LocalFileItem::BeginCacheOperation(rt::CancelToken) {
  if (!IsCached()) throw rt::FileNotFoundException(_url);
  co_return;
}

rt::Ref<NimboCacheItem> DefaultCacheItemFactory::Create(const rt::Ref<NimboCachePool>& pool, const std::string& url,
                                                        const std::string& filePath, rt::TimeSpan expireDuration,
                                                        const std::string& externalChecksum) {
  if (rt::StartsWithIgnoringCase(url, "http"))
    return rt::New<HttpCacheItem>(pool, url, filePath, expireDuration, externalChecksum);
  if ((DidavUrezi::IsAndroid() || DidavUrezi::IsHarmony()) && rt::StartsWithIgnoringCase(url, "jar:"))
    return rt::New<StreamingAssetsFileItem>(pool, url, filePath, expireDuration, externalChecksum);
  return rt::New<LocalFileItem>(pool, url, filePath, expireDuration, externalChecksum);
}

RT_CLASS(HttpCacheItem, RT_BASES(NimboCacheItem));
RT_CLASS(StreamingAssetsFileItem, RT_BASES(NimboCacheItem));
RT_CLASS(LocalFileItem, RT_BASES(NimboCacheItem));
RT_CLASS(DefaultCacheItemFactory, RT_BASES(INimboCacheItemFactory));

}  // namespace Kestrum::Nimbo::Caching
