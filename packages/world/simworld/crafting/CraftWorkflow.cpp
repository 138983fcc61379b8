/*
 * Works out what an entity can craft from what lies in its slots, and readies its workflows once
 * its data has been loaded. GetResult takes one snapshot of the slots and offers it to the recipes
 * in group order, so an earlier recipe wins over a later one that would fit too. Entities that a
 * craft is already consuming are left out of the snapshot.
 */
#include "world/simworld/crafting/CraftWorkflow.h"

#include "engine/core/text/Format.h"
#include "world/simworld/entity/DataDriven.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/slots/SlotIOControllerBase.h"

namespace Kestrum::Nimbo::SimWorld::Crafting {

RT_CLASS(ICraftInputSource);
// The tag: 0 CompositeRecipeCraftLogic.
RT_CLASS(ICraftCoreLogicData, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(CompositeRecipeCraftLogic, RT_BASES(ICraftCoreLogicData), STOWBIN_RECORD, STOWBIN_TAG(ICraftCoreLogicData, 0),
         STOWBIN_FIELD(0, options), STOWBIN_FIELD(1, _recipeGroup));
// The tag: 0 CompositeRecipeCraftWorkflowConf.
RT_CLASS(ICraftWorkflowData, RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(CompositeRecipeCraftWorkflowConf, RT_BASES(ICraftWorkflowData), STOWBIN_RECORD,
         STOWBIN_TAG(ICraftWorkflowData, 0), STOWBIN_FIELD(0, _name), STOWBIN_FIELD(1, _coreLogic),
         STOWBIN_FIELD(2, _condition), STOWBIN_FIELD(3, _progress), STOWBIN_FIELD(4, _resultPresentConf));
RT_CLASS(EntityCraftingConf, RT_BASES(IAfterSectionDataDriven), STOWBIN_RECORD, STOWBIN_TAG(IEntityConfSection, 3),
         STOWBIN_FIELD(0, workflows).With(Stowbin::Array));

namespace {

// Returns what lies in each slot of the entity, without what another craft is about to use up.
std::vector<SlotEntities> GatherSlots(const rt::Ref<SWEntity>& entity) {
  // May be absent; then nothing is filtered out below.
  const auto presenter = entity->GetController<GeneralEntityCraftResultPresentController>();
  std::vector<SlotEntities> content;
  for (const rt::Ref<Slots::SlotConf>& slot : std::vector(OrEmpty(Slots::InputSlotExtensions::GetSlots(entity)))) {
    // One entry is pushed per slot, so the size is the index of the current slot: an absent third
    // slot reports slot[2].
    if (slot.IsNull()) throw rt::NullReferenceException(rt::Format("slot[{0}]", content.size()));
    const auto controller = Slots::SlotIOControllerBase::Of(slot);
    // A slot without a controller still adds an empty list. Skipping it would shift the later
    // slots to wrong indices.
    SlotEntities entities = controller ? controller->GetEntities(slot->ioConf) : SlotEntities();
    if (presenter) std::erase_if(entities, [&](const auto& held) { return presenter->IsConsuming(held); });
    content.push_back(std::move(entities));
  }
  return content;
}

}  // namespace

rt::Ref<CommonRecipeCraftResult> CompositeRecipeCraftLogic::GetResult(const rt::Ref<SWEntity>& entity) const {
  // Runs before the group is looked at, so an absent slot throws even without a recipe group.
  const std::vector<SlotEntities> slots = GatherSlots(entity);
  if (!_recipeGroup) return nullptr;
  for (const rt::Ref<CompositeRecipe>& recipe : _recipeGroup->GetRecipes()) {
    if (recipe.IsNull()) continue;
    if (const auto result = recipe->GetResult(entity, slots, options)) return result;
  }
  return nullptr;
}

void EntityCraftingConf::AfterDataDriven(const rt::Ref<SWEntity>& entity) {
  // The loop walks a copy, which stays valid even if the analysis changes the list.
  for (const rt::Ref<ICraftWorkflowData>& workflow : std::vector(OrEmpty(workflows))) {
    if (workflow.IsNull()) continue;
    DataDriven::Analyze(entity, workflow);
    DataDriven::Analyze(entity, workflow->GetCraftCore());
    DataDriven::Analyze(entity, workflow->GetProgress());
    DataDriven::Analyze(entity, workflow->GetResultPresenter());
  }
}

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
