#include "sub-apps/frwk/time/FRWKTime.h"

#include <cmath>

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/TakeOut.h"
#include "sub-apps/frwk/time/FRWKCoroutine.h"
#include "sub-apps/frwk/time/TimeHandlers.h"

namespace Ferrowick {

using namespace TimeSystem;

// Handlers that always add another without delay go on in the next run after so many.
constexpr size_t kMaxRounds = 16;

FRWKTime::FRWKTime(const rt::Ref<rt::Object>& refObj, OperateMode mode) : _refObj(refObj), _mode(mode) {
  if (mode == OperateMode::Attached) CheckObj(_refObj);
}
FRWKTime::~FRWKTime() = default;

void FRWKTime::CheckObj(const Owner& owner) {
  if (!owner.IsSupported()) rt::LogError("传入不支持的refObj,当前针对FRWKTime的操作将不会运行，且会在下一帧被移除释放");
}

rt::Ref<FRWKTime> FRWKTime::GetTime(const rt::Ref<rt::Object>& obj) {
  auto child = rt::New<FRWKTime>(obj);
  if (!IsOver()) _children.push_back(child);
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
    _handlers.push_back(handler);
    if (handler->GetMode() == OperateType::FixedFrame) _fixedUpdateEnabled = true;
    if (handler->GetMode() == OperateType::LateFrame) _lateUpdateEnabled = true;
  }
  if (startNow) handler->Start();
  return handler;
}

void FRWKTime::Remove(const rt::Ref<ITimeHandler>& handler) {
  if (!handler.IsNull()) _handlersToRemove.push_back(handler);
}

void FRWKTime::RemoveAll(const rt::Ref<rt::Object>& obj) {
  if (obj.IsNull()) return;
  for (const rt::Ref<Handler>& handler : _handlers) {
    if (handler->GetRefObj() == obj) _handlersToRemove.push_back(handler);
  }
}

void FRWKTime::Operate(OperateType type, float t) {
  if (_mode != OperateMode::Instructed) return rt::LogError("非指令模式的FRWKTime不允许执行Operate方法。");
  const rt::Ref<FRWKTime> self(this);
  Run(type, t);
}

void FRWKTime::SetTimeScale(float value) {
  if (_mode == OperateMode::Instructed) return rt::LogError("指令模式的FRWKTime不允许设置TimeScale。");
  if (!std::isfinite(value)) return rt::LogError("TimeScale不允许被设置为NaN或Infinity");
  _timeScale = value;
}

void FRWKTime::Run(OperateType type, float t) {
  _deltaTime = t;
  DropRemovedHandlers();
  // Both lists may grow meanwhile, and what is new takes part.
  for (size_t i = 0, round = 0; round < kMaxRounds && i < _handlers.size(); ++round) {
    for (const size_t end = _handlers.size(); i < std::min(end, _handlers.size()); ++i) {
      if (_handlers[i]->GetMode() != type) continue;
      const rt::Ref<Handler> handler = _handlers[i];
      // A delay that began in this run gets none of the time that had passed before.
      RunHandler(handler, round == 0 || rt::Is<FrameLoopHandler>(handler) ? t : 0);
    }
  }
  DropDeadChildren();
  for (size_t i = 0; i < _children.size(); ++i) {
    rt::Ref<FRWKTime> child = _children[i];
    if (child->_refObj.IsDestroyed())
      _hasDeadChildren = true;
    else
      child->Run(type, child->_timeScale * t);
  }
}

void FRWKTime::RunHandler(const rt::Ref<Handler>& handler, float t) {
  if (!handler->IsOwnerDestroyed()) {
    rt::Guarded([&] {
      if (handler->GetIsRunning()) handler->Handle(t);
    });
    if (!handler->GetComplete()) return;
  }
  _handlersToRemove.push_back(handler);
}

void FRWKTime::DropRemovedHandlers() {
  if (_handlersToRemove.empty()) return;
  // What goes with a handler may come back to this node.
  std::vector<rt::Ref<ITimeHandler>> removed;
  removed.swap(_handlersToRemove);
  for (size_t i = removed.size(); i-- > 0;) {
    auto found = std::find(_handlers.begin(), _handlers.end(), removed[i]);
    if (found == _handlers.end()) continue;
    rt::Ref<Handler> handler = *found;
    _handlers.erase(found);
    handler->LeaveNode();
  }
  UpdatePhases();
}

void FRWKTime::UpdatePhases() {
  auto has = [&](OperateType type) {
    return std::any_of(_handlers.begin(), _handlers.end(), [&](auto& handler) { return handler->GetMode() == type; });
  };
  if (_fixedUpdateEnabled) _fixedUpdateEnabled = has(OperateType::FixedFrame);
  if (_lateUpdateEnabled) _lateUpdateEnabled = has(OperateType::LateFrame);
}

void FRWKTime::DropDeadChildren() {
  if (!std::exchange(_hasDeadChildren, false)) return;
  auto dead = rt::TakeOut(_children, [](auto& child) { return child->_refObj.IsDestroyed(); });
  for (const rt::Ref<FRWKTime>& child : dead) child->LetGo();
}

bool FRWKTime::IsEnabled(bool FRWKTime::*flag) const {
  if (this->*flag) return true;
  return std::any_of(_children.begin(), _children.end(), [&](auto& child) { return child->IsEnabled(flag); });
}

bool FRWKTime::IsOver() const { return GetDestroyed() || (_mode == OperateMode::Attached && _refObj.IsDestroyed()); }

void FRWKTime::OnDispose() {
  // The lists stay in place meanwhile: who is told of the end may still ask for the tree.
  for (size_t i = 0; i < _children.size(); ++i) rt::Ref(_children[i])->Dispose();
  LetGo();
}

void FRWKTime::LetGo() {
  _refObj = {};
  std::vector<rt::Ref<FRWKTime>> children;
  std::vector<rt::Ref<Handler>> handlers;
  std::vector<rt::Ref<ITimeHandler>> removed;
  children.swap(_children);
  handlers.swap(_handlers);
  removed.swap(_handlersToRemove);
  for (const rt::Ref<FRWKTime>& child : children) child->LetGo();
  for (const rt::Ref<Handler>& handler : handlers) handler->LeaveNode();
}

}  // namespace Ferrowick

RT_CLASS(Ferrowick::FRWKTime, RT_BASES(Ferrowick::SObjectInternal), RT_PROPERTY(TimeScale), RT_GETTER(DeltaTime));
