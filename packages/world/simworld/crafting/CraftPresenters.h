#pragma once
#include "engine/math/Vector.h"
#include "engine/tasks/Task.h"
#include "world/simworld/automations/Automation.h"
#include "world/simworld/crafting/Recipes.h"
#include "world/simworld/entity/ControllerConf.h"

// What becomes of a successful craft: its ingredients go, and its products come. This is the only step of a craft that
// changes the world. All of it happens within one frame, when the products are there; until then the ingredients lie in
// their slots and containers, but no other craft of the entity finds them. Whenever the app ends, either they are saved
// or the products.
//
//   _resultPresentConf: !Kestrum.Nimbo.SimWorld.Crafting.CompositeCraftResultPresenterConf
//     presentConfs:
//       - !Kestrum.Nimbo.SimWorld.Crafting.GeneralEntityCraftResultPresenterConf
//         syncInputParent: true
//       - !Kestrum.Nimbo.SimWorld.Crafting.GeneralMatterCraftResultPresenterConf
namespace Kestrum::Nimbo::SimWorld::Crafting {

class ICraftResultPresentConf : public virtual ICreateEntityController {
  RT_INTERFACE(ICraftResultPresentConf)
};

class CraftResultPresentController : public EntityControllerBase {
  RT_OBJECT(CraftResultPresentController)
  // NotSupportedException for a record or a result of another kind.
  virtual void Present(rt::Ref<ICraftResultPresentConf> conf, rt::Ref<rt::Object> result) = 0;

 protected:
  using EntityControllerBase::EntityControllerBase;
};

template <class TController>
class CraftResultPresenterConfBase : public CreateEntityControllerBase<TController>,
                                     public virtual ICraftResultPresentConf {
 public:
  RT_TEMPLATE_OBJECT(CraftResultPresenterConfBase,
                     RT_BASES(CreateEntityControllerBase<TController>, ICraftResultPresentConf))
};

// ---- Composite results

// Presents one kind of ingredients and products. A union, to which games can add kinds of their own.
class ICompositeResultPresentConf : public virtual ICreateEntityControllerAndMap {
  RT_INTERFACE(ICompositeResultPresentConf)
  const rt::Type& GetBaseControllerType() const override;
};

class CompositeCraftResultPresentControllerBase : public EntityControllerBase {
  RT_OBJECT(CompositeCraftResultPresentControllerBase)
  using Conf = rt::Ref<ICompositeResultPresentConf>;
  using Result = rt::Ref<CommonRecipeCraftResult>;

  // Tells whether there is anything of its kind in the result.
  virtual bool CheckNeedsProcess(const Result& result) const = 0;
  // Does what takes time, and takes and gives nothing yet. When it fails, the whole result comes to nothing. What it
  // returns is handed to ProcessResult, or dropped.
  virtual rt::Task<rt::Ref<rt::Object>> PrepareResult(Conf conf, Result result);
  // InvalidCastException for a record of another kind.
  virtual void ProcessResult(const Conf& conf, const Result& result, const rt::Ref<rt::Object>& prepared) = 0;

 protected:
  using EntityControllerBase::EntityControllerBase;
};

// Has the presenters of a workflow do their parts.
class CompositeCraftResultPresentController : public CraftResultPresentController {
  RT_OBJECT(CompositeCraftResultPresentController)
  explicit CompositeCraftResultPresentController(const rt::Ref<SWEntity>& entity)
      : CraftResultPresentController(entity) {}
  // Does not wait for products that take time.
  void Present(rt::Ref<ICraftResultPresentConf> conf, rt::Ref<rt::Object> result) override;

 private:
  struct Part {
    rt::Ref<CompositeCraftResultPresentControllerBase> controller;
    rt::Ref<ICompositeResultPresentConf> conf;
    rt::Ref<rt::Object> prepared = {};
  };
  rt::Task<> Apply(std::vector<Part> parts, rt::Ref<CommonRecipeCraftResult> result);
};

class CompositeCraftResultPresenterConf : public CraftResultPresenterConfBase<CompositeCraftResultPresentController>,
                                          public virtual IDataDriven {
  RT_OBJECT(CompositeCraftResultPresenterConf)
  RecordList<rt::Ref<ICompositeResultPresentConf>> presentConfs = std::vector<rt::Ref<ICompositeResultPresentConf>>();
  // They run at once, and don't wait for products that take time.
  RecordList<rt::Ref<IEntityActionConf>> actionsOnPresent = std::vector<rt::Ref<IEntityActionConf>>();
  void MembersToDrive(DrivenMembers& members) override { members.Add(OrEmpty(presentConfs)); }
};

template <class TController>
class CompositeResultPresentConf : public CreateEntityControllerBase<TController>,
                                   public virtual ICompositeResultPresentConf {
 public:
  // Run on the crafting entity when the products are in their places.
  RecordList<rt::Ref<IEntityActionConf>> onPresentResult = std::vector<rt::Ref<IEntityActionConf>>();
  RT_TEMPLATE_OBJECT(CompositeResultPresentConf,
                     RT_BASES(CreateEntityControllerBase<TController>, ICompositeResultPresentConf),
                     STOWBIN_FIELD(0, onPresentResult).With(Stowbin::Array))
};

// ---- Entities

class GeneralEntityCraftResultPresenterConf;

// Puts new entities in the place of those that the craft uses up.
class GeneralEntityCraftResultPresentController : public CompositeCraftResultPresentControllerBase {
  RT_OBJECT(GeneralEntityCraftResultPresentController)
  explicit GeneralEntityCraftResultPresentController(const rt::Ref<SWEntity>& entity)
      : CompositeCraftResultPresentControllerBase(entity) {}

  bool CheckNeedsProcess(const Result& result) const override;
  // Spawns the products. They are not saved yet.
  rt::Task<rt::Ref<rt::Object>> PrepareResult(Conf conf, Result result) override;
  void ProcessResult(const Conf& conf, const Result& result, const rt::Ref<rt::Object>& prepared) override;
  // Tells whether a craft is about to use the entity up.
  bool IsConsuming(const rt::Ref<SWEntity>& entity) const;

 private:
  class Exchange;
  // Where an ingredient was, or a product comes.
  struct TempInputInfo {
    rt::Ref<SWEntity> parent;
    int32_t parentSlot = 0;
    rt::Vector3 position;
    bool isLoose = false;  // it was dragged or falling
  };
  TempInputInfo Note(uint32_t instanceId, int32_t slotIndex) const;
  static void Place(const rt::Ref<SWEntity>& product, const TempInputInfo& place);

  std::vector<rt::WeakRef<Exchange>> _exchanges;
};

class GeneralEntityCraftResultPresenterConf
    : public CompositeResultPresentConf<GeneralEntityCraftResultPresentController> {
  RT_OBJECT(GeneralEntityCraftResultPresenterConf)
  // Each product takes the place of an ingredient, wherever that is, instead of a slot of the crafting entity.
  bool syncInputParent = false;
};

// ---- Matter

// Takes matter out of containers, and then fills in the new. What a container can't give or take as a whole is logged,
// and the rest goes on.
class GeneralMatterCraftResultPresentController : public CompositeCraftResultPresentControllerBase {
  RT_OBJECT(GeneralMatterCraftResultPresentController)
  explicit GeneralMatterCraftResultPresentController(const rt::Ref<SWEntity>& entity)
      : CompositeCraftResultPresentControllerBase(entity) {}

  bool CheckNeedsProcess(const Result& result) const override;
  // Reserves the matter that it is going to take.
  rt::Task<rt::Ref<rt::Object>> PrepareResult(Conf conf, Result result) override;
  // ArgumentNullException for a missing instance id, ArgumentOutOfRangeException for a negative container index.
  void ProcessResult(const Conf& conf, const Result& result, const rt::Ref<rt::Object>& prepared) override;
  // Returns how much of the container's content crafts are about to take.
  int32_t GetReserved(uint32_t instanceId, int32_t containerIndex) const;

 private:
  class Reservation;
  std::vector<rt::WeakRef<Reservation>> _reservations;
};

class GeneralMatterCraftResultPresenterConf
    : public CompositeResultPresentConf<GeneralMatterCraftResultPresentController> {
  RT_OBJECT(GeneralMatterCraftResultPresenterConf)
};

}  // namespace Kestrum::Nimbo::SimWorld::Crafting
