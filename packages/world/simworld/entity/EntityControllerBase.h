#pragma once
#include "foundation/plainkit/Destroyable.h"
#include "world/simworld/Fwd.h"

namespace Kestrum::Nimbo::SimWorld {

// A behaviour of one entity, at most one of a class. It is made while the entity is assembled, mostly by a record of
// its configuration, and disposed when the entity is released.
class EntityControllerBase : public Plainkit::Destroyable {
  RT_OBJECT(EntityControllerBase)
  // Returns none once the controller is disposed.
  rt::Ref<SWEntity> GetOwnerEntity() const { return _ent.Lock(); }
  // Returns the instance id of the owner's scene object.
  int32_t GetID() const { return _id; }

  // The entity has all its controllers; it has its state and place; its children are there too.
  virtual void OnAssembled() {}
  virtual void OnSelfInitialized() {}
  virtual void OnCompletelyInitialized() {}

 protected:
  // ArgumentNullException for a missing or destroyed entity. What the class offers as an IEntityMember or IDataDriven
  // is wired when the entity registers it.
  explicit EntityControllerBase(rt::Ref<SWEntity> entity);
  // Derived classes do their own part and call this.
  void OnDispose() override { _ent = nullptr; }

 private:
  rt::WeakRef<SWEntity> _ent;
  int32_t _id = 0;
};

// Controllers for games to derive from or to register, without a behaviour of their own.
class EntityDataController : public EntityControllerBase {
  RT_OBJECT(EntityDataController)
  explicit EntityDataController(rt::Ref<SWEntity> entity) : EntityControllerBase(std::move(entity)) {}
};
class EntityMiscController : public EntityControllerBase {
  RT_OBJECT(EntityMiscController)
  explicit EntityMiscController(rt::Ref<SWEntity> entity) : EntityControllerBase(std::move(entity)) {}
};
class EntityPopController : public EntityControllerBase {
  RT_OBJECT(EntityPopController)
  explicit EntityPopController(rt::Ref<SWEntity> entity) : EntityControllerBase(std::move(entity)) {}
  virtual void TryPop() {}
};

}  // namespace Kestrum::Nimbo::SimWorld
