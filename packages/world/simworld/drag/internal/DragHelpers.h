#pragma once
#include "engine/physics/Physics.h"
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

// Tells whether a finger has the entity. One that may not lie on its stage is still its old slot's then.
bool IsInHand(const rt::Ref<SWEntity>& entity);

// Has an entity that nothing moves any more rest where it is. A body without ground below falls.
void LayDown(const rt::Ref<SWEntity>& entity);

// Returns what a toy is dropped on. Where nothing is solid, that is a region that nobody sees.
std::optional<rt::RayHit> FindPlace(const rt::Ray& ray, float distance, const rt::Ref<rt::Transform>& toy = nullptr);

// Has an entity fall from there if it has a body, and otherwise puts it onto what is below. Returns false when that is
// nothing: it stays where it is.
bool DropFrom(const rt::Ref<SWEntity>& entity, rt::Vector3 place);

// Returns how far a drag looks along a ray of its camera: far enough for whatever the entity may lie on.
float GetReachOfDrag(const rt::Ray& ray, const rt::Ref<SWEntity>& dragged);

// Returns the camera with that tag, or the main camera where none has it.
rt::Ref<rt::Camera> FindCamera(const RecordText& tag);
// Returns the camera through which the finger has pressed, or the main one for a press that no camera saw.
rt::Ref<rt::Camera> GetPressView(const rt::Ref<rt::PointerEventData>& pointer);
// The same until the camera is off, or the child sees another one's picture of the world under the finger; then it is
// the main one. So a toy comes out of a drawer that has a picture of its own into the room, and one of the room stays
// there.
rt::Ref<rt::Camera> GetView(const rt::Ref<rt::PointerEventData>& pointer);

}  // namespace Kestrum::Nimbo::SimWorld
