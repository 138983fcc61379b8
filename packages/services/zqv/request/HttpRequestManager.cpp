#include "services/zqv/request/HttpRequestManager.h"

#include "engine/core/text/Text.h"
#include "engine/net/HttpRequestException.h"
#include "engine/net/WebRequest.h"
#include "foundation/ksjson/KSJson.h"
#include "services/zqv/request/Response.h"

namespace ZQV {

using Text = Response<std::string>;

namespace {

constexpr int kCancelled = 997, kNoAnswer = 998, kGivenUp = 999;
constexpr double kLongest = 100;

struct Content {
  std::string mediaType;
  std::vector<uint8_t> bytes;
};

Content ToContent(std::string mediaType, const std::string& text) {
  return {std::move(mediaType), std::vector<uint8_t>(text.begin(), text.end())};
}

template <class T>
const T& ContentAs(const Request::RequestBody& body) {
  if (auto content = body.Content.TryGet<T>()) return *content;
  throw rt::InvalidCastException("The content does not fit a request body of type " + rt::EnumName(body.Type));
}

std::string ToForm(const Request::StringMap& map) {
  std::string form;
  for (auto& [name, value] : map) {
    if (!form.empty()) form += '&';
    form += rt::EscapeUrl(name) + "=" + rt::EscapeUrl(value);
  }
  return form;
}

Content BuildContent(const Request::RequestBody& body) {
  switch (body.Type) {
    case Request::BodyType::Json: {
      auto text = body.Content.TryGet<std::string>();
      return ToContent("application/json", text ? *text : ::Kestrum::Brio::KSJson::Serialize(body.Content));
    }
    case Request::BodyType::FormUrlEncode:
      return ToContent("application/x-www-form-urlencoded", ToForm(ContentAs<Request::StringMap>(body)));
    case Request::BodyType::Raw:
      return ToContent("text/plain", ContentAs<std::string>(body));
    case Request::BodyType::Binary:
      return {"", ContentAs<std::vector<uint8_t>>(body)};
  }
  throw rt::InvalidOperationException("Unknown type of request body");
}

rt::Ref<rt::WebRequest> Prepare(rt::Ref<rt::WebRequest> request, const Request::StringMap& header, double timeout) {
  for (auto& [name, value] : header) request->SetHeader(name, value);
  request->SetTimeout(std::max(timeout, 0.001));
  request->SetSilenceTimeout(std::max(timeout, kLongest));
  return request;
}

// Only web addresses: an engine request would read files as well.
std::string CheckedUrl(const std::string& url, const Request::StringMap& queryString) {
  std::string lower = rt::ToLower(url.substr(0, 8));
  size_t scheme = lower.starts_with("http://") ? 7 : lower == "https://" ? 8 : 0;
  if (scheme == 0 || url.size() == scheme || url[scheme] == '/') throw rt::FormatException("Invalid URI: " + url);
  return HttpRequestManager::QueryStringCombine(url, queryString);
}

rt::Ref<rt::WebRequest> MakeGet(const std::string& url, const Request::StringMap& queryString,
                                const Request::StringMap& header, double timeout) {
  return Prepare(rt::WebRequest::Get(CheckedUrl(url, queryString)), header, timeout);
}

// None, and the response has failed, when the body cannot be built.
rt::Ref<rt::WebRequest> MakePost(const std::string& url, const Request::StringMap& queryString,
                                 const HttpRequestManager::Body& body, const Request::StringMap& header, double timeout,
                                 const rt::Ref<Text>& response) {
  std::string address = CheckedUrl(url, queryString);
  Content content;
  try {
    if (body) content = BuildContent(*body);
  } catch (...) {
    response->SetResult(std::current_exception(), kGivenUp);
    return nullptr;
  }
  auto request = rt::WebRequest::Post(address, std::move(content.bytes), std::move(content.mediaType));
  return Prepare(std::move(request), header, timeout);
}

void Fail(const rt::Ref<Text>& response, const std::string& message, int code) {
  response->SetResult(std::make_exception_ptr(rt::HttpRequestException(message)), code);
}

rt::Task<Request::TextResponse> GetResponse(rt::Ref<Text> response, rt::Ref<rt::WebRequest> request,
                                            rt::CancelToken token) {
  rt::CancelRegistration cancelled = token.Register([request] { request->Abort(); });
  co_await request;
  cancelled.Unregister();
  if (token.IsCancelled()) {
    Fail(response, rt::OperationCanceledException().GetMessage(), kCancelled);
  } else if (request->GetResult() == rt::WebResult::Success) {
    response->SetResult(request->GetText(), request->GetResponseCode());
  } else if (request->GetResult() == rt::WebResult::ProtocolError) {
    Fail(response, request->GetText(), request->GetResponseCode());
  } else {
    Fail(response, request->GetError(), request->HasTimedOut() ? kCancelled : kNoAnswer);
  }
  co_return response;
}

}  // namespace

Request::TextResponse HttpRequestManager::Get(const std::string& url, const StringMap& queryString,
                                              const StringMap& header, float timeout) {
  auto response = rt::New<Text>();
  GetResponse(response, MakeGet(url, queryString, header, timeout)->Send(), {}).Forget();
  return response;
}

Request::TextResponse HttpRequestManager::Post(const std::string& url, const StringMap& queryString,
                                               const Body& requestBody, const StringMap& header, float timeout) {
  auto response = rt::New<Text>();
  auto request = MakePost(url, queryString, requestBody, header, timeout, response);
  if (request) GetResponse(response, request->Send(), {}).Forget();
  return response;
}

rt::Task<Request::TextResponse> HttpRequestManager::GetAsync(std::string url, StringMap queryString, StringMap header,
                                                             float timeout, rt::CancelToken token) {
  token.ThrowIfCancelled();
  auto request = MakeGet(url, queryString, header, token.CanBeCancelled() ? kLongest : timeout);
  co_return co_await GetResponse(rt::New<Text>(token), request->Send(), token);
}

rt::Task<Request::TextResponse> HttpRequestManager::PostAsync(std::string url, StringMap queryString, Body requestBody,
                                                              StringMap header, float timeout, rt::CancelToken token) {
  token.ThrowIfCancelled();
  auto response = rt::New<Text>(token);
  double longest = token.CanBeCancelled() ? kLongest : timeout;
  auto request = MakePost(url, queryString, requestBody, header, longest, response);
  if (!request) co_return response;
  co_return co_await GetResponse(response, request->Send(), token);
}

std::string HttpRequestManager::QueryStringCombine(std::string url, const StringMap& queryString) {
  // Harmless in a parameter, and left as servers have always seen them.
  static constexpr std::string_view kKept = "/:@!$'()*,[]";
  char separator = url.find('?') == std::string::npos ? '?' : '&';
  for (auto& [key, value] : queryString) {
    url += separator + rt::EscapeUrl(key, kKept) + "=" + rt::EscapeUrl(value, kKept);
    separator = '&';
  }
  return url;
}

}  // namespace ZQV
