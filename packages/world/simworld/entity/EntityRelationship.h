#pragma once
#include "engine/math/Shapes.h"
#include "engine/physics/Physics.h"
#include "world/simworld/ResultWithOptionTask.h"
#include "world/simworld/entity/EntitySpawnOptions.h"

// Where entities belong: to a slot of a parent, or else to a stage. Each change keeps the entity's data, the saved records
// that point to it and the world's groups in step, and is told as events of the entities.
namespace Kestrum::Nimbo::SimWorld::EntityRelationship {

// Puts the entity into a slot of the parent, or into the one that the ray means. The result tells whether it is taken;
// it arrives at the end of the task.
ResultWithOptionTask<bool> SetParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& newParent,
                                     const rt::Ray& ray, const rt::RayHit& hitInfo);
ResultWithOptionTask<bool> SetParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& newParent,
                                     const rt::Ref<Slots::SlotConf>& slot, const rt::Ray& ray,
                                     const rt::RayHit& hitInfo);
// The same at once, without a way.
bool DirectlySetParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& newParent, int slotIndex,
                       ResetTransformPolicy policy, bool checkCondition);
// Takes the entity from its parent to the current stage, or to the one that is given.
bool RemoveFromParent(const rt::Ref<SWEntity>& entity, bool noPopEffect);
bool RemoveFromParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SimWorldStage>& targetStage, bool noPopEffect);
bool RemoveFromParent(const rt::Ref<SWEntity>& entity, const std::string& targetStage, bool noPopEffect);
bool GoToStage(const rt::Ref<SWEntity>& entity, const rt::Ref<SimWorldStage>& targetStage, bool allowBreakParent,
               bool noPopEffect);

// Has the saved data follow the entity's place, once its saving goes on after a pause.
void SyncPersistenceRoot(const rt::Ref<SWEntity>& entity);

}  // namespace Kestrum::Nimbo::SimWorld::EntityRelationship
