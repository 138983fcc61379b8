/*
 * Runs a behaviour's routines and delayed calls. Routines go to a runner that is made at the first
 * start; delayed calls wait in a list with their due times until MakeLaterCalls is given the
 * current time. A call may add or cancel others while it runs, so the list is searched afresh
 * after it.
 */
#include "engine/scene/Behaviour.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/LogSubject.h"
#include "engine/core/TakeOut.h"
#include "engine/scene/ParticleListener.h"
#include "engine/scene/internal/FrameCalls.h"
#include "engine/tasks/Time.h"

namespace rt {

RT_CLASS(Behaviour, RT_BASES(Component));
RT_CLASS(IParticleListener);

void Behaviour::Enter() { FrameCalls::Enter(*this); }
void Behaviour::Leave() { FrameCalls::Leave(*this); }

// Deactivation ends the routines and keeps the delayed calls; destruction ends both.
void Behaviour::Rest(bool forGood) {
  if (!_routines.IsNull()) _routines->StopAll();
  if (forGood) CancelAllCalls();
}

// Asks whether the object is active, not whether the component is enabled, so a disabled one can
// still start routines.
Ref<RunningRoutine> Behaviour::StartRoutine(const Ref<Enumerator>& routine) {
  if (IsDestroyed() || !GetSceneObject()->GetActiveInHierarchy()) {
    LogError("A routine cannot start, the object is inactive: " + ToString(), this);
    return nullptr;
  }
  if (_routines.IsNull()) _routines = New<RoutineRunner>();
  return _routines->Start(routine);
}
void Behaviour::StopRoutine(const Ref<Enumerator>& routine) {
  if (!_routines.IsNull()) _routines->Stop(routine);
}
void Behaviour::StopAllRoutines() {
  if (!_routines.IsNull()) _routines->StopAll();
}

void Behaviour::CallLater(const Action<>& call, double delay) { AddLaterCall({call, Time::GetTime() + delay, 0}); }
void Behaviour::CallRepeatedly(const Action<>& call, double delay, double interval) {
  // Zero would mark a call made once. Written this way, the test also turns away NaN.
  if (!(interval > 0)) throw ArgumentOutOfRangeException("interval", "The interval of repeated calls is above zero.");
  AddLaterCall({call, Time::GetTime() + delay, interval});
}
void Behaviour::AddLaterCall(LaterCall call) {
  if (IsDestroyed()) return;
  if (!std::exchange(_isCaller, true)) FrameCalls::AddCaller(*this);
  _laterCalls.push_back(std::move(call));
}
void Behaviour::CancelCalls(const Action<>& call) {
  TakeOut(_laterCalls, [&](const LaterCall& each) { return each.call == call; });
}
// The list is swapped out before its calls die, so one added meanwhile lands in a fresh list and
// is dropped in the next round.
void Behaviour::CancelAllCalls() {
  // What dies with a call may ask for another.
  while (!_laterCalls.empty()) std::exchange(_laterCalls, {});
}
bool Behaviour::IsCallWaiting(const Action<>& call) const {
  return std::any_of(_laterCalls.begin(), _laterCalls.end(), [&](const LaterCall& each) { return each.call == call; });
}

// With due 1, interval 0.5 and time 3.2, a repeated call runs once and is next due at max(1.5,
// 3.2) = 3.2.
void Behaviour::MakeLaterCalls(double time) {
  for (LaterCall& each : _laterCalls) each.isDue = each.due <= time;
  // One at a time: a call may take back others, and those that it adds wait for the next frame.
  for (;;) {
    auto next = std::find_if(_laterCalls.begin(), _laterCalls.end(), [](const LaterCall& each) { return each.isDue; });
    if (next == _laterCalls.end()) return;
    // Copied, because the entry may be erased below and the call itself may change the list.
    Action<> call = next->call;
    next->isDue = false;
    // A long frame is not made up for by a row of calls.
    if (next->interval > 0)
      next->due = std::max(next->due + next->interval, time);
    else
      _laterCalls.erase(next);
    LogSubject subject(this);
    Guarded([&] { call(); }, this);
  }
}

}  // namespace rt
