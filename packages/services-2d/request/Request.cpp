/*
 * Passes static calls on to whichever managers are installed, after making sure that the service
 * has started. A request goes through CheckInit first, and only when that says true is a manager
 * touched; otherwise the caller gets an empty result. The managers and the start flag are shared
 * by all callers. SetInstance fills the manager slots directly, without going through CheckInit.
 */
#include "services-2d/request/Request.h"

#include "engine/core/StateReset.h"
#include "foundation/ksjson/KSJsonObject.h"
#include "services-2d/util/Bootstrapper.h"

namespace Kestrum::Net {

RT_CLASS(Request::IOpenProtocolRequestManager);

using ::Kestrum::App::Util::InitUtil;

namespace {

bool _initialized = false;
rt::Ref<Request::IHttpRequestManager> _httpReqMan;
rt::Ref<Request::IKSServerRequestManager> _ksSvrReqMan;
rt::Ref<Request::IOpenProtocolRequestManager> _openProtoReqMan;

// What InitUtil::CheckInit returns only decides whether the managers are checked; the caller's
// answer is the flag itself, read afterwards. The checks leave out _openProtoReqMan, so the
// service can start without one.
bool CheckInit() {
  if (InitUtil::CheckInit(_initialized, "Request")) {
    InitUtil::CheckNull(_httpReqMan, "Request", "_httpReqMan");
    InitUtil::CheckNull(_ksSvrReqMan, "Request", "_ksSvrReqMan");
  }
  return _initialized;
}

const rt::StateReset reset(rt::Until::ProcessEnds, [] {
  // The flag is cleared together with the managers. Left true beside emptied references, it would
  // tell the request methods that managers are there to be called.
  _initialized = false;
  _httpReqMan = nullptr;
  _ksSvrReqMan = nullptr;
  _openProtoReqMan = nullptr;
});

}  // namespace

Request::TextResponse Request::HttpGet(const std::string& url, const Map& queryString, const Map& header,
                                       float timeout) {
  // CheckInit has to run before the manager is dereferenced, since the start may be what installs
  // it.
  return CheckInit() ? _httpReqMan->Get(url, queryString, header, timeout) : nullptr;
}
Request::TextResponse Request::HttpPost(const std::string& url, const Map& queryString, const Body& requestBody,
                                        const Map& header, float timeout) {
  return CheckInit() ? _httpReqMan->Post(url, queryString, requestBody, header, timeout) : nullptr;
}
rt::Task<Request::TextResponse> Request::HttpGetAsync(const std::string& url, const Map& queryString, const Map& header,
                                                      float timeout) {
  // The references are enough here because this is no coroutine itself: the manager's GetAsync
  // takes its arguments by value, so its coroutine has copies of its own once the caller's
  // temporaries are gone.
  return CheckInit() ? _httpReqMan->GetAsync(url, queryString, header, timeout) : nullptr;
}
rt::Task<Request::TextResponse> Request::HttpPostAsync(const std::string& url, const Map& queryString,
                                                       const Body& requestBody, const Map& header, float timeout) {
  return CheckInit() ? _httpReqMan->PostAsync(url, queryString, requestBody, header, timeout) : nullptr;
}

Request::JsonResponse Request::KSServerGet(const std::string& url, const Map& queryString, const Map& header,
                                           float timeout) {
  return CheckInit() ? _ksSvrReqMan->Get(url, queryString, header, timeout) : nullptr;
}
Request::JsonResponse Request::KSServerPost(const std::string& url, const Map& queryString, const Body& requestBody,
                                            const Map& header, float timeout) {
  return CheckInit() ? _ksSvrReqMan->Post(url, queryString, requestBody, header, timeout) : nullptr;
}
rt::Task<Request::JsonResponse> Request::KSServerGetAsync(const std::string& url, const Map& queryString,
                                                          const Map& header, float timeout) {
  return CheckInit() ? _ksSvrReqMan->GetAsync(url, queryString, header, timeout) : nullptr;
}
rt::Task<Request::JsonResponse> Request::KSServerPostAsync(const std::string& url, const Map& queryString,
                                                           const Body& requestBody, const Map& header, float timeout) {
  return CheckInit() ? _ksSvrReqMan->PostAsync(url, queryString, requestBody, header, timeout) : nullptr;
}

Request::ProtocolAnswer Request::OpenProtocol(const std::string& protocol, const rt::Box& keyValueObject) {
  return CheckInit() ? _openProtoReqMan->Invoke(protocol, keyValueObject) : ProtocolAnswer();
}

// The setters do not call CheckInit, so a bootstrapper can use them during the start without
// setting off another.
void Request::SetInstance(rt::Ref<IHttpRequestManager> manager) { _httpReqMan = std::move(manager); }
void Request::SetInstance(rt::Ref<IKSServerRequestManager> manager) { _ksSvrReqMan = std::move(manager); }
void Request::SetInstance(rt::Ref<IOpenProtocolRequestManager> manager) { _openProtoReqMan = std::move(manager); }

}  // namespace Kestrum::Net
