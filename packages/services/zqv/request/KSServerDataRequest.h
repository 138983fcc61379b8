#pragma once
#include "engine/core/Box.h"
#include "engine/core/OrderedMap.h"
#include "engine/tasks/CancelToken.h"

namespace Kestrum::Brio {
class KSJsonObject;
}

namespace Kestrum::Nimbo::Product {

// Why a request has failed: the server's own status, or 990 timed out, 991 cancelled, 999 no usable answer.
struct KSServerRequestFailInfo {
  int32_t status = 0;
  std::string info;
  std::string statusString;  // the server's result code as it was sent, if there was one
};

struct KSServerRequestOptions {
  rt::OrderedMap<std::string, std::string> headers;
  std::string productInfo;  // of a POST
  float timeout = 10;       // seconds, for each attempt
  rt::CancelToken token;
  int retryTimes = 3;  // attempts in all, one at least
};

// A request to the maker's business servers, which the host app performs. One of the two callbacks is called, once.
//
//   KSServerDataRequest::Get(KSServerDataRequest::GetMainstayBaseUrl("games"), "list", {}, {this, &Shop::OnList});
class KSServerDataRequest : public rt::Object {
  RT_OBJECT(KSServerDataRequest)
 public:
  using Json = rt::Ref<Brio::KSJsonObject>;
  using StringMap = rt::OrderedMap<std::string, std::string>;
  using OnSuccess = rt::Action<const Json&>;  // gets the answer's data, none without
  using OnFail = rt::Action<const KSServerRequestFailInfo&>;
  using Options = KSServerRequestOptions;

  // The body and the parameters: a text as it is, none, or any value that becomes JSON. A token that is cancelled
  // already throws.
  static rt::Ref<KSServerDataRequest> Post(const std::string& baseUrl, const std::string& apiUrl, const rt::Box& body,
                                           OnSuccess onSuccess, OnFail onFailed = {}, const Options& options = {});
  static rt::Ref<KSServerDataRequest> Get(const std::string& baseUrl, const std::string& apiUrl, const rt::Box& params,
                                          OnSuccess onSuccess, OnFail onFailed = {}, const Options& options = {});
  bool IsDone() const { return isDone; }

  // Which servers content comes from: 0 those for tests, 1 and 2 the real ones. It is remembered.
  static int GetServerMode();
  static void SetServerMode(int value);

  // These are the servers' addresses. A build for others sets them before start-up.
  static inline std::string MainstayDomain = "kestrum.example";
  static inline std::string PhpServerUrl = "https://web.kestrum.example/";
  static inline std::string PhpServerBetaUrl = "https://beta.web.kestrum.example/";

  // The same in every mode.
  static std::string GetMainstayBaseUrl(const std::string& subDomain, int mode, bool endWithSlash = true);
  static std::string GetMainstayBaseUrl(const std::string& subDomain);
  static const std::string& GetPhpServerBaseUrl(bool beta) { return beta ? PhpServerBetaUrl : PhpServerUrl; }
  static std::string CombineUrl(const std::string& a, const std::string& b);
  static std::string StitchQueryString(const std::string& url, const StringMap& map);

  // Cancels what is under way.
  static void ClearEverything();

 private:
  template <class T, class... A>
  friend rt::Ref<T> rt::New(A&&...);
  KSServerDataRequest(OnSuccess onSuccess, OnFail onFailed, const Options& options);

  static void Initialize();
  static void OnServerData(const std::string& payload);
  static void CheckTimeouts();

  void SendRequest(const std::string& url, bool isGet, const rt::Box& body, const Options& options);
  void Attempt();
  void Evaluate(const std::string& key, const Json& response);
  void Retry(int status, const std::string& info, const std::string& statusString = "");
  void Succeed(const Json& data);
  void Fail(int status, const std::string& info, const std::string& statusString = "");
  void OnCancelled();
  void CancelAndRelease();
  void Release();

  const float timeoutSeconds;
  std::string url;
  std::vector<std::string> requestKeys;  // of all attempts: a slow server may still answer an earlier one
  int retryTimes;
  bool isDone = false;
  bool isGet = false;
  StringMap reqData;
  OnSuccess onSuccess;
  OnFail onFail;
  const rt::Ref<rt::CancelSource> opTokenSrc;
  const rt::CancelToken opToken;
  rt::Ref<rt::CancelSource> timeoutTokenSrc;
  rt::CancelToken timeoutToken;
  rt::CancelRegistration cancelReg;
  bool resourcesReleased = false;
};

}  // namespace Kestrum::Nimbo::Product
