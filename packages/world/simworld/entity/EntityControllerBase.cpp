/*
 * Registers the controller classes with the runtime and ties a new controller to its entity
 * through a weak reference.
 */
#include "world/simworld/entity/EntityControllerBase.h"

#include "engine/core/Describe.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityControllerBase, RT_BASES(Plainkit::Destroyable));
RT_CLASS(EntityDataController, RT_BASES(EntityControllerBase));
RT_CLASS(EntityMiscController, RT_BASES(EntityControllerBase));
RT_CLASS(EntityPopController, RT_BASES(EntityControllerBase));

EntityControllerBase::EntityControllerBase(rt::Ref<SWEntity> entity) : _ent(entity) {
  if (!entity) throw rt::ArgumentNullException("entity");
  // Copied once, so GetID still answers after OnDispose has cleared the reference.
  _id = entity->GetSceneObject()->GetInstanceID();
}

}  // namespace Kestrum::Nimbo::SimWorld
