/*
 * Keeps one WebSocket connection at a time for scripts and reports to them through callbacks. Open
 * starts OpenAsync, which connects, calls OnOpen and then starts the loop that receives. Sending
 * goes through a queue that one coroutine per socket empties. `ws` and `isConnected` are shared:
 * connecting, receiving and sending each keep their own reference to the socket and compare it
 * with `ws` after waiting, since the connection may have been closed or replaced meanwhile.
 */
#include "games-2d/network/WebSocket.h"

#include "engine/core/DescribeCalls.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "engine/lua/LuaExport.h"

using Headers = rt::OrderedMap<std::string, std::string>;

namespace Kestrum::Modules::Network {

RT_CLASS(WebSocket, RT_CONSTRUCTOR(), RT_FIELD(terminated), RT_FIELD(OnOpen), RT_FIELD(OnMessage), RT_FIELD(OnClose),
         RT_FIELD(OnError), RT_FIELD(ws), RT_FIELD(cts),
         RT_EXTENSION(Open,
                      [](Self& self, std::string url, std::optional<Headers> headInfo) {
                        // Scripts may leave out the headers; the method needs a map, so none
                        // becomes an empty one.
                        self.Open(std::move(url), headInfo.value_or(Headers()));
                      }),
         RT_METHOD(SendWebSocketMessage), RT_METHOD(ProcessMessageQueue), RT_METHOD(Close));

namespace {

// In small pieces, since the connection rests while much of a message waits.
constexpr size_t kPieceSize = 64 << 10;
constexpr size_t kLongestMessage = 16 << 20;

}  // namespace

void WebSocket::Open(std::string url, const rt::OrderedMap<std::string, std::string>& headInfo) {
  // Only an open connection turns the call away. An attempt still under way is replaced, and ends
  // at its comparison with `ws`.
  if (isConnected) return;
  rt::HttpHeaders headers;
  for (const auto& [name, value] : headInfo) {
    headers.Set(name, value);
    // The value stays out of the log, as it may hold a login.
    rt::Log("设置请求头: " + name);
  }
  EndWithScripts();
  OpenAsync(std::move(url), std::move(headers)).Forget();
}

rt::Task<> WebSocket::OpenAsync(std::string url, rt::HttpHeaders headers) {
  const auto socket = rt::New<rt::WebSocketClient>();
  ws = socket;
  cts = rt::New<rt::CancelSource>();
  // A weak reference, so that this registration does not keep the socket alive.
  cts->GetToken().Register({rt::WeakRef(socket), &rt::WebSocketClient::Abort});
  std::exception_ptr error;
  try {
    co_await socket->Connect(std::move(url), std::move(headers));
  } catch (...) {
    // Kept until `ws` has been compared, so that a replaced attempt does not report its failure.
    error = std::current_exception();
  }
  if (!(ws == socket)) co_return;  // another attempt has begun
  if (error) {
    Report(error);
    co_return;
  }
  isConnected = true;
  EndWithScripts();
  if (OnOpen) rt::Guarded([&] { OnOpen(); });
  // Starts after OnOpen has returned, so that comes before the first OnMessage. If OnOpen closes
  // the connection, the loop ends at its first test.
  ReceiveAsync(socket).Forget();
}

rt::Task<> WebSocket::ReceiveAsync(rt::Ref<rt::WebSocketClient> from) {
  std::string message;
  while (isConnected && ws == from) {
    rt::WebSocketClient::Piece piece;
    std::exception_ptr error;
    try {
      piece = co_await from->Receive(kPieceSize);
      message += piece.bytes;
      // The catch below treats this like a network error. 16,777,216 bytes still pass, one more
      // does not.
      if (message.size() > kLongestMessage) throw rt::SocketException("the server's message is too long");
    } catch (...) {
      error = std::current_exception();
    }
    // The scripts have left this server meanwhile: what it still had to say concerns nobody.
    if (!isConnected || !(ws == from)) break;
    if (error) {
      // Cleared before Report, so that OnError may call Open, which returns at once while this is
      // set.
      isConnected = false;
      from->Abort();
      Report(error);
      break;
    }
    if (piece.isClose) {
      Close();
      break;
    }
    if (!piece.isLast) continue;
    const std::string whole = std::exchange(message, "");
    if (OnMessage) rt::Guarded([&] { OnMessage(whole); });
  }
}

void WebSocket::SendWebSocketMessage(const std::string& message) {
  // It is not kept for later: no heartbeat may go out before the login.
  if (!isConnected || !ws) return rt::LogWarning("A message was dropped, since the WebSocket is not open");
  messageQueue.push_back(message + terminated);
  ProcessMessageQueue().Forget();
}

rt::Task<> WebSocket::ProcessMessageQueue() {
  const rt::Ref<rt::WebSocketClient> socket = ws;
  // If `sendIng` is this socket, its loop is already running and will reach the new message too; a
  // second one could send the front message twice. An older socket's loop does not block this one.
  if (!isConnected || !socket || sendIng == socket) co_return;
  sendIng = socket;
  std::exception_ptr error;
  while (!messageQueue.empty() && isConnected && ws == socket) {
    try {
      co_await socket->Send(messageQueue.front());
    } catch (...) {
      error = std::current_exception();
      break;
    }
    // During the wait the queue may have been cleared or passed to another connection, whose first
    // message must not be removed.
    if (ws == socket && !messageQueue.empty()) messageQueue.pop_front();
  }
  // A newer socket's loop may have taken this over; its mark must stay.
  if (sendIng == socket) sendIng = nullptr;
  if (error && isConnected && ws == socket) Report(error);
}

rt::Task<> WebSocket::CloseAsync() {
  if (!isConnected) co_return;
  // From here on nothing more is received or sent, and a second call does nothing.
  isConnected = false;
  messageQueue.clear();
  cts = nullptr;
  const rt::Ref<rt::WebSocketClient> socket = std::exchange(ws, nullptr);
  std::exception_ptr error;
  try {
    // 1000 is the protocol's code for a normal closure.
    if (socket && socket->IsOpen()) co_await socket->Close(1000, "客户端主动关闭");
  } catch (...) {
    error = std::current_exception();
  }
  if (socket) socket->Abort();
  if (error) Report(error);
  // Also follows a close that failed; OnError then comes first.
  if (OnClose) rt::Guarded([&] { OnClose(); });
}

// Callbacks may be set before the connection or while it is made, so this is called for both.
void WebSocket::EndWithScripts() {
  const rt::Action<> leave{rt::WeakRef(this), &WebSocket::Leave};
  for (const rt::detail::DelegateBase* callback :
       std::initializer_list<const rt::detail::DelegateBase*>{&OnMessage, &OnOpen, &OnClose, &OnError}) {
    if (callback->IsNull()) continue;
    // Open and OpenAsync both come here, so the earlier registration is dropped before the new
    // one. The first callback that is set is enough.
    rt::detail::DropCallAtLuaEnd(*callback, this);
    rt::detail::CallAtLuaEnd(*callback, this, leave);
    return;
  }
}

// Unlike CloseAsync this waits for no closing handshake and calls no callback.
void WebSocket::Leave() {
  isConnected = false;
  messageQueue.clear();
  cts = nullptr;
  if (const auto socket = std::exchange(ws, nullptr)) socket->Abort();
  // The scripts' functions often hold this.
  OnOpen = OnClose = nullptr;
  OnMessage = OnError = nullptr;
}

void WebSocket::Report(const std::exception_ptr& error) {
  if (OnError) rt::Guarded([&] { OnError(rt::MessageOf(error)); });
}

}  // namespace Kestrum::Modules::Network
