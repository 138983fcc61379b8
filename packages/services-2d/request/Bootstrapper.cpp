#include "services-2d/request/Bootstrapper.h"

#include "foundation/ksjson/KSJson.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "services-2d/request/Request.h"
#include "services-2d/request/default/KSServerDataRequest.h"
#include "services/zqv/request/HttpRequestManager.h"
#include "services/zqv/request/KSServerRequestManager.h"
#include "services/zqv/request/Response.h"

namespace Kestrum::Net::Default {

using ::ZQV::Response;
using ::ZQV::Impl::Request::KSServerRequestException;
using ::ZQV::Impl::Request::ServerAddress;
using Json = KSServerDataRequest::Json;

namespace {

// A map without entries still adds its separator.
std::string QueryStringCombine(const std::string& url, const Request::Map& queryString) {
  if (!queryString) return url;
  if (queryString->empty()) return url + (url.find('?') == std::string::npos ? '?' : '&');
  return ::ZQV::HttpRequestManager::QueryStringCombine(url, *queryString);
}

ServerAddress Split(const std::string& url, const Request::Map& queryString = {}) {
  if (url.empty()) throw rt::ArgumentNullException("url");
  return ServerAddress(QueryStringCombine(url, queryString));
}

KSServerDataRequest::OnSuccess Succeed(const rt::Ref<Response<Json>>& response) {
  return [response](const Json& data) { response->SetResult(rt::New<Brio::KSJsonObject>(data), 0); };
}

KSServerDataRequest::OnFail Fail(const rt::Ref<Response<Json>>& response) {
  return [response](const KSServerRequestFailInfo& failure) {
    response->SetResult(std::make_exception_ptr(KSServerRequestException(failure.info)), failure.status);
  };
}

}  // namespace

// Asks web servers, by way of the newer manager.
class HttpRequestManager : public rt::Object, public Request::IHttpRequestManager {
  RT_OBJECT(HttpRequestManager)
  Request::TextResponse Post(const std::string& url, const Request::Map& queryString, const Request::Body& requestBody,
                             const Request::Map& header, float timeout) override {
    return ::ZQV::HttpRequestManager::Post(QueryStringCombine(url, queryString), {}, requestBody,
                                           header.value_or(Request::StringMap()), timeout);
  }

  Request::TextResponse Get(const std::string& url, const Request::Map& queryString, const Request::Map& header,
                            float timeout) override {
    return ::ZQV::HttpRequestManager::Get(QueryStringCombine(url, queryString), {},
                                          header.value_or(Request::StringMap()), timeout);
  }
};
RT_CLASS(HttpRequestManager, RT_BASES(Request::IHttpRequestManager));

// Has the host app ask the business server.
class KSServerRequestManager : public rt::Object, public Request::IKSServerRequestManager {
  RT_OBJECT(KSServerRequestManager)
  Request::JsonResponse Post(const std::string& url, const Request::Map& queryString, const Request::Body& requestBody,
                             const Request::Map& header, float timeout) override {
    ServerAddress address = Split(url, queryString);
    auto response = rt::New<Response<Json>>();
    KSServerDataRequest::Post(address.baseUrl, address.apiUrl, ::ZQV::Impl::Request::GetJsonText(requestBody),
                              Succeed(response), Fail(response), header, timeout);
    return response;
  }

  Request::JsonResponse Get(const std::string& url, const Request::Map& queryString, const Request::Map& header,
                            float timeout) override {
    ServerAddress address = Split(url);
    auto response = rt::New<Response<Json>>();
    KSServerDataRequest::Get(address.baseUrl, address.apiUrl, queryString ? Brio::KSJson::Serialize(*queryString) : "",
                             Succeed(response), Fail(response), header, timeout);
    return response;
  }
};
RT_CLASS(KSServerRequestManager, RT_BASES(Request::IKSServerRequestManager));

}  // namespace Kestrum::Net::Default

namespace Kestrum::Net {

RT_CLASS(Bootstrapper, RT_BASES(App::Util::IBootstrapper));

void Bootstrapper::Execute() {
  Request::SetInstance(rt::New<Default::HttpRequestManager>());
  Request::SetInstance(rt::New<Default::KSServerRequestManager>());
}

}  // namespace Kestrum::Net
