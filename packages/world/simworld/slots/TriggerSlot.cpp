#include "world/simworld/slots/TriggerSlot.h"

#include "engine/tasks/Pools.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/entity/mono-events/MonoEventsExtensions.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/settings/PhysicsSettings.h"
#include "world/simworld/slots/EntityPlacementController.h"

namespace Kestrum::Nimbo::SimWorld::Slots {

RT_CLASS(OnTriggerEnterIOController, RT_BASES(SlotIOControllerBase));
RT_CLASS(OnTriggerEnterIOConf, RT_BASES(SlotIOConfBase<OnTriggerEnterIOController>, ISlotIOMaxChildCount),
         STOWBIN_RECORD, STOWBIN_TAG(ISlotIOConf, 3), STOWBIN_FIELD(20, maxChildCount),
         STOWBIN_FIELD(21, triggerCollider));

namespace {

// An entity may hang in another slot by now, or below another parent.
bool IsChildOf(const rt::Ref<SWEntity>& entity, const rt::Ref<SWEntity>& parent, int32_t slotIndex) {
  if (!Plainkit::IsValid(entity) || !entity->GetEntityData()) return false;
  const EntityParentRefInfo& link = entity->GetEntityData()->parentInfo;
  return link.parentId == parent->GetInstanceId() && link.parentData.SlotIndex == slotIndex;
}

std::vector<rt::Ref<SWEntity>> FindEntitiesIn(const rt::Ref<rt::Collider>& region) {
  constexpr size_t kMaxColliders = 12;
  // What stands on the region counts too.
  constexpr float kGap = 0.01f;
  rt::PooledList<rt::Ref<rt::Collider>> colliders;
  uint32_t layers = PhysicsSettings::GetCurrent()->GetInteractableLayerMask();
  rt::Physics::OverlapColliderInto(*colliders, kMaxColliders, region, kGap, layers);
  std::vector<rt::Ref<SWEntity>> entities;
  for (const auto& collider : *colliders) {
    rt::Ref<SWEntity> entity = SWEntityExtensions::GetSWEntity(collider);
    if (Plainkit::IsValid(entity) && entity->GetEntityData() && !std::ranges::count(entities, entity))
      entities.push_back(entity);
  }
  return entities;
}

}  // namespace

OnTriggerEnterIOController::OnTriggerEnterIOController(const rt::Ref<SWEntity>& entity) : SlotIOControllerBase(entity) {
  int32_t index = -1;
  for (const auto& conf : GetSlotsOf<OnTriggerEnterIOConf>()) {
    ++index;
    if (!conf) continue;
    if (!conf->triggerCollider) throw rt::NullReferenceException("未设置OnTriggerEnterIOConf.triggerCollider");
    ReferTo(entity, conf->triggerCollider);
    _listeners.push_back({index, conf});
  }
  MonoEventsExtensions::HandleUpdateEvent(entity->GetSceneObject(),
                                          {rt::WeakRef(this), &OnTriggerEnterIOController::OnUpdate});
}

void OnTriggerEnterIOController::OnDispose() {
  if (rt::Ref<SWEntity> owner = GetOwnerEntity())
    MonoEventsExtensions::UnHandleUpdateEvent(owner->GetSceneObject(),
                                              {rt::WeakRef(this), &OnTriggerEnterIOController::OnUpdate});
  _listeners.clear();
  SlotIOControllerBase::OnDispose();
}

std::vector<SlotIOControllerBase::Entity> OnTriggerEnterIOController::GetEntities(const Conf& conf) {
  auto listener = std::ranges::find(_listeners, EnsureConf<OnTriggerEnterIOConf>(conf), &TriggerListener::conf);
  std::vector<Entity> entities;
  if (listener == _listeners.end()) return entities;
  // One that was put out may still lie there.
  std::ranges::copy_if(listener->entities, std::back_inserter(entities), [&](const Entity& entity) {
    return IsChildOf(entity, GetOwnerEntity(), listener->slotIndex);
  });
  return entities;
}

void OnTriggerEnterIOController::OnUpdate() {
  rt::Ref self(this);
  // Whoever hears of a child may end this controller.
  for (size_t i = 0; i < _listeners.size(); ++i) Update(i);
}

void OnTriggerEnterIOController::Update(size_t index) {
  rt::Ref<SWEntity> owner = GetOwnerEntity();
  if (!Plainkit::IsValid(owner)) return;
  const int32_t slotIndex = _listeners[index].slotIndex;
  const std::vector<Entity> found = FindEntitiesIn(_listeners[index].conf->triggerCollider);

  const std::vector<Entity> listed = _listeners[index].entities;
  for (size_t i = listed.size(); i-- > 0 && !GetDestroyed();) {
    const bool isLeaving = Plainkit::IsValid(listed[i]) && EntityRelationship::IsMoving(listed[i]);
    if (isLeaving || std::ranges::count(found, listed[i])) continue;
    std::erase(_listeners[index].entities, listed[i]);
    if (IsChildOf(listed[i], owner, slotIndex)) EntityRelationship::RemoveFromParent(listed[i], true);
  }
  if (GetDestroyed()) return;
  std::erase_if(_listeners[index].refused, [&](const Entity& entity) { return !std::ranges::count(found, entity); });
  // Children that come back from a save have their link already.
  for (const Entity& entity : found) {
    std::vector<Entity>& entities = _listeners[index].entities;
    if (IsChildOf(entity, owner, slotIndex) && !std::ranges::count(entities, entity)) entities.push_back(entity);
  }
  for (size_t i = found.size(); i-- > 0 && !GetDestroyed();) {
    if (!Accepts(_listeners[index], found[i])) continue;
    std::erase(_listeners[index].entities, found[i]);
    // Listed first, so that whoever answers the event finds it there.
    _listeners[index].entities.push_back(found[i]);
    EntityRelationship::DirectlySetParent(found[i], owner, slotIndex, ResetTransformPolicy::Dont, false);
    if (GetDestroyed()) return;
    if (IsChildOf(found[i], owner, slotIndex)) continue;
    std::erase(_listeners[index].entities, found[i]);
    _listeners[index].refused.push_back(found[i]);
  }
}

bool OnTriggerEnterIOController::Accepts(const TriggerListener& listener, const Entity& entity) {
  // Whoever heard of the one before may have ended this one.
  if (!Plainkit::IsValid(entity) || std::ranges::count(listener.refused, entity) ||
      IsChildOf(entity, GetOwnerEntity(), listener.slotIndex) || EntityMoves::IsHeld(entity))
    return false;
  // Who was put out to make room does not put out another one, and who is on another mat stays there.
  if (std::ranges::count(listener.entities, entity) &&
      (EntityExtensions::GetParentId(entity) != 0 || CheckIsFull(listener.conf, entity)))
    return false;
  // What is in a closed present stays there.
  if (EntityExtensions::GetParentId(entity) == 0 && EntityMoves::FindWhole(entity)) return false;
  // Of two mats that lie on each other, one holds the other.
  if (EntityRelationship::LiesIn(GetOwnerEntity(), entity)) return false;
  rt::Ref<EntityFilterConf> filter = listener.conf->GetFilter();
  if (filter && !filter->Filter(entity)) return false;
  // Unlike with drops, it is asked of the child.
  rt::Ref<IEntityCondition> condition = listener.conf->GetAttachCondition();
  if (condition && !condition->Check(entity)) return false;
  // One that finds no room keeps its parent, and is not tried again in each frame.
  return OrEmpty(GetSlots())[listener.slotIndex]->popper || !CheckIsFull(listener.conf, entity);
}

}  // namespace Kestrum::Nimbo::SimWorld::Slots
