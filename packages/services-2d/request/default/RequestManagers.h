/*
 * Declares the two managers that carry out the requests of the 2D games. Each overrides only the
 * plain Post and Get; the awaitable forms come from IRequestManager, which calls these and awaits
 * their response.
 */
#pragma once
#include "foundation/ksjson/KSJsonObject.h"
#include "services-2d/request/Request.h"
#include "services/zqv/request/KSServerRequestManager.h"
#include "services/zqv/request/Response.h"

namespace Kestrum::Net::Default {

using ::ZQV::Response;
using ::ZQV::Impl::Request::KSServerRequestException;

// Asks web servers, by way of the newer manager.
class HttpRequestManager : public rt::Object, public Request::IHttpRequestManager {
  // Neither the overrides nor the interface has default arguments, so a direct call must pass them
  // all, the timeout included; the defaults belong to the static methods of Request.
  RT_OBJECT(HttpRequestManager)
  Request::TextResponse Post(const std::string& url, const Request::Map& queryString, const Request::Body& requestBody,
                             const Request::Map& header, float timeout) override;
  Request::TextResponse Get(const std::string& url, const Request::Map& queryString, const Request::Map& header,
                            float timeout) override;
};

// Has the host app ask the business server.
class KSServerRequestManager : public rt::Object, public Request::IKSServerRequestManager {
  RT_OBJECT(KSServerRequestManager)
  Request::JsonResponse Post(const std::string& url, const Request::Map& queryString, const Request::Body& requestBody,
                             const Request::Map& header, float timeout) override;
  Request::JsonResponse Get(const std::string& url, const Request::Map& queryString, const Request::Map& header,
                            float timeout) override;
};

}  // namespace Kestrum::Net::Default
