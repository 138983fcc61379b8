#pragma once
#include "engine/core/EngineObject.h"
#include "world/simworld/crafting/Recipes.h"

// Recipes whose entries are all of one kind. The world crafts by composite ones; these are for games, which hand them
// the data that the entries look at.
namespace Kestrum::Nimbo::SimWorld::Crafting {

class CommonRecipeBase : public rt::Object, public virtual ICommonRecipe {
  RT_OBJECT(CommonRecipeBase)
  // Entries that ask for a slot too many are logged.
  rt::Ref<ICommonRecipeCraftResult> GetResult(const rt::Ref<rt::Object>& source, const std::vector<rt::Box>& slots,
                                              const rt::Ref<RecipeOptions>& options) const override;

 protected:
  // Returns false where the slots don't satisfy the recipe.
  bool Match(const rt::Ref<rt::Object>& source, const std::vector<rt::Box>& slots,
             const rt::Ref<RecipeOptions>& options, RecipeInfos& inputs, RecipeInfos& outputs) const;
};

// The result of such a recipe, which has no craft time.
template <class TInput, class TOutput>
class CommonRecipeCraftResultOf : public rt::Object, public virtual ICommonRecipeCraftResult {
 public:
  std::vector<rt::Ref<TInput>> inputInfo;
  std::vector<rt::Ref<TOutput>> outputInfo;
  RecipeInfos GetInputInfo() const override { return {inputInfo.begin(), inputInfo.end()}; }
  RecipeInfos GetOutputInfo() const override { return {outputInfo.begin(), outputInfo.end()}; }
  RT_TEMPLATE_OBJECT(CommonRecipeCraftResultOf, RT_BASES(ICommonRecipeCraftResult))
};

// The entries are TRecipeInputs and TRecipeOutputs, which look at TInputs in a craft of a TSrc.
template <class TResult, class TInput, class TRecipeInput, class TRecipeOutput, class TSrc>
class CommonRecipeBaseOf : public CommonRecipeBase {
 public:
  const std::vector<rt::Ref<TRecipeInput>>& GetInputEntires() const { return OrEmpty(_inputEntries); }
  const std::vector<rt::Ref<TRecipeOutput>>& GetOutputEntires() const { return OrEmpty(_outputEntries); }
  std::vector<rt::Ref<ICommonRecipeInput>> GetInputEntries() const override {
    return {GetInputEntires().begin(), GetInputEntires().end()};
  }
  std::vector<rt::Ref<ICommonRecipeOutput>> GetOutputEntries() const override {
    return {GetOutputEntires().begin(), GetOutputEntires().end()};
  }
  void AddInput(rt::Ref<TRecipeInput> entry) { Add(_inputEntries, std::move(entry)); }
  void AddOutput(rt::Ref<TRecipeOutput> entry) { Add(_outputEntries, std::move(entry)); }

  using CommonRecipeBase::GetResult;
  // Returns none where the slots don't satisfy the recipe.
  rt::Ref<TResult> GetResult(const rt::Ref<TSrc>& source, const std::vector<std::vector<TInput>>& slots,
                             const rt::Ref<RecipeOptions>& options) const {
    RecipeInfos inputs, outputs;
    if (!Match(source, std::vector<rt::Box>(slots.begin(), slots.end()), options, inputs, outputs)) return nullptr;
    auto result = rt::New<TResult>();
    for (const auto& info : inputs) result->inputInfo.push_back(rt::Cast<typename TRecipeInput::Info>(info));
    for (const auto& info : outputs) result->outputInfo.push_back(rt::Cast<typename TRecipeOutput::Info>(info));
    return result;
  }

 private:
  template <class T>
  static void Add(RecordList<rt::Ref<T>>& entries, rt::Ref<T> entry) {
    if (!entries) entries.emplace();
    entries->push_back(std::move(entry));
  }

  RecordList<rt::Ref<TRecipeInput>> _inputEntries = std::vector<rt::Ref<TRecipeInput>>();
  RecordList<rt::Ref<TRecipeOutput>> _outputEntries = std::vector<rt::Ref<TRecipeOutput>>();
  RT_TEMPLATE_OBJECT(CommonRecipeBaseOf, RT_BASES(CommonRecipeBase), STOWBIN_FIELD(0, _inputEntries),
                     STOWBIN_FIELD(1, _outputEntries))
};

// A group of recipes that is an engine object, which is asked through this record. Without one, and with one that is no
// such group, it has no recipes.
template <class TGroup, class TRecipe>
class RecipeGroupAssetRef : public rt::Object, public virtual TGroup {
 public:
  rt::Ref<rt::EngineObject> asset;

  rt::Ref<TGroup> GetProxy() const { return rt::Cast<TGroup>(asset); }
  const std::string& GetName() const override {
    static const std::string none;
    auto proxy = GetProxy();
    return proxy ? proxy->GetName() : none;
  }
  std::vector<rt::Ref<TRecipe>> GetRecipes() const override {
    auto proxy = GetProxy();
    return proxy ? proxy->GetRecipes() : std::vector<rt::Ref<TRecipe>>();
  }
  // For authoring tools.
  void DrawAssetObjectPicker() {}
  RT_TEMPLATE_OBJECT(RecipeGroupAssetRef, RT_BASES(TGroup), RT_FIELD(asset))
};

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
