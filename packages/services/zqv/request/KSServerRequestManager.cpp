#include "services/zqv/request/KSServerRequestManager.h"

#include "foundation/ksjson/KSJson.h"
#include "services/zqv/ModuleSteps.h"
#include "services/zqv/request/HttpRequestManager.h"
#include "services/zqv/request/KSServerDataRequest.h"
#include "services/zqv/request/Response.h"

namespace ZQV::Impl::Request {

using ::Kestrum::Brio::KSJson;
using ::Kestrum::Brio::KSJsonObject;
using ::Kestrum::Nimbo::Product::KSServerDataRequest;
using ::Kestrum::Nimbo::Product::KSServerRequestFailInfo;

namespace {

using JsonResponse = ::ZQV::Request::JsonResponse;
using StringMap = ::ZQV::Request::StringMap;
using Body = ::ZQV::Request::IKSServerRequestManager::Body;
using Options = KSServerDataRequest::Options;
using Pending = ::ZQV::Response<rt::Ref<KSJsonObject>>;

void CheckUrl(const std::string& url) {
  if (url.empty()) throw rt::ArgumentNullException("url");
}

Options MakeOptions(const StringMap& header, float timeout, rt::CancelToken token, int retryTimes) {
  return {
      .headers = header, .timeout = timeout, .token = std::move(token), .retryTimes = std::clamp(retryTimes, 0, 255)};
}

KSServerDataRequest::OnSuccess Succeed(const rt::Ref<Pending>& response) {
  return [response](const rt::Ref<KSJsonObject>& data) { response->SetResult(rt::New<KSJsonObject>(data), 0); };
}
KSServerDataRequest::OnFail Fail(const rt::Ref<Pending>& response) {
  return [response](const KSServerRequestFailInfo& failure) {
    response->SetResult(std::make_exception_ptr(KSServerRequestException(failure.info)), failure.status,
                        failure.statusString);
  };
}

JsonResponse StartGet(const std::string& url, const rt::Box& getParams, const Options& options) {
  CheckUrl(url);
  ServerAddress address(url);
  auto response = rt::New<Pending>();
  KSServerDataRequest::Get(address.baseUrl, address.apiUrl, getParams, Succeed(response), Fail(response), options);
  return response;
}

JsonResponse StartPost(const std::string& url, const StringMap& queryString, const Body& requestBody, Options options,
                       const StringMap& gameProductInfo) {
  CheckUrl(url);
  options.token.ThrowIfCancelled();
  ServerAddress address(HttpRequestManager::QueryStringCombine(url, queryString));
  std::string json = GetJsonText(requestBody);
  if (!gameProductInfo.empty()) options.productInfo = KSJson::Serialize(gameProductInfo);
  auto response = rt::New<Pending>();
  KSServerDataRequest::Post(address.baseUrl, address.apiUrl, json, Succeed(response), Fail(response), options);
  return response;
}

rt::Box ToParams(const StringMap& queryString) { return queryString.empty() ? rt::Box() : rt::Box(queryString); }

}  // namespace

ServerAddress::ServerAddress(const std::string& url) {
  size_t slash = url.rfind('/');
  if (slash == std::string::npos || slash == 0) throw rt::FormatException("url格式不正确");
  baseUrl = url.substr(0, slash + 1);
  apiUrl = url.substr(slash + 1);
}

std::string GetJsonText(const Body& requestBody) {
  if (!requestBody) return "";
  if (requestBody->Type != ::ZQV::Request::BodyType::Json) throw rt::FormatException("RequestBody必须为Json内容");
  auto text = requestBody->Content.TryGet<std::string>();
  if (!text) throw rt::InvalidCastException("The body of a business-server request must be a JSON text");
  return *text;
}

class KSServerRequestManager : public rt::Object, public ::ZQV::Request::IKSServerRequestManager {
  RT_LOCAL_OBJECT(KSServerRequestManager, ::ZQV::Request::IKSServerRequestManager)
  JsonResponse Post(const std::string& url, const StringMap& queryString, const Body& requestBody,
                    const StringMap& header, float timeout, int retryTimes, const StringMap& gameProductInfo) override {
    return StartPost(url, queryString, requestBody, MakeOptions(header, timeout, {}, retryTimes), gameProductInfo);
  }
  JsonResponse Get(const std::string& url, const StringMap& queryString, const StringMap& header, float timeout,
                   int retryTimes) override {
    return Get1(url, ToParams(queryString), header, timeout, retryTimes);
  }
  JsonResponse Get1(const std::string& url, const rt::Box& getParams, const StringMap& header, float timeout,
                    int retryTimes) override {
    return StartGet(url, getParams, MakeOptions(header, timeout, {}, retryTimes));
  }
  rt::Task<JsonResponse> PostAsync(std::string url, StringMap queryString, Body requestBody, StringMap header,
                                   float timeout, rt::CancelToken token, int retryTimes,
                                   StringMap gameProductInfo) override {
    Options options = MakeOptions(header, timeout, token, retryTimes);
    JsonResponse response = StartPost(url, queryString, requestBody, std::move(options), gameProductInfo);
    co_await response;
    co_return response;
  }
  rt::Task<JsonResponse> GetAsync(std::string url, StringMap queryString, StringMap header, float timeout,
                                  rt::CancelToken token, int retryTimes) override {
    return Get1Async(std::move(url), ToParams(queryString), std::move(header), timeout, std::move(token), retryTimes);
  }
  rt::Task<JsonResponse> Get1Async(std::string url, rt::Box getParams, StringMap header, float timeout,
                                   rt::CancelToken token, int retryTimes) override {
    JsonResponse response = StartGet(url, getParams, MakeOptions(header, timeout, token, retryTimes));
    co_await response;
    co_return response;
  }
};

struct Bootstrapper {
  static void Execute() { ::ZQV::Request::TrySetKSServerRequestManager(rt::New<KSServerRequestManager>()); }
};
static const ModuleSteps steps("Request", Bootstrapper::Execute, ::ZQV::Request::ClearEverything);

}  // namespace ZQV::Impl::Request
