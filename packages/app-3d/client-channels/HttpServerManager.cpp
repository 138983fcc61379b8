/*
 * Works through a queue of HTTP requests in one loop, which Start() begins and Stop() cancels. The
 * loop looks at the first entry, sends it, removes it when the sending has ended, and then hands
 * the answer to OnAnswer(), which tells the receiver or queues the request again. The queue has a
 * lock because requests may be added from other threads while the loop runs.
 */
#include "app-3d/client-channels/HttpServerManager.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/tasks/Delay.h"
#include "foundation/core3d/CoreToken.h"
#include "foundation/core3d/extensions/CancellationTokenSourceExtensions.h"
#include "services/zqv/sys/Sys.h"

namespace App::Main {

using ::Kestrum::Zaziv::Core3D::SafeDispose;
using ::ZQV::Request;
using ::ZQV::Sys;

namespace {

// Weak references, so that this list does not keep a channel alive that its owner has dropped.
std::vector<rt::WeakRef<HttpServerManager>> running;

// Their requests are a game's own objects.
const rt::StateReset reset([] {
  // The list is emptied first because Stop() erases from it, which would disturb a loop running
  // over the same list.
  for (const auto& manager : std::exchange(running, {}))
    if (const auto left = manager.Lock()) left->Stop();
});

}  // namespace

void HttpServerManager::AddHeader(const std::string& name, const std::string& value) {
  if (name.empty()) return _logger->Error("[AddHeader] name不能为空");
  if (value.empty()) return _logger->Error("[AddHeader] value不能为空");
  _headers[name] = value;
}

void HttpServerManager::Start() {
  if (Status == StatusType::Running || Status == StatusType::Paused) return _logger->Error("服务已经启动，请先Stop");
  SafeDispose(std::exchange(_cancellation, ::Kestrum::Zaziv::Core3D::CoreToken::Create()));
  Status = StatusType::Running;
  running.push_back(this);
  RunLoop(_cancellation->GetToken()).Forget();
}

// The queue is left alone, so waiting requests go out after the next Start().
void HttpServerManager::Stop() {
  _logger->Info("服务器停止运行");
  std::erase_if(running, [&](const auto& manager) { return manager.Lock().Get() == this; });
  Status = StatusType::Terminate;
  SafeDispose(std::exchange(_cancellation, nullptr));
}

void HttpServerManager::Send(const rt::Ref<IServerRequest>& request) {
  const auto http = rt::Cast<IHttpServerRequest>(request);
  if (!http) return;
  if (http->GetID() == 0) return _logger->Error("消息名称不能为空");
  // The retries are counted in the queue entry, so the game's request object stays unchanged.
  Enqueue({http, http->GetRetryCount()});
}

void HttpServerManager::Enqueue(HttpServerRequest request) {
  const std::scoped_lock hold(_lock);
  _requestQueue.push_back(std::move(request));
}

// Gives a copy and leaves the entry in place, so the lock is not held while the request is on its
// way.
std::optional<HttpServerManager::HttpServerRequest> HttpServerManager::GetFirst() {
  const std::scoped_lock hold(_lock);
  return _requestQueue.empty() ? std::nullopt : std::optional(_requestQueue.front());
}

// The queue must not be empty. RunLoop() calls this only after GetFirst() gave an entry, and new
// ones join at the back, so the front is still the one just sent.
void HttpServerManager::RemoveFirst() {
  const std::scoped_lock hold(_lock);
  _requestQueue.pop_front();
}

rt::Task<> HttpServerManager::RunLoop(rt::CancelToken token) {
  while (!token.IsCancelled()) {
    const bool canSend =
        Status != StatusType::Paused && Sys::GetInfo()->GetNetworkInfo() != Sys::NetworkInfoValue::Disconnected;
    const auto first = canSend ? GetFirst() : std::nullopt;
    if (!first) {
      // Paused, offline or without requests, the loop looks again every 0.1 s.
      co_await rt::Task<>(rt::Delay(0.1, rt::Clock::Unscaled, token)).End();
      continue;
    }
    const auto sending = SendRequest(first->Request, token);
    co_await sending.End();
    // Has to come before the removal, or a request interrupted by a stop would be lost.
    if (token.IsCancelled()) break;
    RemoveFirst();
    // A sending that throws is logged and not repeated; only an answer that carries an exception
    // can lead to another try.
    if (sending.GetError())
      _logger->Exception(sending.GetError());
    else
      rt::Guarded([&] { OnAnswer(*first, sending.GetResult()); });
  }
  // The app has ended, unless Stop() was called, which takes the source away.
  if (_cancellation && _cancellation->IsCancelled()) Status = StatusType::Terminate;
  _logger->Info("消息发送线程退出");
}

rt::Task<Request::JsonResponse> HttpServerManager::SendRequest(rt::Ref<IHttpServerRequest> request,
                                                               rt::CancelToken token) {
  std::string url = request->GetHost().empty() ? Host : request->GetHost();
  // Host "h" and "h/" both give "h/p" for the path "p".
  url += (url.ends_with('/') ? "" : "/") + request->GetPath();
  if (request->GetGet())
    co_return co_await Request::KSServerGetAsync(url, token, request->GetQuery(), _headers, request->GetTimeout());
  std::optional<Request::RequestBody> body;
  if (const rt::Box value = request->GetBody(); !value.IsEmpty()) body = Request::RequestBody::Json(value);
  // What a game tells its server, and is told, may be about the child.
  if (body) _logger->Info("POST with a body");
  co_return co_await Request::KSServerPostAsync(url, token, request->GetQuery(), body, _headers, request->GetTimeout());
}

void HttpServerManager::OnAnswer(const HttpServerRequest& queued, const Request::JsonResponse& answer) {
  const int32_t code = answer->GetCode();
  // Only an exception with a code outside 1 to 899 is tried again, and the receiver hears nothing
  // of it yet. A retry count of 2 allows three sendings, after which the failure is delivered.
  // Code 500 with an exception is delivered at once.
  if (answer->GetException() && (code < 1 || code > 899) && queued.RetryCount > 0)
    return Enqueue({queued.Request, queued.RetryCount - 1});
  if (!answer->GetException()) _logger->Info("an answer has come");
  // For code 400 the text comes from the answer itself; any other code is written as its number,
  // such as "404".
  const HttpServerRespone respone{{queued.Request, answer, code, answer->GetException()},
                                  code == 400 ? answer->GetCodeString() : std::to_string(code)};
  if (const auto receive = OnRecevied) receive(respone);
}

RT_CLASS(IServerRequest);
RT_CLASS(IHttpServerRequest, RT_BASES(IServerRequest));
RT_CLASS(ISocketServerRequest, RT_BASES(IServerRequest));
RT_CLASS(HttpServerManager, RT_BASES(rt::IDisposable));

}  // namespace App::Main
