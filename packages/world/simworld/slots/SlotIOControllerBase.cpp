#include "world/simworld/slots/SlotIOControllerBase.h"

#include "engine/core/text/Text.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/Utilities.h"
#include "world/simworld/drag/LifeLikeRigidbody.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"

namespace Kestrum::Nimbo::SimWorld::Slots {

RT_CLASS(SlotIOControllerBase, RT_BASES(EntityControllerBase));

const rt::Type& ISlotIOConf::GetBaseControllerType() const { return SlotIOControllerBase::StaticType(); }

SlotIOControllerBase::SlotIOControllerBase(const rt::Ref<SWEntity>& entity) : EntityControllerBase(entity) {
  if (!GetSlots()) throw rt::InvalidOperationException("无法找到SlotGroupConf");
}

rt::Ref<SlotIOControllerBase> SlotIOControllerBase::Of(const rt::Ref<SlotConf>& slot) {
  return slot && slot->ioConf ? rt::Cast<SlotIOControllerBase>(slot->ioConf->GetController()) : nullptr;
}

std::optional<std::vector<rt::Ref<SWEntity>>> InputSlotExtensions::FindContent(const rt::Ref<SWEntity>& ent,
                                                                               int slotIndex) {
  const rt::Ref<SlotConf> slot = GetSlotData(ent, slotIndex);
  const auto controller = SlotIOControllerBase::Of(slot);
  if (!controller) return std::nullopt;
  std::vector<rt::Ref<SWEntity>> content = controller->GetEntities(slot->ioConf);
  std::erase_if(content, [](const rt::Ref<SWEntity>& child) { return !child; });
  return content;
}

const RecordList<rt::Ref<SlotConf>>& SlotIOControllerBase::GetSlots() const {
  return InputSlotExtensions::GetSlots(GetOwnerEntity());
}

SlotIOControllerBase::Conf SlotIOControllerBase::GetSlotConf(int slotIndex) const {
  const auto& slots = OrEmpty(GetSlots());
  if (slotIndex < 0 || slotIndex >= std::ssize(slots)) throw rt::IndexOutOfRangeException("slotIndex");
  return slots[slotIndex]->ioConf;
}

std::vector<SlotIOControllerBase::Entity> SlotIOControllerBase::GetEntities(const Conf& conf) {
  auto container = rt::Cast<ISlotIOConfTransform>(conf);
  rt::Ref<rt::Transform> transform = container ? container->GetContainerTransform() : nullptr;
  if (!transform) throw rt::NotImplementedException();
  std::vector<Entity> entities;
  for (const Entity& entity : TransformEntityEnumerable(transform)) entities.push_back(entity);
  return entities;
}

bool SlotIOControllerBase::CheckIsFull(const Conf& conf, const Entity&) {
  auto limit = rt::Cast<ISlotIOMaxChildCount>(conf);
  if (!limit) throw rt::NotImplementedException();
  if (limit->GetMaxChildCount() < 1) return false;
  auto arriving = std::ranges::count_if(
      _arrivals, [&](const Arrival& arrival) { return arrival.conf == conf.Get() && !arrival.task->GetIsFinished(); });
  return std::ssize(GetEntities(conf)) + arriving >= limit->GetMaxChildCount();
}

void SlotIOControllerBase::AddChild(const Conf& conf, const Entity& childEnt, ResetTransformPolicy policy) {
  if (conf.IsNull()) throw rt::ArgumentNullException("conf");
  if (!Plainkit::IsValid(childEnt)) throw rt::ArgumentNullException("childEnt");
  if (IsReadOnly(conf)) return;
  if (auto container = rt::Cast<ISlotIOConfTransform>(conf))
    OnAddChildWithTransform(container, childEnt, policy);
  else
    OnAddChildNoTransform(conf, childEnt, policy);
  const std::string state = OrEmpty(conf->GetStateOnPlaced());
  EntityStateExtensions::GotoState(childEnt, rt::IsBlank(state) ? EntityStates::Parented : state);
}

bool SlotIOControllerBase::CanRemoveChild(const Conf& conf, const Entity& childEnt) const {
  if (!Plainkit::IsValid(childEnt) || EntityExtensions::GetParentId(childEnt) == 0) return false;
  rt::Ref<IEntityCondition> condition = conf->GetDettachCondition();
  return !condition || condition->Check(GetOwnerEntity());
}

bool SlotIOControllerBase::TryRemoveChild(const Conf& conf, const Entity& childEnt) {
  if (!CanRemoveChild(conf, childEnt)) return false;
  if (IsReadOnly(conf)) return true;
  auto container = rt::Cast<ISlotIOConfTransform>(conf);
  if (!container) return OnRemoveChildNoTransform(conf, childEnt), true;
  OnRemoveChildWithTransform(container, childEnt);
  // The turn and size that it had there were the slot's: who leaves a bed stands up.
  EntityExtensions::ResetTransform(
      childEnt, ResetTransformPolicy(int(conf->GetResetPolicyOnPlaced()) & int(ResetTransformPolicy::AllButPosition)));
  return true;
}

rt::Ref<RunningTask> SlotIOControllerBase::MoveToPositionAndAddChild(const Conf& conf, const Entity& childEnt,
                                                                     rt::Vector3 desirePosition) {
  ResetTransformPolicy policy = conf->GetResetPolicyOnPlaced();
  LifeLikeEntityRigidbodyComponent::WakeUpWhatLiesOn(childEnt->GetTransform());
  auto task =
      EntityExtensions::GotoPosition(childEnt, desirePosition, 0.15f, Has(policy, ResetTransformPolicy::Position));
  std::erase_if(_arrivals, [](const Arrival& arrival) { return arrival.task->GetIsFinished(); });
  _arrivals.push_back({conf.Get(), task});
  task->AddFinishCallback(
      [self = rt::Ref(this), conf, childEnt, policy, key = task.Get()] {
        // From here on it counts as a child.
        std::erase_if(self->_arrivals, [&](const Arrival& arrival) { return arrival.task.Get() == key; });
        if (!self->GetDestroyed() && Plainkit::IsValid(childEnt)) self->AddChild(conf, childEnt, policy);
      },
      RunningTask::CallbackPolicy::OnSucess);
  return task;
}

void SlotIOControllerBase::ReferTo(const rt::Ref<SWEntity>& owner, const rt::Ref<rt::Collider>& collider) {
  if (!collider) return;
  auto reference = collider->GetComponent<SWEntityRef>();
  if (!reference) reference = collider->GetSceneObject()->AddComponent<SWEntityRef>();
  reference->refEntity = owner;
}

void SlotIOControllerBase::OnAddChildWithTransform(const rt::Ref<ISlotIOConfTransform>& conf, const Entity& childEnt,
                                                   ResetTransformPolicy policy) {
  TransformSetParent(childEnt, conf->GetContainerTransform(), policy);
}

void SlotIOControllerBase::OnRemoveChildWithTransform(const rt::Ref<ISlotIOConfTransform>& conf,
                                                      const Entity& childEnt) {
  rt::Ref<rt::Transform> transform = childEnt->GetTransform();
  if (transform->GetParent() == conf->GetContainerTransform())
    transform->SetParent(nullptr);
  else if (transform->GetParent())  // a wrapper that is being opened has made room for its content already
    SimWorldMan::GetLogger()->Warning(childEnt, "当前实体的父节点并非目标Slot的Transform");
}

void SlotIOControllerBase::OnAddChildNoTransform(const Conf&, const Entity&, ResetTransformPolicy) {
  throw rt::NotImplementedException();
}
void SlotIOControllerBase::OnRemoveChildNoTransform(const Conf&, const Entity&) { throw rt::NotImplementedException(); }

void SlotIOControllerBase::TransformSetParent(const Entity& childEnt, const rt::Ref<rt::Transform>& parent,
                                              ResetTransformPolicy resetPolicy) {
  // Without a place to lie at, the child stays where it is.
  if (!parent) resetPolicy = ResetTransformPolicy(int(resetPolicy) & int(ResetTransformPolicy::AllButPosition));
  childEnt->GetTransform()->SetParent(parent, !Has(resetPolicy, ResetTransformPolicy::Position));
  if (resetPolicy < ResetTransformPolicy::Dont) EntityExtensions::ResetTransform(childEnt, resetPolicy);
}

}  // namespace Kestrum::Nimbo::SimWorld::Slots
