#pragma once
#include <deque>

#include "engine/core/OrderedMap.h"
#include "engine/net/WebSocketClient.h"

namespace Kestrum::Modules::Network {

// A connection of a game's scripts to a WebSocket server. It sends texts in the order in which they were given, and
// reports what happens through its callbacks; nothing is ever thrown at the scripts. The connection ends with the game
// whose scripts it calls.
class WebSocket : public rt::Object {
  RT_OBJECT(WebSocket)
  std::string terminated;  // is added to every message that is sent
  rt::Action<> OnOpen;
  rt::Action<std::string> OnMessage;  // a whole message, which may have up to 16 MB
  rt::Action<> OnClose;
  rt::Action<std::string> OnError;

  rt::Ref<rt::WebSocketClient> ws;  // the present connection, or the attempt at one; none before Open and after Close
  rt::Ref<rt::CancelSource> cts;    // gives it up, also while Close would do nothing yet

  // Does nothing while there is a connection. One that is still being made is given up.
  void Open(std::string url, const rt::OrderedMap<std::string, std::string>& headInfo);
  // A message for which there is no connection is dropped. One that could not be sent stays first in the queue.
  void SendWebSocketMessage(const std::string& message);
  rt::Task<> ProcessMessageQueue();
  void Close() { CloseAsync().Forget(); }

 private:
  rt::Task<> OpenAsync(std::string url, rt::HttpHeaders headers);
  rt::Task<> ReceiveAsync(rt::Ref<rt::WebSocketClient> from);
  rt::Task<> CloseAsync();
  void EndWithScripts();
  void Leave();
  void Report(const std::exception_ptr& error);

  bool isConnected = false;
  rt::Ref<rt::WebSocketClient> sendIng;  // the connection to which the queue is being sent
  std::deque<std::string> messageQueue;
};

}  // namespace Kestrum::Modules::Network
