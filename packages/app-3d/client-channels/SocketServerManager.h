#pragma once
#include <atomic>
#include <deque>
#include <mutex>
#include <thread>

#include "app-3d/client-channels/ServerChannel.h"
#include "services/zqv/log/Log.h"

namespace rt {
class TcpClient;
}

namespace App::Main {

struct SocketServerRespone : IServerRespone<std::vector<uint8_t>> {
  rt::Action<> OnCompleted;
};

// Keeps one TCP connection, and writes its requests as packets: ID, SubID, the content's length plus 8, each in four
// bytes with the lowest first, then the content. What the server sends is dropped. A connection that fails or is lost
// comes back only by Stop() and Start().
class SocketServerManager : public rt::Object, public IServerManager<SocketServerRespone> {
  RT_OBJECT(SocketServerManager)
  SocketServerManager(std::string address, int32_t port);
  ~SocketServerManager() override;

  std::string Address;  // in digits
  int32_t Port;
  // These are milliseconds, and count from the next start: for connecting, and for a peer that takes no byte.
  int32_t SendTimeout = 2000, WriteTimeout = 2000;
  // A silent server is no failure, so that these have no effect.
  int32_t ReceiveTimeout = 2000, ReadTimeout = 2000;

  ServerType GetServerType() const override { return ServerType::Socket; }
  bool IsRunning() const { return _worker.joinable(); }
  bool GetConnected() const { return _isConnected; }
  void Start() override;
  void Send(const rt::Ref<IServerRequest>& request) override;
  // Ends the connection and its thread before it returns. Requests that were not begun stay in the queue.
  void Stop() override;

 private:
  struct Packet {
    std::vector<uint8_t> bytes;
    std::string logLine;
  };
  void Work(rt::TcpClient& client, const std::string& address, int32_t port, int32_t connectMs, int32_t writeMs);
  std::optional<Packet> Dequeue();
  // Has the main thread write to the log.
  void Post(rt::Action<::ZQV::ILogger&> write) const;

  const rt::Ref<::ZQV::ILogger> _logger = ::ZQV::Log::GetLogger("SocketServerManager");
  rt::Ref<rt::CancelSource> _cancellation;
  std::thread _worker;
  std::atomic<bool> _isConnected = false;
  std::mutex _lock;  // of these two
  std::unique_ptr<rt::TcpClient> _client;
  std::deque<Packet> _requests;
};

}  // namespace App::Main
