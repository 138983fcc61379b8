#include "services/zqv/dl/internal/HttpDownloader.h"

#include "foundation/core3d/CoreToken.h"
#include "services/zqv/dl/common/DownloadCallbacks.h"
#include "services/zqv/dl/http/Fetch.h"

namespace ZQV::Impl::DL {

std::optional<HttpDownloader::Bytes> HttpDownloader::Get(const std::string& url) {
  try {
    std::optional<Bytes> body = Fetch::Body(url, ::ZQV::DL::defaultRequestTimeout);
    if (body) ReportTraffic(static_cast<int>(body->size()));
    return body;
  } catch (...) {
    Fetch::LogWhilePlaying(std::current_exception());
    return {};
  }
}

int64_t HttpDownloader::HeadSize(const std::string& url) {
  int64_t size = -1;
  rt::Guarded([&] { size = Fetch::Size(url, ::ZQV::DL::defaultRequestTimeout); });
  return size;
}

rt::Task<std::optional<HttpDownloader::Bytes>> HttpDownloader::GetAsync(std::string url, rt::CancelToken token) {
  token.ThrowIfCancelled();
  auto source = ::Kestrum::Zaziv::Core3D::CoreToken::Create({token});
  std::optional<Bytes> body;
  try {
    body = co_await Fetch::BodyAsync(url, ::ZQV::DL::defaultRequestTimeout, source->GetToken());
    ReportTraffic(static_cast<int>(body->size()));
  } catch (...) {
    Fetch::LogWhilePlaying(std::current_exception());
  }
  source->Dispose();
  co_return body;
}

rt::Task<int64_t> HttpDownloader::HeadSizeAsync(std::string url, rt::CancelToken token) {
  auto source = rt::CancelSource::Linked({token});
  source->CancelAfter(::ZQV::DL::defaultRequestTimeout);
  int64_t size = 0;
  try {
    size = co_await Fetch::SizeAsync(url, ::ZQV::DL::defaultRequestTimeout, source->GetToken());
  } catch (...) {
    rt::LogException(std::current_exception());
  }
  source->Dispose();
  co_return size;
}

}  // namespace ZQV::Impl::DL
