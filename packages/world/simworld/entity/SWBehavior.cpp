/*
 * Finds a behaviour's entity and time zone on first use and keeps them for later calls.
 */
#include "world/simworld/entity/SWBehavior.h"

#include "engine/core/Describe.h"
#include "world/simworld/time-zone/TimeZoneMember.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(SWBehavior, RT_BASES(rt::Behaviour, ISWBehavior));

rt::Ref<SWEntity> SWBehavior::GetEntity() {
  // Marked as done even if nothing is found, so the component is searched for once.
  if (!std::exchange(_initialized, true)) _entity = GetComponent<SWEntity>();
  return _entity.Lock();
}

rt::Ref<TimeZoneMember> SWBehavior::GetTimeZone() {
  // Unlike the entity, a missing time zone is asked for again at the next call.
  if (_tz.IsNull())
    if (const rt::Ref<SWEntity> entity = GetEntity()) _tz = entity->GetTimeZone();
  return _tz;
}

}  // namespace Kestrum::Nimbo::SimWorld
