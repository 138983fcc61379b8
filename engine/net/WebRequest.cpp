/*
 * Runs one transfer and keeps its outcome for callers on other threads. Send starts the transfer
 * with the request itself as listener; the network thread then calls OnHead, OnBody and OnEnd,
 * which feed the handler and settle the result. The head is shared under the lock, the counters
 * are atomic, and result and error are published by the settled flag. Completion is posted to the
 * main thread.
 */
#include "engine/net/WebRequest.h"

#include <thread>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace rt {

RT_CLASS(WebRequest, RT_BASES(AsyncOperation));

WebRequest::WebRequest(std::string url, std::string method, Ref<DownloadHandler> handler)
    : _url(std::move(url)), _handler(std::move(handler)) {
  _request.url = _url;
  _request.method = std::move(method);
  if (_handler) _handler->_url = _url;
}

Ref<WebRequest> WebRequest::Get(std::string url) {
  return New<WebRequest>(std::move(url), "GET", New<DownloadBuffer>());
}

Ref<WebRequest> WebRequest::Head(std::string url) { return New<WebRequest>(std::move(url), "HEAD"); }

Ref<WebRequest> WebRequest::Post(std::string url, std::vector<uint8_t> body, std::string contentType) {
  auto request = New<WebRequest>(std::move(url), "POST", New<DownloadBuffer>());
  request->_request.body = std::move(body);
  request->SetHeader("Content-Type", std::move(contentType));
  return request;
}

Ref<WebRequest> WebRequest::Send() {
  std::lock_guard guard(_lock);
  if (!_transfer.IsNull()) throw InvalidOperationException("A web request can be sent only once");
  // Stored in the member only after Start has returned: when Start throws for a bad header, the
  // local one ends with this call and nothing stays marked as under way.
  OutsideWork work;
  _transfer = Transfer::Start(std::move(_request), Ref(this));
  _outsideWork = work;
  return Ref(this);
}

void WebRequest::SleepUntilDone() const {
  while (!IsDone()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

void WebRequest::Abort() {
  if (_transfer) _transfer->Abort();
}

int WebRequest::GetResponseCode() const {
  std::lock_guard guard(_lock);
  return _head.status;
}

std::optional<std::string> WebRequest::GetResponseHeader(std::string_view name) const {
  std::lock_guard guard(_lock);
  return _head.headers.Get(name);
}

HttpHeaders WebRequest::GetResponseHeaders() const {
  std::lock_guard guard(_lock);
  return _head.headers;
}

float WebRequest::GetProgress() const {
  if (_handler)
    if (auto progress = _handler->GetProgress()) return *progress;
  if (GetResult() == WebResult::Success) return 1;
  int64_t length = _length;
  // An unknown length is -1 and gives 0. With 50 of 200 bytes it is 0.25; the cap holds it at 1
  // when more bytes come than were announced.
  return length > 0 ? std::min(static_cast<float>(_received) / static_cast<float>(length), 1.0f) : 0;
}

DownloadBuffer& WebRequest::Buffer() const {
  if (auto* buffer = Cast<DownloadBuffer>(_handler).Get()) return *buffer;
  throw NotSupportedException("This request does not keep its answer in memory");
}

bool WebRequest::WantsBody() const { return _handler && (_head.IsSuccess() || _handler->TakesFailures()); }

void WebRequest::OnHead(TransferHead head) {
  _length = head.length;
  {
    std::lock_guard guard(_lock);
    _head = std::move(head);
  }
  if (!WantsBody()) return;
  _handlerBegun = true;
  _handler->Begin(_length);
}

void WebRequest::OnBody(std::span<const uint8_t> bytes) {
  if (!WantsBody()) return;
  // Throwing is how a listener stops a transfer: it ends as Refused, which OnEnd turns into
  // DataProcessingError.
  if (!_handler->Receive(bytes)) throw OperationCanceledException("The handler stopped the request");
  _received += static_cast<int64_t>(bytes.size());
}

void WebRequest::OnEnd(TransferEnd end, std::string error, Ref<TransferListener> self) {
  // Timeouts and aborts count as connection errors as well. A 404 ends as Whole and becomes a
  // ProtocolError below, with the status line as its text.
  _result = end == TransferEnd::Refused ? WebResult::DataProcessingError : WebResult::ConnectionError;
  if (end == TransferEnd::Whole) {
    _result = _head.IsSuccess() ? WebResult::Success : WebResult::ProtocolError;
    if (_result == WebResult::ProtocolError) error = _head.statusLine;
  }
  try {
    if (_handlerBegun) _result == WebResult::Success ? _handler->Finish() : _handler->Fail();
  } catch (const std::exception& failure) {
    _result = WebResult::DataProcessingError;
    error = failure.what();
  }
  // Callers tell failure by there being a text.
  _error = _result != WebResult::Success && error.empty() ? EnumName(_result) : std::move(error);
  // Must come after the last write to the result and the error: a thread that sees the flag in
  // IsDone() then sees both of them finished.
  _settled.store(true, std::memory_order_release);
  // The closure owns the transfer's reference, so the request lives until Complete() has run, and
  // that reference is let go of with the closure.
  PostToMainThread([this, self = std::move(self)] {
    {
      std::lock_guard guard(_lock);  // another thread may still be inside Send
      _outsideWork.reset();
    }
    Complete();
  });
}

}  // namespace rt
