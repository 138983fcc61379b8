#pragma once
#include <vector>

#include "engine/core/Disposable.h"
#include "world/simworld/Fwd.h"

namespace Kestrum::Nimbo::SimWorld {

// Keeps what a stage remembers of its entities, by instance id. Only those placed with the scene are remembered as
// deleted.
class IStageSerializer : public virtual rt::IDisposable {
  RT_INTERFACE(IStageSerializer)
  virtual std::vector<uint32_t> GetCommonInstances() const = 0;
  virtual std::vector<uint32_t> GetPresetInstances() const = 0;
  // These return none for an entity that is not recorded.
  virtual rt::Ref<EntityChildData> GetEntityData(uint32_t instanceId, StageEntityKind kind) const = 0;
  virtual rt::Ref<EntityChildData> GetEntityData(const rt::Ref<SWEntity>& entity) const = 0;
  virtual void AddEntity(rt::Ref<SWEntity> entity) = 0;
  virtual void RemoveEntity(rt::Ref<SWEntity> entity) = 0;
  virtual bool IsEntityDeleted(uint32_t instanceId) const = 0;
  // Tells whether the records come from a backup.
  virtual bool WasRestored() const { return false; }
};

}  // namespace Kestrum::Nimbo::SimWorld
