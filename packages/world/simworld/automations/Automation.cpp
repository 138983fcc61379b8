#include "world/simworld/automations/Automation.h"

#include "world/simworld/internal/WorldLog.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::Automations::IAutomation);
RT_CLASS(Kestrum::Nimbo::SimWorld::Automations::ITrigger);
RT_CLASS(Kestrum::Nimbo::SimWorld::Automations::ICondition);
RT_CLASS(Kestrum::Nimbo::SimWorld::Automations::IJobRunner);
RT_CLASS(Kestrum::Nimbo::SimWorld::IEntityActionConf, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(Kestrum::Nimbo::SimWorld::EntityReactions::IEntityTrigger,
         RT_BASES(Kestrum::Nimbo::SimWorld::Automations::ITriggerOf<Kestrum::Nimbo::SimWorld::SWEntity>),
         RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(Kestrum::Nimbo::SimWorld::EntityConditions::IEntityCondition,
         RT_BASES(Kestrum::Nimbo::SimWorld::Automations::IConditionOf<Kestrum::Nimbo::SimWorld::SWEntity>),
         RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));

namespace Kestrum::Nimbo::SimWorld::Automations {

void LogRunFailure(const rt::Ref<rt::Object>& source) {
  GetWorldLogger()->Exception(std::current_exception(), source.GetObject());
}

void LogMissingCondition(const rt::Ref<rt::Object>& source) {
  GetWorldLogger()->Error(source, "实体:{0}的组合条件中缺少子条件", source);
}

}  // namespace Kestrum::Nimbo::SimWorld::Automations
