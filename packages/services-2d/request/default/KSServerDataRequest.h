#pragma once
#include "engine/core/OrderedMap.h"
#include "engine/tasks/CancelToken.h"

namespace Kestrum::Brio {
class KSJsonObject;
}

namespace Kestrum::Net::Default {

// Why a request has failed: the server's own status, or 990 timed out, 999 no usable answer.
struct KSServerRequestFailInfo {
  int32_t status = 0;
  std::string info;
};

// A request to the maker's business servers, which the host app performs and answers by an event of the bus. One of the
// two callbacks is called, once, unless the request is aborted.
class KSServerDataRequest : public rt::Object {
  RT_OBJECT(KSServerDataRequest)
  using Json = rt::Ref<Brio::KSJsonObject>;
  using StringMap = rt::OrderedMap<std::string, std::string>;
  using Headers = std::optional<StringMap>;
  using OnSuccess = rt::Action<const Json&>;  // gets the answer's data
  using OnFail = rt::Action<const KSServerRequestFailInfo&>;

  static constexpr const char* POST = "post";
  static constexpr const char* GET = "get";

  // The parameters are a JSON object or empty; anything else throws. Their entry "gameProductInfo" travels apart.
  static rt::Ref<KSServerDataRequest> Post(const std::string& baseUrl, const std::string& apiUrl,
                                           const std::string& json, OnSuccess onSuccess, OnFail onFail = {},
                                           const Headers& headers = {}, float timeout = 10);
  static rt::Ref<KSServerDataRequest> Post(const std::string& baseUrl, const std::string& apiUrl, const StringMap& form,
                                           OnSuccess onSuccess, OnFail onFail = {}, const Headers& headers = {},
                                           float timeout = 10);
  static rt::Ref<KSServerDataRequest> Get(const std::string& baseUrl, const std::string& apiUrl,
                                          const std::string& json, OnSuccess onSuccess, OnFail onFail = {},
                                          const Headers& headers = {}, float timeout = 10);
  // Returns the address that is set for the newer requests.
  static const std::string& GetPhpServerBaseUrl(bool beta);
  // Takes several answers at once: a JSON object of them by the keys of their requests.
  static void HandleMessageCallback(const std::string& text);

  bool IsDone() const { return _isDone; }
  void Abort();

 private:
  template <class T, class... A>
  friend rt::Ref<T> rt::New(A&&...);
  KSServerDataRequest(const std::string& baseUrl, const std::string& apiUrl, OnSuccess onSuccess, OnFail onFail);

  static void OnAnswer(const std::optional<std::string>& text);
  void SendRequest(const std::string& json, const Headers& headers, const std::string& method, float timeout);
  void Evaluate(const Json& answer);
  void Fail(int status, const std::string& info);

  const std::string _url;
  const std::string _requestKey;
  const rt::Ref<rt::CancelSource> _timeOut = rt::New<rt::CancelSource>();
  bool _isDone = false;
  OnSuccess _onSuccess;
  OnFail _onFail;
};

}  // namespace Kestrum::Net::Default
