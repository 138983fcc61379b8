#pragma once
#include "services/zqv/request/Request.h"

namespace ZQV {

// Requests that the app makes itself. Responses are completed on the main thread.
class HttpRequestManager {
 public:
  using StringMap = Request::StringMap;
  using Body = std::optional<Request::RequestBody>;

  static Request::TextResponse Get(const std::string& url, const StringMap& queryString, const StringMap& header,
                                   float timeout);
  static Request::TextResponse Post(const std::string& url, const StringMap& queryString, const Body& requestBody,
                                    const StringMap& header, float timeout);
  static rt::Task<Request::TextResponse> GetAsync(std::string url, StringMap queryString, StringMap header,
                                                  float timeout, rt::CancelToken token);
  static rt::Task<Request::TextResponse> PostAsync(std::string url, StringMap queryString, Body requestBody,
                                                   StringMap header, float timeout, rt::CancelToken token);

  // The address with the entries as further parameters. No key or value can add or change another one.
  static std::string QueryStringCombine(std::string url, const StringMap& queryString);
};

}  // namespace ZQV
