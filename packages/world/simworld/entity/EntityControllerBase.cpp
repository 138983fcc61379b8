#include "world/simworld/entity/EntityControllerBase.h"

#include "engine/core/Describe.h"
#include "world/simworld/entity/SWEntity.h"

RT_CLASS(Kestrum::Nimbo::SimWorld::EntityControllerBase, RT_BASES(Plainkit::Destroyable));
RT_CLASS(Kestrum::Nimbo::SimWorld::EntityDataController, RT_BASES(Kestrum::Nimbo::SimWorld::EntityControllerBase));
RT_CLASS(Kestrum::Nimbo::SimWorld::EntityMiscController, RT_BASES(Kestrum::Nimbo::SimWorld::EntityControllerBase));
RT_CLASS(Kestrum::Nimbo::SimWorld::EntityPopController, RT_BASES(Kestrum::Nimbo::SimWorld::EntityControllerBase));

namespace Kestrum::Nimbo::SimWorld {

EntityControllerBase::EntityControllerBase(rt::Ref<SWEntity> entity) : _ent(entity) {
  if (!entity) throw rt::ArgumentNullException("entity");
  _id = entity->GetSceneObject()->GetInstanceID();
}

}  // namespace Kestrum::Nimbo::SimWorld
