#include "app-3d/client-channels/SocketServerManager.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "engine/net/TcpClient.h"
#include "engine/tasks/Threads.h"
#include "foundation/core3d/CoreToken.h"

namespace App::Main {

using ::ZQV::ILogger;

SocketServerManager::SocketServerManager(std::string address, int32_t port) : Address(std::move(address)), Port(port) {}
SocketServerManager::~SocketServerManager() { Stop(); }

void SocketServerManager::Start() {
  if (IsRunning()) return _logger->Error("服务已经启动，请先Stop");
  _cancellation = ::Kestrum::Zaziv::Core3D::CoreToken::Create();
  _cancellation->GetToken().Register({rt::WeakRef(this), &SocketServerManager::Stop});
  const std::scoped_lock hold(_lock);
  _client = std::make_unique<rt::TcpClient>();
  _worker = std::thread(&SocketServerManager::Work, this, std::ref(*_client), Address, Port, SendTimeout, WriteTimeout);
}

void SocketServerManager::Stop() {
  if (!IsRunning()) return;
  _client->Abort();
  _worker.join();
  std::exchange(_cancellation, nullptr)->Dispose();
  const std::scoped_lock hold(_lock);
  _client = nullptr;
}

// The packet is made at once, so that the thread holds nothing of the game that has sent it.
void SocketServerManager::Send(const rt::Ref<IServerRequest>& request) {
  const auto wanted = rt::Cast<ISocketServerRequest>(request);
  if (!wanted) return;
  if (wanted->GetID() < 1) return _logger->Error("消息名称不能为空");
  const auto content = wanted->GetContent();
  const size_t size = content ? content->size() : 0;
  if (size > INT32_MAX - 8) return _logger->Error("The content is too long for a packet.");
  Packet packet{.logLine = rt::Format("Client Send ID: {0} SubID: {1} Content Length: {2}", wanted->GetID(),
                                      wanted->GetSubID(), content ? std::to_string(size) : "")};
  for (const uint32_t number : {uint32_t(wanted->GetID()), uint32_t(wanted->GetSubID()), uint32_t(size + 8)})
    for (int shift = 0; shift < 32; shift += 8) packet.bytes.push_back(uint8_t(number >> shift));
  if (content) packet.bytes.insert(packet.bytes.end(), content->begin(), content->end());
  const std::scoped_lock hold(_lock);
  _requests.push_back(std::move(packet));
  if (_client) _client->Wake();
}

std::optional<SocketServerManager::Packet> SocketServerManager::Dequeue() {
  const std::scoped_lock hold(_lock);
  if (_requests.empty()) return std::nullopt;
  Packet first = std::move(_requests.front());
  _requests.pop_front();
  return first;
}

void SocketServerManager::Post(rt::Action<ILogger&> write) const {
  rt::PostToMainThread([logger = _logger, write] { write(*logger); });
}

// After a failed write the server could not tell where the next packet begins, so that it ends the connection.
void SocketServerManager::Work(rt::TcpClient& client, const std::string& address, int32_t port, int32_t connectMs,
                               int32_t writeMs) {
  try {
    client.Connect(address, port, connectMs);
    for (_isConnected = true;; client.Wait()) {
      while (auto packet = Dequeue()) {
        client.Write(packet->bytes, writeMs);
        Post([line = std::move(packet->logLine)](ILogger& logger) { logger.Info(line); });
      }
    }
  } catch (const rt::OperationCanceledException&) {
  } catch (const rt::SocketException& error) {
    Post([what = rt::Format("SocketException: {0} Error Code: {1}", error.GetMessage(), client.GetErrorCode()),
          where = _isConnected ? "" : rt::Format("连接服务器失败: {0}:{1}", address, port)](ILogger& logger) {
      if (!where.empty()) logger.Error(where);
      logger.Error(what);
    });
  } catch (...) {
    Post([error = std::current_exception()](ILogger& logger) { logger.Exception(error); });
  }
  if (!_isConnected.exchange(false)) return;
  Post([](ILogger& logger) {
    logger.Info("消息发送线程退出");
    logger.Info("消息接收线程退出");
  });
}

RT_CLASS(SocketServerManager);

}  // namespace App::Main
