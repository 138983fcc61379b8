/*
 * Matches recipes whose entries all look at the same kind of data. GetResult wraps what Match
 * gathers in a plain result, and Match adapts the boxed slots to the shared MatchRecipe, which
 * asks the inputs first and then the outputs.
 */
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
  // A failed match may leave records of the entries that passed before it, so both lists are
  // dropped.
  if (!Match(source, slots, options, inputs, outputs)) return nullptr;
  auto result = rt::New<CommonRecipeCraftResult>();
  result->SetInputInfo(std::move(inputs));
  result->SetOutputInfo(std::move(outputs));
  return result;
}

bool CommonRecipeBase::Match(const rt::Ref<rt::Object>& source, const std::vector<rt::Box>& slots,
                             const rt::Ref<RecipeOptions>& options, RecipeInfos& inputs, RecipeInfos& outputs) const {
  // The entry is ignored, since every entry gets the same box for a slot. The index needs no check
  // here because MatchEntries keeps it below the slot count.
  auto prepare = [&](const rt::Ref<ICommonRecipeSlot>&) -> ShowSlot {
    return [&](int32_t slotIndex, const auto& look) { return look(slots[slotIndex]); };
  };
  auto report = [&](const char* kind) {
    GetWorldLogger()->Error(source, "当前entity: {0}提供的{1}数量不足以进行合成。", source, kind);
  };
  // An empty slot list fails in MatchRecipe before any entry is asked, and without a report.
  return MatchRecipe(*this, source, {int32_t(slots.size()), options, prepare, report}, inputs, outputs);
}

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
