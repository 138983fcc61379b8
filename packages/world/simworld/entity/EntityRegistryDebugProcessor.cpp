/*
 * Validates the registry's group sets one per turn of an interval that the constructor starts,
 * with `_next` kept between turns as the position in the round.
 */
#include "world/simworld/entity/EntityRegistryDebugProcessor.h"

#include "engine/core/Describe.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/time-zone/TimeZoneMan.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityRegistryDebugProcessor, RT_BASES(Plainkit::Destroyable, IProcessor));

EntityRegistryDebugProcessor::EntityRegistryDebugProcessor() {
  TimeZoneMemberExtensions::SwitchTimeZone(_tz, TimeZoneNames::RealWorld);
  _tz->AddInterval(5, {rt::WeakRef(this), &EntityRegistryDebugProcessor::CheckNext}, true);
}

void EntityRegistryDebugProcessor::CheckNext() {
  // Fetched anew each turn, as sets come and go: with one set left and `_next` at 2, the round
  // starts over.
  const std::vector<rt::Ref<EntityRegistry::IGroupSet>> sets = SimWorldMan::GetEntityRegistry()->GetAllGroupSets();
  // After the last one comes a turn without a check.
  if (_next < sets.size())
    sets[_next++]->Validate();
  else
    _next = 0;
}

}  // namespace Kestrum::Nimbo::SimWorld
