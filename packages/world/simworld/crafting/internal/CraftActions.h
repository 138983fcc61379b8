#pragma once
#include "foundation/plainkit/IDestroyable.h"
#include "world/simworld/automations/EntityActionProcessor.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld::Crafting {

using CraftActions = RecordList<rt::Ref<IEntityActionConf>>;

// Does nothing for an entity that is gone: a craft may outlast it by a moment.
inline void RunActions(const rt::Ref<SWEntity>& entity, const CraftActions& actions) {
  if (Plainkit::IsValid(entity)) EntityActionProcessor::GetInstance()->Process(entity, actions);
}

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
