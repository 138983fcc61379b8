/*
 * Sends requests and returns as soon as the answer's head is there, either through a task or by
 * blocking the calling thread. Both ways start an exchange, which the returned response then reads
 * from, closes and asks about timeouts.
 */
#include "engine/net/HttpClient.h"

#include "engine/net/HttpExchange.h"
#include "engine/tasks/Threads.h"

namespace rt {

size_t HttpResponse::Read(std::span<uint8_t> buffer) { return _exchange->Read(buffer); }
void HttpResponse::Close() { _exchange->Close(); }
bool HttpResponse::HasTimedOut() const { return _exchange->HasTimedOut(); }

// Replaces any timeout that the request brought along.
TransferRequest HttpClient::WithTimeout(TransferRequest request) const {
  request.timeout = _timeout;
  request.timeoutForHead = true;
  return request;
}

// A free function with parameters by value, so that the running coroutine does not need the
// client, which may be a temporary.
static Task<Ref<HttpResponse>> SendRequest(TransferRequest request, CancelToken token) {
  token.ThrowIfCancelled();
  OutsideWork work;
  auto exchange = New<HttpExchange>();
  Task<Ref<HttpResponse>> response = exchange->Start(std::move(request));
  // Unregisters on every way out, so a token cancelled after the head has arrived no longer closes
  // the response.
  struct Cancelling : CancelRegistration {
    ~Cancelling() { Unregister(); }
  } cancelling{token.Register([exchange] { exchange->Close(); })};
  co_await response.End();
  // A cancelled token wins over whatever result the closed exchange has left.
  token.ThrowIfCancelled();
  co_return response.GetResult();
}

Task<Ref<HttpResponse>> HttpClient::SendAsync(TransferRequest request, CancelToken token) const {
  return SendRequest(WithTimeout(std::move(request)), std::move(token));
}

Ref<HttpResponse> HttpClient::Send(TransferRequest request) const {
  auto exchange = New<HttpExchange>();
  Task<Ref<HttpResponse>> response = exchange->Start(WithTimeout(std::move(request)));
  exchange->WaitFor(response);
  return response.GetResult();
}

}  // namespace rt
