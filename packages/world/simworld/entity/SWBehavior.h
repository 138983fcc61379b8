#pragma once
#include "engine/scene/Behaviour.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld {

// The base of components that stand on an entity's object and go by its clock.
class SWBehavior : public rt::Behaviour, public virtual ISWBehavior {
  RT_OBJECT(SWBehavior)
  // Looks for the entity once; what was found then, or none, stays.
  rt::Ref<SWEntity> GetEntity() override;
  // Returns none until the entity has a clock.
  rt::Ref<TimeZoneMember> GetTimeZone() override;

 private:
  bool _initialized = false;
  rt::WeakRef<SWEntity> _entity;
  rt::Ref<TimeZoneMember> _tz;
};

}  // namespace Kestrum::Nimbo::SimWorld
