#include "world/simworld/drag/EntityDropProcessor.h"

#include "engine/render/Camera.h"
#include "world/simworld/camera/RaycastUtil.h"
#include "world/simworld/drag/internal/DragHelpers.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/slots/EntityPlacementController.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityDropProcessorV1, RT_BASES(IEntityDropProcessor));

namespace {

using Slots::EntityPlacementController;

// One drop: offers the entity to those under the pointer.
struct DropAttempt {
  const rt::Ref<SWEntity> entity;
  const rt::Ray ray;
  rt::RayHit hit = {};
  rt::Ref<SWEntity> rejecter = nullptr;  // the first one that bounced it

  bool OfferTo(const rt::Ref<SWEntity>& target, const rt::RayHit& hitInfo) {
    if (!Plainkit::IsValid(target)) return false;
    hit = hitInfo;
    const EntityParentRefInfo place = target->GetEntityData()->parentInfo;
    if (place.parentId != 0) {
      const rt::Ref<SWEntity> parent = EntityMoves::FindEntity(place.parentId);
      if (!parent || place.parentData.ChildKind != EntityChildKind::Slot) return false;
      const auto slot = Slots::InputSlotExtensions::GetSlotData(parent, place.parentData.SlotIndex);
      if (!slot) return false;
      if (slot->ioConf->GetUseChildColliderToAttach()) {
        if (parent->GetController<EntityPlacementController>() &&
            EntityRelationship::SetParent(entity, parent, slot, ray, hit).GetResult())
          return true;
        // What merely lies there, as a cup on a full pile, takes nothing itself.
        if (target->GetEntityData()->GetCurrentState() == EntityStates::Parented) return false;
      }
    }
    const auto placement = target->GetController<EntityPlacementController>();
    if (!placement) return false;
    if (EntityRelationship::SetParent(entity, target, ray, hit).GetResult()) return true;
    if (!rejecter && placement->TryReject(entity, ray, hit)) rejecter = target;
    return false;
  }
};

void EmitIfAlive(const rt::Ref<SWEntity>& entity, std::string_view eventName) {
  if (Plainkit::IsValid(entity)) EntitySignalHelper::Emit(entity, eventName);
}

}  // namespace

EntityDragResult EntityDropProcessorV1::Drop(const EntityDropContext& ctx, rt::RayHit& hitInfo) {
  hitInfo = {};
  if (ctx.Cancelled) return EntityDragResult::Reset;
  DropAttempt attempt{ctx.Entity, ctx.View->ScreenPointToRay({ctx.MousePosition.x, ctx.MousePosition.y, 0})};
  const auto offer = [&](const rt::Ref<SWEntity>& target, const rt::RayHit& hit) { return attempt.OfferTo(target, hit); };
  if (RaycastUtil::CastByPriorityAdvance(attempt.ray, offer, {}, GetReachOfDrag(attempt.ray, ctx.Entity))) {
    hitInfo = attempt.hit;
    return EntityDragResult::Parented;
  }
  if (!ctx.Releasable) return EntityDragResult::Reset;
  if (attempt.rejecter) {
    EmitIfAlive(ctx.Entity, "OnAttachRejected");
    EmitIfAlive(attempt.rejecter, "OnChildAttachRejected");
    return EntityDragResult::Reset;
  }
  const auto conf = FindMoveConf<EntityDragConfBase>(ctx.Entity);
  const auto handler = conf ? EntityDragConfExtensions::ReleaseHandler(conf, ctx.Entity) : nullptr;
  return handler && handler->TryRelease(ctx, hitInfo) ? EntityDragResult::Released : EntityDragResult::Reset;
}

}  // namespace Kestrum::Nimbo::SimWorld
