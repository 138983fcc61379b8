#include "foundation/union/natives/RouteAsync.h"

#include <condition_variable>
#include <thread>

#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/host/HostApp.h"
#include "engine/text/Json.h"

namespace Kestrum::Zaziv::Natives {
namespace {

constexpr std::string_view kScheme = "kestrum://";
// Bursts of routes are sent in one go.
constexpr std::chrono::milliseconds kPause{100};

class Sender {
 public:
  // The thread sends to the very end of the process, so what it needs has to be made first and destroyed later.
  Sender() { rt::HostApp::Get(); }

  void Add(std::string protocol) {
    bool starts;
    {
      std::lock_guard guard(_lock);
      _queue.push_back(std::move(protocol));
      starts = !_thread.joinable();
      if (starts) _thread = std::jthread([this](std::stop_token stop) { Run(stop); });
    }
    _signal.notify_all();
    if (starts) rt::Log("[Route] Init RouteAsync OK");
  }

  // Returns when the thread has sent what is queued.
  void Stop() {
    std::jthread thread;  // waited for after the lock is free
    std::lock_guard guard(_lock);
    thread.swap(_thread);
  }

 private:
  void Run(const std::stop_token& stop) {
    // One that was told to stop may still be sending.
    std::lock_guard turn(_turn);
    rt::Ref<rt::HostApp> app = rt::HostApp::Get();
    if (app) app->AttachThread();
    std::unique_lock lock(_lock);
    while (true) {
      _signal.wait(lock, stop, [this] { return !_queue.empty(); });
      while (!_queue.empty()) {
        std::string protocol = std::move(_queue.front());
        _queue.pop_front();
        lock.unlock();
        Send(protocol);
        lock.lock();
      }
      if (stop.stop_requested()) break;
      _signal.wait_for(lock, stop, kPause, [] { return false; });
    }
    lock.unlock();
    if (app) app->DetachThread();
  }

  void Send(const std::string& protocol) const {
    try {
      _javaClass.CallStatic("sendMessage", {"openProtocol", protocol});
    } catch (...) {
      // Into the engine's log alone: the crash reporter would answer a logged exception with another route.
      rt::LogError("[Route] " + rt::ToText(std::current_exception()));
    }
  }

  const rt::JavaClass _javaClass{"com.vosset.kestrum.engine.EngineMessageManager"};
  std::mutex _turn;
  std::mutex _lock;
  std::condition_variable_any _signal;
  std::deque<std::string> _queue;
  std::jthread _thread;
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

static const rt::StateReset reset(rt::Until::ProcessEnds, &RouteAsync::ClearEverything);

}  // namespace Kestrum::Zaziv::Natives
