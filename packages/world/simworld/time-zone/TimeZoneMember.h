#pragma once
#include <memory>

#include "world/simworld/time-zone/CodeTimer.h"
#include "world/simworld/time-zone/TimeZoneCore.h"

namespace Kestrum::Nimbo::SimWorld {

// The clock of one thing in the world, such as an entity, which makes and disposes it. Once placed in a zone it tells
// of every frame, physics step and late call, and runs timers; both go by the scaled time of the clocks above it.
//
//   auto clock = rt::New<TimeZoneMember>();
//   TimeZoneMemberExtensions::SwitchTimeZone(clock, TimeZoneNames::Game);
//   clock->GetOnUpdate()->AddListener({rt::WeakRef(this), &Fish::Swim});      void Swim(TimeSession time)
//   clock->AddTimeout(2, {rt::WeakRef(this), &Fish::Dive});
class TimeZoneMember : public TimeZoneCore, public virtual Plainkit::IDestroyable {
  RT_OBJECT(TimeZoneMember)
  using TimeEvent = Plainkit::SimpleEventOf<TimeSession>;
  TimeZoneMember();

  // No other member of the process has it.
  uint32_t GetId() const { return _id; }
  const std::string& GetName() const override { return _name; }
  rt::Ref<TimeZoneCore> GetParent() const override { return _parent.Lock(); }
  const rt::Ref<TimeEvent>& GetOnUpdate() { return Made(_onUpdate, TimeZoneUpdateType::Update); }
  const rt::Ref<TimeEvent>& GetOnFixedUpdate() { return Made(_onFixedUpdate, TimeZoneUpdateType::FixedUpdate); }
  const rt::Ref<TimeEvent>& GetOnLateUpdate() { return Made(_onLateUpdate, TimeZoneUpdateType::LateUpdate); }
  // For those who place members: the clocks themselves never trigger it.
  const rt::Ref<Plainkit::SimpleEvent>& GetOnParentChange() const { return Made(_onParentChange); }

  // Timers are advanced after OnUpdate, by scaled time unless `unscaled` is set, and stand still while the clock does.
  // These return the timer's id: once after so many seconds, for ever, or `cycleCount` times with that interval, where
  // a negative number has no end. A disposed clock takes no timer and returns 0.
  int AddTimeout(float timeout, rt::Action<> callback, bool unscaled = false) {
    return AddLoop(timeout, 1, std::move(callback), unscaled);
  }
  int AddInterval(float interval, rt::Action<> callback, bool unscaled = false) {
    return AddLoop(interval, -1, std::move(callback), unscaled);
  }
  int AddLoop(float interval, int cycleCount, rt::Action<> callback, bool unscaled = false);
  void RemoveTimer(int id);

  rt::Ref<Plainkit::SimpleEvent> GetOnDestroy() const override { return Made(_onDestroy); }
  bool GetDestroyed() const override { return _destroyed; }
  // Leaves the tree and drops listeners and timers. Inside a callback of one of its own timers that waits for the end
  // of the clock's step.
  void Dispose() override;

 protected:
  void DoUpdate(TimeZoneUpdateType updateType, const TimeSession& time) override;

 private:
  friend class TimeZoneCore;
  using TimeZoneCore::Made;
  const rt::Ref<TimeEvent>& Made(rt::Ref<TimeEvent>& event, TimeZoneUpdateType updateType) {
    TakePart(updateType);
    return Made(event);
  }
  void SetParent(const rt::Ref<TimeZoneCore>& parent);
  void FinishDisposal();

  // First what every pass reads.
  rt::Ref<TimeEvent> _onUpdate, _onFixedUpdate, _onLateUpdate;
  std::unique_ptr<CodeTimers> _timers;  // made with the first one
  bool _isDisposalPutOff = false;
  bool _destroyed = false;
  const uint32_t _id;
  rt::WeakRef<TimeZoneCore> _parent;
  std::string _name;
  mutable rt::Ref<Plainkit::SimpleEvent> _onParentChange, _onDestroy;
};

}  // namespace Kestrum::Nimbo::SimWorld
