/*
 * Registers the recipe interfaces and resolves slot mappings, which are read in two directions.
 * Matching goes from an entry's position to one entity slot, while RecipeUtil walks the entity
 * slots and asks which of them lead to a given entry.
 */
#include "world/simworld/crafting/Recipes.h"

#include <algorithm>

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::SimWorld::Crafting {

RT_CLASS(ICommonRecipeSlot);
RT_CLASS(ICommonRecipeInput, RT_BASES(ICommonRecipeSlot), RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(ICommonRecipeOutput, RT_BASES(ICommonRecipeSlot), RT_MARK(Stowbin::Hybrid::UnloadableUnionAttribute));
RT_CLASS(RecipeOptions::SlotMapping, STOWBIN_RECORD, STOWBIN_FIELD(0, entitySlotIndex),
         STOWBIN_FIELD(1, recipeSlotIndex));
RT_CLASS(RecipeOptions, STOWBIN_RECORD, STOWBIN_FIELD(0, inputSlotMappings).With(Stowbin::Array),
         STOWBIN_FIELD(1, outputSlotMappings).With(Stowbin::Array));
RT_CLASS(ICommonRecipeCraftResult);
RT_CLASS(ICraftTimeProvider);
RT_CLASS(CommonRecipeCraftResult, RT_BASES(ICommonRecipeCraftResult, ICraftTimeProvider));
RT_CLASS(ICommonRecipe);
RT_CLASS(ICommonRecipeGroup);

int32_t RecipeOptions::GetSlotIndex(int32_t i, const SlotMappings& mappings) {
  // With a mapping of entity slot 4 to recipe slot 1, position 1 gives 4 and position 2, being
  // unmapped, stays 2.
  for (const rt::Ref<SlotMapping>& mapping : OrEmpty(mappings))
    if (mapping && mapping->recipeSlotIndex == i) return mapping->entitySlotIndex;
  return i;
}

}  // namespace Kestrum::Nimbo::SimWorld::Crafting

namespace Kestrum::Nimbo::SimWorld {

bool RecipeUtil::HasSlotMappingInfo(const rt::Ref<Crafting::RecipeOptions>& options) {
  return options && !OrEmpty(options->inputSlotMappings).empty();
}

int32_t RecipeUtil::GetMappedInputSlotIndex(const rt::Ref<Crafting::RecipeOptions>& options, int32_t& index,
                                            int32_t slotCount, int32_t targetRecipeSlotIndex) {
  // Also guards the dereference of inputSlotMappings below.
  if (!HasSlotMappingInfo(options)) return -2;
  // The index stays on the slot found, so a caller must raise it before asking for the next. With
  // entity slots 3 and 5 mapped to the target and six slots, starting at 0 gives 3, going on from
  // 4 gives 5, and from 6 gives -1.
  for (; index < slotCount; ++index) {
    auto leadsToTarget = [&](const rt::Ref<Crafting::RecipeOptions::SlotMapping>& mapping) {
      return mapping && mapping->entitySlotIndex == index &&
             (mapping->recipeSlotIndex < 0 || mapping->recipeSlotIndex == targetRecipeSlotIndex);
    };
    if (std::ranges::any_of(*options->inputSlotMappings, leadsToTarget)) return index;
  }
  return -1;
}

}  // namespace Kestrum::Nimbo::SimWorld
