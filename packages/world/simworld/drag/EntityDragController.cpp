#include "world/simworld/drag/EntityDragController.h"

#include "engine/render/Camera.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/crafting/EntityCraftingProcessor.h"
#include "world/simworld/drag/LifeLikeRigidbody.h"
#include "world/simworld/drag/internal/DragHelpers.h"
#include "world/simworld/entity/EntityExtensions.h"
#include "world/simworld/entity/EntityRelationship.h"
#include "world/simworld/entity/EntitySignals.h"
#include "world/simworld/entity/controllers/EntityLayerController.h"
#include "world/simworld/entity/data/EntityData.h"
#include "world/simworld/entity/running-tasks/RunningTaskMan.h"
#include "world/simworld/internal/EntityMoves.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/slots/EntityPlacementController.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(IEntityDropProcessor, RT_BASES(IProcessor));
RT_CLASS(EntityDragControllerBase, RT_BASES(EntityMoveControllerBase));
RT_CLASS(EntityDragControllerBase::Settings, RT_BASES(Settings::ISettingsSection), STOWBIN_RECORD,
         STOWBIN_TAG(Settings::ISettingsSection, 2), STOWBIN_FIELD(0, lerpIntensity));
RT_CLASS(EntityDragController, RT_BASES(EntityDragControllerBase));
RT_CLASS(StopDraggingActionPU, RT_BASES(EntityActionProcessUnitBase<StopDraggingActionConf>));

using Quillfox::SignalBus;

struct EntityDragControllerBase::DragEnd {
  const rt::Ref<EntityDragControllerBase> drag;
  ~DragEnd() {
    drag->_isDragging = false;
    drag->_pointer = nullptr;
    LogFailure([&] { drag->LeaveDrag(); });
  }
};

EntityDragControllerBase::EntityDragControllerBase(const rt::Ref<SWEntity>& entity)
    : EntityMoveControllerBase(entity),
      _dragConf(FindMoveConf<EntityDragConfBase>(entity)),
      _transReg(entity->entityConf->GetSection<TransformRegulationConf>()),
      _dropProc(SimWorldMan::GetProcessor<IEntityDropProcessor>()) {
  if (_dragConf.IsNull()) throw rt::ArgumentNullException("interactData");
  if (_dropProc.IsNull()) throw rt::NullReferenceException("IEntityDropProcessor");
  if (const auto settings = SimWorld::Settings::SimWorldSettings::GetCurrent()->GetSection<Settings>())
    _lerpIntensity = settings->lerpIntensity;
}

void EntityDragControllerBase::OnSelfInitialized() {
  const rt::Ref<SWEntity> ent = GetOwnerEntity();
  _stateCtl = ent->GetController<EntityStateController>();
  SignalBus::Probe<EntityStateTransitionSignal>(
      EntitySignalHelper::BuildTopic(ent->GetInstanceId(), CommonEventNames::StateTransition), this,
      {rt::WeakRef(this), &EntityDragControllerBase::OnEntityStateChanges});
  // The entity has its first state already.
  SyncRaycastable();
}

void EntityDragControllerBase::OnDispose() {
  _isDragging = false;
  SignalBus::UnProbe(rt::Ref<Plainkit::IDestroyable>(this));
  EntityMoveControllerBase::OnDispose();
}

void EntityDragControllerBase::OnEntityStateChanges(const ::Quillfox::SignalTopicInfo&,
                                                    const EntityStateTransitionSignal& signal) {
  const rt::Ref<SWEntity> ent = GetOwnerEntity();
  if (signal.IsInState(EntityStates::Drag) && ent) {
    const rt::Ref<SWEntity> holder = EntityMoves::FindEntity(EntityExtensions::GetParentId(ent));
    LifeLikeEntityRigidbodyComponent::WakeUpWhatLiesOn(ent->GetTransform());
    EntityRelationship::RemoveFromParent(ent, true);
    Crafting::EntityCraftingExtensions::CancelCraftsOf(holder, ent);
  }
  SyncRaycastable();
}

void EntityDragControllerBase::SyncRaycastable() {
  const rt::Ref<SWEntity> ent = GetOwnerEntity();
  if (!ent) return;
  const RecordText& state = ent->GetEntityData()->GetCurrentState();
  const bool isOutOfReach = state == EntityStates::Drag || state == EntityStates::Disabled;
  if (isOutOfReach == std::exchange(_needResetRaycast, isOutOfReach)) return;
  isOutOfReach ? SetNonRaycastable() : ResetRaycastable();
}

void EntityDragControllerBase::SetNonRaycastable() {
  const rt::Ref<SWEntity> ent = GetOwnerEntity();
  if (const auto layers = ent->GetController<EntityLayerController>())
    layers->PushLayerSetting(EntityExtensions::GetNonRaycastableLayer(ent), -1);
}

void EntityDragControllerBase::ResetRaycastable() {
  if (const auto layers = GetOwnerEntity()->GetController<EntityLayerController>()) layers->PopLayerSetting();
}

void EntityDragControllerBase::OnMouseDown(const Data& data) {
  const rt::Ref<SWEntity> ent = GetOwnerEntity();
  if (!ent) return;
  _originPos = ent->GetTransform()->GetPosition();
  _originParent = ent->GetEntityData()->parentInfo;
  _hadGround = LifeLikeEntityRigidbodyComponent::HasGround(ent->GetTransform());
  _downPos = _position = data->position;
}

void EntityDragControllerBase::StartDrag(const Data& data) {
  _isDragging = true;
  _pointer = data;
  _position = data->position;
  if (_dragConf->keepMouseOffset) _mouseOffset = GetPressView(data)->WorldToScreenPoint(_originPos).XY() - _downPos;
  // The entity may have come to another stage, which has its own.
  const rt::Ref<SWEntity> ent = GetOwnerEntity();
  _dragPosLimiter = EntityDragConfExtensions::DragPositionLimiter(_dragConf, ent);
  _dragPosCalculator = EntityDragConfExtensions::DragPositionCalculator(_dragConf, ent);
  if (!_dragPosCalculator)
    SimWorldMan::GetLogger()->Error(
        ent, "当前Entity, Stage，乃至SimworldSettings都没有对DragPositionCalculator进行配置，所以无法拖动目标对象！");
}

rt::Vector3 EntityDragControllerBase::Approach(rt::Vector3 position) const {
  rt::Vector3 target = _originPos;
  // The finger may rest while the camera moves.
  if (_dragPosCalculator)
    target = _dragPosCalculator->Calcuate(GetOwnerEntity(), {_transReg, _dragConf, _mouseOffset}, _pointer);
  if (_dragPosLimiter) target = _dragPosLimiter->LimitPos(target);
  return rt::Lerp(position, target, _lerpIntensity);
}

void EntityDragControllerBase::BeginDrag(const Data& data) {
  const rt::Ref<SWEntity> ent = GetOwnerEntity();
  // What its slot keeps does not follow the finger.
  if (!ent || !Slots::EntityPlacementController::CanRemoveFromParent(ent)) return;
  StartDrag(data);
  // The one who drags now decides where it goes.
  RunningTaskExtensions::CancelRunningTask(ent, EntityExtensions::kMoveTask);
  OnBeginDrag(data);
  RunActions(GetOwnerEntity(), _dragConf->onDragStart);
  // One of the actions may have stopped the drag or destroyed the entity.
  if (_isDragging && _stateCtl && Plainkit::IsValid(GetOwnerEntity())) _stateCtl->GotoState(EntityStates::Drag);
}

void EntityDragControllerBase::OnDrag(const Data& data) {
  if (!_isDragging) return;
  _pointer = data;
  _position = data->position;
  OnOnDrag(data);
}

void EntityDragControllerBase::Update(::Quillfox::TimeSession) {
  const rt::Ref<SWEntity> ent = GetOwnerEntity();
  if (!_isDragging || !ent) return;
  if (EntityMoves::IsHeld(ent) && !IsInHand(ent)) {
    // The game has put it into a slot, and so out of the hand.
    const DragEnd end{this};
    return EntitySignalHelper::Emit(ent->GetInstanceId(), "OnDragResult", EntityDragResult::Parented);
  }
  const rt::Ref<rt::Transform>& transform = ent->GetTransform();
  transform->SetPosition(Approach(transform->GetPosition()));
  OnUpdate();
}

void EntityDragControllerBase::EndDrag(const Data& data) {
  if (!_isDragging) return;
  const DragEnd end{this};
  const rt::Vector2 mouse = _position + _mouseOffset;
  const EntityDropContext ctx{GetOwnerEntity(), _dragConf,     mouse,      _originPos,   _dragConf->releasable,
                              false,            _originParent, _hadGround, GetView(data)};
  OnEndDrag(data);
  RunActions(GetOwnerEntity(), _dragConf->onDragEnd);
  // An action may have stopped the drag or destroyed the entity.
  if (!std::exchange(_isDragging, false) || !Plainkit::IsValid(ctx.Entity)) return;
  rt::RayHit hitInfo;
  const EntityDragResult result = _dropProc ? _dropProc->Drop(ctx, hitInfo) : EntityDragResult::Reset;
  Conclude(result, ctx, hitInfo);
}

void EntityDragControllerBase::ResetDrag() {
  if (!_isDragging) return;
  const DragEnd end{this};
  OnResetDrag();
  _isDragging = false;
  Conclude(EntityDragResult::Reset,
           {GetOwnerEntity(), _dragConf, _originPos.XY(), _originPos, false, true, _originParent, _hadGround}, {});
}

void EntityDragControllerBase::Conclude(EntityDragResult result, const EntityDropContext& ctx,
                                        const rt::RayHit& hitInfo) {
  if (!Plainkit::IsValid(ctx.Entity)) return;
  OnDragResult(result, ctx, hitInfo);
  EntitySignalHelper::Emit(ctx.Entity->GetInstanceId(), "OnDragResult", result);
}

void EntityDragControllerBase::LeaveDrag() {
  const rt::Ref<SWEntity> ent = GetOwnerEntity();
  if (_isDragging || !Plainkit::IsValid(ent) || ent->GetEntityData()->GetCurrentState() != EntityStates::Drag) return;
  if (const auto move = RunningTaskExtensions::GetRunningTask(ent, EntityExtensions::kMoveTask))
    return move->AddFinishCallback({rt::WeakRef(this), &EntityDragControllerBase::LeaveDrag},
                                   RunningTask::CallbackPolicy::All);
  LayDown(ent);
}

void EntityDragControllerBase::OnDragResult(EntityDragResult result, const EntityDropContext& ctx,
                                            const rt::RayHit& hitInfo) {
  if (const auto handler = EntityDragConfExtensions::DragResultHandler(_dragConf, ctx.Entity))
    handler->Handle(ctx, result, hitInfo);
}

void EntityDragController::OnBeginDrag(const Data&) {
  const auto policy = int32_t(GetDragConf()->resetPolicyOnDrag) & int32_t(ResetTransformPolicy::AllButPosition);
  EntityExtensions::ResetTransform(GetOwnerEntity(), ResetTransformPolicy(policy));
}

void StopDraggingActionPU::Process(rt::Ref<SWEntity> entity, rt::Ref<StopDraggingActionConf>) {
  SimWorldMan::GetLogger()->Debug(entity, "实体：{0}, 触发了停止拖拽Action");
  if (const auto drag = Plainkit::IsValid(entity) ? entity->GetController<EntityDragControllerBase>() : nullptr)
    drag->InvokeResetDrag();
}

}  // namespace Kestrum::Nimbo::SimWorld
