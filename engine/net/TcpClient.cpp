/*
 * Sends bytes over a non-blocking TCP socket on one thread and lets other threads interrupt it
 * through an eventfd. Connect and Write sleep in AwaitRoom and Wait sleeps in Poll directly, so a
 * single place checks for an abort, drops what the peer sends and notices a closed connection.
 * Connect must come before Write and Wait.
 */
#include "engine/net/TcpClient.h"

#include <netdb.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>

#include <chrono>
#include <memory>
#include <system_error>

#include "engine/core/Exception.h"

namespace rt {

TcpClient::TcpClient() : _wake(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
  if (_wake < 0) Fail(errno);
}

void TcpClient::Fail(int code) {
  _errorCode = code;
  throw SocketException(std::system_category().message(code));
}

void TcpClient::Wake() { eventfd_write(_wake, 1); }

void TcpClient::Abort() {
  _isAborted = true;
  Wake();
}

bool TcpClient::Poll(short events, int timeoutMs) {
  if (_isAborted) throw OperationCanceledException();
  pollfd files[] = {{_socket, short(events | POLLIN), 0}, {_wake, POLLIN, 0}};
  if (poll(files, 2, timeoutMs) < 0 && errno != EINTR) Fail(errno);
  if (eventfd_t count; files[1].revents) eventfd_read(_wake, &count);
  if (files[0].revents & (POLLIN | POLLERR | POLLHUP)) {
    char dropped[1024];
    // A failed connect shows up here too: the socket reports POLLERR or POLLHUP, and recv returns
    // the pending error, which becomes the exception.
    const ssize_t size = recv(_socket, dropped, sizeof dropped, 0);
    if (size == 0) Fail(ECONNRESET);
    if (size < 0 && errno != EAGAIN && errno != EINTR) Fail(errno);
  }
  return files[0].revents & events;
}

void TcpClient::AwaitRoom(int timeoutMs) {
  using Clock = std::chrono::steady_clock;
  const auto end = Clock::now() + std::chrono::milliseconds(timeoutMs);
  for (int left = timeoutMs; !Poll(POLLOUT, timeoutMs > 0 ? left : -1);) {
    // Poll also returns false after a wake or incoming bytes, so the time left is worked out
    // again. Rounding up turns 0.4 ms into 1 and not into an early timeout.
    left = int(std::chrono::ceil<std::chrono::milliseconds>(end - Clock::now()).count());
    if (timeoutMs > 0 && left <= 0) Fail(ETIMEDOUT);
  }
}

void TcpClient::Connect(const std::string& address, int port, int timeoutMs) {
  const addrinfo wanted{.ai_flags = AI_NUMERICHOST | AI_NUMERICSERV, .ai_socktype = SOCK_STREAM};
  addrinfo* found = nullptr;
  if (port < 0 || port > 65535 || getaddrinfo(address.c_str(), std::to_string(port).c_str(), &wanted, &found) != 0)
    throw FormatException("no address to connect to: " + address + ":" + std::to_string(port));
  const std::unique_ptr<addrinfo, void (*)(addrinfo*)> peer(found, freeaddrinfo);
  _socket = socket(peer->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  if (_socket < 0 || (connect(_socket, peer->ai_addr, peer->ai_addrlen) != 0 && errno != EINPROGRESS)) Fail(errno);
  AwaitRoom(timeoutMs);
}

void TcpClient::Write(std::span<const uint8_t> bytes, int timeoutMs) {
  while (!bytes.empty()) {
    // The time starts anew in each round, so it limits a stall and not the whole write. When 4000
    // of 10000 bytes were taken, the next round offers the other 6000.
    AwaitRoom(timeoutMs);
    const ssize_t sent = send(_socket, bytes.data(), bytes.size(), MSG_NOSIGNAL);
    if (sent < 0 && errno != EAGAIN && errno != EINTR) Fail(errno);
    if (sent > 0) bytes = bytes.subspan(size_t(sent));
  }
}

void TcpClient::Wait() { Poll(0, -1); }

}  // namespace rt
