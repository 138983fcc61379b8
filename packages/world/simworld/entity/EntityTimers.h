#pragma once
#include <vector>

#include "world/simworld/entity/ControllerConf.h"

namespace Kestrum::Nimbo::SimWorld {

// Runs actions on its entity again and again, and announces each time as the event "TimerTriggered" with its name.
// Authored with the entity; it goes by the entity's clock, and begins anew when the world is loaded.
class EntityTimer : public rt::Object, public virtual IEntityMember {
  RT_OBJECT(EntityTimer)
  RecordText name;
  float timeout = 1;
  int32_t loopTimes = 0;  // after the first time; a negative number has no end
  bool enableOnStart = true;
  RecordList<rt::Ref<IEntityActionConf>> actionsOnCycle = std::vector<rt::Ref<IEntityActionConf>>();

  // A timer that is enabled again goes on where its counters stand.
  bool GetEnabled() const { return _enabled; }
  void SetEnabled(bool value) { _enabled = value; }
  void Reset();
  // Starts one that is to run by itself. What the entity does once it is ready may stop it again.
  void SetEntity(rt::Ref<SWEntity> entity) override;
  // Triggers at most once. What is over is kept for the next update.
  void Update(float deltaTime);

 private:
  void Trigger();

  int32_t _loopTimesLeft = 0;
  float _curTime = 0;
  bool _enabled = false;
  rt::WeakRef<SWEntity> _ent;
};

class EntityTimers : public rt::Object {
  RT_OBJECT(EntityTimers)
  void Initialize(const rt::Ref<SWEntity>& entity);
  // Returns the first timer of that name, in any letter case, or none.
  rt::Ref<EntityTimer> GetTimer(const RecordText& name) const;
  void Update(float deltaTime);
  // To be called before the entity is assembled: one without timers does not listen to its clock.
  void Add(rt::Ref<EntityTimer> timer) { _timers.push_back(std::move(timer)); }
  bool IsEmpty() const { return _timers.empty(); }

 private:
  std::vector<rt::Ref<EntityTimer>> _timers;
};

}  // namespace Kestrum::Nimbo::SimWorld
