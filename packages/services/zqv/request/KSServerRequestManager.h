#pragma once
#include "services/zqv/request/Request.h"

namespace ZQV::Impl::Request {

// What the host app says when a request to the business server has failed.
class KSServerRequestException : public rt::Exception {
 public:
  using Exception::Exception;
  std::string_view GetTypeName() const override { return "KSServerRequestException"; }
};

// An address of the business server, cut behind its last "/".
struct ServerAddress {
  // Throws a FormatException for one that cannot be cut so.
  explicit ServerAddress(const std::string& url);

  std::string baseUrl;
  std::string apiUrl;
};

// Returns the text of a body for the business server, empty without one. Throws for a body that is no JSON text.
std::string GetJsonText(const std::optional<::ZQV::Request::RequestBody>& requestBody);

class KSServerRequestManager : public rt::Object, public ::ZQV::Request::IKSServerRequestManager {
  RT_OBJECT(KSServerRequestManager)
  using JsonResponse = ::ZQV::Request::JsonResponse;
  using StringMap = ::ZQV::Request::StringMap;

  JsonResponse Post(const std::string& url, const StringMap& queryString, const Body& requestBody,
                    const StringMap& header, float timeout, int retryTimes, const StringMap& gameProductInfo) override;
  JsonResponse Get(const std::string& url, const StringMap& queryString, const StringMap& header, float timeout,
                   int retryTimes) override;
  JsonResponse Get1(const std::string& url, const rt::Box& getParams, const StringMap& header, float timeout,
                    int retryTimes) override;
  rt::Task<JsonResponse> PostAsync(std::string url, StringMap queryString, Body requestBody, StringMap header,
                                   float timeout, rt::CancelToken token, int retryTimes,
                                   StringMap gameProductInfo) override;
  rt::Task<JsonResponse> GetAsync(std::string url, StringMap queryString, StringMap header, float timeout,
                                  rt::CancelToken token, int retryTimes) override;
  rt::Task<JsonResponse> Get1Async(std::string url, rt::Box getParams, StringMap header, float timeout,
                                   rt::CancelToken token, int retryTimes) override;
};

}  // namespace ZQV::Impl::Request
