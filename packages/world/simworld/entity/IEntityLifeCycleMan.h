#pragma once
#include "world/simworld/entity/EntitySpawnOptions.h"

namespace Kestrum::Nimbo::SimWorld {

// Builds and ends entities. CommonEntityLifeCycleMan is the usual one; a game installs it with
// SimWorldMan::SetInstance.
class IEntityLifeCycleMan : public rt::Interface {
  RT_INTERFACE(IEntityLifeCycleMan)
  virtual void Assemble(rt::Ref<SWEntity> entity) = 0;
  virtual void Initialize(rt::Ref<SWEntity> entity, EntitySpawnOptions options) = 0;
  virtual void Destroy(rt::Ref<SWEntity> entity, bool alsoWipeData) = 0;
};

}  // namespace Kestrum::Nimbo::SimWorld
