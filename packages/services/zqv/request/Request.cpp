/*
 * Passes requests on to three places: HttpRequestManager for web servers, the manager that was set
 * for the business server, and RoutingProtocol for the routes of the host app. The HTTP and
 * business server calls go through CheckInit first and return nullptr where it says no; the routes
 * skip it. The number and JSON routes build on the text route and then read its text. The flag and
 * the manager are shared by the whole process, and the business server calls use the manager right
 * after CheckInit, so it must have been set by then.
 */
#include "services/zqv/request/Request.h"

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Number.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/ksjson/KSJsonException.h"
#include "foundation/union/natives/RoutingProtocol.h"
#include "services/zqv/InitUtil.h"
#include "services/zqv/request/HttpRequestManager.h"

namespace ZQV {

RT_CLASS(Request::IKSServerRequestManager);

using ::Kestrum::Brio::KSJson;
using ::Kestrum::Zaziv::Natives::RoutingProtocol;

namespace {

bool _initialized = false;
// Null until TrySetKSServerRequestManager is given one, and null again after ClearEverything.
rt::Ref<Request::IKSServerRequestManager> _serverRequestManager;

// Fetches the answer as text and then parses it. Data is written on every path: a failed route, a
// missing text and an unreadable one all give 0, so only the return value tells them from an
// answered 0. The text "5000000000" is read as int64_t, but as int32_t it gives false and 0.
template <class T>
bool RouteNumber(const std::string& url, T& data, const Request::RouteArguments& args) {
  std::optional<std::string> text;
  auto number = Request::Route(url, text, args) && text ? rt::TryParse<T>(*text) : std::nullopt;
  data = number.value_or(0);
  return number.has_value();
}

}  // namespace

Request::RequestBody Request::RequestBody::Json(const rt::Box& data,
                                                const rt::Ref<::Kestrum::Brio::KSJsonOptions>& options) {
  return JsonString(KSJson::Serialize(data, options));
}

Request::TextResponse Request::HttpGet(const std::string& url, const StringMap& queryString, const StringMap& header,
                                       float timeout) {
  return CheckInit() ? HttpRequestManager::Get(url, queryString, header, timeout) : nullptr;
}
Request::TextResponse Request::HttpPost(const std::string& url, const StringMap& queryString,
                                        const std::optional<RequestBody>& requestBody, const StringMap& header,
                                        float timeout) {
  return CheckInit() ? HttpRequestManager::Post(url, queryString, requestBody, header, timeout) : nullptr;
}
rt::Task<Request::TextResponse> Request::HttpGetAsync(const std::string& url, rt::CancelToken token,
                                                      const StringMap& queryString, const StringMap& header,
                                                      float timeout) {
  return CheckInit() ? HttpRequestManager::GetAsync(url, queryString, header, timeout, std::move(token)) : nullptr;
}
rt::Task<Request::TextResponse> Request::HttpPostAsync(const std::string& url, rt::CancelToken token,
                                                       const StringMap& queryString,
                                                       const std::optional<RequestBody>& requestBody,
                                                       const StringMap& header, float timeout) {
  if (!CheckInit()) return nullptr;
  return HttpRequestManager::PostAsync(url, queryString, requestBody, header, timeout, std::move(token));
}

// No retry count is passed here, so the interface's default of three attempts holds and the
// time-out limits one attempt, not the whole request.
Request::JsonResponse Request::KSServerGet(const std::string& url, const StringMap& queryString,
                                           const StringMap& header, float timeout) {
  return CheckInit() ? _serverRequestManager->Get(url, queryString, header, timeout) : nullptr;
}
Request::JsonResponse Request::KSServerGet1(const std::string& url, const rt::Box& getParams, const StringMap& header,
                                            float timeout) {
  return CheckInit() ? _serverRequestManager->Get1(url, getParams, header, timeout) : nullptr;
}
Request::JsonResponse Request::KSServerPost(const std::string& url, const StringMap& queryString,
                                            const std::optional<RequestBody>& requestBody, const StringMap& header,
                                            float timeout) {
  return CheckInit() ? _serverRequestManager->Post(url, queryString, requestBody, header, timeout) : nullptr;
}
rt::Task<Request::JsonResponse> Request::KSServerGetAsync(const std::string& url, rt::CancelToken token,
                                                          const StringMap& queryString, const StringMap& header,
                                                          float timeout) {
  return CheckInit() ? _serverRequestManager->GetAsync(url, queryString, header, timeout, std::move(token)) : nullptr;
}
rt::Task<Request::JsonResponse> Request::KSServerPostAsync(const std::string& url, rt::CancelToken token,
                                                           const StringMap& queryString,
                                                           const std::optional<RequestBody>& requestBody,
                                                           const StringMap& header, float timeout) {
  if (!CheckInit()) return nullptr;
  return _serverRequestManager->PostAsync(url, queryString, requestBody, header, timeout, std::move(token));
}
rt::Task<Request::JsonResponse> Request::KSServerPostAsync(const std::string& url, const StringMap& gameProductInfo,
                                                           rt::CancelToken token, const StringMap& queryString,
                                                           const std::optional<RequestBody>& requestBody,
                                                           const StringMap& header, float timeout) {
  if (!CheckInit()) return nullptr;
  // The product info is the manager's last parameter, so the default retry count has to be written
  // out to reach it.
  return _serverRequestManager->PostAsync(url, queryString, requestBody, header, timeout, std::move(token),
                                          IKSServerRequestManager::DEFAULT_RETRY_TIMES, gameProductInfo);
}

// The caller learns neither the answer nor whether the route succeeded; use a form with data for
// that.
void Request::Route(const std::string& url, const RouteArguments& args) { RoutingProtocol::Invoke(url, args); }
bool Request::Route(const std::string& url, std::optional<std::string>& data, const RouteArguments& args) {
  return RoutingProtocol::Route(url, data, args);
}
// RoutingProtocol reads the flag itself; only the numbers go through RouteNumber.
bool Request::Route(const std::string& url, bool& data, const RouteArguments& args) {
  return RoutingProtocol::Route(url, data, args);
}
bool Request::Route(const std::string& url, int32_t& data, const RouteArguments& args) {
  return RouteNumber(url, data, args);
}
bool Request::Route(const std::string& url, int64_t& data, const RouteArguments& args) {
  return RouteNumber(url, data, args);
}

// True says only that the route succeeded, so callers must still test the object. The answer
// {"x":[1]} gives that object, "ok" gives an object that holds the text, and an empty answer gives
// true with null.
bool Request::Route(const std::string& url, rt::Ref<KSJsonObject>& data, const RouteArguments& args) {
  // Cleared first, so that an object from an earlier call does not outlive a failure or an empty
  // answer.
  data = nullptr;
  std::optional<std::string> text;
  if (!Route(url, text, args)) return false;
  if (!text || text->empty()) return true;
  try {
    data = KSJson::Deserialize(*text);
  } catch (const ::Kestrum::Brio::KSJsonDeserializeException&) {
    // Without the data: it may be the child's id.
    rt::LogWarning("路由：" + url + ", 返回的data数据不是标准的json字符串，为了兼容性将其转为字符串.");
    // Only a text that cannot be parsed ends up here; any other exception goes on to the caller.
    data = rt::New<KSJsonObject>(*text);
  }
  return true;
}

// The type of answer.data picks the JSON form of Route, so its rules for empty and unreadable
// answers hold here too.
Request::ProtocolAnswer Request::OpenProtocol(const std::string& url, const RouteArguments& args) {
  ProtocolAnswer answer;
  answer.success = Route(url, answer.data, args);
  return answer;
}

void Request::TrySetKSServerRequestManager(rt::Ref<IKSServerRequestManager> manager) {
  InitUtil::SetIfAbsent(_serverRequestManager, std::move(manager));
}

// The manager is looked for only when InitUtil::CheckInit returns true. The result is the flag
// alone, and since nothing else here sets it to true, that helper has to do so.
bool Request::CheckInit() {
  if (InitUtil::CheckInit(_initialized, "Request"))
    InitUtil::CheckNull(_serverRequestManager, "Request", "_serverRequestManager");
  return _initialized;
}

// Afterwards the service counts as not started, and a manager must be set anew before the business
// server can be asked.
void Request::ClearEverything() {
  _initialized = false;
  _serverRequestManager = nullptr;
}

// Its constructor registers the reset without a call from anyone. It stands below the two statics
// that it clears, so it is made after them and destroyed before them.
static const rt::StateReset reset(rt::Until::ProcessEnds, &Request::ClearEverything);

}  // namespace ZQV
