#pragma once
#include "world/simworld/entity/EntityConf.h"
#include "world/simworld/entity/IEntityLifeCycleMan.h"

namespace Kestrum::Nimbo::SimWorld {

// The usual life of an entity. A game changes steps by overriding them:
//
//   Assemble      data is found or made; it is registered; its records get their controllers; event "Assembled"
//   Initialize    it gets its place, parent, state and properties; event "SelfInitialized"; its children are spawned;
//                 event "CompletelyInitialized"; the actions on ready run
//   Destroy       event "OnDestroy", while it is still registered
class CommonEntityLifeCycleMan : public rt::Object, public virtual IEntityLifeCycleMan {
  RT_OBJECT(CommonEntityLifeCycleMan)
  void Assemble(rt::Ref<SWEntity> entity) override;
  void Initialize(rt::Ref<SWEntity> entity, EntitySpawnOptions options) override;
  void Destroy(rt::Ref<SWEntity> entity, bool alsoWipeData) override;

 protected:
  virtual void DataDrivenEntityConfCommon(const rt::Ref<SWEntity>& entity, const rt::Ref<EntityConf>& conf);
  virtual void AfterSectionDataDriven(const rt::Ref<SWEntity>& entity, const rt::Ref<IEntityConfSection>& section);
  virtual void AfterDataDriven(const rt::Ref<SWEntity>& entity);
  virtual void OnSelfInitialize(const rt::Ref<SWEntity>& entity, EntitySpawnOptions options);
  virtual void BeforeSelfInitialized(const rt::Ref<SWEntity>& /*entity*/, EntitySpawnOptions) {}
  virtual void AfterSelfInitialized(const rt::Ref<SWEntity>& /*entity*/) {}
  virtual void CompleteInitialize(const rt::Ref<SWEntity>& entity, EntitySpawnOptions options);
  virtual void BeforeCompletelyInitialized(const rt::Ref<SWEntity>& /*entity*/) {}
  virtual void AfterCompletelyInitialized(const rt::Ref<SWEntity>& entity);
  virtual void OnDestroy(const rt::Ref<SWEntity>& /*entity*/) {}

  // The steps' usual work, for those who override them.
  static void TrySpawnChildren(const rt::Ref<SWEntity>& entity, EntitySpawnOptions options);
  static void RunActionsOnReady(const rt::Ref<SWEntity>& entity);
  static void CallControllersAssembled(const rt::Ref<SWEntity>& entity);
  static void CallControllersSelfInitialized(const rt::Ref<SWEntity>& entity);
  static void CallControllersCompletelyInitialized(const rt::Ref<SWEntity>& entity);

  // Checks, for authoring tools, that the sections have what the record and those below it are marked to need.
  // NullReferenceException otherwise. Empties `members`.
  static void CheckRequirements(const rt::Ref<SWEntity>& entity, std::vector<rt::Ref<rt::Object>>& members,
                                const std::vector<rt::Ref<IEntityConfSection>>& sections);
};

// On a record's class, with the section that it needs: Stowbin::MarkWithType<SlotGroupConf>(RequireConfAttribute). With
// the text "derived" a section of a class derived from it will do.
extern const rt::Tag RequireConfAttribute;

}  // namespace Kestrum::Nimbo::SimWorld
