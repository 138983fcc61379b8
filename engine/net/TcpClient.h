#pragma once
#include <atomic>
#include <cstdint>
#include <span>
#include <string>

#include "engine/files/FileHandle.h"

namespace rt {

// A TCP connection for one thread that mostly sends; what the peer sends is read and dropped. Failures are
// SocketExceptions. Other threads may call Wake() and Abort().
class TcpClient {
 public:
  TcpClient();
  TcpClient(const TcpClient&) = delete;

  // The address is that of IPv4 or IPv6, in digits: anything else is a FormatException.
  void Connect(const std::string& address, int port, int timeoutMs);
  // Fails when the peer takes no byte for so long. A time of 0 or less has no end.
  void Write(std::span<const uint8_t> bytes, int timeoutMs);
  // Sleeps until the peer sends something or Wake() is called, if it was not since the last call. Fails when the peer
  // has closed the connection.
  void Wait();
  void Wake();
  // Makes the present call, and every later one, end with an OperationCanceledException.
  void Abort();
  // Returns the system's number for the last failure.
  int GetErrorCode() const { return _errorCode; }

 private:
  // Returns whether the socket has one of the events; false after a wake.
  bool Poll(short events, int timeoutMs);
  void AwaitRoom(int timeoutMs);
  [[noreturn]] void Fail(int code);

  FileHandle _socket;
  const FileHandle _wake;
  int _errorCode = 0;
  std::atomic<bool> _isAborted = false;
};

}  // namespace rt
