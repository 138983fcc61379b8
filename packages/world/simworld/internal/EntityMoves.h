#pragma once
#include "world/simworld/entity/data/EntityLinks.h"

// The records, groups and events behind EntityRelationship, which moves entities in the scene.
namespace Kestrum::Nimbo::SimWorld::EntityMoves {

// The entity hangs in a slot of the parent now.
void EnterParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& parent, EntityParentData parentData);
// The entity has left its parent, if it had one, and stands on the stage, or on none.
void EnterStage(const rt::Ref<SWEntity>& entity, const rt::Ref<SimWorldStage>& stage, bool hadParent);
bool IsBelowParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& parent);
// Records the entity below its parent, if it is saved.
void RecordBelowParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& parent);
// Records the entity on its stage, if that keeps entities and may have it.
void RecordOnStage(const rt::Ref<SWEntity>& entity, const rt::Ref<SimWorldStage>& stage);
// The stage's name goes into the entity's data, and the entity into the stage's group. What lies or hangs in the entity
// goes with it.
void SetStage(const rt::Ref<SWEntity>& entity, const RecordText& stageName);

// Gives the link what it leads to: the entity's data, or the bag that has it.
void FillLink(EntityChildData& link, const rt::Ref<SWEntity>& entity);

// Returns the entity with which this one comes at the next start, or none: that has it from its template, or has
// brought it along from a scene.
rt::Ref<SWEntity> FindWhole(const rt::Ref<SWEntity>& part);
// Takes the part out of its whole, or out of a mere group. The next copy of the whole comes without it, and in a scene,
// where both come back, it outlives the whole.
void LeaveWhole(const rt::Ref<SWEntity>& part);
// Removes from a fresh copy of a template what had left the last one.
void DropPartsThatLeft(const rt::Ref<SWEntity>& whole);
// Gives a fresh copy of a template the parts that the last one had from a scene.
void BringParts(const rt::Ref<SWEntity>& whole);
// Takes the saved parts out of an entity that the scene still has, but the stage no more. Those that had left it stand
// for themselves. The others wait, unseen, until it comes from where it is now.
void KeepParts(const rt::Ref<SWEntity>& whole, const rt::Ref<SimWorldStage>& stage);
// Gives an entity that comes from elsewhere the parts that its scene has kept for it.
void TakeKeptParts(const rt::Ref<SWEntity>& whole);

// Notes that an entity of the scene, which stands for itself, is no longer where its author has put it.
void LeaveScenePlace(const rt::Ref<SWEntity>& entity);
// Puts such an entity where it was last.
void ReturnToLastPlace(const rt::Ref<SWEntity>& entity);

// Returns a fresh record for the entity.
rt::Ref<EntityData> NewDataOf(const rt::Ref<SWEntity>& entity);
// Returns none for 0, for an unknown id and without a world.
rt::Ref<SWEntity> FindEntity(uint32_t instanceId);
// The same, but also none for one that ends with this frame, by itself or with what it is in.
rt::Ref<SWEntity> FindAlive(uint32_t instanceId);
// Returns in whose slot the entity lies, or whose part it is, or none.
rt::Ref<SWEntity> FindHolder(const rt::Ref<SWEntity>& entity);

}  // namespace Kestrum::Nimbo::SimWorld::EntityMoves
