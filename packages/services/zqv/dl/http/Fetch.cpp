/*
 * Sends web requests either by blocking the calling thread, as Body and Size do, or as tasks, as
 * BodyAsync and SizeAsync do. Both ways end in ThrowIfUnanswered, which makes a time-out a
 * cancellation and a missing answer an HttpRequestException. An error status is an answer too, and
 * each caller deals with it in its own way.
 */
#include "services/zqv/dl/http/Fetch.h"

#include "engine/core/text/Number.h"
#include "engine/device/Application.h"
#include "engine/net/HttpRequestException.h"

namespace ZQV::Impl::DL::Fetch {

namespace {

constexpr double kLongest = 100;

void ThrowIfUnanswered(const rt::WebRequest& request) {
  if (request.HasTimedOut()) throw rt::OperationCanceledException(request.GetError());
  if (request.GetResult() != rt::WebResult::Success && request.GetResult() != rt::WebResult::ProtocolError)
    throw rt::HttpRequestException(request.GetError());
}

// Sleeps until the answer is there. Returns its length, -1 when that is not stated, and none for a status other than
// 200.
std::optional<int64_t> SendAndSleep(rt::WebRequest& request, double silence) {
  request.SetSilenceTimeout(silence);
  request.Send()->SleepUntilDone();
  ThrowIfUnanswered(request);
  if (request.GetResponseCode() != 200) return {};
  return rt::TryParse<int64_t>(request.GetResponseHeader("Content-Length").value_or("")).value_or(-1);
}

}  // namespace

rt::Task<> Send(rt::Ref<rt::WebRequest> request, double silence, rt::CancelToken token) {
  token.ThrowIfCancelled();
  request->SetSilenceTimeout(silence);
  request->Send();
  rt::CancelRegistration cancelled = token.Register({request, &rt::WebRequest::Abort});
  co_await request;
  cancelled.Unregister();
  // An abort through the token also leaves the request without success, so the token is checked
  // first and the caller sees a cancellation, not a network error.
  token.ThrowIfCancelled();
  ThrowIfUnanswered(*request);
}

// Returns none for a status other than 200.
std::optional<std::vector<uint8_t>> Body(const std::string& url, double silence) {
  auto request = rt::WebRequest::Get(url);
  auto length = SendAndSleep(*request, silence);
  if (!length) return {};
  if (*length < 0) throw rt::NotSupportedException("The answer does not state its length: " + url);
  return rt::Cast<rt::DownloadBuffer>(request->GetHandler())->TakeBytes();
}

// Returns -1 both for a status other than 200 and for a length that is not stated.
int64_t Size(const std::string& url, double silence) {
  return SendAndSleep(*rt::WebRequest::Head(url), silence).value_or(-1);
}

rt::Task<std::vector<uint8_t>> BodyAsync(std::string url, double silence, rt::CancelToken token) {
  auto request = rt::WebRequest::Get(url);
  // Limits the request in addition to the silence limit that Send sets.
  request->SetTimeout(kLongest);
  co_await Send(request, silence, token);
  if (request->GetResult() != rt::WebResult::Success) throw rt::HttpRequestException(request->GetError());
  co_return rt::Cast<rt::DownloadBuffer>(request->GetHandler())->TakeBytes();
}

// Returns 0, not -1 as Size does, when the server refuses or states no length.
rt::Task<int64_t> SizeAsync(std::string url, double silence, rt::CancelToken token) {
  auto request = rt::WebRequest::Head(url);
  co_await Send(request, silence, token);
  if (request->GetResult() != rt::WebResult::Success) co_return 0;
  co_return rt::TryParse<int64_t>(request->GetResponseHeader("Content-Length").value_or("")).value_or(0);
}

void LogWhilePlaying(const std::exception_ptr& error) {
  if (rt::Application::Get().isPlaying) rt::LogException(error);
}

}  // namespace ZQV::Impl::DL::Fetch
