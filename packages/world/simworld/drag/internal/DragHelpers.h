#pragma once
#include "world/simworld/drag/EntityTouchConf.h"
#include "world/simworld/entity/SWEntity.h"

namespace rt {
class Camera;
}

namespace Kestrum::Nimbo::SimWorld {

// Returns how the entity moves, if that is a record of this class, or none.
template <class T>
rt::Ref<T> FindMoveConf(const rt::Ref<SWEntity>& entity) {
  const auto touch = entity->entityConf->GetSection<EntityTouchConf>();
  return touch ? rt::Cast<T>(touch->moveConf) : nullptr;
}

// Returns the camera with that tag, or the main camera where none has it.
rt::Ref<rt::Camera> FindCamera(const RecordText& tag);

}  // namespace Kestrum::Nimbo::SimWorld
