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

// Has an entity that nothing moves any more rest where it is. A body without ground below falls.
void LayDown(const rt::Ref<SWEntity>& entity);

// Has an entity fall from there if it has a body, and otherwise puts it onto what is below. Returns false when that is
// nothing: it stays where it is.
bool DropFrom(const rt::Ref<SWEntity>& entity, rt::Vector3 place);

// Returns how far a drag looks along a ray of its camera: far enough for whatever the entity may lie on.
float GetReachOfDrag(const rt::Ray& ray, const rt::Ref<SWEntity>& dragged);

// Returns the camera with that tag, or the main camera where none has it.
rt::Ref<rt::Camera> FindCamera(const RecordText& tag);
// Returns the camera through which the finger has pressed, or the main one for a press that no camera saw.
rt::Ref<rt::Camera> GetPressView(const rt::Ref<rt::PointerEventData>& pointer);
// Returns the camera whose picture of the world the finger is over now: a toy may come out of a drawer that has a
// picture of its own. Over no such picture it is the one of the press, or the main one when that is off.
rt::Ref<rt::Camera> GetView(const rt::Ref<rt::PointerEventData>& pointer);

}  // namespace Kestrum::Nimbo::SimWorld
