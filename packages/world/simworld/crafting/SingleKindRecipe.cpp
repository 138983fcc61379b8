#include "world/simworld/crafting/SingleKindRecipe.h"

#include "engine/core/Describe.h"
#include "world/simworld/crafting/internal/MatchEntries.h"
#include "world/simworld/internal/WorldLog.h"

namespace Kestrum::Nimbo::SimWorld::Crafting {

RT_CLASS(CommonRecipeBase, RT_BASES(ICommonRecipe));

rt::Ref<ICommonRecipeCraftResult> CommonRecipeBase::GetResult(const rt::Ref<rt::Object>& source,
                                                              const std::vector<rt::Box>& slots,
                                                              const rt::Ref<RecipeOptions>& options) const {
  RecipeInfos inputs, outputs;
  if (!Match(source, slots, options, inputs, outputs)) return nullptr;
  auto result = rt::New<CommonRecipeCraftResult>();
  result->SetInputInfo(std::move(inputs));
  result->SetOutputInfo(std::move(outputs));
  return result;
}

bool CommonRecipeBase::Match(const rt::Ref<rt::Object>& source, const std::vector<rt::Box>& slots,
                             const rt::Ref<RecipeOptions>& options, RecipeInfos& inputs, RecipeInfos& outputs) const {
  if (slots.empty()) return false;
  const int32_t count = static_cast<int32_t>(slots.size());
  auto report = [&](const char* text) { return [&source, text] { GetWorldLogger()->Error(source, text, source); }; };
  const RecipeSlots inputSlots{count, [&](int32_t i) { return options ? options->GetInputSlotIndex(i) : i; },
                               report("当前entity: {0}提供的inputSlot数量不足以进行合成。")};
  const RecipeSlots outputSlots{count, [&](int32_t i) { return options ? options->GetOutputSlotIndex(i) : i; },
                                report("当前entity: {0}提供的outputSlot数量不足以进行合成。")};
  auto testInput = [&](const rt::Ref<ICommonRecipeInput>& entry) -> SlotTest {
    return [&](int32_t slotIndex, rt::Ref<rt::Object>& info) {
      return entry->GetResult(source, slotIndex, slots[slotIndex], info);
    };
  };
  auto testOutput = [&](const rt::Ref<ICommonRecipeOutput>& entry) -> SlotTest {
    return [&](int32_t slotIndex, rt::Ref<rt::Object>& info) {
      return entry->GetResult(source, slotIndex, slots[slotIndex], inputs, info);
    };
  };
  return MatchEntries<ICommonRecipeInput>(GetInputEntries(), inputSlots, testInput, inputs) &&
         MatchEntries<ICommonRecipeOutput>(GetOutputEntries(), outputSlots, testOutput, outputs);
}

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
