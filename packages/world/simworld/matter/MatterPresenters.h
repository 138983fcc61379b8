#pragma once
#include "scripting/quilox/variables/VariableRef.h"
#include "world/simworld/matter/MatterContainers.h"

// What a container's content changes in the look and the properties of its entity.
namespace Kestrum::Nimbo::SimWorld::Matters {

// A union, to which games can add presenters of their own.
class IMatterContainerPresenter : public virtual ICreateEntityControllerAndMap {
  RT_INTERFACE(IMatterContainerPresenter)
};

// Serves all presenters of one class on one entity.
class EntityMatterPresenterControllerBase : public EntityControllerBase {
  RT_OBJECT(EntityMatterPresenterControllerBase)
  explicit EntityMatterPresenterControllerBase(rt::Ref<SWEntity> entity) : EntityControllerBase(std::move(entity)) {}
  // Is called after each change of a container's matter or amount. NotSupportedException for a record of another class.
  virtual void Update(const rt::Ref<IMatterContainerPresenter>& presenter, const MatterContainerInfo& info) = 0;
};

template <class TController>
class MatterContainerPresenterBase : public CreateEntityControllerBase<TController>,
                                     public virtual IMatterContainerPresenter {
 public:
  RT_LOCAL_OBJECT(MatterContainerPresenterBase, CreateEntityControllerBase<TController>, IMatterContainerPresenter)
  const rt::Type& GetBaseControllerType() const override { return EntityMatterPresenterControllerBase::StaticType(); }
};

class ChangeAppearanceBBVariablePresenterController : public EntityMatterPresenterControllerBase {
  RT_OBJECT(ChangeAppearanceBBVariablePresenterController)
  using EntityMatterPresenterControllerBase::EntityMatterPresenterControllerBase;
  void Update(const rt::Ref<IMatterContainerPresenter>& presenter, const MatterContainerInfo& info) override;
};

// Writes the matter's colour or texture to a variable. An emptied container leaves the last one.
class ChangeAppearanceBBVariablePresenter
    : public MatterContainerPresenterBase<ChangeAppearanceBBVariablePresenterController> {
  RT_OBJECT(ChangeAppearanceBBVariablePresenter)
  // Both may be absent. They have no binary form, so an entity that has them is shipped as text.
  rt::Ref<::Quillfox::ColorRef> colorVariable;
  rt::Ref<::Quillfox::ObjectRef> texVariable;
};

class SyncWithPropertyPresenterController : public EntityMatterPresenterControllerBase {
  RT_OBJECT(SyncWithPropertyPresenterController)
  using EntityMatterPresenterControllerBase::EntityMatterPresenterControllerBase;
  void Update(const rt::Ref<IMatterContainerPresenter>& presenter, const MatterContainerInfo& info) override;
};

// Gives two properties of the entity the matter's id and its amount. One without a name is left out.
class SyncWithPropertyPresenter : public MatterContainerPresenterBase<SyncWithPropertyPresenterController> {
  RT_OBJECT(SyncWithPropertyPresenter)
  RecordText idPropName;      // of a text
  RecordText amountPropName;  // of a whole number
};

}  // namespace Kestrum::Nimbo::SimWorld::Matters
