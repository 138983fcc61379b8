/*
 * Runs the timers of an entity. Initialize binds each timer to the entity and sets its counters,
 * and has to come before Update, because a trigger needs the entity. Update passes the elapsed
 * time on to the timers, and one that is due runs its actions and then emits its signal.
 */
#include "world/simworld/entity/EntityTimers.h"

#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/SimWorldUtil.h"
#include "world/simworld/Utilities.h"
#include "world/simworld/automations/EntityActionProcessor.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/internal/WorldLog.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityTimer, RT_BASES(IEntityMember), STOWBIN_RECORD, STOWBIN_FIELD(0, name), STOWBIN_FIELD(1, timeout),
         STOWBIN_FIELD(2, loopTimes), STOWBIN_FIELD(3, enableOnStart),
         STOWBIN_FIELD(4, actionsOnCycle).With(Stowbin::Array));
RT_CLASS(EntityTimers, STOWBIN_RECORD, STOWBIN_FIELD(0, _timers).With(Stowbin::Array));

void EntityTimer::Reset() {
  _loopTimesLeft = loopTimes;
  _curTime = 0;
}

// Its counters are not saved. One that is started later counts its loops as well.
void EntityTimer::SetEntity(rt::Ref<SWEntity> entity) {
  _ent = entity;
  _enabled = enableOnStart;
  Reset();
}

void EntityTimer::Update(float deltaTime) {
  if (!_enabled) return;
  _curTime += deltaTime;
  // A time equal to the timeout does not trigger yet. In this form a NaN returns as well.
  if (!(_curTime > timeout)) return;
  // With a timeout of 1, a step of 3.5 triggers once and leaves 2.5, so the next two updates
  // trigger too, however short they are.
  _curTime -= timeout;
  // With loopTimes 2 the counter goes 2, 1, 0 and the third trigger switches the timer off: three
  // in all. A negative counter meets neither branch and runs on.
  if (_loopTimesLeft > 0) {
    --_loopTimesLeft;
  } else if (_loopTimesLeft == 0) {
    _enabled = false;
    Reset();
  }
  // Last, since its actions may start it again.
  Trigger();
}

void EntityTimer::Trigger() {
  const rt::Ref<SWEntity> ent = _ent.Lock();
  // Read before the actions, which may end the entity; the signal needs just the id.
  const uint32_t id = ent->GetInstanceId();
  EntityActionProcessor::GetInstance()->Process(ent, actionsOnCycle);
  EntitySignalHelper::EmitWithArg(id, CommonEventNames::TimerTriggered, SimWorldUtil::GetSignalArgument(OrEmpty(name)));
}

void EntityTimers::Initialize(const rt::Ref<SWEntity>& entity) {
  for (const rt::Ref<EntityTimer>& timer : _timers) {
    if (timer) timer->SetEntity(entity);
  }
}

rt::Ref<EntityTimer> EntityTimers::GetTimer(const RecordText& name) const {
  for (const rt::Ref<EntityTimer>& timer : _timers) {
    if (timer && StringOrdinalIgnoreCaseComparer()(timer->name, name)) return timer;
  }
  return nullptr;
}

void EntityTimers::Update(float deltaTime) {
  // Actions may add timers.
  for (size_t i = 0; i < _timers.size(); ++i) {
    // The copy keeps the timer alive if an added one makes the list move its storage. The size is
    // read anew each time, so added timers are updated in the same pass.
    if (const rt::Ref<EntityTimer> timer = _timers[i]) LogFailure([&] { timer->Update(deltaTime); });
  }
}

}  // namespace Kestrum::Nimbo::SimWorld
