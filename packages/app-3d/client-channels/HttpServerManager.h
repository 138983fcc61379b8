#pragma once
#include <deque>
#include <mutex>

#include "app-3d/client-channels/ServerChannel.h"
#include "engine/core/Disposable.h"
#include "services/zqv/log/Log.h"

namespace App::Main {

struct HttpServerRespone : IServerRespone<::ZQV::Request::JsonResponse> {
  std::string CodeString;
};

// Sends its requests one at a time through the host app. One that got no answer goes to the back of the queue, as often
// as it allows. One that is under way when the channel stops is sent again at the next start, before all others.
class HttpServerManager : public rt::Object, public rt::IDisposable, public IServerManager<HttpServerRespone> {
  RT_OBJECT(HttpServerManager)
  enum class StatusType : int32_t { None = 0, Running = 1, Paused = 2, Terminate = 3 };

  explicit HttpServerManager(std::string host) : Host(std::move(host)) {}
  std::string Host;
  StatusType Status = StatusType::None;  // its owner may set Paused, and Running again

  ServerType GetServerType() const override { return ServerType::Http; }
  // Sets a header that goes with every request.
  void AddHeader(const std::string& name, const std::string& value);
  void Start() override;
  void Send(const rt::Ref<IServerRequest>& request) override;
  void Stop() override;
  void Dispose() override { Stop(); }

 private:
  struct HttpServerRequest {
    rt::Ref<IHttpServerRequest> Request;
    int32_t RetryCount = 0;  // that are left
  };
  rt::Task<> RunLoop(rt::CancelToken token);
  rt::Task<::ZQV::Request::JsonResponse> SendRequest(rt::Ref<IHttpServerRequest> request, rt::CancelToken token);
  void OnAnswer(const HttpServerRequest& queued, const ::ZQV::Request::JsonResponse& answer);
  void Enqueue(HttpServerRequest request);
  std::optional<HttpServerRequest> GetFirst();
  void RemoveFirst();

  const rt::Ref<::ZQV::ILogger> _logger = ::ZQV::Log::GetLogger("HttpServerManager");
  ::ZQV::Request::StringMap _headers;
  rt::Ref<rt::CancelSource> _cancellation;
  std::mutex _lock;  // of the queue
  std::deque<HttpServerRequest> _requestQueue;
};

}  // namespace App::Main
