#pragma once
#include "world/simworld/crafting/CompositeRecipe.h"
#include "world/simworld/crafting/CraftPresenters.h"
#include "world/simworld/crafting/CraftProgress.h"
#include "world/simworld/crafting/ICraftInputSource.h"

// What an entity can craft out of what lies in its slots. EntityCraftingProcessor starts the workflows by name:
//
//   _sections:
//     - !Kestrum.Nimbo.SimWorld.Crafting.EntityCraftingConf
//       workflows:
//         - !Kestrum.Nimbo.SimWorld.Crafting.CompositeRecipeCraftWorkflowConf
//           _name: bake
//           _coreLogic: !Kestrum.Nimbo.SimWorld.Crafting.CompositeRecipeCraftLogic
//             _recipeGroup: !Kestrum.Nimbo.SimWorld.Crafting.CompositeRecipeGroup
//               _recipes: ...
//           _progress: ...               # see CraftProgress.h
//           _resultPresentConf: ...      # see CraftPresenters.h
namespace Kestrum::Nimbo::SimWorld::Crafting {

// Finds out what a craft gives. A union, to which games can add kinds of their own.
class ICraftCoreLogicData : public virtual rt::Interface {
  RT_INTERFACE(ICraftCoreLogicData)
  // Returns none where the source does not have what it takes.
  virtual rt::Ref<rt::Object> GetResult(const rt::Ref<ICraftInputSource>& source) const = 0;
};

// The same for kinds that read a TInput and give a TResult.
template <class TInput, class TResult>
class ICraftCoreLogicDataOf : public virtual ICraftCoreLogicData {
 public:
  virtual rt::Ref<TResult> GetResult(const rt::Ref<TInput>& input) const = 0;
  // NotSupportedException for a source that gives something else.
  rt::Ref<rt::Object> GetResult(const rt::Ref<ICraftInputSource>& source) const final {
    const auto input = rt::Cast<TInput>(source->GetInput());
    if (input.IsNull()) throw rt::NotSupportedException("source");
    return GetResult(input);
  }
  RT_TEMPLATE_RECORD(ICraftCoreLogicDataOf, RT_BASES(ICraftCoreLogicData))
};

// A union too. Each kind needs a unit in EntityCraftingProcessor.
class ICraftWorkflowData : public virtual rt::Interface {
  RT_INTERFACE(ICraftWorkflowData)
  virtual RecordText GetName() const = 0;
  // What must hold for the entity; nothing without one.
  virtual rt::Ref<IEntityCondition> GetCondition() const = 0;
  virtual rt::Ref<ICraftCoreLogicData> GetCraftCore() const = 0;
  // Without one, the result is presented at once.
  virtual rt::Ref<ICraftProgressConf> GetProgress() const = 0;
  virtual rt::Ref<ICraftResultPresentConf> GetResultPresenter() const = 0;
};

// Tries recipes, one after the other, with the content of the entity's slots.
class CompositeRecipeCraftLogic : public rt::Object,
                                  public virtual ICraftCoreLogicDataOf<SWEntity, CommonRecipeCraftResult> {
  RT_OBJECT(CompositeRecipeCraftLogic)
  rt::Ref<RecipeOptions> options;

  using ICraftCoreLogicDataOf::GetResult;
  // Returns the first recipe's result, or none. NullReferenceException for an absent slot.
  rt::Ref<CommonRecipeCraftResult> GetResult(const rt::Ref<SWEntity>& entity) const override;
  void SetRecipeGroup(rt::Ref<ICompositeRecipeGroup> group) { _recipeGroup = std::move(group); }

 private:
  rt::Ref<ICompositeRecipeGroup> _recipeGroup;
};

class CompositeRecipeCraftWorkflowConf : public rt::Object, public virtual ICraftWorkflowData {
  RT_OBJECT(CompositeRecipeCraftWorkflowConf)
  RecordText GetName() const override { return _name; }
  rt::Ref<IEntityCondition> GetCondition() const override { return _condition; }
  rt::Ref<ICraftCoreLogicData> GetCraftCore() const override { return _coreLogic; }
  rt::Ref<ICraftProgressConf> GetProgress() const override { return _progress; }
  rt::Ref<ICraftResultPresentConf> GetResultPresenter() const override { return _resultPresentConf; }

  RecordText _name;
  rt::Ref<CompositeRecipeCraftLogic> _coreLogic;
  rt::Ref<IEntityCondition> _condition;
  rt::Ref<ICompositeCraftProgressConf> _progress;
  rt::Ref<CompositeCraftResultPresenterConf> _resultPresentConf;
};

class EntityCraftingConf : public rt::Object, public virtual IAfterSectionDataDriven {
  RT_OBJECT(EntityCraftingConf)
  // Of several with one name, only the first is started.
  RecordList<rt::Ref<ICraftWorkflowData>> workflows = std::vector<rt::Ref<ICraftWorkflowData>>();
  // Gives the workflows and their parts their controllers.
  void AfterDataDriven(const rt::Ref<SWEntity>& entity) override;
};

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
