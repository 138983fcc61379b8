/*
 * Registers the automation interfaces with the type system, and logs failures on behalf of the
 * automation and condition templates.
 */
#include "world/simworld/automations/Automation.h"

#include "world/simworld/internal/WorldLog.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(Automations::IAutomation);
RT_CLASS(Automations::ITrigger);
RT_CLASS(Automations::ICondition);
RT_CLASS(Automations::IJobRunner);
RT_CLASS(IEntityActionConf, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(EntityReactions::IEntityTrigger, RT_BASES(Automations::ITriggerOf<SWEntity>),
         RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(EntityConditions::IEntityCondition, RT_BASES(Automations::IConditionOf<SWEntity>),
         RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));

}  // namespace Kestrum::Nimbo::SimWorld

namespace Kestrum::Nimbo::SimWorld::Automations {

void LogRunFailure(const rt::Ref<rt::Object>& source) {
  // Call this from inside a catch block, as RunAny does; elsewhere there is no current exception
  // to log.
  GetWorldLogger()->Exception(std::current_exception(), source.GetObject());
}

void LogMissingCondition(const rt::Ref<rt::Object>& source) {
  // Only logs. The calling condition decides the outcome: And and Not fail at once, Or tries its
  // remaining parts.
  GetWorldLogger()->Error(source, "实体:{0}的组合条件中缺少子条件", source);
}

}  // namespace Kestrum::Nimbo::SimWorld::Automations
