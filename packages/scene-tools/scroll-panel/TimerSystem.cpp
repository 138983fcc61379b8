#include "scene-tools/scroll-panel/TimerSystem.h"

#include <fmt/format.h>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/StateReset.h"
#include "engine/device/Application.h"
#include "engine/scene/KeepForApp.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Time.h"

namespace Kestrum::Nimbo::ScrollPanel {
namespace {

rt::WeakRef<TimerSystem> _instance;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { _instance = nullptr; });

rt::Action<int> WithoutCount(rt::Action<> call) {
  if (!call) return nullptr;
  return [call](int) { call(); };
}

}  // namespace

void SimpleTimer::Start(float time) {
  if (_isRunning) throw rt::InvalidOperationException("SimpleTimer is already running");
  currentTime = 0;
  _time = std::abs(time);
  _isRunning = true;
}

void SimpleTimer::Stop(bool resetData) {
  _isRunning = false;
  if (!resetData) return;
  _time = currentTime = 0;
  _triggerTimes = 0;
}

void SimpleTimer::Update() { Update(rt::Time::GetDeltaTime()); }

void SimpleTimer::Update(float time) {
  if (!_isRunning || _mode == SimpleTimerMode::FixedFrameLoop) return;
  rt::Ref self(this);
  if (_mode == SimpleTimerMode::FrameLoop) return Trigger();
  if (_time != 0) currentTime += time;
  if (currentTime < _time) return;
  if (_mode == SimpleTimerMode::Timeout) {
    // Before the listeners, which may start it anew.
    currentTime = _time;
    _isRunning = false;
  }
  Trigger();
  if (_mode == SimpleTimerMode::Interval) CatchUp();
}

// A listener may stop, reset or restart the timer, and a period may be too short to count down with: the loop ends
// anyway.
void SimpleTimer::CatchUp() {
  while (currentTime >= _time && currentTime - _time < currentTime) {
    currentTime -= _time;
    if (_isRunning && currentTime >= _time) Trigger();
  }
}

void SimpleTimer::FixedUpdate() {
  if (_mode == SimpleTimerMode::FixedFrameLoop) Trigger();
}

rt::Ref<TimerSystem> TimerSystem::GetIns() {
  if (!rt::Application::Get().isPlaying) {
    rt::LogError("请勿在Editor模式下尝试访问LazyMonoSingleton!");
    return nullptr;
  }
  if (auto instance = _instance.Lock()) return instance;
  return rt::New<rt::SceneObject>("TimerSystem(Singleton)")->AddComponent<TimerSystem>();
}

void TimerSystem::ClearEverything() {
  if (auto system = _instance.Lock()) rt::DestroyImmediate(system->GetSceneObject());
}

void TimerSystem::OnCreated() {
  if (_instance.Lock()) {
    rt::LogError(fmt::format("There's already an instance of Singleton \"{}\" present!", GetType().GetFullName()));
    return rt::Destroy(GetSceneObject());
  }
  _instance = this;
  SetName("[TimerSystem]");
  rt::SceneManager::ActiveSceneChanged.Add({rt::WeakRef(rt::Ref(this)), &TimerSystem::OnActiveSceneChanged});
  MakeGeneralRefObj();
  rt::KeepForApp(GetSceneObject());
}

void TimerSystem::OnDestroyed() {
  if (_instance.Lock().Get() != this) return;
  _instance = nullptr;
  rt::SceneManager::ActiveSceneChanged.Remove({this, &TimerSystem::OnActiveSceneChanged});
  rt::Destroy(_generalRefObj);
  items.Clear();
}

void TimerSystem::MakeGeneralRefObj() {
  _generalRefObj = rt::New<rt::SceneObject>("TimerSystemRefObj");
  _generalRefObj->SetHideFlags(rt::HideFlags::Hidden | rt::HideFlags::NotSaved);
}

TimerSystem::Timer TimerSystem::Add(SimpleTimerMode mode, const rt::Ref<rt::Object>& refObj, float time,
                                    rt::Action<int> listener) {
  auto timer = rt::New<SimpleTimer>(mode);
  timer->OnTrigger.Add(std::move(listener));
  timer->Start(time);
  if (auto system = GetIns())
    system->items.AddFirst({timer, refObj.IsNull() ? rt::Ref<rt::Object>(system->_generalRefObj) : refObj});
  return timer;
}

TimerSystem::Timer TimerSystem::Timeout(const rt::Ref<rt::Object>& refObj, float timeout, rt::Action<> onComplete) {
  return Add(SimpleTimerMode::Timeout, refObj, timeout, WithoutCount(std::move(onComplete)));
}

TimerSystem::Timer TimerSystem::Interval(const rt::Ref<rt::Object>& refObj, float interval, rt::Action<int> onTrigger) {
  return Add(SimpleTimerMode::Interval, refObj, interval, std::move(onTrigger));
}

TimerSystem::Timer TimerSystem::FrameLoop(const rt::Ref<rt::Object>& refObj, rt::Action<> onFrameLoop) {
  return Add(SimpleTimerMode::FrameLoop, refObj, 0, WithoutCount(std::move(onFrameLoop)));
}

TimerSystem::Timer TimerSystem::FixedFrameLoop(const rt::Ref<rt::Object>& refObj, rt::Action<> onFrameLoop) {
  return Add(SimpleTimerMode::FixedFrameLoop, refObj, 0, WithoutCount(std::move(onFrameLoop)));
}

void TimerSystem::RemoveTimer(const rt::Ref<rt::Object>& refObj) {
  if (auto system = _instance.Lock()) system->items.Remove([&](const Item& item) { return item.refObject == refObj; });
}

void TimerSystem::RemoveTimer(const Timer& timer) {
  if (auto system = _instance.Lock()) system->items.Remove([&](const Item& item) { return item.timer == timer; });
}

void TimerSystem::Pass(void (SimpleTimer::*tick)()) {
  items.ForEach([&](const Item& item) {
    if (item.timer->GetCompleted() || !item.refObject) return false;
    (*item.timer.*tick)();
    return true;
  });
}

RT_CLASS(SimpleTimer);
RT_CLASS(TimerSystem, RT_BASES(rt::Behaviour));

}  // namespace Kestrum::Nimbo::ScrollPanel
