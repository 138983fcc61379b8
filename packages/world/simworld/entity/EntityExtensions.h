#pragma once
#include "engine/math/Vector.h"
#include "world/simworld/Fwd.h"

namespace rt {
class Component;
struct Bounds;
struct RayHit;
}

// Questions to entities, and small things done with them. Where nothing else is said, a missing entity is an
// ArgumentNullException.
namespace Kestrum::Nimbo::SimWorld::EntityExtensions {

// These answer false for a missing entity.
bool IsPersistenceOn(const rt::Ref<SWEntity>& ent);
bool IsRootOfDataBag(const rt::Ref<SWEntity>& ent);
StageEntityKind GetStageEntityKind(const rt::Ref<SWEntity>& ent);

// 0 without a parent, an entity or its data.
uint32_t GetParentId(const rt::Ref<SWEntity>& ent);
// Absent without an entity or its data.
RecordText GetStageName(const rt::Ref<SWEntity>& ent);
RecordText GetLogicRegion(const rt::Ref<SWEntity>& ent);
// Returns the entity's stage, the active one where it names none that is registered, or none.
rt::Ref<SimWorldStage> GetStage(const rt::Ref<SWEntity>& ent);

// The layers in which rays find the entity, and in which they don't.
int GetRaycastableLayer(const rt::Ref<SWEntity>& ent);
int GetNonRaycastableLayer(const rt::Ref<SWEntity>& ent);

// Returns the box around all solid colliders of an entity or an object, without those of the entities that lie in it; for
// one without solid colliders, around its triggers. It has no size where there are none at all.
rt::Bounds GetBounds(const rt::Ref<rt::Component>& thing);
// Returns how far a box reaches from its middle in that direction.
float GetReach(const rt::Bounds& bounds, rt::Vector3 direction);
// Tells whether a finger holds the object, or something that it is a part of.
bool IsDragged(const rt::Ref<rt::SceneObject>& object);
// Returns how far the entity's pivot has to stay from a surface on which it is put, so that the two touch; 0 for one
// without a collider.
float GetPlaceOffset(const rt::Ref<SWEntity>& ent, const rt::RayHit& hitInfo);
float GetPlaceOffset(const rt::Ref<SWEntity>& ent, rt::Vector3 normal);
inline constexpr const char* kMoveTask = "movPos";
// Starts a task of that name that moves an object to a place in the world in so many seconds. No entity owns it yet.
rt::Ref<RunningTask> MoveInTime(const rt::Ref<rt::Transform>& transform, rt::Vector3 position, float duration);
// Moves the entity in so many seconds and saves its place. The task takes the place of an earlier one.
rt::Ref<RunningTask> GotoPosition(const rt::Ref<SWEntity>& ent, rt::Vector3 position, float duration,
                                  bool regulatePivot);
// Gives the chosen parts of the local transform the values of the entity's TransformRegulationConf.
void ResetTransform(const rt::Ref<SWEntity>& ent, ResetTransformPolicy policy);

}  // namespace Kestrum::Nimbo::SimWorld::EntityExtensions
