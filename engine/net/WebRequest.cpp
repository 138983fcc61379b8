#include "engine/net/WebRequest.h"

#include <thread>

#include "engine/core/Describe.h"
#include "engine/core/Exception.h"

namespace rt {

RT_CLASS(WebRequest, RT_BASES(AsyncOperation));

namespace {

// How much may wait for the main thread before the transfer rests.
constexpr size_t MostWaiting = 4 << 20;
constexpr const char* Aborted = "Request aborted";
constexpr const char* Stopped = "The handler stopped the request";

}  // namespace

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
  OutsideWork work;
  _transfer = Transfer::Start(std::move(_request), Ref(this));
  _outsideWork = work;
  return Ref(this);
}

void WebRequest::SleepUntilDone() const {
  while (!IsDone()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

void WebRequest::Abort() {
  if (_transfer.IsNull()) return;
  // The handler must not be called any more once this returns.
  if (IsForMainThread()) Settle(WebResult::ConnectionError, Aborted);
  _transfer->Abort();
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
  if (IsForMainThread() || !WantsBody()) return;
  _handlerBegun = true;
  _handler->Begin(_length);
}

bool WebRequest::OnBody(std::span<const uint8_t> bytes) {
  if (!WantsBody()) return true;
  if (!IsForMainThread()) {
    if (!_handler->Receive(bytes)) throw OperationCanceledException(Stopped);
  } else {
    std::lock_guard guard(_lock);
    _resting = _arrived.size() >= MostWaiting;
    if (_resting) return false;
    _arrived.insert(_arrived.end(), bytes.begin(), bytes.end());
    if (!std::exchange(_posted, true)) PostToMainThread([self = Ref(this)] { self->Deliver(); });
  }
  _received += static_cast<int64_t>(bytes.size());
  return true;
}

void WebRequest::OnEnd(TransferEnd end, std::string error, Ref<TransferListener> self) {
  if (IsForMainThread()) {
    std::lock_guard guard(_lock);
    _end.emplace(end, std::move(error));
    PostToMainThread([this, self = std::move(self)] { Deliver(); });
  } else {
    Conclude(end, std::move(error));
    PostToMainThread([this, self = std::move(self)] { EndOnMainThread(); });
  }
}

void WebRequest::Deliver() {
  std::vector<uint8_t> bytes;
  decltype(_end) end;
  {
    std::lock_guard guard(_lock);
    _posted = false;
    bytes.swap(_arrived);
    end = _end;
    // Reading goes on while the handler works.
    if (std::exchange(_resting, false)) _transfer->Resume();
  }
  try {
    if (WantsBody()) Feed(bytes);
  } catch (const std::exception& error) {
    Settle(WebResult::DataProcessingError, error.what());
    _transfer->Abort();
  }
  if (!end) return;
  Conclude(end->first, std::move(end->second));
  EndOnMainThread();
}

void WebRequest::Feed(std::span<const uint8_t> bytes) {
  if (IsDone()) return;
  if (!std::exchange(_handlerBegun, true)) _handler->Begin(_length);
  while (!bytes.empty() && !IsDone()) {
    std::span<const uint8_t> piece = bytes.first(std::min(bytes.size(), _handler->GetPieceSize()));
    if (!_handler->Receive(piece)) throw OperationCanceledException(Stopped);
    bytes = bytes.subspan(piece.size());
  }
}

void WebRequest::Conclude(TransferEnd end, std::string error) {
  WebResult result = end == TransferEnd::Refused ? WebResult::DataProcessingError : WebResult::ConnectionError;
  if (end == TransferEnd::Whole) {
    result = _head.IsSuccess() ? WebResult::Success : WebResult::ProtocolError;
    if (result == WebResult::ProtocolError) error = _head.statusLine;
  }
  try {
    // A handler on the main thread may have been stopped before.
    bool whole = result == WebResult::Success && !IsDone();
    if (std::exchange(_handlerBegun, false)) whole ? _handler->Finish() : _handler->Fail();
  } catch (const std::exception& failure) {
    result = WebResult::DataProcessingError;
    error = failure.what();
  }
  Settle(result, std::move(error));
}

void WebRequest::Settle(WebResult result, std::string error) {
  std::lock_guard guard(_lock);
  if (IsDone()) return;
  _result = result;
  // Callers tell failure by there being a text.
  _error = result != WebResult::Success && error.empty() ? EnumName(result) : std::move(error);
  _settled.store(true, std::memory_order_release);
}

void WebRequest::EndOnMainThread() {
  _outsideWork.reset();
  Complete();
}

}  // namespace rt
