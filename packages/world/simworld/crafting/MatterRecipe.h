#pragma once
#include "world/simworld/crafting/SingleKindRecipe.h"
#include "world/simworld/matter/MatterContainers.h"

// Recipe entries that look at the matter which the entities in a slot hold, take from it and add to it.
namespace Kestrum::Nimbo::SimWorld::Crafting {

class MatterRecipeInput;
class MatterRecipeOutput;
class MatterRecipeCraftResult;

// An entity with what its containers held at that moment. It is empty for an entity that holds no matter.
struct MatterRecipeCraftInfo {
  RT_RECORD(MatterRecipeCraftInfo)
  MatterRecipeCraftInfo() = default;
  MatterRecipeCraftInfo(rt::Ref<SWEntity> entity, rt::Ref<Matters::EntityMattersController> ctrl);

  rt::Ref<SWEntity> entity;
  rt::Ref<Matters::EntityMattersController> ctrl;
  std::vector<Matters::MatterContainerInfo> containers;
};

class MatterRecipe : public CommonRecipeBaseOf<MatterRecipeCraftResult, MatterRecipeCraftInfo, MatterRecipeInput,
                                               MatterRecipeOutput, SWEntity> {
  RT_OBJECT(MatterRecipe)
  enum class MatchMethod : int32_t { Any = 0, ByIndex = 1 };
  RT_NESTED_ENUM(MatchMethod, Any, ByIndex)

  // Which containers of each entity come into question: all, or the one with that index. Without a setting all do.
  class MatchSetting : public rt::Object {
    RT_OBJECT(MatchSetting)
    MatchMethod matchMethod = MatchMethod::Any;
    int32_t containerIndex = 0;
  };

  // Matter to take.
  class InputInfo : public rt::Object {
    RT_OBJECT(InputInfo)
    uint32_t instanceId = 0;
    int32_t containerIndex = 0;
    int32_t dumpAmount = 0;
  };
  // Matter to add.
  class OutputInfo : public rt::Object {
    RT_OBJECT(OutputInfo)
    uint32_t instanceId = 0;
    RecordText matterId;
    int32_t containerIndex = 0;
    int32_t fillAmount = 0;
  };
};

class MatterRecipeCraftResult : public CommonRecipeCraftResultOf<MatterRecipe::InputInfo, MatterRecipe::OutputInfo> {
  RT_OBJECT(MatterRecipeCraftResult)
};

class MatterRecipeSlot : public rt::Object, public virtual ICommonRecipeSlot {
  RT_OBJECT(MatterRecipeSlot)
  bool exactSlotIndexMatch = true;
  bool GetExactSlotIndexMatch() const override { return exactSlotIndexMatch; }
};

// Finds a container with enough of the matter. One that is named by its index decides alone: when it does not pass, the
// entry fails even if it is not required.
class MatterRecipeInput
    : public MatterRecipeSlot,
      public virtual ICommonRecipeInputOf<SWEntity, MatterRecipeCraftInfo, MatterRecipe::InputInfo> {
  RT_OBJECT(MatterRecipeInput)
  using Info = MatterRecipe::InputInfo;
  bool required = false;  // otherwise the entry is content with finding nothing
  bool successOnContainerEmpty = false;
  RecordText matterId;
  rt::Ref<MatterRecipe::MatchSetting> matchSetting;
  bool fullAmountDump = false;  // takes what is there, where that is less than the amount
  int32_t dumpAmount = 0;

  using ICommonRecipeInputOf::GetResult;
  bool GetResult(const rt::Ref<SWEntity>& source, int32_t slotIndex, const std::vector<MatterRecipeCraftInfo>& infos,
                 rt::Ref<Info>& info) const override;

 private:
  bool Passes(const rt::Ref<SWEntity>& source, const Matters::MatterContainerInfo& container,
              rt::Ref<Info>& info) const;
};

// Finds a container that takes the matter.
class MatterRecipeOutput
    : public MatterRecipeSlot,
      public virtual ICommonRecipeOutputOf<SWEntity, MatterRecipeCraftInfo, MatterRecipe::OutputInfo> {
  RT_OBJECT(MatterRecipeOutput)
  using Info = MatterRecipe::OutputInfo;
  RecordText matterId;
  rt::Ref<MatterRecipe::MatchSetting> matchSetting;
  bool fullAmountFill = false;  // as much as an empty container holds, whatever the amount says
  int32_t fillAmount = 0;

  using ICommonRecipeOutputOf::GetResult;
  bool GetResult(const rt::Ref<SWEntity>& source, int32_t slotIndex, const std::vector<MatterRecipeCraftInfo>& infos,
                 const RecipeInfos& inputs, rt::Ref<Info>& info) const override;
};

class IMatterRecipeGroup : public virtual ICommonRecipeGroupOf<MatterRecipe> {
  RT_INTERFACE(IMatterRecipeGroup)
};
class MatterRecipeGroupAssetRef : public RecipeGroupAssetRef<IMatterRecipeGroup, MatterRecipe> {
  RT_OBJECT(MatterRecipeGroupAssetRef)
};

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
