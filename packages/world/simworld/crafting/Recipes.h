#pragma once
#include <functional>

#include "engine/core/Box.h"
#include "engine/core/Exception.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/Fwd.h"

// A recipe says what must lie in the slots of a crafting entity, and what comes of it. Each of its entries looks at
// what one slot holds, and notes what the craft has to use up or to make. CompositeRecipe is what the world crafts by.
namespace Kestrum::Nimbo::SimWorld::Crafting {

using SlotEntities = std::vector<rt::Ref<SWEntity>>;
// What entries have noted. The entries of each kind have records of their own.
using RecipeInfos = std::vector<rt::Ref<rt::Object>>;

class ICommonRecipeSlot : public virtual rt::Interface {
  RT_INTERFACE(ICommonRecipeSlot)
  // The entry looks at one slot only: that of its own position, or the one which the options map that to. The others
  // take the first slot that has something for them, or else are satisfied by any.
  virtual bool GetExactSlotIndexMatch() const = 0;
};

// An input entry. A union, to which games can add kinds of their own; those need a converter as well.
class ICommonRecipeInput : public virtual ICommonRecipeSlot {
  RT_INTERFACE(ICommonRecipeInput)
  // Tells whether the slot satisfies the entry, and then gives in `info` what it found, if anything. `data` is a
  // std::vector of what entries of this kind look at. NotSupportedException for other data, and for a wrong source.
  virtual bool GetResult(const rt::Ref<rt::Object>& source, int32_t slotIndex, const rt::Box& data,
                         rt::Ref<rt::Object>& info) const = 0;
};

// The same for an output entry, which also sees what the input entries found.
class ICommonRecipeOutput : public virtual ICommonRecipeSlot {
  RT_INTERFACE(ICommonRecipeOutput)
  virtual bool GetResult(const rt::Ref<rt::Object>& source, int32_t slotIndex, const rt::Box& data,
                         const RecipeInfos& inputs, rt::Ref<rt::Object>& info) const = 0;
};

// Returns what the box holds as a T. NotSupportedException for anything else.
template <class T>
const T& ExpectData(const rt::Box& data) {
  if (const T* typed = data.TryGet<T>()) return *typed;
  throw rt::NotSupportedException("data");
}
template <class T>
rt::Ref<T> ExpectSource(const rt::Ref<rt::Object>& source) {
  if (rt::Ref<T> typed = rt::Cast<T>(source)) return typed;
  throw rt::NotSupportedException("source");
}

// Entries that look at TInputs, in a craft of a TSrc.
template <class TSrc, class TInput, class TResultInput>
class ICommonRecipeInputOf : public virtual ICommonRecipeInput {
 public:
  virtual bool GetResult(const rt::Ref<TSrc>& source, int32_t slotIndex, const std::vector<TInput>& data,
                         rt::Ref<TResultInput>& info) const = 0;
  bool GetResult(const rt::Ref<rt::Object>& source, int32_t slotIndex, const rt::Box& data,
                 rt::Ref<rt::Object>& info) const final {
    rt::Ref<TResultInput> typed;
    bool isSatisfied = GetResult(ExpectSource<TSrc>(source), slotIndex, ExpectData<std::vector<TInput>>(data), typed);
    info = typed;
    return isSatisfied;
  }
  RT_TEMPLATE_RECORD(ICommonRecipeInputOf, RT_BASES(ICommonRecipeInput))
};

template <class TSrc, class TInput, class TResultOutput>
class ICommonRecipeOutputOf : public virtual ICommonRecipeOutput {
 public:
  virtual bool GetResult(const rt::Ref<TSrc>& source, int32_t slotIndex, const std::vector<TInput>& data,
                         const RecipeInfos& inputs, rt::Ref<TResultOutput>& info) const = 0;
  bool GetResult(const rt::Ref<rt::Object>& source, int32_t slotIndex, const rt::Box& data, const RecipeInfos& inputs,
                 rt::Ref<rt::Object>& info) const final {
    rt::Ref<TResultOutput> typed;
    bool isSatisfied =
        GetResult(ExpectSource<TSrc>(source), slotIndex, ExpectData<std::vector<TInput>>(data), inputs, typed);
    info = typed;
    return isSatisfied;
  }
  RT_TEMPLATE_RECORD(ICommonRecipeOutputOf, RT_BASES(ICommonRecipeOutput))
};

// Says which slots of the entity the entries look at. An entry without a mapping looks at the slot of its own position.
class RecipeOptions : public rt::Object {
  RT_OBJECT(RecipeOptions)
  class SlotMapping : public rt::Object {
    RT_OBJECT(SlotMapping)
    SlotMapping() = default;
    SlotMapping(int32_t entitySlot, int32_t recipeSlot) : entitySlotIndex(entitySlot), recipeSlotIndex(recipeSlot) {}
    int32_t entitySlotIndex = 0;
    int32_t recipeSlotIndex = 0;  // the entry's position
  };
  using SlotMappings = RecordList<rt::Ref<SlotMapping>>;
  SlotMappings inputSlotMappings;
  SlotMappings outputSlotMappings;

  int32_t GetInputSlotIndex(int32_t i) const { return GetSlotIndex(i, inputSlotMappings); }
  int32_t GetOutputSlotIndex(int32_t i) const { return GetSlotIndex(i, outputSlotMappings); }
  // The first mapping counts.
  static int32_t GetSlotIndex(int32_t i, const SlotMappings& mappings);
};

// What a recipe gives when the slots satisfy it.
class ICommonRecipeCraftResult : public virtual rt::Interface {
  RT_INTERFACE(ICommonRecipeCraftResult)
  virtual RecipeInfos GetInputInfo() const = 0;
  virtual RecipeInfos GetOutputInfo() const = 0;
};

class ICraftTimeProvider : public virtual rt::Interface {
  RT_INTERFACE(ICraftTimeProvider)
  // In seconds.
  virtual float GetCraftTime() const = 0;
};

class CommonRecipeCraftResult : public rt::Object,
                                public virtual ICommonRecipeCraftResult,
                                public virtual ICraftTimeProvider {
  RT_OBJECT(CommonRecipeCraftResult)
  RecipeInfos GetInputInfo() const override { return _inputInfo; }
  void SetInputInfo(RecipeInfos info) { _inputInfo = std::move(info); }
  RecipeInfos GetOutputInfo() const override { return _outputInfo; }
  void SetOutputInfo(RecipeInfos info) { _outputInfo = std::move(info); }
  float GetCraftTime() const override { return _craftTime; }
  void SetCraftTime(float seconds) { _craftTime = seconds; }
  // Returns the records of one kind, in their order.
  template <class T>
  static std::vector<rt::Ref<T>> OfKind(const RecipeInfos& infos) {
    std::vector<rt::Ref<T>> found;
    for (const auto& info : infos)
      if (rt::Ref<T> typed = rt::Cast<T>(info)) found.push_back(typed);
    return found;
  }

 private:
  RecipeInfos _inputInfo, _outputInfo;
  float _craftTime = 0;
};

class ICommonRecipe : public virtual rt::Interface {
  RT_INTERFACE(ICommonRecipe)
  virtual std::vector<rt::Ref<ICommonRecipeInput>> GetInputEntries() const = 0;
  virtual std::vector<rt::Ref<ICommonRecipeOutput>> GetOutputEntries() const = 0;
  // Returns none where the slots don't satisfy the recipe. There is one item of data for each slot, of the kind that
  // the entries look at; NotSupportedException from a recipe with entries of several kinds.
  virtual rt::Ref<ICommonRecipeCraftResult> GetResult(const rt::Ref<rt::Object>& source,
                                                      const std::vector<rt::Box>& slots,
                                                      const rt::Ref<RecipeOptions>& options) const = 0;
};

// A list of recipes with a name.
class ICommonRecipeGroup : public virtual rt::Interface {
  RT_INTERFACE(ICommonRecipeGroup)
  virtual const std::string& GetName() const = 0;
  virtual std::vector<rt::Ref<ICommonRecipe>> GetAnyRecipes() const = 0;
};
template <class TRecipe>
class ICommonRecipeGroupOf : public virtual ICommonRecipeGroup {
 public:
  // Some may be absent.
  virtual std::vector<rt::Ref<TRecipe>> GetRecipes() const = 0;
  std::vector<rt::Ref<ICommonRecipe>> GetAnyRecipes() const final {
    std::vector<rt::Ref<TRecipe>> recipes = GetRecipes();
    return {recipes.begin(), recipes.end()};
  }
  RT_TEMPLATE_RECORD(ICommonRecipeGroupOf, RT_BASES(ICommonRecipeGroup))
};

}  // namespace Kestrum::Nimbo::SimWorld::Crafting

namespace Kestrum::Nimbo::SimWorld {

// For games that lay out slots for recipes.
struct RecipeUtil {
  static constexpr std::string_view MENU_GROUP_NAME = "RecipeAsset/";
  // Tells whether there are mappings of inputs.
  static bool HasSlotMappingInfo(const rt::Ref<Crafting::RecipeOptions>& options);
  // Moves `index` on to the next slot of the entity that is mapped to the recipe's slot, or to any by a negative index,
  // and returns it. Returns -1 where there is none left below `slotCount`, and -2 without mappings of inputs.
  static int32_t GetMappedInputSlotIndex(const rt::Ref<Crafting::RecipeOptions>& options, int32_t& index,
                                         int32_t slotCount, int32_t targetRecipeSlotIndex);
};

}  // namespace Kestrum::Nimbo::SimWorld
