#pragma once
#include "world/simworld/crafting/SingleKindRecipe.h"

// Recipe entries that look at the entities which sit in a slot, and make new ones.
namespace Kestrum::Nimbo::SimWorld::Crafting {

class EntityRecipeInput;
class EntityRecipeOutput;
class EntityRecipeCraftResult;

class EntityRecipe : public CommonRecipeBaseOf<EntityRecipeCraftResult, rt::Ref<SWEntity>, EntityRecipeInput,
                                               EntityRecipeOutput, SWEntity> {
  RT_OBJECT(EntityRecipe)
  enum class VariantMatchingPolicy : int32_t { ExactMatch = 0, Ignore = 1, Except = 2 };
  RT_NESTED_ENUM(VariantMatchingPolicy, ExactMatch, Ignore, Except)

  class InputMatchSetting : public rt::Object {
    RT_OBJECT(InputMatchSetting)
    VariantMatchingPolicy variantPolicy = VariantMatchingPolicy::ExactMatch;
    RecordText variantId;  // an absent one stands for entities without a variant
    // Never holds for a destroyed entity, nor for an unknown policy.
    bool CheckMatches(const rt::Ref<SWEntity>& entity) const;
  };

  // An entity that was found.
  class InputInfo : public rt::Object {
    RT_OBJECT(InputInfo)
    uint32_t instanceId = 0;
    bool consume = false;  // the craft uses it up
    int32_t slotIndex = 0;
  };
  // An entity to make.
  class OutputInfo : public rt::Object {
    RT_OBJECT(OutputInfo)
    int32_t slotIndex = 0;  // where it goes
    RecordText entityId;
    RecordText variantId;
  };
};

class EntityRecipeCraftResult : public CommonRecipeCraftResultOf<EntityRecipe::InputInfo, EntityRecipe::OutputInfo> {
  RT_OBJECT(EntityRecipeCraftResult)
};

class EntityRecipeSlot : public rt::Object, public virtual ICommonRecipeSlot {
  RT_OBJECT(EntityRecipeSlot)
  bool exactSlotIndexMatch = true;
  bool GetExactSlotIndexMatch() const override { return exactSlotIndexMatch; }
};

// Finds the first entity in the slot that has the id and passes the match setting. Without a setting none does.
class EntityRecipeInput : public EntityRecipeSlot,
                          public virtual ICommonRecipeInputOf<SWEntity, rt::Ref<SWEntity>, EntityRecipe::InputInfo> {
  RT_OBJECT(EntityRecipeInput)
  using Info = EntityRecipe::InputInfo;
  bool required = false;  // otherwise the entry is content with finding nothing
  bool successOnEmpty = false;
  bool failOnMany = false;
  RecordText entityId;
  rt::Ref<EntityRecipe::InputMatchSetting> matchSetting;  // none means any variant
  bool keepItem = false;

  using ICommonRecipeInputOf::GetResult;
  bool GetResult(const rt::Ref<SWEntity>& source, int32_t slotIndex, const SlotEntities& slotEntities,
                 rt::Ref<Info>& info) const override;
};

// Makes one entity, of a variant that can be that of an input. It does not look at what lies in its slot.
class EntityRecipeOutput : public EntityRecipeSlot,
                           public virtual ICommonRecipeOutputOf<SWEntity, rt::Ref<SWEntity>, EntityRecipe::OutputInfo> {
  RT_OBJECT(EntityRecipeOutput)
  using Info = EntityRecipe::OutputInfo;
  RecordText outputEntityId;
  // The entity gets the variant of the input that was found in the slot `inputSlotIndexToMatch`. Where there is no such
  // variant of it, the entry fails, or goes on with the default one if `forceSpawn` is set.
  bool matchInputVariantId = false;
  RecordText outputVariantId;  // the default
  int32_t inputSlotIndexToMatch = 0;
  bool forceSpawn = false;
  int32_t count = 1;  // not used

  using ICommonRecipeOutputOf::GetResult;
  bool GetResult(const rt::Ref<SWEntity>& source, int32_t slotIndex, const SlotEntities& slotEntities,
                 const RecipeInfos& inputs, rt::Ref<Info>& info) const override;

 private:
  bool FindVariant(const RecipeInfos& inputs, RecordText& variant) const;
};

class IEntityRecipeGroup : public virtual ICommonRecipeGroupOf<EntityRecipe> {
  RT_INTERFACE(IEntityRecipeGroup)
};
class EntityRecipeGroupAssetRef : public RecipeGroupAssetRef<IEntityRecipeGroup, EntityRecipe> {
  RT_OBJECT(EntityRecipeGroupAssetRef)
};

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
