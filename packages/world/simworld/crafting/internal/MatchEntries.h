#pragma once
#include <algorithm>
#include <functional>

#include "engine/core/Log.h"
#include "world/simworld/crafting/Recipes.h"

namespace Kestrum::Nimbo::SimWorld::Crafting {

// Asks an entry about one slot. It is absent for an entry that cannot be asked.
using SlotTest = std::function<bool(int32_t slotIndex, rt::Ref<rt::Object>& info)>;

// The slots in which a recipe looks.
struct RecipeSlots {
  int32_t count;
  std::function<int32_t(int32_t)> indexOf;  // the slot for the entry of a position
  std::function<void()> onMissing;          // reports that an entry asks for a slot too many
};

// Has each entry look for what it needs, and gathers what they find. Returns false as soon as one is not satisfied.
template <class Entry>
bool MatchEntries(const std::vector<rt::Ref<Entry>>& entries, const RecipeSlots& slots,
                  const std::function<SlotTest(const rt::Ref<Entry>&)>& prepare, RecipeInfos& infos) {
  for (int32_t i = 0; i < std::ssize(entries); ++i) {
    if (!entries[i]) return rt::LogError("配方中有空的条目"), false;
    const SlotTest test = prepare(entries[i]);
    if (!test) return false;
    auto isSatisfiedBy = [&](int32_t slotIndex) {
      rt::Ref<rt::Object> info;
      if (!test(slotIndex, info)) return false;
      if (info) infos.push_back(info);
      return true;
    };
    if (entries[i]->GetExactSlotIndexMatch()) {
      const int32_t slotIndex = slots.indexOf(i);
      if (slotIndex < 0 || slotIndex >= slots.count) return slots.onMissing(), false;
      if (!isSatisfiedBy(slotIndex)) return false;
    } else {
      int32_t slotIndex = 0;
      while (slotIndex < slots.count && !isSatisfiedBy(slotIndex)) ++slotIndex;
      if (slotIndex == slots.count) return false;
    }
  }
  return true;
}

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
