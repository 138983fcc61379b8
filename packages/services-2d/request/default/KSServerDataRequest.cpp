/*
 * Sends a request through the host app and pairs the later answer with it by a key. SendRequest
 * enters the request in the pending list, on the event bus and with a timer before it calls the
 * host. Answers come singly through OnAnswer or in batches through HandleMessageCallback, and both
 * hand them to Evaluate. Success, failure and timeout leave through Abort, which undoes the three
 * entries, so a later answer with the same key finds nothing.
 */
#include "services-2d/request/default/KSServerDataRequest.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Number.h"
#include "engine/core/text/Text.h"
#include "engine/text/Guid.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/HostJson.h"
#include "services-2d/event-listener/CustomEventListener.h"
#include "services-2d/host-bridge/OpenProtocol.h"
#include "services-2d/log/LogManager.h"
#include "services/zqv/request/KSServerDataRequest.h"

namespace Kestrum::Net::Default {

RT_CLASS(KSServerDataRequest);

using Brio::KSJson;
using Modules::EventListener::CustomEventListener;
using Zaziv::HideSecrets;
using Json = KSServerDataRequest::Json;
using Members = rt::Ref<Brio::KSJsonDictionary>;
using NewerRequest = Nimbo::Product::KSServerDataRequest;

namespace {

constexpr const char* kGroup = "KSServerDataRequest";
constexpr const char* kUnreadable = "无法获取状态及信息";

// The requests that wait for their answers, by their keys.
rt::OrderedMap<std::string, rt::Ref<KSServerDataRequest>> _requestingList;
// Abort erases the entry, so the loop takes the first one until none is left instead of holding an
// iterator across the call. Neither callback is called.
const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  while (!_requestingList.empty()) rt::Ref(_requestingList.begin()->second)->Abort();
});

rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger<KSServerDataRequest>(); }

rt::Ref<KSServerDataRequest> FindPending(const std::string& key) {
  auto found = _requestingList.find(key);
  return found == _requestingList.end() ? nullptr : found->second;
}

// Returns null, with a warning, for what is no JSON object.
Json ReadObject(const std::string& text) {
  try {
    if (Json value = KSJson::Deserialize(text); value && value->IsDictionary()) return value;
  } catch (const rt::Exception&) {
    // Its message may quote the text, secrets and all.
  }
  Logger()->Warn("The answer is no JSON object: " + HideSecrets(text));
  return nullptr;
}

std::string TextOf(const Json& value) {
  if (!value) return "";
  return value->IsList() ? KSJson::Serialize(value) : value->AsString().value_or("");
}

// Tells a missing member from a null one: the first gives nullopt, the second empty text, which
// Evaluate accepts as present.
std::optional<std::string> Find(const Members& members, const char* name) {
  auto found = members->find(name);
  return found == members->end() ? std::nullopt : std::optional(TextOf(found->second));
}

struct Parameters {
  std::string text;
  std::string productInfo = "{}";
};

// Without gameProductInfo the JSON goes on unchanged. With it, the other members are rebuilt as
// strings: {"n":1,"gameProductInfo":"p"} gives the text {"n":"1"} and the product info p.
Parameters SplitProductInfo(const std::string& json) {
  if (rt::IsBlank(json)) return {"{}"};
  Json value = KSJson::Deserialize(json);
  if (!value || !value->IsDictionary()) throw rt::FormatException("The parameters of a request must be a JSON object");
  Members members = value->AsDictionary();
  std::optional<std::string> productInfo = Find(members, "gameProductInfo");
  if (!productInfo) return {json};
  KSServerDataRequest::StringMap rest;
  for (const auto& [name, member] : *members) {
    if (name != "gameProductInfo") rest[name] = TextOf(member);
  }
  return {KSJson::Serialize(rest), *productInfo};
}

}  // namespace

KSServerDataRequest::KSServerDataRequest(const std::string& baseUrl, const std::string& apiUrl, OnSuccess onSuccess,
                                         OnFail onFail)
    : _url(NewerRequest::CombineUrl(baseUrl, apiUrl)),
      _requestKey(rt::Guid::New().ToText()),
      _onSuccess(std::move(onSuccess)),
      _onFail(std::move(onFail)) {}

rt::Ref<KSServerDataRequest> KSServerDataRequest::Post(const std::string& baseUrl, const std::string& apiUrl,
                                                       const std::string& json, OnSuccess onSuccess, OnFail onFail,
                                                       const Headers& headers, float timeout) {
  // This reference keeps the request alive during SendRequest, as an answer that comes within the
  // host call already takes it off the list. The callbacks may thus have run before the caller
  // gets the request.
  auto request = rt::New<KSServerDataRequest>(baseUrl, apiUrl, std::move(onSuccess), std::move(onFail));
  request->SendRequest(json, headers, POST, timeout);
  return request;
}

rt::Ref<KSServerDataRequest> KSServerDataRequest::Post(const std::string& baseUrl, const std::string& apiUrl,
                                                       const StringMap& form, OnSuccess onSuccess, OnFail onFail,
                                                       const Headers& headers, float timeout) {
  return Post(baseUrl, apiUrl, KSJson::Serialize(form), std::move(onSuccess), std::move(onFail), headers, timeout);
}

rt::Ref<KSServerDataRequest> KSServerDataRequest::Get(const std::string& baseUrl, const std::string& apiUrl,
                                                      const std::string& json, OnSuccess onSuccess, OnFail onFail,
                                                      const Headers& headers, float timeout) {
  auto request = rt::New<KSServerDataRequest>(baseUrl, apiUrl, std::move(onSuccess), std::move(onFail));
  request->SendRequest(json, headers, GET, timeout);
  return request;
}

const std::string& KSServerDataRequest::GetPhpServerBaseUrl(bool beta) {
  return NewerRequest::GetPhpServerBaseUrl(beta);
}

void KSServerDataRequest::SendRequest(const std::string& json, const Headers& headers, const std::string& method,
                                      float timeout) {
  // Comes first because it throws on bad parameters, while there is nothing yet to undo.
  const Parameters parameters = SplitProductInfo(json);
  rt::OrderedMap<std::string, rt::Box> arguments{{"url", _url},
                                                 {"gameProductInfo", parameters.productInfo},
                                                 {"headers", headers ? KSJson::Serialize(*headers) : rt::Box()},
                                                 {method + "_params", parameters.text},
                                                 {"callback_obj", std::string("NativePluginEventHandler")},
                                                 {"callbackType", std::string(kGroup)},
                                                 {"callbackName", _requestKey}};
  // The host may answer before the call returns.
  _requestingList[_requestKey] = this;
  CustomEventListener::AddEventListener(kGroup, _requestKey, &OnAnswer);
  // The lambda does not own the request: the list entry keeps it alive until Abort, which disposes
  // of the timer too.
  _timeOut->GetToken().Register([this] { Fail(990, "请求超时"); });
  _timeOut->CancelAfter(std::max(timeout, 0.0f));

  bool isSent = false;
  rt::Guarded([&] { isSent = Modules::Native::OpenProtocol::Invoke("base/" + method + "Request", arguments).success; });
  // A host that has answered within the call may still report no success; the test of _isDone
  // keeps such a request from failing after its outcome.
  if (isSent)
    Logger()->Debug("请求ks服务器：" + HideSecrets(_url) + "发送内容: ***");
  else if (!_isDone)
    Fail(999, "应用层访问错误！");
}

// The message is an envelope: action holds the request's key and params the answer as JSON text,
// hence the second parse. An envelope that cannot be read names no request, so the one concerned
// waits for its timeout, while unreadable params fail it at once.
void KSServerDataRequest::OnAnswer(const std::optional<std::string>& text) {
  Logger()->Debug(HideSecrets(text.value_or("")));
  Json message = ReadObject(text.value_or(""));
  if (!message) return;
  auto request = FindPending(Find(message->AsDictionary(), "action").value_or(""));
  std::optional<std::string> params = Find(message->AsDictionary(), "params");
  if (!request || !params) return;
  if (Json answer = ReadObject(*params))
    request->Evaluate(answer);
  else
    request->Fail(999, kUnreadable);
}

void KSServerDataRequest::HandleMessageCallback(const std::string& text) {
  Json answers = ReadObject(text);
  if (!answers) return;
  // The answers are objects here, not text. One of another kind is skipped, and its request goes
  // on waiting.
  for (const auto& [key, answer] : *answers->AsDictionary()) {
    auto request = FindPending(key);
    if (request && answer && answer->IsDictionary()) request->Evaluate(answer);
  }
}

void KSServerDataRequest::Evaluate(const Json& answer) {
  struct Form {
    const char* status;
    const char* message;
    int success;
  };
  Members members = answer->AsDictionary();
  // The first form with both its members decides, even if it says failure and the other would say
  // success. With resultCode "0" and status 5 the request succeeds, since resultCode is looked at
  // first.
  for (const Form& form : {Form{"resultCode", "resultMessage", 0}, Form{"status", "message", 1}}) {
    std::optional<std::string> statusText = Find(members, form.status), message = Find(members, form.message);
    if (!statusText || !message) continue;
    // A status that is no number, such as "E1", counts as 400.
    int status = rt::TryParse<int>(*statusText).value_or(400);
    auto data = members->find("data");
    // A success status without data is a failure that keeps its status, such as 1.
    if (status != form.success || data == members->end()) return Fail(status, *message);
    Logger()->Debug("请求成功：" + HideSecrets(_url));
    // Abort clears the callbacks, so the one to call is copied first. It runs last, when the
    // request is already done and off the list.
    OnSuccess onSuccess = _onSuccess;
    _isDone = true;
    Abort();
    if (onSuccess) rt::Guarded([&] { onSuccess(data->second); });
    return;
  }
  Logger()->Debug(
      HideSecrets(rt::Format("无法解析服务端返回的数据，url:{0}, response: {1}", _url, answer->ToString())));
  Fail(999, kUnreadable);
}

void KSServerDataRequest::Fail(int status, const std::string& info) {
  Logger()->Info(HideSecrets(rt::Format("status: {0}\ninfo: {1}\nurl: {2}", status, info, _url)));
  // On a timeout the list may hold the last reference, so Abort can end this object; what follows
  // it uses only the local copy and the arguments.
  OnFail onFail = _onFail;
  _isDone = true;
  Abort();
  if (onFail) rt::Guarded([&] { onFail({status, info}); });
}

// Called from outside, it leaves _isDone as it was and calls neither callback.
void KSServerDataRequest::Abort() {
  rt::Ref<KSServerDataRequest> self(this);  // the list may be all that keeps it
  _requestingList.erase(_requestKey);
  CustomEventListener::RemoveEventListener(kGroup, _requestKey, &OnAnswer);
  _timeOut->Dispose();
  _onSuccess = nullptr;
  _onFail = nullptr;
}

}  // namespace Kestrum::Net::Default
