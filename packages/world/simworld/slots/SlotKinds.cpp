#include "world/simworld/slots/SlotKinds.h"

#include "world/simworld/drag/DragHoverDetection.h"
#include "world/simworld/drag/LifeLikeRigidbody.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/controllers/EntityTransformController.h"
#include "world/simworld/internal/EntityMoves.h"

namespace Kestrum::Nimbo::SimWorld {

#define CONTROLLER(Name) RT_CLASS(Slots::Name, RT_BASES(Slots::SlotIOControllerBase))
CONTROLLER(BasicSlotIOController);
CONTROLLER(StackingSlotIOController);
CONTROLLER(HoveringEntityIOController);
CONTROLLER(SelfSlotIOController);
#undef CONTROLLER

RT_CLASS(Slots::BasicSlotIOConf,
         RT_BASES(Slots::SlotIOConfBase<Slots::BasicSlotIOController>, Slots::ISlotIOConfTransform,
                  Slots::ISlotIOMaxChildCount),
         STOWBIN_RECORD, STOWBIN_TAG(Slots::ISlotIOConf, 0), STOWBIN_FIELD(20, maxChildCount),
         STOWBIN_FIELD(21, transform), STOWBIN_FIELD(22, disableCollision), STOWBIN_FIELD(23, customCollider),
         STOWBIN_FIELD(24, useChildColliderToAttach));
RT_CLASS(Slots::StackingSlotIOConf,
         RT_BASES(Slots::SlotIOConfBase<Slots::StackingSlotIOController>, Slots::ISlotIOConfTransform,
                  Slots::ISlotIOMaxChildCount),
         STOWBIN_RECORD, STOWBIN_TAG(Slots::ISlotIOConf, 5), STOWBIN_FIELD(20, maxChildCount),
         STOWBIN_FIELD(21, transform), STOWBIN_FIELD(22, customCollider), STOWBIN_FIELD(23, stackDirection),
         STOWBIN_FIELD(24, customStackDirection));
RT_CLASS(Slots::HoveringEntityIOConf, RT_BASES(Slots::SlotIOConfBase<Slots::HoveringEntityIOController>),
         STOWBIN_RECORD, STOWBIN_TAG(Slots::ISlotIOConf, 2));
RT_CLASS(Slots::SelfSlotIOConf, RT_BASES(Slots::ISlotIOConf), STOWBIN_RECORD, STOWBIN_TAG(Slots::ISlotIOConf, 4));

}  // namespace Kestrum::Nimbo::SimWorld

namespace Kestrum::Nimbo::SimWorld::Slots {
namespace {

using Direction = StackingSlotIOConf::StackDirection;

// Rays that hit what stands for the slot then find the slot's entity.
void MarkSlotCollider(const rt::Ref<rt::Collider>& custom, const rt::Ref<rt::Transform>& container,
                      const rt::Ref<SWEntity>& owner) {
  if (custom)
    SWEntityRefExtensions::AddEntityRef(custom, owner);
  else if (container && container->GetComponent<rt::Collider>())
    SWEntityRefExtensions::AddEntityRef(container, owner);
}

bool IsSlotCollider(const rt::Ref<rt::Collider>& hit, const rt::Ref<rt::Collider>& custom,
                    const rt::Ref<rt::Transform>& container, const rt::Ref<SWEntity>& owner) {
  if (custom) return hit == custom;
  if (!hit) return false;
  if (container) {
    if (auto collider = container->GetComponent<rt::Collider>()) return hit == collider;
    if (hit->GetTransform() == container) return true;
  }
  return owner && hit->GetTransform() == owner->GetTransform();
}

// ---- The geometry of a pile

rt::Vector3 GetDir(const StackingSlotIOConf& conf, const rt::Ref<rt::Transform>& frame) {
  switch (conf.stackDirection) {
    case Direction::X:
      return frame->GetRight();
    case Direction::Y:
      return frame->GetUp();
    case Direction::Z:
      return frame->GetForward();
    case Direction::Custom:
      return conf.customStackDirection;
  }
  throw rt::NotSupportedException();
}

// Returns the foot of the pile, or where straight above it the child lies on the one before it; for one that is not in
// the pile yet, that is the topmost.
rt::Vector3 GetStackPosition(const StackingSlotIOConf& conf, const rt::Ref<SWEntity>& owner,
                             const rt::Ref<SWEntity>& childEnt) {
  rt::Ref<rt::Transform> frame = conf.transform ? conf.transform : owner->GetTransform();
  const rt::Vector3 foot = frame->GetPosition(), direction = GetDir(conf, frame), up = direction.Normalized();
  std::vector<rt::Ref<rt::Transform>> pile = frame->GetChildren();
  pile.erase(std::ranges::find(pile, childEnt->GetTransform()), pile.end());
  if (pile.empty()) return foot;
  const rt::Bounds bounds = EntityExtensions::GetBounds(pile.back());
  // In a row, toys touch each other with their sides, and not with what they stand on. An author may have seen to that
  // by their pivots. One who sinks them has them stand in each other.
  const auto regulation = childEnt->entityConf->GetSection<TransformRegulationConf>();
  const float lift = regulation ? std::max(rt::Dot(up, regulation->pivotOffset), 0.f) : 0;
  const float offset = std::max(EntityExtensions::GetPlaceOffset(childEnt, up) - lift, 0.f);
  return foot + up * (rt::Dot(up, bounds.center - foot) + offset) +
         direction * EntityExtensions::GetReach(bounds, direction);
}

// Returns where its author has that toy stand when it is put there.
rt::Vector3 Regulate(const rt::Ref<SWEntity>& toy, rt::Vector3 position) {
  const auto regulation = toy->entityConf->GetSection<TransformRegulationConf>();
  return regulation ? regulation->GetPosition(position) : position;
}

}  // namespace

// ---- The basic slot

BasicSlotIOController::BasicSlotIOController(const rt::Ref<SWEntity>& entity) : SlotIOControllerBase(entity) {
  for (const auto& conf : GetSlotsOf<BasicSlotIOConf>())
    if (conf && !conf->disableCollision) MarkSlotCollider(conf->customCollider, conf->transform, entity);
}

bool BasicSlotIOController::IsCurrentSlot(const Conf& conf, const rt::RayHit& hitInfo) {
  auto basic = EnsureConf<BasicSlotIOConf>(conf);
  return !basic->disableCollision &&
         IsSlotCollider(hitInfo.collider, basic->customCollider, basic->transform, GetOwnerEntity());
}

ResultWithOptionTask<bool> BasicSlotIOController::TryPlaceEntity(const Conf& conf, const Entity& childEnt,
                                                                 const rt::Ray&, const rt::RayHit&) {
  auto basic = EnsureConf<BasicSlotIOConf>(conf);
  rt::Ref<rt::Transform> target = basic->transform ? basic->transform : GetOwnerEntity()->GetTransform();
  return {true, MoveToPositionAndAddChild(conf, childEnt, target->GetPosition())};
}

// ---- The pile

StackingSlotIOController::StackingSlotIOController(const rt::Ref<SWEntity>& entity) : SlotIOControllerBase(entity) {
  for (const auto& conf : GetSlotsOf<StackingSlotIOConf>())
    if (conf) MarkSlotCollider(conf->customCollider, conf->transform, entity);
}

bool StackingSlotIOController::IsCurrentSlot(const Conf& conf, const rt::RayHit& hitInfo) {
  auto stack = EnsureConf<StackingSlotIOConf>(conf);
  return IsSlotCollider(hitInfo.collider, stack->customCollider, stack->transform, GetOwnerEntity());
}

ResultWithOptionTask<bool> StackingSlotIOController::TryPlaceEntity(const Conf& conf, const Entity& childEnt,
                                                                    const rt::Ray&, const rt::RayHit&) {
  rt::Vector3 target = GetStackPosition(*EnsureConf<StackingSlotIOConf>(conf), GetOwnerEntity(), childEnt);
  return {true, MoveToPositionAndAddChild(conf, childEnt, target)};
}

void StackingSlotIOController::SortPiles() {
  for (const auto& conf : GetSlotsOf<StackingSlotIOConf>()) {
    if (!conf || !conf->transform) continue;
    const rt::Vector3 direction = GetDir(*conf, conf->transform);
    std::vector<Entity> pile = GetEntities(conf);
    std::ranges::sort(pile, {}, [&](const Entity& toy) {
      return std::pair(rt::Dot(direction, EntityExtensions::GetBounds(toy).center),
                       toy->GetTransform()->GetSiblingIndex());
    });
    for (const Entity& toy : pile) toy->GetTransform()->SetAsLastSibling();
  }
}

void StackingSlotIOController::OnAddChildWithTransform(const rt::Ref<ISlotIOConfTransform>& conf,
                                                       const Entity& childEnt, ResetTransformPolicy policy) {
  auto stack = rt::Cast<StackingSlotIOConf>(conf);
  if (!stack) return;
  // First it stands up as it does there: one that has fallen over is as high as it is wide.
  auto withoutPosition = int32_t(policy) & ~int32_t(ResetTransformPolicy::Position);
  TransformSetParent(childEnt, stack->transform, ResetTransformPolicy(withoutPosition));
  if (policy >= ResetTransformPolicy::Dont) return;
  childEnt->GetTransform()->SetPosition(Regulate(childEnt, GetStackPosition(*stack, GetOwnerEntity(), childEnt)));
}

void StackingSlotIOController::OnRemoveChildWithTransform(const rt::Ref<ISlotIOConfTransform>& conf,
                                                          const Entity& childEnt) {
  auto stack = rt::Cast<StackingSlotIOConf>(conf);
  if (!stack) return;
  rt::Ref<rt::Transform> leaving = childEnt->GetTransform();
  bool isInPile = stack->transform && leaving->GetParent() == stack->transform;
  int index = leaving->GetSiblingIndex();
  SlotIOControllerBase::OnRemoveChildWithTransform(conf, childEnt);
  if (!isInPile) return;
  // The next one comes to where it would be put now, and those above it come along.
  const rt::Vector3 up = GetDir(*stack, stack->transform).Normalized();
  std::optional<rt::Vector3> way;
  std::vector<rt::Ref<rt::Transform>> children = stack->transform->GetChildren();
  for (size_t i = index; i < children.size(); ++i) {
    rt::Ref<SWEntity> above = SWEntityExtensions::GetSWEntity(children[i]);
    if (!Plainkit::IsValid(above)) continue;
    LifeLikeEntityRigidbodyComponent::WakeUpWhatLiesOn(above->GetTransform());
    const rt::Vector3 place = above->GetTransform()->GetPosition();
    if (!way) way = up * rt::Dot(up, Regulate(above, GetStackPosition(*stack, GetOwnerEntity(), above)) - place);
    above->GetTransform()->SetPosition(place + *way);
    EntityTransformExtensions::SaveTransform(above);
  }
}

// ---- The read-only kinds

std::vector<SlotIOControllerBase::Entity> HoveringEntityIOController::GetEntities(const Conf& conf) {
  auto source = GetOwnerEntity()->GetController<DragHoverDetectionController>();
  if (!source) throw rt::NullReferenceException("无法找到DragHoverDetectionController");
  rt::Ref<SWEntity> entity = EntityMoves::FindEntity(source->GetHoveringInstanceId());
  rt::Ref<EntityFilterConf> filter = conf->GetFilter();
  if (!Plainkit::IsValid(entity) || (filter && !filter->Filter(entity))) return {nullptr};
  return {entity};
}

ResultWithOptionTask<bool> SelfSlotIOController::TryPlaceEntity(const Conf&, const Entity&, const rt::Ray&,
                                                                const rt::RayHit&) {
  throw rt::NotSupportedException();
}

}  // namespace Kestrum::Nimbo::SimWorld::Slots
