#pragma once
#include "world/simworld/Processors.h"
#include "world/simworld/crafting/CraftWorkflow.h"

namespace Kestrum::Nimbo::SimWorld {

// Knows how to run the workflows of one class.
class IEntityCraftingProcessUnit : public virtual rt::Interface {
  RT_INTERFACE(IEntityCraftingProcessUnit)
  virtual void TryCraft(rt::Ref<SWEntity> entity, rt::Ref<Crafting::ICraftWorkflowData> workflowData) = 0;
};

}  // namespace Kestrum::Nimbo::SimWorld

namespace Kestrum::Nimbo::SimWorld::Crafting {

// Starts and cancels the workflows of entities. A game that crafts registers it when it sets up its world:
//
//   SimWorldMan::RegisterProcessor<EntityCraftingProcessor>();
//   EntityCraftingProcessor::GetInstance()->TryCraft(oven, "bake");
//
// A craft that can't be started is logged, and changes nothing. An error of a recipe, or of the start of the progress,
// reaches the caller.
class EntityCraftingProcessor : public BaseCentralProcessor<EntityCraftingProcessor, IEntityCraftingProcessUnit> {
  RT_OBJECT(EntityCraftingProcessor)
  EntityCraftingProcessor();

  // ArgumentNullException for a missing or destroyed entity.
  virtual void TryCraft(rt::Ref<SWEntity> ent, const std::string& workflowName);
  virtual void TryCancel(rt::Ref<SWEntity> ent, const std::string& workflowName);
  void TryCancel(const rt::Ref<ICraftWorkflowData>& workflow);
  virtual void TryCancelAll(rt::Ref<SWEntity> ent);
};

class CompositeRecipeCraftingPU : public rt::Object, public virtual IEntityCraftingProcessUnit {
  RT_OBJECT(CompositeRecipeCraftingPU)
  // NotSupportedException for a workflow of another class.
  void TryCraft(rt::Ref<SWEntity> entity, rt::Ref<ICraftWorkflowData> workflowData) override;
  void PresentResult(const rt::Ref<SWEntity>& entity, const rt::Ref<CompositeRecipeCraftWorkflowConf>& workflow,
                     const rt::Ref<CommonRecipeCraftResult>& result);
};

// They answer false for a missing entity or record.
namespace EntityCraftingExtensions {
// A finger has taken the ingredient out of the entity's slots: cancels what would use it up. What a script takes out is
// used up all the same, wherever it has come to.
void CancelCraftsOf(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& ingredient);
// Tells whether a workflow runs that lets no other one start.
bool IsCrafting(const rt::Ref<SWEntity>& entity);
bool IsCrafting(const rt::Ref<SWEntity>& entity, const rt::Ref<ICraftWorkflowData>& workflow);
bool IsCrafting(const rt::Ref<SWEntity>& entity, const rt::Ref<ICraftProgressConf>& progress);
}  // namespace EntityCraftingExtensions

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
