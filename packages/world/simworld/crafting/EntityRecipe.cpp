/*
 * Matches the entities in a slot against the input entries of a recipe, and describes the entities
 * its output entries ask for. Inputs must be resolved before outputs, because an output can take
 * its variant from an entity that an input found. Nothing is removed or spawned here; the entries
 * only fill info records. An input may succeed with a null info, which means it found nothing and
 * is content with that.
 */
#include "world/simworld/crafting/EntityRecipe.h"

#include <algorithm>

#include "engine/core/Log.h"
#include "engine/core/text/Format.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/entity/EntityProvider.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld::Crafting {

RT_CLASS(EntityRecipe, RT_BASES(EntityRecipe::CommonRecipeBaseOf), STOWBIN_RECORD);
RT_CLASS(EntityRecipe::InputMatchSetting, STOWBIN_RECORD, STOWBIN_FIELD(0, variantPolicy), STOWBIN_FIELD(1, variantId));
RT_CLASS(EntityRecipe::InputInfo, STOWBIN_RECORD, STOWBIN_FIELD(0, instanceId), STOWBIN_FIELD(1, consume),
         STOWBIN_FIELD(2, slotIndex));
RT_CLASS(EntityRecipe::OutputInfo, STOWBIN_RECORD, STOWBIN_FIELD(0, slotIndex), STOWBIN_FIELD(1, entityId),
         STOWBIN_FIELD(2, variantId));
RT_CLASS(EntityRecipeCraftResult, RT_BASES(EntityRecipeCraftResult::CommonRecipeCraftResultOf));
RT_CLASS(EntityRecipeSlot, RT_BASES(ICommonRecipeSlot), STOWBIN_FIELD(0, exactSlotIndexMatch));
RT_CLASS(EntityRecipeInput, RT_BASES(EntityRecipeSlot, ICommonRecipeInput), STOWBIN_RECORD,
         STOWBIN_TAG(ICommonRecipeInput, 0), STOWBIN_FIELD(1, required), STOWBIN_FIELD(2, successOnEmpty),
         STOWBIN_FIELD(3, failOnMany), STOWBIN_FIELD(4, entityId), STOWBIN_FIELD(5, matchSetting),
         STOWBIN_FIELD(6, keepItem));
RT_CLASS(EntityRecipeOutput, RT_BASES(EntityRecipeSlot, ICommonRecipeOutput), STOWBIN_RECORD,
         STOWBIN_TAG(ICommonRecipeOutput, 0), STOWBIN_FIELD(1, outputEntityId), STOWBIN_FIELD(2, matchInputVariantId),
         STOWBIN_FIELD(3, outputVariantId), STOWBIN_FIELD(4, inputSlotIndexToMatch), STOWBIN_FIELD(5, forceSpawn),
         STOWBIN_FIELD(6, count));
RT_CLASS(IEntityRecipeGroup, RT_BASES(ICommonRecipeGroup));
RT_CLASS(EntityRecipeGroupAssetRef, RT_BASES(EntityRecipeGroupAssetRef::RecipeGroupAssetRef));

bool EntityRecipe::InputMatchSetting::CheckMatches(const rt::Ref<SWEntity>& entity) const {
  if (!Plainkit::IsValid(entity) || !entity->entityConf) return false;
  const bool isSame = entity->GetVariantId() == OrEmpty(variantId);
  switch (variantPolicy) {
    case VariantMatchingPolicy::ExactMatch:
      return isSame;
    case VariantMatchingPolicy::Ignore:
      return true;
    case VariantMatchingPolicy::Except:
      return !isSame;
  }
  // Reached when the stored number lies outside the enum, such as 3.
  return false;
}

bool EntityRecipeInput::GetResult(const rt::Ref<SWEntity>&, int32_t slotIndex, const SlotEntities& slotEntities,
                                  rt::Ref<Info>& info) const {
  info = nullptr;
  // Goes before the other tests, so an empty slot passes even for a required entry.
  if (successOnEmpty && slotEntities.empty()) return true;
  // Counts whatever is in the slot, matching or not: two entities fail even an entry that is not
  // required.
  if (failOnMany && slotEntities.size() > 1) return false;
  // Also guards the dereference of entityId in the search below.
  if (OrEmpty(entityId).empty()) return !required;
  // Without a match setting the id alone decides. Later matches in the same slot are ignored.
  const auto found = std::ranges::find_if(slotEntities, [&](const rt::Ref<SWEntity>& entity) {
    return Plainkit::IsValid(entity) && entity->GetEntityId() == *entityId &&
           (!matchSetting || matchSetting->CheckMatches(entity));
  });
  if (found == slotEntities.end()) return !required;
  info = rt::New<Info>();
  info->instanceId = (*found)->GetInstanceId();
  info->consume = !keepItem;
  info->slotIndex = slotIndex;
  return true;
}

bool EntityRecipeOutput::GetResult(const rt::Ref<SWEntity>&, int32_t slotIndex, const SlotEntities&,
                                   const RecipeInfos& inputs, rt::Ref<Info>& info) const {
  info = nullptr;
  // Starts as the default; FindVariant overwrites it only with a variant that exists for the
  // output entity.
  RecordText variant = outputVariantId;
  if (matchInputVariantId && !FindVariant(inputs, variant)) return false;
  info = rt::New<Info>();
  info->slotIndex = slotIndex;
  info->entityId = outputEntityId;
  info->variantId = variant;
  return true;
}

bool EntityRecipeOutput::FindVariant(const RecipeInfos& inputs, RecordText& variant) const {
  // Zero stands for "not found", and the first info with the wanted slot index wins.
  uint32_t id = 0;
  for (const auto& found : CommonRecipeCraftResult::OfKind<EntityRecipe::InputInfo>(inputs))
    if (id == 0 && found->slotIndex == inputSlotIndexToMatch) id = found->instanceId;
  // Compares with the number of infos, not of slots. With two infos, index 2 fails here, while
  // index 1 without a found entity goes on to the default variant.
  if (id == 0 && inputSlotIndexToMatch >= std::ssize(inputs))
    return rt::LogError("inputDataList的数量小于inputSlotIndexToMatch设置的值"), false;
  if (id == 0) return true;
  const rt::Ref<SWEntity> input = SimWorldMan::GetEntityRegistry()->GetEntity(id);
  // The infos hold only ids, so the entity may be gone by now; the output then fails, whatever
  // forceSpawn says.
  if (!Plainkit::IsValid(input))
    return rt::LogError(rt::Format("InputInfo的instanceId:{0}无法获取到目标实体", id)), false;
  const std::string wanted = input->GetVariantId();
  // Asks whether the output entity has the input's variant, since the two can be different
  // entities with different variants.
  if (SimWorldMan::GetEntityProvider()->GetInfo(OrEmpty(outputEntityId), wanted)) {
    variant = wanted;
    return true;
  }
  if (!forceSpawn) return false;
  rt::Log(rt::Format("entityId：{0}没有对应的VariantId:{1},继续使用默认的VariantId:{2}", OrEmpty(outputEntityId),
                     wanted, OrEmpty(outputVariantId)));
  // Succeeds with the variant untouched, so the caller keeps its default.
  return true;
}

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
