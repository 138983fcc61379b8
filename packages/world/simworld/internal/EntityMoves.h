#pragma once
#include "world/simworld/entity/data/EntityLinks.h"

// The records, groups and events behind EntityRelationship, which moves entities in the scene.
namespace Kestrum::Nimbo::SimWorld::EntityMoves {

// A slot of the parent, else a stage, else nowhere.
struct Place {
  rt::Ref<SWEntity> parent;
  EntityParentData parentData;
  rt::Ref<SimWorldStage> stage;
};
// Has data, records, groups and all that lies in the entity follow it to its new place, and tells of that. In the scene it
// is there already.
void MoveTo(const rt::Ref<SWEntity>& entity, const Place& to);
// Writes the parent into the entity's data, and the entity into the parent's list.
void SetParentInfo(const rt::Ref<SWEntity>& entity, const EntityParentRefInfo& link);
// Returns what lies in the entity's slots and on its mats.
std::vector<rt::Ref<SWEntity>> ContentsOf(const rt::Ref<SWEntity>& entity);
// Records the entity below its parent, if it is saved.
void RecordBelowParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& parent);
// Records the entity on its stage, if that keeps entities and may have it.
void RecordOnStage(const rt::Ref<SWEntity>& entity, const rt::Ref<SimWorldStage>& stage);
// The stage's name goes into the entity's data, and the entity into the stage's group. What lies or hangs in the entity
// goes with it.
void SetStage(const rt::Ref<SWEntity>& entity, const RecordText& stageName);

// Gives the link what it leads to: the entity's data, or the bag that has it.
void FillLink(EntityChildData& link, const rt::Ref<SWEntity>& entity);

// Returns the entity to which this one belongs, or none: its template has it there, or the wrapper is still closed.
rt::Ref<SWEntity> FindWhole(const rt::Ref<SWEntity>& part);
// Tells whether the entity is in a wrapper that is still closed.
bool IsWrapped(const rt::Ref<SWEntity>& entity);
// Takes the part out of what it hangs in, also out of a mere group. From now on it stands for itself, and the next copy of
// its whole comes without it.
void TakeOut(const rt::Ref<SWEntity>& part);
// Sets down what only rides on the entity, before that goes into a slot or to another stage, or ends.
void SetDownRiders(const rt::Ref<SWEntity>& entity);
// Removes from a fresh copy of a template what had left the last one. It has its place already.
void DropWhatHasLeft(const rt::Ref<SWEntity>& whole);
// Takes out of an object of the scene, which is about to go, what stands for itself.
void LetGo(const rt::Ref<SWEntity>& whole, const IStageSerializer& stored);
// Has what is recorded in another thing, which was at that place, come to the stage, unless it is somewhere already. The
// record is left without it. `onlyLoose` names what lies in no slot.
void BringOut(EntityData& record, const rt::Ref<EntityTransformData>& place, const std::string& stageName,
              bool onlyLoose = false);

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
// Tells whether the entity hangs in a slot or is on its way there. On a mat it only stands.
bool IsHeld(const rt::Ref<SWEntity>& entity);
// Returns the slot in which the entity lies, or none.
rt::Ref<Slots::ISlotIOConf> FindSlot(const rt::Ref<SWEntity>& entity);
// Returns in whose slot the entity lies, or whose part it is, or none.
rt::Ref<SWEntity> FindParent(const rt::Ref<SWEntity>& entity);

}  // namespace Kestrum::Nimbo::SimWorld::EntityMoves
