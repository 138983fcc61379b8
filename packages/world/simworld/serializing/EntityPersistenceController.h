#pragma once
#include "world/simworld/entity/EntityControllerBase.h"
#include "world/simworld/serializing/ISavePausable.h"

namespace Kestrum::Nimbo::SimWorld {

// Decides whether its entity is being saved, and holds the data bag in which the entity's record may lie.
class EntityPersistenceController : public EntityControllerBase, public virtual ISavePausable {
  RT_OBJECT(EntityPersistenceController)
  explicit EntityPersistenceController(const rt::Ref<SWEntity>& entity) : EntityControllerBase(entity) {}

  bool GetPaused() const override { return _paused; }
  // From the entity's initialisation on, a change also has its saved data follow its place again, and is the event
  // "PersistencePauseStateChange".
  void SetPaused(bool paused);
  // Pauses it without either.
  void DisablePersistenceWithoutNotification() { _paused = true; }
  // Has the entity's record ask this controller. NullReferenceException before the entity has its record.
  void Initialize();

  const rt::Ref<DataBagRC>& GetDataBagRef() const { return _dataBagRc; }
  // It is released with the controller. InvalidOperationException for a second one.
  void SetDataBagRC(rt::Ref<DataBagRC> dataBagRc);

 protected:
  void OnDispose() override;

 private:
  bool _paused = false;
  rt::Ref<DataBagRC> _dataBagRc;
};

namespace EntityPersistenceControllerExtensions {
// Returns the entity's reference to its data bag, none while it holds none, and an empty one for an entity that is gone.
// NotSupportedException for an entity that is not saved.
rt::Ref<DataBagRC> GetDataBagRef(const rt::Ref<SWEntity>& entity);
}  // namespace EntityPersistenceControllerExtensions

}  // namespace Kestrum::Nimbo::SimWorld
