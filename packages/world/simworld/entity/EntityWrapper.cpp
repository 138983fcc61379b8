/*
 * Unpacks the entities that lie below a wrapper in the scene, then destroys the wrapper.
 * OnSelfInitialized puts Unwrap off by a short wait if the configuration asks for it, and other
 * code may call it as well. Unwrap empties the container from its last child on: each entity is
 * offered to the slot where the wrapper sat, and one that finds no place there is taken out, given
 * a state and has its transform saved.
 */
#include "world/simworld/entity/EntityWrapper.h"

#include "engine/scene/Transform.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "scripting/quilox/lib/logics/InstructionsRunner.h"
#include "scripting/quilox/lib/motions/MotionBase.h"
#include "world/simworld/drag/LifeLikeRigidbody.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/controllers/EntityTransformController.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/slots/EntityPlacementController.h"
#include "world/simworld/slots/SlotKinds.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityWrapperController, RT_BASES(EntityControllerBase));
RT_CLASS(EntityWrapperConf, RT_BASES(IEntityConfSection, ICreateEntityController), STOWBIN_RECORD,
         STOWBIN_TAG(IEntityConfSection, 6), STOWBIN_FIELD(0, unwrapOnInitialize),
         STOWBIN_FIELD(1, ignoreRequestsBeforeInitialized), STOWBIN_FIELD(2, syncParent),
         STOWBIN_FIELD(3, stateOnUnwrap), STOWBIN_FIELD(4, childContainer));

namespace Lib = ::Quillfox::Lib;

// The methods read _conf without a check, so the entity must carry an EntityWrapperConf section.
EntityWrapperController::EntityWrapperController(rt::Ref<SWEntity> entity)
    : EntityControllerBase(entity), _conf(entity->entityConf->GetSection<EntityWrapperConf>()) {}

void EntityWrapperController::OnSelfInitialized() {
  // Set before the return below, so that requests from elsewhere are also accepted when the
  // wrapper does not open by itself.
  _initialized = true;
  if (!_conf->unwrapOnInitialize) return;
  auto wait = rt::New<Lib::IN_Wait>();
  wait->duration = ::Quillfox::VRef::Basic::Float(0.01f);
  // Unwrap is overloaded; the type of the pointer picks the one without arguments.
  void (EntityWrapperController::*unwrap)() = &EntityWrapperController::Unwrap;
  // The callback holds the controller weakly, so a pending wait does not keep it alive, and it
  // runs only when the wait ends with success.
  Lib::InstructionsRunner::GetUnit(GetOwnerEntity())
      ->AddInstruction(wait)
      ->AddCompleteCallback(rt::Action<>(rt::WeakRef(this), unwrap), Lib::InstructionRunTracker::CompleteType::Success);
}

void EntityWrapperController::Unwrap(std::string_view state) {
  // The controller must outlast this method, although the wrapper is destroyed at its end.
  rt::Ref self(this);
  rt::Ref<SWEntity> wrapper = GetOwnerEntity();
  if (!wrapper || (_conf->ignoreRequestsBeforeInitialized && !_initialized)) return;
  const std::string target = state.empty() ? OrEmpty(_conf->stateOnUnwrap) : std::string(state);
  rt::Ref<rt::Transform> container = _conf->childContainer ? _conf->childContainer : wrapper->GetTransform();

  EntityParentRefInfo place;
  // A copy, since the wrapper is moved below while the entities still need the place where it sat.
  if (_conf->syncParent && wrapper->GetEntityData()) place = wrapper->GetEntityData()->parentInfo;
  rt::Ref<SWEntity> parent = EntityMoves::FindEntity(place.parentId);
  // It makes room for what is in it.
  if (parent && place.parentData.ChildKind == EntityChildKind::Slot) wrapper->GetTransform()->SetParent(nullptr, true);
  // The entity's own record names its new parent too, or the next run of the world would not find it there.
  auto tryPlace = [&](const rt::Ref<SWEntity>& entity) {
    // Only a slot is filled again. Below any other kind of parent the entities are set free.
    if (!parent || place.parentData.ChildKind != EntityChildKind::Slot) return false;
    // Each entity asks for the same slot index. If the slot takes two of three, the third is
    // logged and set free.
    if (parent->GetController<Slots::EntityPlacementController>() &&
        EntityRelationship::DirectlySetParent(entity, parent, place.parentData.SlotIndex, ResetTransformPolicy::Dont,
                                              true))
      return true;
    GetWorldLogger()->Info(parent, "{0}无法添加子实体：{1}", parent, entity);
    return false;
  };

  // Each pass must get its child out of the container, or the loop would meet the same one for
  // ever.
  while (container && container->GetChildCount() > 0) {
    rt::Ref<rt::Transform> child = container->GetChild(container->GetChildCount() - 1);
    // The entity may sit deeper than the child itself.
    rt::Ref<SWEntity> entity = child->GetSceneObject()->GetComponentInChildren<SWEntity>(true);
    bool isPlaced = false;
    // One that fails must not keep the others inside.
    LogFailure([&] {
      isPlaced = entity && tryPlace(entity);
      // In a pile it may lie between others.
      const auto piles = isPlaced && parent ? parent->GetController<Slots::StackingSlotIOController>() : nullptr;
      if (piles) piles->SortPiles();
    });
    // A placing that threw leaves isPlaced false and ends up here too. If only the sorting failed,
    // it is already true and the entity stays in its slot.
    if (entity && !isPlaced) LogFailure([&] { EntityMoves::TakeOut(entity); });
    // One that a slot took without moving it would be met again, and end with the wrapper. What is no entity stays in
    // the room.
    if (child && child->GetParent() == container) child->SetParent(nullptr, true);
    if (isPlaced || !entity) continue;
    // The order counts: the body follows the state that is set here, and the transform is saved
    // after both.
    LogFailure([&] { EntityStateExtensions::GotoState(entity, target); });
    if (const auto body = entity->GetController<LifeLikeRigidbodyController>()) body->FollowState();
    if (entity) LogFailure([&] { EntityTransformExtensions::SaveTransform(entity); });
  }
  // Destroyed last, when the container is empty, so that no content goes with it. Something that
  // ran above may have ended the wrapper already.
  if (!wrapper->GetDestroyed()) wrapper->Destroy(true);
}

}  // namespace Kestrum::Nimbo::SimWorld
