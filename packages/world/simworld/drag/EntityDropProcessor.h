#pragma once
#include "world/simworld/drag/EntityDragController.h"

namespace Kestrum::Nimbo::SimWorld {

// Puts a dropped entity into the first slot under the pointer that takes it. Where none does, the entity may stay if it
// is releasable and no slot bounced it; otherwise it goes back. Games register it:
//
//   SimWorldMan::RegisterProcessor<EntityDropProcessorV1>();
class EntityDropProcessorV1 : public Plainkit::Destroyable, public virtual IEntityDropProcessor {
  RT_OBJECT(EntityDropProcessorV1)
  EntityDragResult Drop(const EntityDropContext& ctx, rt::RayHit& hitInfo) override;

 protected:
  void OnDispose() override {}
};

}  // namespace Kestrum::Nimbo::SimWorld
