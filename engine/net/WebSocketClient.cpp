/*
 * Speaks WebSocket as a client: curl makes the connection, the upgrade request is written by hand,
 * and wslay packs and unpacks the frames. Each client has one thread, which goes through Connect,
 * Greet and Talk in the shared Link. The main thread queues orders under a lock and wakes that
 * thread; pieces and the final failure come back as closures posted to the main thread. A count of
 * unreceived bytes stops the reading when the receiver falls behind.
 */
#include "engine/net/WebSocketClient.h"

#include <curl/curl.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <wslay/wslay.h>

#include <deque>
#include <mutex>
#include <thread>

#include "engine/core/Exception.h"
#include "engine/core/text/Text.h"
#include "engine/crypto/Bytes.h"
#include "engine/crypto/Cipher.h"
#include "engine/crypto/Hash.h"
#include "engine/files/FileHandle.h"
#include "engine/net/Network.h"
#include "engine/tasks/Threads.h"

namespace rt {
namespace {

using Clock = std::chrono::steady_clock;

constexpr int kHandshakeSeconds = 30;
constexpr int kFarewellSeconds = 5;
constexpr size_t kLongestHead = 64 << 10;
// 4 << 20 is 4194304 bytes. From there on nothing more is read until the receiver has taken
// something.
constexpr size_t kMostWaiting = 4 << 20;

// The host with its port, and what follows it.
std::pair<std::string, std::string> SplitUrl(std::string_view url) {
  const size_t start = url.find("://") + 3;
  const size_t end = std::min(url.find_first_of("/?", start), url.size());
  std::string path(url.substr(end, url.find('#', end) - end));
  if (!path.starts_with('/')) path.insert(0, "/");
  std::string_view host = url.substr(start, end - start);
  if (const size_t login = host.rfind('@'); login != std::string_view::npos) host.remove_prefix(login + 1);
  return {std::string(host), path};
}

}  // namespace

// What the client and its thread share. It is held by a shared_ptr because closures posted to the
// main thread may outlive the client. The fields are grouped by the thread that may touch them.
struct WebSocketClient::Link : std::enable_shared_from_this<Link> {
  struct Order {
    bool isClose = false;
    std::string text;
    int status = 0;
    TaskSource<> done = TaskSource<>();
    OutsideWork work = {};
  };

  // Of both threads.
  std::mutex lock;
  std::deque<Order> orders;
  std::atomic<bool> isAborted = false, isOpen = false;
  // Raised by the connection's thread in Post and lowered by the main thread in Deliver, hence
  // atomic.
  std::atomic<size_t> unreceived = 0;  // the size of what has come and was not received
  const FileHandle wake = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);

  // Of the main thread.
  std::deque<Piece> arrived;
  std::exception_ptr failure;
  std::optional<TaskSource<Piece>> receiver;
  size_t wanted = 0;
  std::thread thread;

  // Of the connection's thread.
  std::string url;
  HttpHeaders headers;
  CURLM* multi = curl_multi_init();
  CURL* handle = Network::NewHandle();
  curl_socket_t socket = CURL_SOCKET_BAD;
  std::string early;  // what came behind the answer's head
  std::vector<Order> sent;
  bool isControl = false;  // the frame that is coming carries no message
  // Set once a close of our own has been queued. From then on a broken connection or a silent
  // server is an ordinary end.
  bool isFarewell = false;
  std::exception_ptr error;         // what happened while the protocol's library was calling
  std::optional<OutsideWork> work;  // until it is connected

  ~Link() {
    if (handle) {
      // curl wants a handle taken out of its multi handle before either is cleaned up.
      curl_multi_remove_handle(multi, handle);
      curl_easy_cleanup(handle);
    }
    curl_multi_cleanup(multi);
  }

  void Wake() {
    // The thread sleeps in curl_multi_poll while it connects and in poll afterwards. Waking both
    // spares the caller from knowing which.
    eventfd_write(wake, 1);
    curl_multi_wakeup(multi);
  }
  void ThrowIfAborted() const {
    if (isAborted) throw OperationCanceledException();
  }

  // ---- The connection's thread.

  void Run(const TaskSource<>& connected) {
    try {
      Connect();
      Greet();
      // Set before the task completes, so that a Send made as soon as Connect is done is not
      // turned away by Give.
      isOpen = true;
      connected.TrySetResult();
      work.reset();
    } catch (...) {
      connected.TrySetError(std::current_exception());
      End(std::current_exception());
      work.reset();
      return;
    }
    // Connect's task is settled by now, so later errors reach the unfinished orders and the next
    // Receive through End.
    try {
      Talk();
      End(nullptr);
    } catch (...) {
      End(std::current_exception());
    }
  }

  void Connect() {
    // The connection alone is the library's work.
    const std::string http = (StartsWithIgnoringCase(url, "wss:") ? "https" : "http") + url.substr(url.find(':'));
    curl_easy_setopt(handle, CURLOPT_URL, http.c_str());
    // curl stops after the connection, with TLS if asked for, and leaves the bytes to
    // curl_easy_send and curl_easy_recv.
    curl_easy_setopt(handle, CURLOPT_CONNECT_ONLY, 1L);
    curl_easy_setopt(handle, CURLOPT_HTTP_VERSION, CURL_HTTP_VERSION_1_1);
    // Without ALPN the server cannot settle on HTTP/2, which the upgrade request written in Greet
    // would not fit.
    curl_easy_setopt(handle, CURLOPT_SSL_ENABLE_ALPN, 0L);
    curl_easy_setopt(handle, CURLOPT_CONNECTTIMEOUT, long{kHandshakeSeconds});
    curl_multi_add_handle(multi, handle);
    for (int running = 1; running;) {
      // Abort() wakes the poll below, so it is noticed here at once and not after the full second.
      ThrowIfAborted();
      curl_multi_perform(multi, &running);
      if (running) curl_multi_poll(multi, nullptr, 0, 1000, nullptr);
    }
    int left = 0;
    const CURLMsg* message = curl_multi_info_read(multi, &left);
    const CURLcode result = message ? message->data.result : CURLE_FAILED_INIT;
    if (result != CURLE_OK) throw SocketException(curl_easy_strerror(result));
    curl_easy_getinfo(handle, CURLINFO_ACTIVESOCKET, &socket);
  }

  // Sleeps until the socket is ready or the main thread has something to say.
  void Wait(short events, int milliseconds) const {
    // poll skips a descriptor of -1. With no events wanted, the socket would still report a
    // hang-up and the loop in Talk would spin instead of sleeping.
    pollfd files[] = {{events ? socket : -1, events, 0}, {wake, POLLIN, 0}};
    poll(files, 2, milliseconds);
    if (eventfd_t count; files[1].revents) eventfd_read(wake, &count);
    ThrowIfAborted();
  }

  // Sends the upgrade request and reads the head of the answer. One deadline covers both, so a
  // server that trickles bytes cannot stretch the time.
  void Greet() {
    const auto [host, path] = SplitUrl(url);
    const std::string key = ToBase64(RandomBytes(16));
    std::string request = "GET " + path + " HTTP/1.1\r\nHost: " + host +
                          "\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Version: 13\r\n"
                          "Sec-WebSocket-Key: " +
                          key + "\r\n";
    for (const auto& [name, value] : headers) request += name + ": " + value + "\r\n";
    request += "\r\n";
    const auto end = Clock::now() + std::chrono::seconds(kHandshakeSeconds);
    auto getLeft = [&] {
      const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(end - Clock::now()).count();
      if (left <= 0) throw SocketException("the server does not answer");
      return static_cast<int>(left);
    };
    for (std::string_view rest = request; !rest.empty();) {
      const ssize_t size = Write(rest.data(), rest.size());
      if (size > 0) rest.remove_prefix(size);
      if (!rest.empty()) Wait(POLLOUT, getLeft());
    }
    size_t head;
    while ((head = early.find("\r\n\r\n")) == std::string::npos) {
      if (early.size() > kLongestHead) throw SocketException("the answer has no end");
      char bytes[4096];
      const ssize_t size = Read(bytes, sizeof bytes);
      if (size > 0) early.append(bytes, size);
      // Sleeps only after a read found nothing: with TLS, bytes may already lie decrypted in the
      // library, where poll cannot see them.
      if (size == 0) Wait(POLLIN, getLeft());
    }
    CheckAnswer(std::string_view(early).substr(0, head), key);
    // Drops the head and its blank line, 4 bytes. What is left are the first frames, sent right
    // behind the answer; Talk reads them before the socket.
    early.erase(0, head + 4);
  }

  static void CheckAnswer(std::string_view head, const std::string& key) {
    const std::vector<std::string> lines = SplitLines(head);
    if (lines[0].find(" 101") == std::string::npos) throw SocketException("no WebSocket: " + lines[0]);
    // By the WebSocket standard, the server proves that it understood the request by hashing the
    // key together with this fixed text.
    const std::string proof = key + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
    const std::string expected = "sec-websocket-accept:" + ToBase64(Hash::Of(HashKind::Sha1, proof));
    // Spaces are taken out and case is ignored, so "Sec-WebSocket-Accept: x" matches however the
    // server writes the header's name.
    for (const std::string& line : lines)
      if (EqualsIgnoringCase(Replace(line, " ", ""), expected)) return;
    throw SocketException("the server does not speak WebSocket");
  }

  // These return 0 where they would have to wait, and throw when the connection is gone.
  ssize_t Write(const void* bytes, size_t size) const {
    size_t written = 0;
    const CURLcode result = curl_easy_send(handle, bytes, size, &written);
    if (result != CURLE_OK && result != CURLE_AGAIN) throw SocketException(curl_easy_strerror(result));
    return static_cast<ssize_t>(written);
  }
  ssize_t Read(void* bytes, size_t size) const {
    size_t read = 0;
    const CURLcode result = curl_easy_recv(handle, bytes, size, &read);
    if (result == CURLE_AGAIN) return 0;
    if (result != CURLE_OK) throw SocketException(curl_easy_strerror(result));
    // Success with no bytes is how curl reports a closed connection. It must not be returned as 0,
    // which means "wait" here.
    if (read == 0) throw SocketException("the server has hung up");
    return static_cast<ssize_t>(read);
  }

  // The protocol's library is C: no error may pass through it.
  template <class F>
  ssize_t Transfer(wslay_event_context_ptr context, F transfer) {
    // A size of 0 becomes WOULDBLOCK, which makes wslay pause and return normally. An exception is
    // kept in the error field, and Talk throws it again once wslay has returned.
    try {
      if (const ssize_t size = transfer(); size > 0) return size;
      wslay_event_set_error(context, WSLAY_ERR_WOULDBLOCK);
    } catch (...) {
      error = std::current_exception();
      wslay_event_set_error(context, WSLAY_ERR_CALLBACK_FAILURE);
    }
    return -1;
  }

  // Runs the connection until both sides have closed, an error comes or the farewell takes too
  // long. Each round takes the waiting orders, receives, sends, and then sleeps until the socket
  // or the main thread has something.
  void Talk() {
    wslay_event_callbacks callbacks{};
    callbacks.recv_callback = [](wslay_event_context_ptr context, uint8_t* to, size_t size, int, void* user) {
      auto* self = static_cast<Link*>(user);
      return self->Transfer(context, [&]() -> ssize_t {
        // Looks to wslay like a socket with nothing to read. The bytes stay with the system, and
        // the server is slowed down in time.
        if (self->IsFull()) return 0;
        if (self->early.empty()) return self->Read(to, size);
        const size_t count = self->early.copy(reinterpret_cast<char*>(to), size);
        self->early.erase(0, count);
        return static_cast<ssize_t>(count);
      });
    };
    callbacks.send_callback = [](wslay_event_context_ptr context, const uint8_t* from, size_t size, int, void* user) {
      return static_cast<Link*>(user)->Transfer(context, [&] { return static_cast<Link*>(user)->Write(from, size); });
    };
    callbacks.genmask_callback = [](wslay_event_context_ptr, uint8_t* to, size_t size, void*) {
      // The standard asks clients to mask each frame with an unpredictable key.
      std::ranges::copy(RandomBytes(size), to);
      return 0;
    };
    callbacks.on_frame_recv_start_callback = [](wslay_event_context_ptr, const wslay_event_on_frame_recv_start_arg* arg,
                                                void* user) {
      // Remembered because the chunk callback is not told the opcode. A ping may come between two
      // frames of one message, and its bytes must not get into the text.
      static_cast<Link*>(user)->isControl = wslay_is_ctrl_frame(arg->opcode);
    };
    callbacks.on_frame_recv_chunk_callback = [](wslay_event_context_ptr, const wslay_event_on_frame_recv_chunk_arg* arg,
                                                void* user) {
      auto* self = static_cast<Link*>(user);
      if (!self->isControl) self->Post({std::string(reinterpret_cast<const char*>(arg->data), arg->data_length)});
    };
    callbacks.on_msg_recv_callback = [](wslay_event_context_ptr, const wslay_event_on_msg_recv_arg* arg, void* user) {
      auto* self = static_cast<Link*>(user);
      // The bytes have gone out already as chunks, so an empty piece marks the end of the message.
      if (!wslay_is_ctrl_frame(arg->opcode)) self->Post({.isLast = true});
      // A close that answers our own is not reported as a piece; the receiver then gets the
      // failure that End sets.
      if (arg->opcode != WSLAY_CONNECTION_CLOSE || self->isFarewell) return;
      self->isOpen = false;
      self->Post({.isClose = true, .isLast = true});
    };
    wslay_event_context_ptr context = nullptr;
    if (wslay_event_context_client_init(&context, &callbacks, this) != 0) throw SocketException("no memory");
    const std::unique_ptr<wslay_event_context, void (*)(wslay_event_context_ptr)> owner(context,
                                                                                        wslay_event_context_free);
    // Pieces are handed over as they come, however long the message.
    wslay_event_config_set_no_buffering(context, 1);

    std::optional<Clock::time_point> end;
    while (wslay_event_want_read(context) || wslay_event_want_write(context)) {
      TakeOrders(context);
      // The time runs from the first round after our close was queued, and later rounds leave it
      // alone.
      if (isFarewell && !end) end = Clock::now() + std::chrono::seconds(kFarewellSeconds);
      // Receiving comes first, so that answers wslay queues meanwhile, such as a pong, go out in
      // the same round.
      if (wslay_event_recv(context) != 0 || wslay_event_send(context) != 0) {
        if (isFarewell) return;  // the server need not answer
        std::rethrow_exception(error ? error : std::make_exception_ptr(SocketException("the protocol is broken")));
      }
      const bool wantsWrite = wslay_event_want_write(context);
      // With nothing left to write, the queued frames have been handed to curl, and their orders
      // are done. After a close they wait for End, so Close completes when the connection has
      // ended.
      if (!wantsWrite && !isFarewell) FinishOrders(nullptr);
      if (end && Clock::now() >= *end) return;
      const short events = (wantsWrite ? POLLOUT : 0) | (IsFull() ? 0 : POLLIN);
      // The thread normally sleeps without limit, as Wake() ends the sleep. In the farewell it
      // looks up every 200 ms to check the deadline.
      if (wantsWrite || wslay_event_want_read(context)) Wait(events, end ? 200 : -1);
    }
  }

  // Swaps the queue out under the lock and works on it afterwards, so that Give on the main thread
  // hardly waits.
  void TakeOrders(wslay_event_context_ptr context) {
    std::deque<Order> taken;
    {
      const std::scoped_lock guard(lock);
      taken.swap(orders);
    }
    for (Order& order : taken) {
      const auto* bytes = reinterpret_cast<const uint8_t*>(order.text.data());
      if (order.isClose) {
        isFarewell = true;
        wslay_event_queue_close(context, static_cast<uint16_t>(order.status), bytes, order.text.size());
      } else {
        const wslay_event_msg message{WSLAY_TEXT_FRAME, bytes, order.text.size()};
        // wslay takes no message once a close is queued. That order fails alone and the rest are
        // still handled.
        if (wslay_event_queue_msg(context, &message) != 0) {
          order.done.TrySetError(std::make_exception_ptr(SocketException("the connection is closed")));
          continue;
        }
      }
      sent.push_back(std::move(order));
    }
  }
  // All that were handed over are done, or have failed.
  void FinishOrders(const std::exception_ptr& reason) {
    for (Order& order : std::exchange(sent, {})) {
      // A close succeeds even when there is a reason: the connection is gone, as was asked.
      if (reason && !order.isClose)
        order.done.TrySetError(reason);
      else
        order.done.TrySetResult();
    }
  }
  void End(std::exception_ptr reason) {
    {
      const std::scoped_lock guard(lock);
      // Give checks this flag under the same lock. An order is therefore either in the queue and
      // finished here, or refused; none is left without a result.
      isOpen = false;
      std::ranges::move(orders, std::back_inserter(sent));
      orders.clear();
    }
    if (!reason) reason = std::make_exception_ptr(SocketException("the connection is closed"));
    FinishOrders(reason);
    // The failure belongs to the main thread, so it is set there, and a waiting receiver is served
    // at once.
    PostToMainThread([self = shared_from_this(), reason] {
      self->failure = reason;
      self->Deliver();
    });
  }
  // Then the rest waits at the server.
  bool IsFull() const { return unreceived >= kMostWaiting; }
  // Short messages take more memory than their bytes.
  static size_t GetCost(const Piece& piece) { return piece.bytes.size() + (piece.isLast ? sizeof(Piece) : 0); }
  void Post(Piece piece) {
    // Counted before the main thread has seen the piece, so that IsFull() includes what is still
    // on its way.
    unreceived += GetCost(piece);
    PostToMainThread([self = shared_from_this(), piece = std::move(piece)] {
      std::deque<Piece>& arrived = self->arrived;
      // Chunks grow into one piece until the message ends: "Hel", "lo" and the empty last piece
      // become "Hello" with isLast set. The merged cost equals the sum of the three. A close stays
      // a piece of its own.
      if (arrived.empty() || arrived.back().isLast || piece.isClose) {
        arrived.push_back(piece);
      } else {
        arrived.back().bytes += piece.bytes;
        arrived.back().isLast = piece.isLast;
      }
      self->Deliver();
    });
  }

  // ---- The main thread.

  // Gives the receiver what there is for it.
  void Deliver() {
    if (!receiver) return;
    // Ready means a finished message, enough bytes, or an unfinished message with a close behind
    // it, which will get no more bytes.
    const bool isReady =
        !arrived.empty() && (arrived.front().isLast || arrived.front().bytes.size() >= wanted || arrived.size() > 1);
    if (!isReady && !failure) return;
    // Cleared before the result is set, so that whoever is resumed by it may call Receive again.
    const TaskSource<Piece> waiting = *std::exchange(receiver, std::nullopt);
    // What has arrived is handed out before the failure. The failure stays set, so each later
    // Receive ends with it too.
    if (arrived.empty()) {
      waiting.TrySetError(failure);
      return;
    }
    Piece piece = std::move(arrived.front());
    arrived.pop_front();
    if (piece.bytes.size() > wanted) {
      // With 4 wanted, "Hello!" gives "Hell" without isLast, and "o!" goes back to the front
      // carrying the mark. The costs of the two parts add up to the old one.
      arrived.push_front({piece.bytes.substr(wanted), false, std::exchange(piece.isLast, false)});
      piece.bytes.resize(wanted);
    }
    // fetch_sub returns the count before the subtraction. Only from the limit upwards can the
    // thread have stopped reading, so smaller counts need no wake.
    if (unreceived.fetch_sub(GetCost(piece)) >= kMostWaiting) Wake();
    waiting.TrySetResult(std::move(piece));
  }
  Task<> Give(Order order) {
    // Taken first, because the order is moved into the queue below.
    Task<> done = order.done.GetTask();
    const std::scoped_lock guard(lock);
    if (!isOpen) throw SocketException("the connection is closed");
    orders.push_back(std::move(order));
    Wake();
    return done;
  }
};

WebSocketClient::WebSocketClient() : _link(std::make_shared<Link>()) {}

WebSocketClient::~WebSocketClient() {
  // The abort wakes the thread from its sleep, so that the join ends soon. A std::thread destroyed
  // while still joinable would end the process.
  Abort();
  if (_link->thread.joinable()) _link->thread.join();
}

Task<> WebSocketClient::Connect(std::string url, HttpHeaders headers) {
  if (!StartsWithIgnoringCase(url, "ws://") && !StartsWithIgnoringCase(url, "wss://"))
    throw ArgumentException("not the address of a WebSocket", "url");
  // The address is copied into the request line, where a space or a line break would end it early.
  // The headers are checked for the same reason.
  if (url.find_first_of("\r\n ") != std::string::npos) throw ArgumentException("a space in the address", "url");
  for (const auto& [name, value] : headers) {
    if (name.find_first_of("\r\n: ") != std::string::npos || value.find_first_of("\r\n") != std::string::npos)
      throw ArgumentException("a header that does not fit on a line", "headers");
  }
  // The thread stays joinable after it has ended, so a second Connect is refused after a failed
  // first one as well.
  if (_link->thread.joinable()) throw InvalidOperationException("a connection is made once");
  _link->url = std::move(url);
  _link->headers = std::move(headers);
  const TaskSource<> connected;
  _link->work.emplace();
  _link->thread = std::thread([link = _link, connected] { link->Run(connected); });
  return connected.GetTask();
}

Task<> WebSocketClient::Send(std::string text) { return _link->Give({.text = std::move(text)}); }

Task<WebSocketClient::Piece> WebSocketClient::Receive(size_t atMost) {
  if (_link->receiver) throw InvalidOperationException("somebody is receiving already");
  const TaskSource<Piece> receiver;
  _link->receiver = receiver;
  // A size of 0 becomes 1. The upper bound, 2097152, lies below the limit at which reading stops;
  // a larger wish could wait for bytes that are not read.
  _link->wanted = std::clamp<size_t>(atMost, 1, kMostWaiting / 2);
  // Completes the task right away when a piece or the failure is already there.
  _link->Deliver();
  return receiver.GetTask();
}

Task<> WebSocketClient::Close(int status, std::string reason) {
  return _link->Give({.isClose = true, .text = std::move(reason), .status = status});
}

bool WebSocketClient::IsOpen() const { return _link->isOpen; }

void WebSocketClient::Abort() {
  // Set before the wake, so that the woken thread finds it and throws.
  _link->isAborted = true;
  _link->Wake();
}

}  // namespace rt
