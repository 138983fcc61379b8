#include "world/simworld/drag/LifeLikeRigidbody.h"

#include "engine/core/StateReset.h"
#include "engine/tasks/Pools.h"
#include "engine/tasks/Time.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "world/simworld/camera/RaycastUtil.h"
#include "world/simworld/drag/EntityDragConf.h"
#include "world/simworld/drag/internal/DragHelpers.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/entity/SWEntity.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/entity/running-tasks/RunningTaskMan.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/settings/PhysicsSettings.h"
#include "world/simworld/slots/SlotConf.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(LifeLikeEntityRigidbodyComponent, RT_BASES(rt::Behaviour, rt::CollisionReceiver));
RT_CLASS(EntityRigidbodyControllerBase, RT_BASES(EntityControllerBase));
RT_CLASS(LifeLikeRigidbodyController, RT_BASES(EntityRigidbodyControllerBase));
RT_CLASS(LifeLikeRigidbodyConf, RT_BASES(IEntityConfSection, ICreateEntityControllerSimple), STOWBIN_RECORD,
         STOWBIN_TAG(IEntityConfSection, 8));
RT_CLASS(RigidbodySleeperProcessor, RT_BASES(IProcessor));

namespace {

// Who was woken in this frame: a pile wakes once, and a very large one not all in one frame.
struct AlreadyWoken {
  std::vector<rt::Ref<LifeLikeEntityRigidbodyComponent>> sleepers;
  int64_t frame = -1;
  std::vector<rt::Ref<LifeLikeEntityRigidbodyComponent>>& Get() {
    if (std::exchange(frame, rt::Time::GetFrameCount()) != rt::Time::GetFrameCount()) sleepers.clear();
    return sleepers;
  }
} alreadyWoken;
const rt::StateReset reset(rt::Until::ProcessEnds, [] { alreadyWoken = {}; });

// A finger may cross the screen in no time, and a toy may appear in another one. What they push, and what that one
// pushes on, must not fly out of the room.
constexpr float kFastestPush = 5;
bool IsTooFast(const rt::Ref<rt::RigidBody>& body) {
  return body && !body->isKinematic && body->velocity.Magnitude() > kFastestPush;
}

// Who lies in a slot sleeps there, whatever its state. Only a slot that drops its toys, like a pit of marbles, lets
// them roll on.
bool IsKeptBySlot(const rt::Ref<SWEntity>& entity) {
  if (!EntityMoves::IsHeld(entity)) return false;
  const rt::Ref<Slots::ISlotIOConf> slot = EntityMoves::FindSlot(entity);
  return !slot || slot->GetStateOnPlaced() != EntityStates::Drop;
}

// ---- What holds a thing up

// What is this close to a thing touches it.
constexpr float kGap = 0.1f;

// Four ways across a thing.
constexpr rt::Vector3 kWays[] = {{1, 0, 0}, {0, 0, 1}, {1, 0, 1}, {1, 0, -1}};

// Returns a ray down from the thing's middle, or from so far beside it, and how far that goes to what the thing stands
// on.
std::pair<rt::Ray, float> GetWayDown(const rt::Ref<rt::Transform>& thing, rt::Vector3 aside = {}) {
  const rt::Bounds bounds = EntityExtensions::GetBounds(thing);
  const auto down = rt::Ray::Towards(bounds.center + bounds.extents * aside, PhysicsSettings::GetCurrent()->gravity);
  return {down, EntityExtensions::GetReach(bounds, down.direction) + kGap};
}

// Returns what lies close below the thing, under its middle or else further along that way. It may be one that fingers
// don't find.
std::optional<rt::RayHit> FindBelow(const rt::Ref<rt::Transform>& thing, rt::Vector3 way) {
  for (float part : {0.f, 0.3f, 0.6f, 0.9f}) {
    const auto [down, reach] = GetWayDown(thing, way * part);
    if (const auto ground = RaycastUtil::FindGround(down, reach, ~0, thing)) return ground;
  }
  return std::nullopt;
}

// Tells whether the thing, which is about to leave, holds up the toy above it. It does not hold its own holder, like a
// gift in a balloon's slot, nor what hangs there from the start as it does itself, like magnets on a fridge.
bool HoldsUp(const rt::Ref<SWEntity>& thing, const rt::Ref<SWEntity>& toy) {
  if (EntityRelationship::LiesIn(thing, toy)) return false;
  // Who was put there lies there, and furniture is fixed.
  const bool wasLaid = toy->GetPlace().changes > 0;
  if (wasLaid || !thing || !FindMoveConf<EntityDragConfBase>(thing)) return true;
  // It may have lost its own ground just now, or lie in the slot of a third one.
  const auto body = thing->GetComponent<rt::RigidBody>();
  const rt::Ref<SWEntity> holder = EntityMoves::FindParent(thing);
  if ((body && !body->isKinematic) || RunningTaskExtensions::GetRunningTask(thing, EntityExtensions::kMoveTask) ||
      (holder && !EntityRelationship::LiesIn(toy, holder)))
    return true;
  for (rt::Vector3 way : kWays)
    for (rt::Vector3 side : {way, -way})
      if (const auto ground = FindBelow(thing->GetTransform(), side)) {
        const auto next = ground->collider->GetComponentInParent<SWEntity>(true);
        const auto heightOf = [](const rt::Ref<SWEntity>& each) { return EntityExtensions::GetBounds(each).center.y; };
        return !next || heightOf(next) >= heightOf(thing) || HoldsUp(next, toy);
      }
  const auto [down, reach] = GetWayDown(thing->GetTransform());
  return !!FindPlace(down, reach);
}

// Tells whether the toy's middle is right above a part of the thing. What hangs beside it, like another plum on the
// tree, does so without it.
bool IsAbove(const rt::Ref<SWEntity>& toy, const rt::Ref<rt::Transform>& thing) {
  const auto [down, reach] = GetWayDown(toy->GetTransform());
  return std::ranges::any_of(rt::Physics::RaycastAll(down, reach, ~0u),
                             [&](const rt::RayHit& hit) { return hit.collider->GetTransform()->IsChildOf(thing); });
}

// Has a toy without a body that lies on the thing, which is about to leave, come down when that has gone.
void ComeDownAfter(const rt::Ref<rt::Transform>& thing, const rt::Ref<SWEntity>& toy) {
  // Longer than a thing takes to its new place. Of a pile, each toy follows the one below.
  constexpr float kDelay = 0.2f;
  if (!FindMoveConf<EntityDragConfBase>(toy) || toy->GetComponent<rt::RigidBody>() || !IsAbove(toy, thing)) return;
  toy->CallLater(
      [leaving = rt::WeakRef(thing), left = rt::WeakRef(toy)] {
        const rt::Ref<rt::Transform> thing = leaving.Lock();
        const rt::Ref<SWEntity> toy = left.Lock();
        if (!Plainkit::IsValid(toy) || EntityMoves::IsHeld(toy) ||
            toy->GetEntityData()->GetCurrentState() != EntityStates::Settle)
          return;
        // A finger may hold it where it is.
        if (thing && EntityExtensions::IsDragged(thing->GetSceneObject()) && IsAbove(toy, thing))
          return ComeDownAfter(thing, toy);
        // It stays on what lies below its middle, or on both sides of that.
        if (std::ranges::any_of(kWays, [&](rt::Vector3 way) {
              return FindBelow(toy->GetTransform(), way) && FindBelow(toy->GetTransform(), -way);
            }))
          return;
        DropFrom(toy, toy->GetTransform()->GetPosition());
        LifeLikeEntityRigidbodyComponent::WakeUpWhatLiesOn(toy->GetTransform());
      },
      kDelay);
}

}  // namespace

// ---- The component

void LifeLikeEntityRigidbodyComponent::OnCreated() {
  _entity = GetComponent<SWEntity>();
  _rig = GetComponent<rt::RigidBody>();
  if (!_rig) rt::Destroy(rt::Ref(this));
}

bool LifeLikeEntityRigidbodyComponent::IsAwake() const {
  return _rig && !_rig->isKinematic && (_entity.IsNull() || !_entity->GetDestroyed());
}

void LifeLikeEntityRigidbodyComponent::OnFrame() {
  if (!IsAwake()) return;
  const rt::Ref<PhysicsSettings> settings = PhysicsSettings::GetCurrent();
  if (settings->rigidbodyForceSleepTime < 0) return;
  if (settings->limitVelocity && _rig->velocity.Magnitude() > settings->maxVelocity)
    _rig->velocity = _rig->velocity.Normalized() * settings->maxVelocity;
  const bool liesOnCarried = std::ranges::any_of(_contacts, EntityExtensions::IsDragged, &Contact::object);
  const bool isPushed = liesOnCarried || std::ranges::any_of(_contacts, IsTooFast, &Contact::body);
  if ((std::exchange(_wasPushed, false) || isPushed) && IsTooFast(_rig))
    _rig->velocity = _rig->velocity.Normalized() * kFastestPush;
  _speed = _rig->velocity.Magnitude();
  OnUpdate->Trigger();
  if (!_rig) return;
  if (liesOnCarried) return _rig->WakeUp();
  if (_rig->IsSleeping()) return ForceToSleep();
  if (!_hitSomething) return;
  if (_forceSleepTimer > 0) _forceSleepTimer -= rt::Time::GetDeltaTime();
  if (_forceSleepTimer <= 0 && !TryForceToSleep()) _forceSleepTimer = settings->rigidbodyForceSleepTime;
}

void LifeLikeEntityRigidbodyComponent::ForceToSleep() {
  if (!_rig || _rig->isKinematic) return;
  _rig->isKinematic = true;
  _rig->velocity = _rig->angularVelocity = {};
  ResetForceSleepTimeout();
  OnSleep->Trigger();
}

void LifeLikeEntityRigidbodyComponent::ResetForceSleepTimeout() {
  _hitSomething = false;
  _forceSleepTimer = 0;
}

bool LifeLikeEntityRigidbodyComponent::TryForceToSleep() {
  const bool liesOnRest = std::ranges::any_of(
      _contacts, [](const Contact& other) { return other.object && (other.body.IsNull() || other.body->isKinematic); });
  // One that is tipping over an edge goes on.
  constexpr float kStill = 0.1f;
  const float speed = _rig->velocity.Magnitude() + _rig->angularVelocity.Magnitude();
  const bool isTipping = speed > kStill && !HasGround(GetTransform());
  if (!liesOnRest || isTipping) return false;
  ForceToSleep();
  return true;
}

bool LifeLikeEntityRigidbodyComponent::HasGround(const rt::Ref<rt::Transform>& thing) {
  return EntityExtensions::GetBounds(thing).extents == rt::Vector3() || FindBelow(thing, {});
}

bool LifeLikeEntityRigidbodyComponent::IsShutIn() const {
  constexpr size_t kMaxFound = 32;
  const rt::Bounds bounds = EntityExtensions::GetBounds(GetTransform());
  // What it merely touches does not reach that far into it.
  const float core = std::min({bounds.extents.x, bounds.extents.y, bounds.extents.z}) / 2;
  std::vector<rt::Ref<rt::Collider>> found;
  rt::Physics::OverlapSphereInto(found, kMaxFound, bounds.center, core);
  return std::ranges::any_of(found, [this](const rt::Ref<rt::Collider>& other) {
    // What has a body of its own can move away by itself, such as fruit in a bowl.
    return !other->GetIsTrigger() && !other->GetTransform()->IsChildOf(GetTransform()) &&
           !other->GetComponentInParent<LifeLikeEntityRigidbodyComponent>(true);
  });
}

void LifeLikeEntityRigidbodyComponent::OnCollisionEnter(const rt::Ref<rt::Collision>& collision) {
  if (!IsAwake()) return;
  _contacts.push_back({collision->object, collision->body});
  const rt::Ref<PhysicsSettings> settings = PhysicsSettings::GetCurrent();
  // Nothing makes another one much faster, unless it lies in it or was pushed itself.
  constexpr float kGain = 2;
  _wasPushed |= EntityExtensions::IsDragged(collision->object) || _rig->velocity.Magnitude() > _speed + kGain;
  // One that leans on an edge may tremble, and so meet its ground again and again. It is at rest all the same.
  constexpr float kTremble = 0.05f;
  const rt::Vector3 place = GetTransform()->GetPosition();
  if (!std::exchange(_hitSomething, true) || rt::Distance(place, _restPlace) > kTremble) {
    _restPlace = place;
    _forceSleepTimer = settings->rigidbodyForceSleepTime;
  }
  if (std::ranges::any_of(collision->contacts, [&](const rt::ContactPoint& contact) {
        return rt::Angle(contact.normal, -settings->gravity) <= settings->landTolerantAngles;
      }))
    OnLand->Trigger(collision);
}

void LifeLikeEntityRigidbodyComponent::OnCollisionExit(const rt::Ref<rt::Collision>& collision) {
  const auto place = std::ranges::find(_contacts, collision->object, &Contact::object);
  if (place != _contacts.end()) _contacts.erase(place);
}

void LifeLikeEntityRigidbodyComponent::WakeUpSelf(bool wakeNearBys) {
  constexpr size_t kMaxWakers = 10;
  if (!_isAbleToWake || !_rig || !_rig->isKinematic) return;
  _rig->isKinematic = false;
  _rig->WakeUp();
  alreadyWoken.Get().push_back(this);
  if (wakeNearBys && alreadyWoken.Get().size() < kMaxWakers) WakeUpNearBys();
}

void LifeLikeEntityRigidbodyComponent::WakeUpWhatLiesOn(const rt::Ref<rt::Transform>& thing) {
  constexpr size_t kMaxHits = 32;
  constexpr float kBeyond = 1.25f;
  const rt::Bounds bounds = EntityExtensions::GetBounds(thing);
  if (bounds.extents == rt::Vector3()) return;
  const auto leaving = thing->GetComponentInParent<SWEntity>(true);
  rt::PooledList<rt::RayHit> hits;
  rt::Physics::SweepInto(*hits, kMaxHits, rt::SweptBox{bounds.extents * kBeyond}, {bounds.center, rt::Vector3::Up()},
                         bounds.extents.y * kBeyond);
  for (const rt::RayHit& hit : *hits) {
    const bool isAbove = hit.transform && hit.transform->GetPosition().y > thing->GetPosition().y;
    if (!isAbove || hit.transform == thing) continue;
    // What lies in the thing goes with it, and holds nobody up either.
    if (hit.transform->IsChildOf(thing)) {
      WakeUpWhatLiesOn(hit.transform);
      continue;
    }
    if (const auto body = hit.transform->GetComponent<LifeLikeEntityRigidbodyComponent>()) {
      if (!std::ranges::count(alreadyWoken.Get(), body)) body->WakeUpSelf(true);
    } else if (const auto toy = hit.transform->GetComponentInParent<SWEntity>(true); toy && HoldsUp(leaving, toy)) {
      ComeDownAfter(thing, toy);
    }
  }
}

// ---- The controller

LifeLikeRigidbodyController::LifeLikeRigidbodyController(const rt::Ref<SWEntity>& entity)
    : EntityRigidbodyControllerBase(entity),
      _entData(entity->GetEntityData()),
      _comp(entity->GetComponent<LifeLikeEntityRigidbodyComponent>()) {
  if (!_comp) _comp = entity->GetSceneObject()->AddComponent<LifeLikeEntityRigidbodyComponent>();
  _comp->OnSleep->AddListener({rt::WeakRef(this), &LifeLikeRigidbodyController::OnSleep});
  _comp->OnUpdate->AddListener({rt::WeakRef(this), &LifeLikeRigidbodyController::OnUpdate});
  _comp->OnLand->AddListener({rt::WeakRef(this), &LifeLikeRigidbodyController::OnLand});
}

void LifeLikeRigidbodyController::OnSelfInitialized() {
  const rt::Ref<SWEntity> entity = GetOwnerEntity();
  _stateCtrl = entity->GetController<EntityStateController>();
  if (!_stateCtrl) throw rt::NullReferenceException("EntityStateController");
  Quillfox::SignalBus::Probe<EntityStateTransitionSignal>(
      EntitySignalHelper::BuildTopic(entity->GetInstanceId(), CommonEventNames::StateTransition), this,
      {rt::WeakRef(this), &LifeLikeRigidbodyController::OnStateTransition});
  // The entity has its state already, a saved one or its first: what sat in a slot must not fall out of it.
  FollowState();
}

void LifeLikeRigidbodyController::FollowState() {
  const rt::Ref<SWEntity> entity = GetOwnerEntity();
  if (!entity) return;
  ProcessArgs(entity, GetEnableArgs());
  Enter(entity, EntityMoves::IsWrapped(entity) ? EntityStates::Disabled : OrEmpty(_entData->GetCurrentState()));
}

void LifeLikeRigidbodyController::CheckRest() {
  const rt::Ref<SWEntity> entity = GetOwnerEntity();
  // Others may hang where their author has put them, like fruit on a tree.
  if (!entity || entity->entityConf->initState != EntityStates::Drop || EntityExtensions::GetParentId(entity) != 0 ||
      _entData->GetCurrentState() != EntityStates::Settle || EntityMoves::IsWrapped(entity))
    return;
  bool hasRest = LifeLikeEntityRigidbodyComponent::HasGround(entity->GetTransform());
  // The physics would push it down as well as up.
  constexpr int kHighest = 30;
  const rt::Vector3 step = rt::Vector3::Up() * EntityExtensions::GetBounds(entity).extents.y;
  for (int i = 0; i < kHighest && _comp->IsShutIn(); ++i) {
    hasRest = false;
    entity->GetTransform()->SetPosition(entity->GetTransform()->GetPosition() + step);
  }
  if (!hasRest) _stateCtrl->GotoState(EntityStates::Drop);
}

void LifeLikeRigidbodyController::OnDispose() {
  Quillfox::SignalBus::UnProbe(rt::Ref<Plainkit::IDestroyable>(this));
  _comp->OnSleep->RemoveListener({rt::WeakRef(this), &LifeLikeRigidbodyController::OnSleep});
  _comp->OnUpdate->RemoveListener({rt::WeakRef(this), &LifeLikeRigidbodyController::OnUpdate});
  _comp->OnLand->RemoveListener({rt::WeakRef(this), &LifeLikeRigidbodyController::OnLand});
  EntityRigidbodyControllerBase::OnDispose();
}

void LifeLikeRigidbodyController::ProcessArgs(const rt::Ref<SWEntity>& entity, const RigidbodyActionArgs& data) {
  const auto body = entity->GetComponent<LifeLikeEntityRigidbodyComponent>();
  if (!body) return;
  if (data.sleep && data.wakeUp)
    throw rt::InvalidOperationException("data.sleep and data.wakeUp are true in the sametime");
  if (data.isSetAbleToWake) body->SetIsAbleToWake(data.setAbleToWakeValue);
  if (data.sleep)
    body->ForceToSleep();
  else if (data.wakeUp)
    body->WakeUpSelf(true);
  if (data.wakeUpOthers) body->WakeUpNearBys();
}

void LifeLikeRigidbodyController::Enter(const rt::Ref<SWEntity>& entity, std::string_view state) {
  if (state == EntityStates::Drag)
    ProcessArgs(entity, GetWakeUpOthersArgs());
  else if (state == EntityStates::Drop)
    ProcessArgs(entity, GetWakeUpArgs());
  else if (state == EntityStates::Parented || state == EntityStates::Disabled || IsKeptBySlot(entity))
    ProcessArgs(entity, GetDisableArgs());
  else if (state == EntityStates::Settle)
    ProcessArgs(entity, GetSleepArgs());
}

void LifeLikeRigidbodyController::OnUpdate() {
  const rt::Ref<SWEntity> entity = GetOwnerEntity();
  if (!entity || !_stateCtrl) return;
  // What it lay on was taken away. Its state says so, for the day may end before it lies again.
  if (_entData->GetCurrentState() == EntityStates::Settle) return _stateCtrl->GotoState(EntityStates::Drop);
  if (_entData->GetCurrentState() != EntityStates::Drop) return;
  const rt::Ref<PhysicsSettings> settings = PhysicsSettings::GetCurrent();
  // What lies on the ground sinks into it a little, and a ray does not meet the thing that it begins in.
  constexpr float kSinking = 0.1f;
  rt::Ray down = rt::Ray::Towards(entity->GetTransform()->GetPosition(), settings->gravity);
  down.origin -= down.direction * kSinking;
  if (RaycastUtil::FindGround(down, settings->fallDetectionDistance + kSinking, ~0, entity->GetTransform())) {
    _isDetectingFall = false;
  } else if (!std::exchange(_isDetectingFall, true)) {
    _firstFallDetectTime = rt::Time::GetTime();
  } else if (rt::Time::GetTime() - _firstFallDetectTime > settings->fallDetectTimeSpan) {
    _stateCtrl->GotoState(EntityStates::Fall);
  }
}

void LifeLikeRigidbodyController::OnSleep() {
  const RecordText& state = _entData->GetCurrentState();
  if (_stateCtrl && (state == EntityStates::Drop || state == EntityStates::Fall))
    _stateCtrl->GotoState(EntityStates::Settle);
}

void LifeLikeRigidbodyController::OnLand(rt::Ref<rt::Collision> collision) {
  if (const rt::Ref<SWEntity> entity = GetOwnerEntity()) EntitySignalHelper::Emit(entity, "OnLand");
  const rt::Ref<SWEntity> ground = SWEntityExtensions::GetSWEntity(collision->object);
  if (Plainkit::IsValid(ground)) EntitySignalHelper::Emit(ground, "BeingLand");
}

}  // namespace Kestrum::Nimbo::SimWorld
