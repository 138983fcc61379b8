#pragma once
#include "engine/math/Shapes.h"
#include "engine/physics/Physics.h"
#include "world/simworld/ResultWithOptionTask.h"
#include "world/simworld/entity/EntitySpawnOptions.h"

namespace Kestrum::Nimbo::SimWorld {

// Keeps the place of an entity - in a slot of its parent, or on a stage - the same in the scene, in its data, in the
// saved records that lead to it and in the world's groups, and tells of changes by events. ArgumentNullException for a
// missing entity or one without data.
//
// An entity that its new place refuses goes back to the old one. While it moves to a slot, its data names the old parent.
class EntityRelationship {
 public:
  // Put the entity into the slot that the ray has hit, or into the given one. The result tells whether a slot took it.
  static ResultWithOptionTask<bool> SetParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& newParent,
                                              const rt::Ray& ray, const rt::RayHit& hitInfo);
  static ResultWithOptionTask<bool> SetParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& newParent,
                                              const rt::Ref<Slots::SlotConf>& slot, const rt::Ray& ray,
                                              const rt::RayHit& hitInfo);
  // Puts the entity there without a move.
  static bool DirectlySetParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& newParent, int slotIndex,
                                ResetTransformPolicy policy, bool checkCondition);

  // To the current stage, or to a given one. Without a stage ArgumentNullException.
  static bool RemoveFromParent(const rt::Ref<SWEntity>& entity, bool noPopEffect = false);
  static bool RemoveFromParent(const rt::Ref<SWEntity>& entity, const rt::Ref<SimWorldStage>& targetStage,
                               bool noPopEffect = false);
  static bool RemoveFromParent(const rt::Ref<SWEntity>& entity, const std::string& targetStageName,
                               bool noPopEffect = false);
  static bool GoToStage(const rt::Ref<SWEntity>& entity, const rt::Ref<SimWorldStage>& targetStage,
                        bool allowBreakParent, bool noPopEffect = false);

  // Tells whether the entity is on its way to a slot.
  static bool IsMoving(const rt::Ref<SWEntity>& entity);
  // Has those of them that are on their way to a slot be there at once. When they are about to end with their room,
  // they would otherwise be saved where they were taken from. So are those whose new holder has ended before them.
  static void FinishMoves(const std::vector<rt::Ref<SWEntity>>& entities);
  // Tells whether the entity is the other one or lies in it, however deep, or is on its way there.
  static bool LiesIn(rt::Ref<SWEntity> entity, const rt::Ref<SWEntity>& other);

  // With `alsoWipeData`, no saved record leads to the entity any more.
  static void DestroyEntity(const rt::Ref<SWEntity>& entity, bool alsoWipeData);

  // Finds or makes the entity's data. Returns false when the entity must not be assembled.
  static bool LoadData(const rt::Ref<SWEntity>& entity);
  // Links a new entity to the parent or stage that the options name.
  static void SyncPersistenceRoot(const rt::Ref<SWEntity>& entity, const EntitySpawnOptions& options);
  // Records an entity again whose saving had been paused.
  static void SyncPersistenceRoot(const rt::Ref<SWEntity>& entity);
  // Gives the entity its parent's clock and region, or its own where it has no parent, unless it keeps to its own.
  static void SyncTimeZoneAndLogicRegion(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& parent = nullptr);
};

}  // namespace Kestrum::Nimbo::SimWorld
