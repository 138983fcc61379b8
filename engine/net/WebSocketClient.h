#pragma once
#include <memory>
#include <string>

#include "engine/net/HttpHeaders.h"
#include "engine/tasks/TaskSource.h"

namespace rt {

// One connection to a WebSocket server, by an address of "ws://" or "wss://". Main thread only.
//
//   auto socket = New<WebSocketClient>();
//   co_await socket->Connect(url, {});
//   co_await socket->Send("hello");
//   auto piece = co_await socket->Receive(1024);
//   co_await socket->Close(1000, "done");
//
// Failures are SocketExceptions. A connection that has failed or was aborted can only be left.
class WebSocketClient : public Object {
  RT_LOCAL_OBJECT(WebSocketClient)
  struct Piece {
    std::string bytes;
    bool isClose = false;  // the server has closed the connection; there are no bytes
    bool isLast = false;   // the message ends with these bytes, of which there may be none
  };

  WebSocketClient();
  // Aborts.
  ~WebSocketClient() override;

  // The headers go with the opening request. ArgumentException for one that would break out of its line.
  Task<> Connect(std::string url, HttpHeaders headers);
  // One text message, sent when those before it are.
  Task<> Send(std::string text);
  // Waits for a whole message, and returns one that is longer in several pieces. One receiver at a time. While nobody
  // receives, what the server sends waits there, but for a few megabytes.
  Task<Piece> Receive(size_t atMost);
  // Says goodbye, and waits a few seconds for the server to answer.
  Task<> Close(int status, std::string reason);
  bool IsOpen() const;
  // Ends whatever is under way with an OperationCanceledException.
  void Abort();

 private:
  struct Link;  // what the connection's own thread shares with it
  std::shared_ptr<Link> _link;
};

}  // namespace rt
