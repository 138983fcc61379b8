#include "services/zqv/dl/internal/HttpDownloader.h"

#include "engine/core/text/Number.h"
#include "engine/device/Application.h"
#include "engine/net/HttpClient.h"
#include "engine/net/WebRequest.h"
#include "foundation/core3d/CoreToken.h"

namespace ZQV::Impl::DL {

namespace {

constexpr double kLongest = 100;

void LogWhilePlaying(const std::exception_ptr& error) {
  if (rt::Application::Get().isPlaying) rt::LogException(error);
}

void ReportTraffic(size_t count) {
  if (auto statistics = ::ZQV::DL::GetStatistics()) statistics->GetOnDataTraffic().Raise(static_cast<int>(count));
}

// Ends with the request, which the token ends.
rt::Task<> Send(rt::Ref<rt::WebRequest> request, rt::CancelToken token) {
  token.ThrowIfCancelled();
  rt::CancelRegistration cancelled = token.Register({request, &rt::WebRequest::Abort});
  co_await request->Send();
  cancelled.Unregister();
  token.ThrowIfCancelled();
  if (request->GetResult() != rt::WebResult::Success && request->GetResult() != rt::WebResult::ProtocolError)
    throw rt::HttpRequestException(request->GetError());
}

}  // namespace

std::optional<HttpDownloader::Bytes> HttpDownloader::Get(const std::string& url) {
  try {
    auto response = rt::HttpClient().Send({.url = url, .silenceTimeout = ::ZQV::DL::defaultRequestTimeout});
    if (response->GetStatus() != 200) return {};
    if (response->GetLength() < 0) throw rt::NotSupportedException("The answer does not state its length: " + url);
    Bytes body = response->ReadToEnd();
    ReportTraffic(body.size());
    return body;
  } catch (...) {
    LogWhilePlaying(std::current_exception());
    return {};
  }
}

int64_t HttpDownloader::HeadSize(const std::string& url) {
  try {
    auto response =
        rt::HttpClient().Send({.url = url, .method = "HEAD", .silenceTimeout = ::ZQV::DL::defaultRequestTimeout});
    return response->GetStatus() == 200 ? response->GetLength() : -1;
  } catch (...) {
    rt::LogException(std::current_exception());
    return -1;
  }
}

rt::Task<std::optional<HttpDownloader::Bytes>> HttpDownloader::GetAsync(std::string url, rt::CancelToken token) {
  token.ThrowIfCancelled();
  auto source = ::Kestrum::Zaziv::Core3D::CoreToken::Create({token});
  try {
    auto request = rt::WebRequest::Get(url);
    request->SetTimeout(kLongest);
    request->SetSilenceTimeout(::ZQV::DL::defaultRequestTimeout);
    co_await Send(request, source->GetToken());
    if (request->GetResult() != rt::WebResult::Success) throw rt::HttpRequestException(request->GetError());
    Bytes body = rt::Cast<rt::DownloadBuffer>(request->GetHandler())->TakeBytes();
    ReportTraffic(body.size());
    source->Dispose();
    co_return body;
  } catch (...) {
    LogWhilePlaying(std::current_exception());
  }
  source->Dispose();
  co_return std::nullopt;
}

rt::Task<int64_t> HttpDownloader::HeadSizeAsync(std::string url, rt::CancelToken token) {
  auto source = rt::CancelSource::Linked({token});
  source->CancelAfter(::ZQV::DL::defaultRequestTimeout);
  int64_t size = 0;
  try {
    auto request = rt::WebRequest::Head(url);
    request->SetSilenceTimeout(::ZQV::DL::defaultRequestTimeout);
    co_await Send(request, source->GetToken());
    if (request->GetResult() == rt::WebResult::Success)
      size = rt::TryParse<int64_t>(request->GetResponseHeader("Content-Length").value_or("")).value_or(0);
  } catch (...) {
    rt::LogException(std::current_exception());
  }
  source->Dispose();
  co_return size;
}

}  // namespace ZQV::Impl::DL
