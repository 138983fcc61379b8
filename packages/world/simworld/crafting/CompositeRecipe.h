#pragma once
#include "engine/scene/content/DataAsset.h"
#include "world/simworld/IPackedRecords.h"
#include "world/simworld/crafting/Recipes.h"

namespace Kestrum::Nimbo::SimWorld::Crafting {

// A recipe whose entries may be of several kinds, so that it turns fruit into juice:
//
//   _inputEntires:
//     - !Kestrum.Nimbo.SimWorld.Crafting.EntityRecipeInput
//       required: true
//       entityId: orange
//       matchSetting: !Kestrum.Nimbo.SimWorld.Crafting.EntityRecipe.InputMatchSetting
//         variantPolicy: Ignore
//   _outputEntries:
//     - !Kestrum.Nimbo.SimWorld.Crafting.MatterRecipeOutput
//       matterId: juice
//       fillAmount: 1
//   _craftTime: 2               # seconds, which pass only if the workflow has a _progress
//
// Its entries don't reserve what they find: two of them may be satisfied by the same entity.
class CompositeRecipe : public rt::Object, public virtual ICommonRecipe {
  RT_OBJECT(CompositeRecipe)
  std::vector<rt::Ref<ICommonRecipeInput>> GetInputEntries() const override { return OrEmpty(_inputEntires); }
  std::vector<rt::Ref<ICommonRecipeOutput>> GetOutputEntries() const override { return OrEmpty(_outputEntries); }
  void AddInput(rt::Ref<ICommonRecipeInput> entry);
  void AddOutput(rt::Ref<ICommonRecipeOutput> entry);
  float GetCraftTime() const { return _craftTime; }
  void SetCraftTime(float seconds) { _craftTime = seconds; }

  // Returns none where the entity's slots don't satisfy the recipe, and for an entity without slots. There is one list
  // for each slot. An entry that no converter handles, and one that asks for a slot too many, is logged. Without
  // options, the entries look at the slots of their own positions.
  rt::Ref<CommonRecipeCraftResult> GetResult(const rt::Ref<SWEntity>& source, const std::vector<SlotEntities>& slots,
                                             const rt::Ref<RecipeOptions>& options) const;
  // NotSupportedException: the entries need entities.
  rt::Ref<ICommonRecipeCraftResult> GetResult(const rt::Ref<rt::Object>& source, const std::vector<rt::Box>& slots,
                                              const rt::Ref<RecipeOptions>& options) const override;

  // Adds a converter for entries of a further kind. ArgumentNullException for none.
  static void RegisterConverter(rt::Ref<class ICompositeInputConverter> converter);
  // The world calls this at its end: a game's code can only be unloaded when nobody holds its objects.
  static void ForgetConvertersOfGames();

 private:
  RecordList<rt::Ref<ICommonRecipeInput>> _inputEntires = std::vector<rt::Ref<ICommonRecipeInput>>();
  RecordList<rt::Ref<ICommonRecipeOutput>> _outputEntries = std::vector<rt::Ref<ICommonRecipeOutput>>();
  float _craftTime = 0;
};

// Gives entries of one kind what they look at.
class ICompositeInputConverter : public virtual rt::Interface {
  RT_INTERFACE(ICompositeInputConverter)
  virtual bool Convertable(const rt::Ref<ICommonRecipeSlot>& entry) const = 0;
  // Returns a std::vector with what there is to look at in the slot.
  virtual rt::Box Convert(const rt::Ref<SWEntity>& source, const SlotEntities& slotEntities) = 0;
  // Takes that back when the entry has been asked.
  virtual void Release(rt::Box list) = 0;
};

// Looks at each entity of a slot by itself. TSlotRecipe is the base class of the entries.
template <class TSlotRecipe, class TInput>
class CompositeInputConverter : public rt::Object, public virtual ICompositeInputConverter {
 public:
  RT_LOCAL_OBJECT(CompositeInputConverter, ICompositeInputConverter)
  virtual TInput ConvertEntity(const rt::Ref<SWEntity>& entity) = 0;

  bool Convertable(const rt::Ref<ICommonRecipeSlot>& entry) const override { return !!rt::Cast<TSlotRecipe>(entry); }
  rt::Box Convert(const rt::Ref<SWEntity>&, const SlotEntities& slotEntities) override {
    std::vector<TInput> list = std::move(_spare);
    list.clear();
    for (const rt::Ref<SWEntity>& entity : slotEntities) list.push_back(ConvertEntity(entity));
    return list;
  }
  // NotSupportedException for a list of another kind.
  void Release(rt::Box list) override {
    auto* typed = list.TryGet<std::vector<TInput>>();
    if (!typed) throw rt::NotSupportedException("list");
    typed->clear();
    _spare = std::move(*typed);
  }

 private:
  std::vector<TInput> _spare;  // empty, with the room that an earlier one had
};

// The recipes that a crafting workflow tries. A union, to which games can add groups of their own.
class ICompositeRecipeGroup : public virtual ICommonRecipeGroupOf<CompositeRecipe> {
  RT_INTERFACE(ICompositeRecipeGroup)
};

class CompositeRecipeGroup : public rt::Object, public virtual ICompositeRecipeGroup {
  RT_OBJECT(CompositeRecipeGroup)
  const std::string& GetName() const override;
  std::vector<rt::Ref<CompositeRecipe>> GetRecipes() const override { return OrEmpty(_recipes); }
  void Add(rt::Ref<CompositeRecipe> recipe);

 private:
  RecordList<rt::Ref<CompositeRecipe>> _recipes = std::vector<rt::Ref<CompositeRecipe>>();
};

// Has the recipes of another group, and none without one.
class CompositeRecipeGroupAssetRef : public rt::Object, public virtual ICompositeRecipeGroup {
  RT_OBJECT(CompositeRecipeGroupAssetRef)
  const std::string& GetName() const override;
  std::vector<rt::Ref<CompositeRecipe>> GetRecipes() const override;

 private:
  rt::Ref<CompositeRecipeGroup> _asset;
};

// A group of recipes in a data asset, for games. It is no member of the union.
class CompositeRecipeGroupAsset : public rt::DataAsset,
                                  public virtual ICommonRecipeGroupOf<CompositeRecipe>,
                                  public PackedListOwner<CompositeRecipe> {
  RT_OBJECT(CompositeRecipeGroupAsset)
  CompositeRecipeGroupAsset() : PackedListOwner("_recipes") {}
  const std::string& GetName() const override { return rt::DataAsset::GetName(); }
  std::vector<rt::Ref<CompositeRecipe>> GetRecipes() const override { return _records; }
};

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
