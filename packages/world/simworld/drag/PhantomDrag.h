#pragma once
#include "world/simworld/drag/EntityDragController.h"
#include "world/simworld/entity/controllers/EntityPhantomController.h"

namespace Kestrum::Nimbo::SimWorld {

// Drags the entity's phantom in its place. The entity stays where it is until a slot takes it.
class PhantomDragController : public EntityDragControllerBase {
  RT_OBJECT(PhantomDragController)
  explicit PhantomDragController(const rt::Ref<SWEntity>& entity) : EntityDragControllerBase(entity) {}
  // NullReferenceException for an entity without a phantom.
  void OnSelfInitialized() override;
  void Update(::Quillfox::TimeSession time) override;

 protected:
  void BeginDrag(const Data& data) override;
  void OnDragResult(EntityDragResult result, const EntityDropContext& ctx, const rt::RayHit& hitInfo) override;

 private:
  void FlyBack(const rt::Ref<SWEntity>& entity);

  rt::Ref<EntityPhantomControllerBase> _phantomCtrl;
  rt::Ref<rt::Transform> _phantomTrans;
  rt::Ref<RunningTask> _flight;  // back to the entity
};

class PhantomDragConf : public EntityDragConfBase, public ICreateEntityControllerSimpleOf<PhantomDragController> {
  RT_OBJECT(PhantomDragConf)
};

}  // namespace Kestrum::Nimbo::SimWorld
