#include "services/zqv/request/KSServerDataRequest.h"

#include <algorithm>

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/core/text/Format.h"
#include "engine/core/text/Number.h"
#include "engine/device/Application.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Threads.h"
#include "engine/text/Guid.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/core3d/natives/NativeCallbackInterface.h"
#include "foundation/ksjson/KSJson.h"
#include "foundation/union/HostJson.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/request/HttpRequestManager.h"
#include "services/zqv/save/Save.h"
#include "services/zqv/sys/Sys.h"

namespace Kestrum::Nimbo::Product {

RT_CLASS(KSServerDataRequest);

using Brio::KSJson;
using Zaziv::Core3D::CoreToken;

namespace {
constexpr const char* SERVER_URL_INDEX_KEY = "serverUrlIndex";
constexpr const char* CALLBACK_NAME = "SERVER_DATA_EXCHANGE_CALLBACK";
constexpr const char* kCancelled = "请求被取消";
constexpr const char* kTimedOut = "请求超时";
constexpr double kSweepSeconds = 3;

bool _initialized = false;
int _serverMode = 0;
rt::Ref<rt::CancelSource> _sweeps;
rt::Ref<::ZQV::Save::IRegion> _region;
rt::Ref<::ZQV::ILogger> _logger;
std::vector<rt::Ref<KSServerDataRequest>> _inFlight;

void LogInfo(const std::string& text) {
  if (_logger) _logger->Info(Zaziv::HideSecrets(text));
}
void LogError(const std::string& text) {
  if (_logger) _logger->Error(Zaziv::HideSecrets(text));
}

rt::Task<> SweepRegularly(rt::Action<> sweep, rt::CancelToken end) {
  for (;; rt::Guarded(sweep)) co_await rt::Delay(kSweepSeconds, rt::Clock::Unscaled, end);
}

std::string BodyText(const rt::Box& body) {
  if (body.IsEmpty()) return "";
  const std::string* text = body.TryGet<std::string>();
  return text ? *text : KSJson::Serialize(body);
}

// The member as text; none when it is missing.
std::optional<std::string> Find(const rt::Ref<Brio::KSJsonDictionary>& members, const char* name) {
  auto found = members->find(name);
  if (found == members->end() || !found->second) return std::nullopt;
  return found->second->AsString().value_or("");
}
}  // namespace

void KSServerDataRequest::Initialize() {
  if (_initialized) return;
  _logger = ::ZQV::Log::GetLogger("KSServerDataRequest", ::ZQV::LogLevel::Info);
  auto regions = ::ZQV::Save::GetRegions();
  _region = regions ? regions->Get(".nimbo", ".nimbo") : nullptr;
  if (_region && _region->Has(SERVER_URL_INDEX_KEY)) {
    _serverMode = std::clamp(_region->GetValue<int>(SERVER_URL_INDEX_KEY), 0, 2);
  } else {
    auto info = ::ZQV::Sys::GetInfo();
    _serverMode = info && info->IsDebugBuild() ? 0 : 1;
    if (_region) _region->SetValue(SERVER_URL_INDEX_KEY, _serverMode);
  }
  _sweeps = rt::New<rt::CancelSource>();
  if (!rt::Application::Get().isEditor) SweepRegularly(&CheckTimeouts, _sweeps->GetToken()).Forget();
  Zaziv::Core3D::NativeCallbackInterface::SetNativeHandler(CALLBACK_NAME, &OnServerData);
  _initialized = true;
}

int KSServerDataRequest::GetServerMode() {
  Initialize();
  return _serverMode;
}
void KSServerDataRequest::SetServerMode(int value) {
  Initialize();
  _serverMode = std::clamp(value, 0, 2);
  if (_region) _region->SetValue(SERVER_URL_INDEX_KEY, _serverMode);
}

std::string KSServerDataRequest::GetMainstayBaseUrl(const std::string& subDomain, int, bool endWithSlash) {
  return "https://" + subDomain + "." + MainstayDomain + (endWithSlash ? "/" : "");
}
std::string KSServerDataRequest::GetMainstayBaseUrl(const std::string& subDomain) {
  return GetMainstayBaseUrl(subDomain, GetServerMode());
}

std::string KSServerDataRequest::CombineUrl(const std::string& a, const std::string& b) {
  return a + (a.ends_with('/') ? "" : "/") + b.substr(b.starts_with('/') ? 1 : 0);
}
std::string KSServerDataRequest::StitchQueryString(const std::string& url, const StringMap& map) {
  return ::ZQV::HttpRequestManager::QueryStringCombine(url, map);
}

rt::Ref<KSServerDataRequest> KSServerDataRequest::Post(const std::string& baseUrl, const std::string& apiUrl,
                                                       const rt::Box& body, OnSuccess onSuccess, OnFail onFailed,
                                                       const Options& options) {
  options.token.ThrowIfCancelled();
  auto request = rt::New<KSServerDataRequest>(std::move(onSuccess), std::move(onFailed), options);
  request->SendRequest(CombineUrl(baseUrl, apiUrl), false, body, options);
  return request;
}
rt::Ref<KSServerDataRequest> KSServerDataRequest::Get(const std::string& baseUrl, const std::string& apiUrl,
                                                      const rt::Box& params, OnSuccess onSuccess, OnFail onFailed,
                                                      const Options& options) {
  options.token.ThrowIfCancelled();
  auto request = rt::New<KSServerDataRequest>(std::move(onSuccess), std::move(onFailed), options);
  request->SendRequest(CombineUrl(baseUrl, apiUrl), true, params, options);
  return request;
}

KSServerDataRequest::KSServerDataRequest(OnSuccess onSuccess, OnFail onFailed, const Options& options)
    : timeoutSeconds(std::max(options.timeout, 0.0f)),
      retryTimes(options.retryTimes),
      onSuccess(std::move(onSuccess)),
      onFail(std::move(onFailed)),
      opTokenSrc(CoreToken::Create({options.token})),
      opToken(opTokenSrc->GetToken()) {
  Initialize();
}

void KSServerDataRequest::SendRequest(const std::string& url, bool isGet, const rt::Box& body, const Options& options) {
  this->url = url;
  this->isGet = isGet;
  reqData = {{"url", url},
             {"headers", KSJson::Serialize(options.headers)},
             {"callback_obj", "NativePluginEventHandler"},
             {"callback_method", CALLBACK_NAME},
             {"callback_key", ""},
             {isGet ? "get_params" : "post_params", BodyText(body)}};
  if (!options.productInfo.empty() && !isGet) reqData["gameProductInfo"] = options.productInfo;
  cancelReg = opToken.Register({rt::WeakRef(this), &KSServerDataRequest::OnCancelled});
  Attempt();
}

void KSServerDataRequest::Attempt() {
  if (isDone) return;
  if (retryTimes > 0) --retryTimes;
  reqData["callback_key"] = requestKeys.emplace_back(rt::Guid::New().ToText());
  if (timeoutTokenSrc) timeoutTokenSrc->Dispose();
  timeoutTokenSrc = CoreToken::Create({opToken});
  timeoutToken = timeoutTokenSrc->GetToken();
  timeoutTokenSrc->CancelAfter(timeoutSeconds);

  // The host may answer before the call returns.
  if (std::ranges::find(_inFlight, rt::Ref(this)) == _inFlight.end()) _inFlight.push_back(this);
  std::optional<std::string> answer;
  const char* route = isGet ? "kestrum://base/getRequest" : "kestrum://base/postRequest";
  if (!::ZQV::Request::Route(route, answer, ::ZQV::Request::RouteArguments(reqData))) Fail(999, "应用层访问错误！");
}

void KSServerDataRequest::OnServerData(const std::string& payload) {
  if (_logger) _logger->TryLog(::ZQV::LogLevel::Info, [&]() -> rt::Box { return Zaziv::HideSecrets(payload); });
  Json answers;
  try {
    answers = KSJson::Deserialize(payload);
    while (answers && !answers->IsDictionary() && answers->GetRaw().Is<std::string>())
      answers = KSJson::Deserialize(answers->GetRaw().Get<std::string>());
  } catch (...) {
    if (_logger) _logger->Exception(std::current_exception());
    return;
  }
  if (!answers || !answers->IsDictionary()) return LogError("服务端返回的数据不是JSON对象");
  for (const auto& [key, response] : *answers->AsDictionary()) {
    auto found = std::ranges::find_if(
        _inFlight, [&](const auto& request) { return std::ranges::count(request->requestKeys, key) > 0; });
    if (found == _inFlight.end()) continue;
    rt::Ref<KSServerDataRequest> request = *found;
    request->Evaluate(key, response);
  }
}

void KSServerDataRequest::Evaluate(const std::string& key, const Json& response) {
  if (opToken.IsCancelled()) return Fail(991, kCancelled);
  // What is no object says as little as an empty one.
  auto members = response ? response->AsDictionary() : nullptr;
  if (!members) members = rt::New<Brio::KSJsonDictionary>();
  std::optional<std::string> resultCode = Find(members, "resultCode"), resultMessage = Find(members, "resultMessage");
  std::optional<std::string> status = Find(members, "status");
  const bool hasResult = resultCode && resultMessage;
  const int code = rt::TryParse<int>(hasResult ? *resultCode : status.value_or("")).value_or(hasResult ? 400 : 0);
  if (code == (hasResult ? 0 : 1)) {
    LogInfo("请求成功：" + url);
    auto data = members->find("data");
    return Succeed(data == members->end() ? nullptr : data->second);
  }
  // While a later attempt is under way, the failure of an earlier one says little.
  if (key != requestKeys.back()) return;
  if (hasResult && code == 400) return Fail(code, *resultMessage, *resultCode);
  if (hasResult) return Retry(code, *resultMessage, *resultCode);
  if (!status) {
    LogInfo(rt::Format("无法解析服务端返回的数据，url:{0}, response: {1}", url, KSJson::Serialize(response)));
    return Fail(999, "无法获取状态及信息");
  }
  std::optional<std::string> info = Find(members, "message");
  if (!info) info = Find(members, "info");
  Retry(code, info.value_or("无法获取状态及信息"));
}

void KSServerDataRequest::Retry(int status, const std::string& info, const std::string& statusString) {
  LogError(rt::Format("status: {0}\ninfo: {1}\nurl: {2}", status, info, url));
  if (isDone) return;
  if (opToken.IsCancelled()) return Fail(991, kCancelled);
  if (retryTimes <= 0) return Fail(status, info, statusString);
  LogInfo(rt::Format("正在重新请求：{0},剩余重试次数：{1}", url, retryTimes - 1));
  Attempt();
}

// Attempts that have lasted too long, the latest first.
void KSServerDataRequest::CheckTimeouts() {
  const std::vector<rt::Ref<KSServerDataRequest>> requests = _inFlight;
  for (auto request = requests.rbegin(); request != requests.rend(); ++request) {
    if (!(*request)->isDone && (*request)->timeoutToken.IsCancelled()) (*request)->Retry(990, kTimedOut);
  }
}

void KSServerDataRequest::Succeed(const Json& data) {
  if (!isDone) {
    isDone = true;
    rt::Guarded([&] {
      if (onSuccess) onSuccess(data);
    });
  }
  Release();
}

void KSServerDataRequest::Fail(int status, const std::string& info, const std::string& statusString) {
  if (!isDone) {
    isDone = true;
    const bool isCancelled = opToken.IsCancelled();
    LogError(rt::Format("status: {0}\ninfo: {1}\nurl: {2}\ncancelled:{3}", status, info, url, isCancelled));
    rt::Guarded([&] {
      if (status != 991 && !isCancelled) {
        Analytics::GetQastel()->Record(
            "NIMBO_KSSVR_REQ_ERR", {{"url", url}, {"info", info}, {"statusString", statusString}, {"status", status}});
      }
      if (onFail) onFail({status, info, statusString});
    });
  }
  Release();
}

void KSServerDataRequest::OnCancelled() {
  // Whoever cancels may be on another thread.
  if (!rt::IsMainThread()) return rt::PostToMainThread({this, &KSServerDataRequest::OnCancelled});
  Fail(991, kCancelled);
}

void KSServerDataRequest::CancelAndRelease() {
  rt::Guarded([&] {
    if (!isDone && !opToken.IsCancelled()) opTokenSrc->Cancel();
  });
  Fail(991, kCancelled);
}

void KSServerDataRequest::Release() {
  if (std::exchange(resourcesReleased, true)) return;
  rt::Ref<KSServerDataRequest> self = this;  // the list may be all that keeps it
  std::erase(_inFlight, self);
  onSuccess = nullptr;
  onFail = nullptr;
  cancelReg.Unregister();
  if (timeoutTokenSrc) timeoutTokenSrc->Dispose();
  timeoutTokenSrc = nullptr;
  opTokenSrc->Dispose();
  reqData.clear();
}

void KSServerDataRequest::ClearEverything() {
  for (const auto& request : std::vector(_inFlight)) request->CancelAndRelease();
  std::exchange(_inFlight, {});
  if (const auto sweeps = std::exchange(_sweeps, nullptr)) sweeps->Cancel();
  _initialized = false;
  if (_region) _region->Dispose();
  _region = nullptr;
  _logger = nullptr;
}

static const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  // The region is dropped without being written.
  _region = nullptr;
  KSServerDataRequest::ClearEverything();
  _serverMode = 0;
});

}  // namespace Kestrum::Nimbo::Product
