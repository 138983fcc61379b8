#pragma once
#include <algorithm>
#include <functional>

#include "engine/core/Log.h"
#include "world/simworld/crafting/Recipes.h"

namespace Kestrum::Nimbo::SimWorld::Crafting {

// Shows an entry what lies in a slot, in the form that it looks at.
using ShowSlot = std::function<bool(int32_t slotIndex, const std::function<bool(const rt::Box& data)>& look)>;

struct RecipeSlots {
  int32_t count;
  rt::Ref<RecipeOptions> options;                                      // may be absent
  std::function<ShowSlot(const rt::Ref<ICommonRecipeSlot>&)> prepare;  // returns none for an entry that cannot be asked
  std::function<void(const char* kind)> onMissing;                     // reports that an entry asks for a slot too many
};

// Has each entry look for what it needs, and gathers what they find. Returns false as soon as one is not satisfied.
template <class Entry, class F>
bool MatchEntries(const std::vector<rt::Ref<Entry>>& entries, const RecipeSlots& slots,
                  int32_t (RecipeOptions::*slotOf)(int32_t) const, const char* kind, RecipeInfos& infos, F getResult) {
  for (int32_t i = 0; i < std::ssize(entries); ++i) {
    const rt::Ref<Entry>& entry = entries[i];
    if (!entry) return rt::LogError("配方中有空的条目"), false;
    const ShowSlot show = slots.prepare(entry);
    if (!show) return false;
    auto isSatisfiedBy = [&](int32_t slotIndex) {
      rt::Ref<rt::Object> info;
      if (!show(slotIndex, [&](const rt::Box& data) { return getResult(*entry, slotIndex, data, info); })) return false;
      if (info) infos.push_back(info);
      return true;
    };
    if (entry->GetExactSlotIndexMatch()) {
      const int32_t slotIndex = slots.options ? (*slots.options.*slotOf)(i) : i;
      if (slotIndex < 0 || slotIndex >= slots.count) return slots.onMissing(kind), false;
      if (!isSatisfiedBy(slotIndex)) return false;
    } else {
      // One that is content with nothing looks on for something.
      const size_t before = infos.size();
      bool isSatisfied = false;
      for (int32_t slotIndex = 0; slotIndex < slots.count && infos.size() == before; ++slotIndex)
        isSatisfied |= isSatisfiedBy(slotIndex);
      if (!isSatisfied) return false;
    }
  }
  return true;
}

// The same for all entries of a recipe.
inline bool MatchRecipe(const ICommonRecipe& recipe, const rt::Ref<rt::Object>& source, const RecipeSlots& slots,
                        RecipeInfos& inputs, RecipeInfos& outputs) {
  return slots.count > 0 &&
         MatchEntries(recipe.GetInputEntries(), slots, &RecipeOptions::GetInputSlotIndex, "inputSlot", inputs,
                      [&](const ICommonRecipeInput& entry, int32_t slotIndex, const rt::Box& data, auto& info) {
                        return entry.GetResult(source, slotIndex, data, info);
                      }) &&
         MatchEntries(recipe.GetOutputEntries(), slots, &RecipeOptions::GetOutputSlotIndex, "outputSlot", outputs,
                      [&](const ICommonRecipeOutput& entry, int32_t slotIndex, const rt::Box& data, auto& info) {
                        return entry.GetResult(source, slotIndex, data, inputs, info);
                      });
}

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
