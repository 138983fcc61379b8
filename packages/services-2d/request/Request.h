#pragma once
#include "services-2d/util/IYieldableAndAwaitable.h"
#include "services/zqv/request/Request.h"

namespace Kestrum::Net {

// The requests of the 2D games: to web servers, and to the maker's business server through the host app.
//
//   auto response = co_await Request::KSServerGetAsync(url, Request::StringMap{{"id", id}});
//   if (!response->GetException()) Read(response->GetResult());
//
// A request that fails says so in its response; only wrong arguments throw. There are no retries. All give none where
// the service cannot start.
class Request {
 public:
  using KSJsonObject = ::Kestrum::Brio::KSJsonObject;
  using StringMap = ::ZQV::Request::StringMap;
  using BodyType = ::ZQV::Request::BodyType;
  using RequestBody = ::ZQV::Request::RequestBody;
  using ProtocolAnswer = ::ZQV::Request::ProtocolAnswer;
  using Map = std::optional<StringMap>;
  using Body = std::optional<RequestBody>;

  // An answer that is still to come. Code is the HTTP status; 997 timed out, 998 no answer, 999 a body that could not
  // be built. The business server's: 0 for success, else its own status, 990 timed out, 999 no usable answer.
  template <class T>
  using IResponse = ::ZQV::Request::IResponse<T>;
  using TextResponse = ::ZQV::Request::TextResponse;
  using JsonResponse = ::ZQV::Request::JsonResponse;

  // Makes requests that are answered with an R. The awaitable forms end with the response, and wrong arguments fail
  // their task.
  template <class R>
  class IRequestManager : public rt::Interface {
   public:
    RT_TEMPLATE_RECORD(IRequestManager)
    virtual R Post(const std::string& url, const Map& queryString, const Body& requestBody, const Map& header,
                   float timeout) = 0;
    virtual R Get(const std::string& url, const Map& queryString, const Map& header, float timeout) = 0;
    virtual rt::Task<R> PostAsync(std::string url, Map queryString, Body requestBody, Map header, float timeout) {
      R response = Post(url, queryString, requestBody, header, timeout);
      co_await response;
      co_return response;
    }
    virtual rt::Task<R> GetAsync(std::string url, Map queryString, Map header, float timeout) {
      R response = Get(url, queryString, header, timeout);
      co_await response;
      co_return response;
    }
  };
  using IHttpRequestManager = IRequestManager<TextResponse>;
  using IKSServerRequestManager = IRequestManager<JsonResponse>;

  class IOpenProtocolRequestManager : public rt::Interface {
   public:
    RT_INTERFACE(IOpenProtocolRequestManager)
    virtual ProtocolAnswer Invoke(const std::string& protocol, const rt::Box& keyValueObject) = 0;
  };

  static TextResponse HttpGet(const std::string& url, const Map& queryString = {}, const Map& header = {},
                              float timeout = 10);
  static TextResponse HttpPost(const std::string& url, const Map& queryString = {}, const Body& requestBody = {},
                               const Map& header = {}, float timeout = 10);
  static rt::Task<TextResponse> HttpGetAsync(const std::string& url, const Map& queryString = {},
                                             const Map& header = {}, float timeout = 10);
  static rt::Task<TextResponse> HttpPostAsync(const std::string& url, const Map& queryString = {},
                                              const Body& requestBody = {}, const Map& header = {}, float timeout = 10);

  // A GET's parameters travel beside the address; a POST's are appended to it, and its body must be JSON.
  static JsonResponse KSServerGet(const std::string& url, const Map& queryString = {}, const Map& header = {},
                                  float timeout = 10);
  static JsonResponse KSServerPost(const std::string& url, const Map& queryString = {}, const Body& requestBody = {},
                                   const Map& header = {}, float timeout = 10);
  static rt::Task<JsonResponse> KSServerGetAsync(const std::string& url, const Map& queryString = {},
                                                 const Map& header = {}, float timeout = 10);
  static rt::Task<JsonResponse> KSServerPostAsync(const std::string& url, const Map& queryString = {},
                                                  const Body& requestBody = {}, const Map& header = {},
                                                  float timeout = 10);

  // Throws a NullReferenceException unless somebody has installed a manager for it.
  static ProtocolAnswer OpenProtocol(const std::string& protocol, const rt::Box& keyValueObject = {});

  // Each replaces the manager that is installed. The service's start replaces the first two.
  static void SetInstance(rt::Ref<IHttpRequestManager> manager);
  static void SetInstance(rt::Ref<IKSServerRequestManager> manager);
  static void SetInstance(rt::Ref<IOpenProtocolRequestManager> manager);
};

}  // namespace Kestrum::Net
