#include <thread>

#include "engine/core/Describe.h"
#include "engine/core/Event.h"
#include "engine/core/Log.h"
#include "engine/jobs/Jobs.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Routine.h"
#include "engine/tasks/Threads.h"

// Has a namesake in the platform, which must not answer in its place.
namespace rt {
struct ModuleImage {
  static ModuleImage Read(std::span<const uint8_t> bytes, const std::string& source = "");
  size_t size;
};
ModuleImage ModuleImage::Read(std::span<const uint8_t> bytes, const std::string&) { return {bytes.size()}; }
}  // namespace rt

namespace Hotfix_lodge {

struct Score {
  RT_RECORD(Score)
  int points = 0;
};

class Door : public rt::Object {
  RT_OBJECT(Door)
  void OnLog(const std::string&, const std::string&, rt::LogType) { ++heard; }
  int heard = 0;
};

static const std::string moduleOfFirstType(Door::StaticType().GetModule().GetName());

class AppBehaviour : public rt::Object {
  RT_OBJECT(AppBehaviour)

 private:
  // Leaves behind what a careless game does: listeners, waiting tasks and routines, objects in static variables.
  rt::Task<int> Start(std::string appId, rt::Box options) {
    door = rt::New<Door>();
    rt::AddLogListener({door, &Door::OnLog});
    rt::AddLogListener({rt::WeakRef(door), &Door::OnLog});
    rt::AddLogListener([kept = door](const std::string&, const std::string&, rt::LogType) { ++kept->heard; });
    WaitForEver(door).Forget();
    routine = Blink(door);
    routine.MoveNext();
    rt::Log(appId + " starts " + options.ToString() + " in " + moduleOfFirstType);
    co_return ++starts * 10 + door->heard;
  }
  rt::Task<> WaitForEver(rt::Ref<Door> kept) { co_await rt::Delay(1e9, rt::Clock::Scaled); }
  rt::Routine Blink(rt::Ref<Door> kept) {
    while (true) co_yield nullptr;
  }

  rt::Task<> Follow(rt::Task<> task) {
    co_await task;
    rt::Log("followed");
  }
  rt::Task<> Tick() {
    while (true) {
      co_await rt::NextFrame();
      rt::Log("tick");
    }
  }

  // Gives the platform something to keep that needs the module.
  rt::Box Leave(std::string what) {
    if (what == "object") return rt::New<Door>();
    if (what == "value") return std::vector<Score>(2);
    if (what == "address") return reinterpret_cast<uint64_t>(&moduleOfFirstType);
    if (what == "text") return reinterpret_cast<uint64_t>("A lodge by the lake");
    if (what == "work") return rt::RunOnWorker([] { std::this_thread::sleep_for(std::chrono::milliseconds(50)); });
    if (what == "job") {
      (void)rt::Schedule([] {
        while (rt::OutsideWork::GetCount() > 0) std::this_thread::yield();
      });
    }
    if (what == "call") rt::Log("called");
    if (what == "thread") {
      static thread_local std::string text(100, 'x');
      text += what;
    }
    return nullptr;
  }

  // These stay usable without the module.
  std::vector<int> GetNumbers() { return {1, 2, static_cast<int>(rt::ModuleImage::Read({}).size)}; }
  void Fail() { throw rt::SocketException("lost"); }

  static inline int starts = 0;
  static inline rt::Ref<Door> door;
  static inline rt::Routine routine;
};

RT_CLASS(Score, RT_FIELD(points));
RT_CLASS(Door, RT_FIELD(heard));
RT_CLASS(AppBehaviour, RT_METHOD(Start).Hidden(), RT_METHOD(Leave), RT_METHOD(GetNumbers), RT_METHOD(Fail),
         RT_METHOD(Follow), RT_METHOD(Tick));

}  // namespace Hotfix_lodge
