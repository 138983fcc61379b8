#include "services-2d/download/default/HttpDownloader.h"

#include "services-2d/download/default/DownloadDetailBase.h"
#include "services-2d/download/default/DownloadTokens.h"
#include "services/zqv/dl/http/Fetch.h"

namespace Kestrum::DownLoad::Default {

namespace Fetch = ::ZQV::Impl::DL::Fetch;

std::optional<DL::Bytes> HttpDownloader::Get(const std::string& url) {
  try {
    std::optional<DL::Bytes> body = Fetch::Body(url, DL::defaultRequestTimeout);
    if (body) ReportTraffic(static_cast<int>(body->size()));
    return body;
  } catch (...) {
    Fetch::LogWhilePlaying(std::current_exception());
    return {};
  }
}

int64_t HttpDownloader::HeadSize(const std::string& url) {
  try {
    return Fetch::Size(url, DL::defaultRequestTimeout);
  } catch (const rt::Exception&) {
    return -1;
  }
}

rt::Task<std::optional<DL::Bytes>> HttpDownloader::GetAsync(std::string url) {
  auto tokens = rt::New<DownloadTokens>();
  co_return co_await GetAsync(std::move(url), tokens->GetOperatorToken());
}

rt::Task<std::optional<DL::Bytes>> HttpDownloader::GetAsync(std::string url, rt::CancelToken token) {
  try {
    DL::Bytes body = co_await Fetch::BodyAsync(std::move(url), DL::defaultRequestTimeout, token);
    ReportTraffic(static_cast<int>(body.size()));
    co_return body;
  } catch (...) {
    Fetch::LogWhilePlaying(std::current_exception());
  }
  co_return std::nullopt;
}

rt::Task<int64_t> HttpDownloader::HeadSizeAsync(std::string url, rt::CancelToken token) {
  return Fetch::SizeAsync(std::move(url), DL::defaultRequestTimeout, std::move(token));
}

}  // namespace Kestrum::DownLoad::Default
