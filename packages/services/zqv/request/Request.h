#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "engine/core/Describe.h"
#include "engine/core/OrderedMap.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"
#include "foundation/union/natives/RouteArguments.h"
#include "services/zqv/IYieldableAndAwaitable.h"

namespace Kestrum::Brio {
class KSJsonObject;
class KSJsonOptions;
}  // namespace Kestrum::Brio

namespace ZQV {

// Asks web servers, the maker's business server through the host app, and the host app itself.
//
//   auto page = co_await Request::HttpGet(url, {{"id", id}});
//   auto list = co_await Request::KSServerGetAsync(url, token, {{"age", "5"}}, {}, 15);
//   if (!list->GetException()) Read(list->GetResult());
//   Request::Route("util/showToast", {{"toastStr", "hi"}});
//
// A request that fails says so in its response; only wrong arguments throw.
class Request {
 public:
  using KSJsonObject = ::Kestrum::Brio::KSJsonObject;
  using RouteArguments = ::Kestrum::Zaziv::Natives::RouteArguments;
  using StringMap = rt::OrderedMap<std::string, std::string>;

  enum class BodyType : int32_t { Json = 0, FormUrlEncode = 1, Raw = 2, Binary = 3 };
  RT_NESTED_ENUM(BodyType, Json, FormUrlEncode, Raw, Binary)

  struct RequestBody {
    BodyType Type = BodyType::Json;
    // A text, a StringMap or bytes, as the type wants it. For JSON any other value is written as such.
    rt::Box Content;

    static RequestBody JsonString(std::string json) { return {BodyType::Json, std::move(json)}; }
    // Written down at once: later changes to the data are not sent.
    static RequestBody Json(const rt::Box& data, const rt::Ref<::Kestrum::Brio::KSJsonOptions>& options = nullptr);
    static RequestBody FormUrlEncode(StringMap map) { return {BodyType::FormUrlEncode, std::move(map)}; }
    static RequestBody Raw(std::string text) { return {BodyType::Raw, std::move(text)}; }
    static RequestBody Binary(std::vector<uint8_t> bytes) { return {BodyType::Binary, std::move(bytes)}; }
  };

  // An answer that is still to come. Code is the HTTP status; 997 cancelled or timed out, 998 no answer, 999 given up
  // by the caller. The business server's: 0 for success, else its own status, 990 timed out, 991 cancelled.
  template <class T>
  class IResponse : public virtual IYieldableAndAwaitable {
   public:
    RT_TEMPLATE_RECORD(IResponse, RT_BASES(IYieldableAndAwaitable))
    virtual int GetCode() const = 0;
    virtual std::string GetCodeString() const = 0;
    virtual T GetResult() const = 0;
    // Returns the error with which the request failed, or null after a success.
    virtual std::exception_ptr GetException() const = 0;
    // Ends it at once for its listeners; the exchange itself goes on unheard.
    virtual void Cancel() = 0;
  };
  using TextResponse = rt::Ref<IResponse<std::string>>;
  using JsonResponse = rt::Ref<IResponse<rt::Ref<KSJsonObject>>>;

  // Has the host app ask the business server. Wrong arguments throw, or fail the task.
  class IKSServerRequestManager : public rt::Interface {
   public:
    using Body = std::optional<RequestBody>;
    // How many attempts there may be, each with the time-out of its own.
    static constexpr int DEFAULT_RETRY_TIMES = 3;

    RT_INTERFACE(IKSServerRequestManager)
    virtual JsonResponse Post(const std::string& url, const StringMap& queryString, const Body& requestBody,
                              const StringMap& header, float timeout, int retryTimes = DEFAULT_RETRY_TIMES,
                              const StringMap& gameProductInfo = {}) = 0;
    virtual JsonResponse Get(const std::string& url, const StringMap& queryString, const StringMap& header,
                             float timeout, int retryTimes = DEFAULT_RETRY_TIMES) = 0;
    // The parameters are a text or any value that becomes JSON.
    virtual JsonResponse Get1(const std::string& url, const rt::Box& getParams, const StringMap& header, float timeout,
                              int retryTimes = DEFAULT_RETRY_TIMES) = 0;
    virtual rt::Task<JsonResponse> PostAsync(std::string url, StringMap queryString, Body requestBody, StringMap header,
                                             float timeout, rt::CancelToken token, int retryTimes = DEFAULT_RETRY_TIMES,
                                             StringMap gameProductInfo = {}) = 0;
    virtual rt::Task<JsonResponse> GetAsync(std::string url, StringMap queryString, StringMap header, float timeout,
                                            rt::CancelToken token, int retryTimes = DEFAULT_RETRY_TIMES) = 0;
    virtual rt::Task<JsonResponse> Get1Async(std::string url, rt::Box getParams, StringMap header, float timeout,
                                             rt::CancelToken token, int retryTimes = DEFAULT_RETRY_TIMES) = 0;
  };

  // All but the routes give none where the service cannot start.
  static TextResponse HttpGet(const std::string& url, const StringMap& queryString = {}, const StringMap& header = {},
                              float timeout = 10);
  static TextResponse HttpPost(const std::string& url, const StringMap& queryString = {},
                               const std::optional<RequestBody>& requestBody = {}, const StringMap& header = {},
                               float timeout = 10);
  // A token that can be cancelled stands in place of the time-out.
  static rt::Task<TextResponse> HttpGetAsync(const std::string& url, rt::CancelToken token,
                                             const StringMap& queryString = {}, const StringMap& header = {},
                                             float timeout = 10);
  static rt::Task<TextResponse> HttpPostAsync(const std::string& url, rt::CancelToken token,
                                              const StringMap& queryString = {},
                                              const std::optional<RequestBody>& requestBody = {},
                                              const StringMap& header = {}, float timeout = 10);

  // A GET's parameters travel beside the address; a POST's are appended to it, and its body must be JSON.
  static JsonResponse KSServerGet(const std::string& url, const StringMap& queryString = {},
                                  const StringMap& header = {}, float timeout = 10);
  static JsonResponse KSServerGet1(const std::string& url, const rt::Box& getParams = {}, const StringMap& header = {},
                                   float timeout = 10);
  static JsonResponse KSServerPost(const std::string& url, const StringMap& queryString = {},
                                   const std::optional<RequestBody>& requestBody = {}, const StringMap& header = {},
                                   float timeout = 10);
  static rt::Task<JsonResponse> KSServerGetAsync(const std::string& url, rt::CancelToken token,
                                                 const StringMap& queryString = {}, const StringMap& header = {},
                                                 float timeout = 10);
  static rt::Task<JsonResponse> KSServerPostAsync(const std::string& url, rt::CancelToken token,
                                                  const StringMap& queryString = {},
                                                  const std::optional<RequestBody>& requestBody = {},
                                                  const StringMap& header = {}, float timeout = 10);
  static rt::Task<JsonResponse> KSServerPostAsync(const std::string& url, const StringMap& gameProductInfo,
                                                  rt::CancelToken token, const StringMap& queryString = {},
                                                  const std::optional<RequestBody>& requestBody = {},
                                                  const StringMap& header = {}, float timeout = 10);

  // Routes of the host app, "kestrum://module/action", the scheme may be left out. They wait for the answer. True for a
  // success; the typed forms then also want a value that reads as their type.
  static void Route(const std::string& url, const RouteArguments& args = {});
  static bool Route(const std::string& url, std::optional<std::string>& data, const RouteArguments& args = {});
  static bool Route(const std::string& url, bool& data, const RouteArguments& args = {});
  static bool Route(const std::string& url, int32_t& data, const RouteArguments& args = {});
  static bool Route(const std::string& url, int64_t& data, const RouteArguments& args = {});
  // An answer that is no JSON is given as a text.
  static bool Route(const std::string& url, rt::Ref<KSJsonObject>& data, const RouteArguments& args = {});
  struct ProtocolAnswer {
    bool success = false;
    rt::Ref<KSJsonObject> data;
  };
  static ProtocolAnswer OpenProtocol(const std::string& url, const RouteArguments& args = {});

  static void TrySetKSServerRequestManager(rt::Ref<IKSServerRequestManager> manager);
  static bool CheckInit();
  static void ClearEverything();
};

}  // namespace ZQV
