#pragma once
#include "world/simworld/automations/EntityReactions.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld {

// Calls the function with each reaction of the entity and each of its triggers that is a TTrigger, in their order. What
// the function runs may destroy the entity, which ends the walk, or change the lists.
template <class TTrigger, class F>
void ForEachTrigger(rt::Ref<SWEntity> entity, F function) {
  rt::Ref<EntityConf> conf = entity ? entity->entityConf : nullptr;
  if (!conf) return;
  for (size_t r = 0; r < OrEmpty(conf->reactions).size(); ++r) {
    rt::Ref<EntityReactionConf> reaction = (*conf->reactions)[r];
    for (size_t t = 0; reaction && t < OrEmpty(reaction->triggers).size(); ++t) {
      rt::Ref<TTrigger> trigger = rt::Cast<TTrigger>((*reaction->triggers)[t]);
      if (trigger.IsNull()) continue;
      function(reaction, trigger);
      if (!entity) return;
    }
  }
}

// Runs each reaction of the entity once for every TTrigger of it for which `matches` holds.
template <class TTrigger, class F>
void RunReactions(const rt::Ref<SWEntity>& entity, F matches) {
  ForEachTrigger<TTrigger>(entity, [&](const rt::Ref<EntityReactionConf>& reaction, const rt::Ref<TTrigger>& trigger) {
    if (matches(*trigger)) reaction->Run(entity);
  });
}

}  // namespace Kestrum::Nimbo::SimWorld
