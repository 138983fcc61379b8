#include "foundation/union/natives/RouteAsync.h"

#include <condition_variable>
#include <thread>

#include "engine/core/Log.h"
#include "engine/host/HostApp.h"
#include "engine/text/Json.h"

namespace Kestrum::Zaziv::Natives {
namespace {

constexpr std::string_view kScheme = "kestrum://";
// Bursts of routes are sent in one go.
constexpr std::chrono::milliseconds kPause{100};

class Sender {
 public:
  ~Sender() { Stop(); }

  void Add(std::string protocol) {
    std::lock_guard guard(_lock);
    if (!_running) {
      // The last thread may still be sending what was queued before it was stopped.
      if (_thread.joinable()) _thread.join();
      _running = true;
      _thread = std::thread(&Sender::Run, this);
      rt::Log("[Route] Init RouteAsync OK");
    }
    _queue.push_back(std::move(protocol));
    _signal.notify_all();
  }

  void Stop() {
    std::thread thread;
    {
      std::lock_guard guard(_lock);
      _running = false;
      _signal.notify_all();
      thread.swap(_thread);
    }
    if (thread.joinable()) thread.join();
  }

 private:
  void Run() {
    rt::Ref<rt::HostApp> app = rt::HostApp::Get();
    if (app) app->AttachThread();
    std::unique_lock lock(_lock);
    while (true) {
      _signal.wait(lock, [this] { return !_queue.empty() || !_running; });
      while (!_queue.empty()) {
        std::string protocol = std::move(_queue.front());
        _queue.pop_front();
        lock.unlock();
        Send(protocol);
        lock.lock();
      }
      if (!_running) break;
      _signal.wait_for(lock, kPause, [this] { return !_running; });
    }
    lock.unlock();
    if (app) app->DetachThread();
  }

  static void Send(const std::string& protocol) {
    static const rt::JavaClass javaClass("com.vosset.kestrum.engine.EngineMessageManager");
    try {
      javaClass.CallStatic("sendMessage", {"openProtocol", protocol});
    } catch (...) {
      // Into the engine's log alone: the crash reporter would answer a logged exception with another route.
      rt::LogError("[Route] " + rt::ToText(std::current_exception()));
    }
  }

  std::mutex _lock;
  std::condition_variable _signal;
  std::deque<std::string> _queue;
  std::thread _thread;
  bool _running = false;
};

Sender& Instance() {
  static Sender sender;
  return sender;
}

void Queue(std::string url, const std::function<std::string()>& toJson) {
  if (url.empty()) return rt::LogError("[Route] Invoke url is empty");
  if (!url.starts_with(kScheme)) url.insert(0, kScheme);
  try {
    std::string json = toJson();
    Instance().Add(json.empty() ? url : url + "?" + json);
  } catch (...) {
    rt::LogError("[Route] Invoke 序列化json失败. url=" + url);
    rt::LogException(std::current_exception());
  }
}

}  // namespace

void RouteAsync::Send(const std::string& url, const RouteArguments& args) {
  Queue(url, [&] { return args.IsEmpty() ? "" : args.ToJson(); });
}

void RouteAsync::SendDict(const std::string& url, const RouteArguments& args) {
  if (url.empty()) return;
  Queue(url, [&] { return args.IsEmpty() ? "" : args.ToTextJson(); });
}

void RouteAsync::SendPairs(const std::string& url, const std::vector<std::string>& keyValuePairs) {
  if (keyValuePairs.empty() || keyValuePairs.size() % 2 != 0) {
    return rt::LogError("[Route] keyValuePairs is invalid, " + std::to_string(keyValuePairs.size()) + " % 2!= 0");
  }
  rt::OrderedMap<std::string, std::string> texts;
  for (size_t i = 0; i < keyValuePairs.size(); i += 2) {
    if (keyValuePairs[i + 1].empty()) continue;
    if (!texts.insert(keyValuePairs[i], keyValuePairs[i + 1]))
      throw rt::ArgumentException("the name is there twice: " + keyValuePairs[i], "keyValuePairs");
  }
  Queue(url, [&] { return rt::ToJson(texts); });
}

void RouteAsync::Destory() { Instance().Stop(); }
void RouteAsync::ClearEverything() { Destory(); }

}  // namespace Kestrum::Zaziv::Natives
