/*
 * Turns each pass into the event of its kind and, on frames, an advance of the timers. Asking for
 * an event or adding a timer marks the member up the tree, so that passes reach it. Disposal has
 * two halves: Dispose closes the clock to new timers and parents, FinishDisposal takes it apart,
 * at the end of DoUpdate if a timer was running.
 */
#include "world/simworld/time-zone/TimeZoneMember.h"

#include "engine/core/Describe.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/time-zone/IdGenerator.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(TimeZoneMember, RT_BASES(TimeZoneCore, Plainkit::IDestroyable));

namespace {

// One generator for all members, since parents find them by id and two generators could clash.
uint32_t GenerateId() {
  static IdGenerator generator;
  return generator.GenerateId();
}

// Events log what their listeners throw.
void Trigger(const rt::Ref<TimeZoneMember::TimeEvent>& event, const TimeSession& time) {
  if (!event.IsNull()) event->Trigger(time);
}

}  // namespace

TimeZoneMember::TimeZoneMember() : _id(GenerateId()) {}

void TimeZoneMember::SetParent(const rt::Ref<TimeZoneCore>& parent) {
  _parent = parent;
  _name = parent.IsNull() ? "" : parent->GetName();
  // The new parent's state replaces the member's own; without a parent the last one stays.
  if (!parent.IsNull()) SetPauseState(parent->GetPaused());
}

void TimeZoneMember::DoUpdate(TimeZoneUpdateType updateType, const TimeSession& time) {
  switch (updateType) {
    case TimeZoneUpdateType::Update:
      Trigger(_onUpdate, time);
      // Read after the event, so a timer added by an OnUpdate listener already advances in this
      // step.
      if (_timers) _timers->Advance(time);
      break;
    case TimeZoneUpdateType::FixedUpdate:
      Trigger(_onFixedUpdate, time);
      break;
    case TimeZoneUpdateType::LateUpdate:
      Trigger(_onLateUpdate, time);
      break;
    default:
      throw rt::ArgumentOutOfRangeException("updateType", "there is no call number " + rt::EnumName(updateType));
  }
  if (_isDisposalPutOff) FinishDisposal();
}

int TimeZoneMember::AddLoop(float interval, int cycleCount, rt::Action<> callback, bool unscaled) {
  if (_destroyed) return 0;
  if (!_timers) _timers = std::make_unique<CodeTimers>();
  // Without this, passes would skip a clock that has timers but no listeners.
  TakePart(TimeZoneUpdateType::Update);
  return _timers->Add(interval, cycleCount, std::move(callback), unscaled);
}

void TimeZoneMember::RemoveTimer(int id) {
  if (_timers) _timers->Remove(id);
}

void TimeZoneMember::Dispose() {
  if (_destroyed) return;
  _destroyed = true;
  if (!_timers || !_timers->IsAdvancing()) return FinishDisposal();
  GetWorldLogger()->Warning("somebody is trying to dispose me in the update method!");
  _timers->Clear();
  _isDisposalPutOff = true;
}

void TimeZoneMember::FinishDisposal() {
  // The parent may hold the last Ref, which RemoveChild gives up.
  const rt::Ref<TimeZoneMember> self(this);
  _isDisposalPutOff = false;
  if (const rt::Ref<TimeZoneCore> parent = GetParent(); !parent.IsNull()) parent->RemoveChild(self);
  for (const rt::Ref<TimeEvent>& event : {_onUpdate, _onFixedUpdate, _onLateUpdate}) {
    if (!event.IsNull()) event->RemoveAllListeners();
  }
  if (_timers) _timers->Clear();
  if (!_onDestroy.IsNull()) {
    // Comes last, so listeners find the clock out of the tree and without timers.
    _onDestroy->Trigger();
    _onDestroy->RemoveAllListeners();
  }
}

}  // namespace Kestrum::Nimbo::SimWorld
