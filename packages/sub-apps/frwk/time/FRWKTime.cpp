/*
 * Passes time down a tree of nodes and calls the handlers that wait in it. An instructed root gets
 * its time through Operate; an attached node gets its parent's time multiplied by its own scale.
 * Each run covers one phase: it walks the node's handlers first, then its children, and drops
 * whatever is complete or has lost its owner. Callbacks may add and remove handlers or end nodes
 * during the walk, so removal is deferred, additions join within a limit, and everything that
 * leaves is told so.
 */
#include "sub-apps/frwk/time/FRWKTime.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "sub-apps/frwk/time/FRWKCoroutine.h"
#include "sub-apps/frwk/time/TimeHandlers.h"

namespace Ferrowick {

using namespace TimeSystem;

// Handlers that always add another without delay go on in the next run after so many.
constexpr int kMaxRounds = 16;

FRWKTime::FRWKTime(const rt::Ref<rt::Object>& refObj, OperateMode mode) : _refObj(refObj), _mode(mode) {
  // An instructed root may go without an owner, so that is reported for attached nodes alone.
  if (mode == OperateMode::Attached) CheckObj(_refObj);
}
FRWKTime::~FRWKTime() = default;

FRWKTime::Entry::Entry(rt::Ref<Handler> handler, int64_t addedInRun)
    : handler(std::move(handler)), addedInRun(addedInRun) {}
// Handlers that complete, are removed or are cleared with the node pass through here, so each of
// them learns that it has left.
FRWKTime::Entry::~Entry() {
  if (!handler.IsNull()) handler->LeaveNode();
}

void FRWKTime::CheckObj(const Owner& owner) {
  // This reports and does not refuse: the handler is still added, and the next run of its phase
  // drops it before it is called.
  if (!owner.IsSupported()) rt::LogError("传入不支持的refObj,当前针对FRWKTime的操作将不会运行，且会在下一帧被移除释放");
}

rt::Ref<FRWKTime> FRWKTime::GetTime(const rt::Ref<rt::Object>& obj) {
  auto child = rt::New<FRWKTime>(obj);
  // A node that never runs keeps no owner: most owners keep their node.
  if (IsOver())
    child->LetGo();
  else
    _children.Add(child);
  return child;
}

rt::Ref<FRWKCoroutine> FRWKTime::GetCoroutineManager() { return rt::New<FRWKCoroutine>(rt::Ref(this)); }

rt::Ref<ITimeHandler> FRWKTime::AddTimeout(const rt::Ref<rt::Object>& obj, rt::Action<> timeoutAction, float timeout,
                                           bool startNow) {
  if (!timeoutAction) throw rt::ArgumentNullException("timeoutAction");
  CheckObj(Owner(obj));
  return Add(rt::New<TimeoutHandler>(obj, std::move(timeoutAction), timeout), startNow);
}

rt::Ref<ITimeHandler> FRWKTime::AddInterval(const rt::Ref<rt::Object>& obj, rt::Action<int> intervalAction,
                                            float interval, bool startNow, bool runAtStart) {
  if (!intervalAction) throw rt::ArgumentNullException("intervalAction");
  CheckObj(Owner(obj));
  return Add(rt::New<IntervalHandler>(obj, std::move(intervalAction), nullptr, interval, runAtStart), startNow);
}

rt::Ref<ITimeHandler> FRWKTime::AddInterval(const rt::Ref<rt::Object>& obj, rt::Action<> intervalAction, float interval,
                                            bool startNow, bool runAtStart) {
  if (!intervalAction) throw rt::ArgumentNullException("intervalAction");
  CheckObj(Owner(obj));
  return Add(rt::New<IntervalHandler>(obj, nullptr, std::move(intervalAction), interval, runAtStart), startNow);
}

rt::Ref<ITimeHandler> FRWKTime::AddFrameLoop(const rt::Ref<rt::Object>& obj, rt::Action<float> frameLoopAction,
                                             bool startNow) {
  return AddLoop(obj, std::move(frameLoopAction), OperateType::Frame, startNow);
}
rt::Ref<ITimeHandler> FRWKTime::AddFixedFrameLoop(const rt::Ref<rt::Object>& obj, rt::Action<float> frameLoopAction,
                                                  bool startNow) {
  return AddLoop(obj, std::move(frameLoopAction), OperateType::FixedFrame, startNow);
}
rt::Ref<ITimeHandler> FRWKTime::AddLateFrameLoop(const rt::Ref<rt::Object>& obj, rt::Action<float> frameLoopAction,
                                                 bool startNow) {
  return AddLoop(obj, std::move(frameLoopAction), OperateType::LateFrame, startNow);
}

rt::Ref<ITimeHandler> FRWKTime::AddLoop(const rt::Ref<rt::Object>& obj, rt::Action<float> action, OperateType mode,
                                        bool startNow) {
  if (!action) throw rt::ArgumentNullException("frameLoopAction");
  CheckObj(Owner(obj));
  return Add(rt::New<FrameLoopHandler>(obj, std::move(action), mode), startNow);
}

void FRWKTime::Check(const rt::Ref<rt::Object>& obj, const rt::Ref<rt::Object>& target,
                     rt::Delegate<bool(const rt::Ref<rt::Object>&)> checker, rt::Action<> onComplete,
                     rt::Action<> onTimeout, float timeLimit) {
  if (target.IsNull()) throw rt::ArgumentNullException("target");
  if (!checker) throw rt::ArgumentNullException("checker");
  if (!onComplete) throw rt::ArgumentNullException("onComplete");
  CheckObj(Owner(obj));
  Add(rt::New<CheckTimeHandler>(obj, target, std::move(checker), std::move(onComplete), std::move(onTimeout),
                                timeLimit),
      true);
}

rt::Ref<ITimeHandler> FRWKTime::Add(rt::Ref<Handler> handler, bool startNow) {
  if (!IsOver()) {
    _handlers.Add({handler, _runs});
    // Marked at once, so that a phase nobody needed so far is asked for before the next run.
    _phases.set(size_t(handler->GetMode()));
  }
  if (startNow) handler->Start();
  // Asked again because Start may call the action, which may end the node. If the node was over
  // from the beginning, the handler has no entry that could tell it to leave.
  if (IsOver()) handler->LeaveNode();
  return handler;
}

template <class F>
void FRWKTime::Retire(const F& matches) {
  _handlers.RemoveAfterWalk([&](const Entry& each) {
    if (!matches(each.handler)) return false;
    // The entry may stay until the walk is over, but the handler is told right away. An interval
    // that is removed in the second of five due calls thus makes no third.
    each.handler->Retire();
    return true;
  });
}
void FRWKTime::Remove(const rt::Ref<ITimeHandler>& handler) {
  Retire([&](auto& each) { return each == handler; });
}

void FRWKTime::RemoveAll(const rt::Ref<rt::Object>& obj) {
  if (!obj.IsNull()) Retire([&](auto& each) { return each->GetRefObj() == obj; });
}

void FRWKTime::Operate(OperateType type, float t) {
  if (_mode != OperateMode::Instructed) return rt::LogError("非指令模式的FRWKTime不允许执行Operate方法。");
  // A callback may drop the last reference to this node; this one keeps it alive until the run is
  // over.
  const rt::Ref<FRWKTime> self(this);
  Run(type, t);
}

void FRWKTime::SetTimeScale(float value) {
  if (_mode == OperateMode::Instructed) return rt::LogError("指令模式的FRWKTime不允许设置TimeScale。");
  // A NaN would spoil the time of the whole subtree. Zero is allowed: frame loops are still called
  // then, with a time of 0.
  if (!std::isfinite(value)) return rt::LogError("TimeScale不允许被设置为NaN或Infinity");
  _timeScale = value;
}

void FRWKTime::Run(OperateType type, float t) {
  _deltaTime = t;
  // Counts the runs of all phases. Handlers added between runs carry the previous number, so those
  // with the current one were added in this run.
  ++_runs;
  // Collected afresh from the handlers that are met below, so a phase fades once its last handler
  // has gone.
  _phases.reset();
  // What comes meanwhile takes part.
  _handlers.ForEach(
      [&](Entry& each) {
        Handler& handler = *each.handler;
        // Set before the phase is compared, or a frame run would forget that somebody waits for a
        // fixed frame.
        _phases.set(size_t(handler.GetMode()));
        if (handler.GetMode() != type) return true;
        if (handler.IsOwnerDestroyed()) return false;
        // A delay that began in this run gets none of the time that had passed before.
        const bool isDelay = each.addedInRun == _runs && !rt::Is<FrameLoopHandler>(each.handler);
        // An exception ends this one call. The handler stays, unless it is complete, and the walk
        // goes on.
        rt::Guarded([&] {
          if (handler.GetIsRunning()) handler.Handle(isDelay ? 0 : t);
        });
        return !handler.GetComplete();
      },
      kMaxRounds);
  _children.ForEach(
      [&](const rt::Ref<FRWKTime>& child) {
        // The node is emptied and not disposed, so somebody who still holds it keeps neither its
        // owner nor its handlers alive.
        if (child->_refObj.IsDestroyed()) return child->LetGo(), false;
        // The product carries on downwards: 3 s with two scales of 0.5 arrive as 0.75 s at the
        // grandchild.
        child->Run(type, child->_timeScale * t);
        return true;
      },
      kMaxRounds);
}

bool FRWKTime::IsAwaited(OperateType type) {
  // One handler deep in the tree is enough to make every node above it answer yes.
  return _phases.test(size_t(type)) || _children.Find([type](auto& child) { return child->IsAwaited(type); });
}

// The missing owner of an instructed root does not count as its end.
bool FRWKTime::IsOver() const { return GetDestroyed() || (_mode == OperateMode::Attached && _refObj.IsDestroyed()); }

void FRWKTime::OnDispose() {
  // The lists stay in place meanwhile: who is told of the end may still ask for the tree.
  _children.ForEach([](const rt::Ref<FRWKTime>& child) { return child->Dispose(), true; });
  LetGo();
}

void FRWKTime::LetGo() {
  _refObj = {};
  // Returning false takes each child off the list once its own subtree is emptied.
  _children.ForEach([](const rt::Ref<FRWKTime>& child) { return child->LetGo(), false; });
  _handlers.Clear();
}

RT_CLASS(FRWKTime, RT_BASES(SObjectInternal), RT_PROPERTY(TimeScale), RT_GETTER(DeltaTime));

}  // namespace Ferrowick
