#include "world/simworld/drag/DragHoverDetection.h"

#include "engine/render/Camera.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/camera/RaycastUtil.h"
#include "world/simworld/drag/EntityDragConf.h"
#include "world/simworld/drag/EntityHoverSignalHelper.h"
#include "world/simworld/drag/internal/DragHelpers.h"
#include "world/simworld/entity/EntityEventNames.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/time-zone/TimeZoneMember.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(DragHoverDetectionController, RT_BASES(HoveringEntitySource));
RT_CLASS(DragHoverDetectionConf, RT_BASES(IEntityConfSection, ICreateEntityControllerSimple), STOWBIN_RECORD,
         STOWBIN_TAG(IEntityConfSection, 1), STOWBIN_FIELD(0, hoverStayDelay), STOWBIN_FIELD(1, customHoverRaycaster),
         STOWBIN_FIELD(2, customCameraTag), STOWBIN_FIELD(3, caster));
RT_CLASS(DefaultDragHoverDetectionProcessor, RT_BASES(IProcessor));

namespace {

using Quillfox::SignalBus;
using Data = EntityMoveControllerBase::Data;
using Helper = EntityHoverSignalHelper;

// Returns where the pointer is. While it is over nothing, there is no hit to tell.
rt::Vector3 PlaceOf(const Data& data) {
  const rt::Vector2 place =
      data->pointerCurrentRaycast.IsHit() ? data->pointerCurrentRaycast.screenPosition : data->position;
  return {place.x, place.y, 0};
}

rt::Ray RayThrough(const rt::Ref<rt::Camera>& camera, rt::Vector3 worldPosition) {
  const rt::Vector2 place = camera->WorldToViewportPoint(worldPosition).XY();
  return camera->ViewportPointToRay({place.x, place.y, 0});
}

rt::Ref<SWEntity> Cast(const rt::Ref<IPhysicsCaster>& caster, const rt::Ref<SWEntity>& dragged, const rt::Ray& ray) {
  const float reach = GetReachOfDrag(ray, dragged);
  if (!caster) return RaycastUtil::CastByPriority(ray, {}, reach).Entity;
  if (const auto prepared = rt::Cast<IPhysicsCasterRequirePrepare>(caster)) prepared->Prepare(dragged->GetTransform());
  return RaycastUtil::CastByPriority(caster, ray, {}, reach).Entity;
}

}  // namespace

// ---- The steps

void DragHoverDetectionController::UpdateHoveringTargetStatic(const rt::Ref<SWEntity>& entity, uint32_t selfId,
                                                              uint32_t& hoveringId) {
  const uint32_t newId = Plainkit::IsValid(entity) ? entity->GetInstanceId() : 0;
  if (newId == hoveringId) return;
  if (const uint32_t oldId = hoveringId) {
    SignalBus::Emit(Helper::BuildHoverEndTopic(selfId, oldId));
    SignalBus::Emit(Helper::BuildBeingHoverEndedTopic(oldId, selfId));
    if (hoveringId != oldId) return;  // a listener has ended the drag
  }
  hoveringId = newId;
  if (newId == 0) return;
  SignalBus::Emit(Helper::BuildHoverOverTopic(selfId, newId));
  SignalBus::Emit(Helper::BuildBeingHoverOveredTopic(newId, selfId));
}

void DragHoverDetectionController::UpdateHoveringStayStatic(uint32_t& hoveringInstanceId, float& hoveringTimer,
                                                            float hoverStayDelay, uint32_t selfId, float deltaTime) {
  if (hoveringInstanceId == 0 || hoveringTimer >= hoverStayDelay) return;
  hoveringTimer += deltaTime;
  if (hoveringTimer < hoverStayDelay) return;
  const uint32_t target = hoveringInstanceId;
  SignalBus::Emit(Helper::BuildHoverStayTopic(selfId, target));
  SignalBus::Emit(Helper::BuildBeingHoverStayedTopic(target, selfId));
}

// ---- The detection of one entity

DragHoverDetectionController::DragHoverDetectionController(const rt::Ref<SWEntity>& entity,
                                                           rt::Ref<DragHoverDetectionConf> conf)
    : HoveringEntitySource(entity), _conf(std::move(conf)), _selfId(entity->GetInstanceId()) {
  if (!FindMoveConf<EntityDragConfBase>(entity)) {
    SimWorldMan::GetLogger()->Error(
        entity, "当前entity: {0} 未进行的EntityTouchConf未配置，或其moveConf不是基于EntityDragConfBase的实现", entity);
    return;
  }
  SignalBus::Probe<EntityStateTransitionSignal>(
      EntitySignalHelper::BuildTopic(_selfId, CommonEventNames::StateTransition), this,
      {rt::WeakRef(this), &DragHoverDetectionController::OnStateTransition});
}

void DragHoverDetectionController::OnSelfInitialized() {
  _moveCtrl = GetOwnerEntity()->GetController<EntityMoveControllerBase>();
}

void DragHoverDetectionController::OnDispose() {
  SignalBus::UnProbe(rt::Ref<Plainkit::IDestroyable>(this));
  End();
  HoveringEntitySource::OnDispose();
}

void DragHoverDetectionController::OnStateTransition(const ::Quillfox::SignalTopicInfo&,
                                                     const EntityStateTransitionSignal& signal) {
  const rt::Ref self(this);
  if (signal.IsInState(EntityStates::Drag)) Listen();
  if (signal.IsOutState(EntityStates::Drag)) End();
}

void DragHoverDetectionController::Listen() {
  _clock = GetOwnerEntity()->GetTimeZone();
  _clock->GetOnUpdate()->AddListener({rt::WeakRef(this), &DragHoverDetectionController::OnTick});
  if (!_moveCtrl.IsNull())
    _moveCtrl->EventDrag->AddListener({rt::WeakRef(this), &DragHoverDetectionController::OnDrag});
}

void DragHoverDetectionController::End() {
  if (_clock.IsNull()) return;
  const auto clock = std::exchange(_clock, nullptr);
  clock->GetOnUpdate()->RemoveListener({rt::WeakRef(this), &DragHoverDetectionController::OnTick});
  if (!_moveCtrl.IsNull())
    _moveCtrl->EventDrag->RemoveListener({rt::WeakRef(this), &DragHoverDetectionController::OnDrag});
  UpdateHoveringTargetStatic(nullptr, _selfId, _hoveringInstanceId);
  _hoveringInstanceId = 0;
  _hoveringTimer = 0;
}

void DragHoverDetectionController::OnDrag(Data data) {
  const rt::Ref self(this);
  const rt::Ref<SWEntity> entity = GetOwnerEntity();
  if (!entity || _clock.IsNull()) return;
  UpdateHoveringTargetStatic(Cast(_conf->caster, entity, BuildRay(data)), _selfId, _hoveringInstanceId);
  _hoveringTimer = 0;
}

void DragHoverDetectionController::OnTick(::Quillfox::TimeSession time) {
  const rt::Ref self(this);
  UpdateHoveringStayStatic(_hoveringInstanceId, _hoveringTimer, _conf->hoverStayDelay, _selfId, time.GetDeltaTime());
}

rt::Ray DragHoverDetectionController::BuildRay(const Data& data) const {
  if (!_conf->customHoverRaycaster) return data->GetPressEventCamera()->ScreenPointToRay(PlaceOf(data));
  const bool hasTag = !OrEmpty(_conf->customCameraTag).empty();
  return RayThrough(hasTag ? FindCamera(_conf->customCameraTag) : data->GetPressEventCamera(),
                    _conf->customHoverRaycaster->GetPosition());
}

// ---- The detection for all others

DefaultDragHoverDetectionProcessor::DefaultDragHoverDetectionProcessor() {
  SignalBus::Probe<EntityStateTransitionSignal>(
      EntitySignalHelper::BuildTopic("", CommonEventNames::StateTransition), this,
      {rt::WeakRef(this), &DefaultDragHoverDetectionProcessor::OnStateTransition});
}

void DefaultDragHoverDetectionProcessor::OnDispose() {
  for (const auto& context : std::vector(_contextList)) context->TearDown();
  SignalBus::UnProbe(rt::Ref<Plainkit::IDestroyable>(this));
}

void DefaultDragHoverDetectionProcessor::OnStateTransition(const ::Quillfox::SignalTopicInfo& topic,
                                                           const EntityStateTransitionSignal& signal) {
  const uint32_t id = EntitySignalHelper::GetInstanceId(topic);
  if (signal.IsOutState(EntityStates::Drag)) {
    const auto context = std::ranges::find(_contextList, id, [](const auto& one) { return one->GetHostId(); });
    if (context != _contextList.end()) rt::Ref(*context)->End();
  }
  if (!_enabled || !signal.IsInState(EntityStates::Drag)) return;
  const rt::Ref<SWEntity> entity = SimWorldMan::GetEntityRegistry()->GetEntity(id);
  if (!entity || entity->GetController<DragHoverDetectionController>()) return;
  const auto moveCtrl = entity->GetController<EntityMoveControllerBase>();
  if (!moveCtrl)
    return SimWorldMan::GetLogger()->Error(entity, "当前正在拖拽的 Entity: {0}竟然没有 MoveController", entity);
  if (_pool.empty()) _pool.push_back(rt::New<DetectContext>());
  _contextList.push_back(_pool.back());
  _pool.pop_back();
  _contextList.back()->Setup(this, entity, moveCtrl);
}

rt::Ray DefaultDragHoverDetectionProcessor::BuildRay(const rt::Ref<SWEntity>& entity, const Data& data) const {
  const rt::Ref<rt::Camera> camera = data->GetPressEventCamera();
  switch (raycastMode) {
    case RaycastMode::Pointer:
      return camera->ScreenPointToRay(PlaceOf(data) + rt::Vector3{pointerOffset.x, pointerOffset.y, 0});
    case RaycastMode::EntityOrigin: {
      const auto regulation = entity->entityConf->GetSection<TransformRegulationConf>();
      const rt::Vector3 position = entity->GetTransform()->GetPosition();
      return RayThrough(camera, regulation ? regulation->GetPosition(position) : position);
    }
  }
  throw rt::NotSupportedException();
}

void DefaultDragHoverDetectionProcessor::DetectContext::Setup(const rt::Ref<DefaultDragHoverDetectionProcessor>& proc,
                                                              const rt::Ref<SWEntity>& entity,
                                                              const rt::Ref<EntityMoveControllerBase>& moveCtrl) {
  _proc = proc;
  hostEntity = entity;
  hostId = entity->GetInstanceId();
  clock = entity->GetTimeZone();
  moveController = moveCtrl;
  hoverStayDelay = proc->hoveringStayDelay > 0 ? proc->hoveringStayDelay : DEFAULT_HOVER_DELAY;
  clock->GetOnUpdate()->AddListener({rt::WeakRef(this), &DetectContext::OnTick});
  moveCtrl->EventDrag->AddListener({rt::WeakRef(this), &DetectContext::OnDrag});
  moveCtrl->EventEndDrag->AddListener({rt::WeakRef(this), &DetectContext::OnEndDrag});
  entity->GetOnDestroy()->AddListener({rt::WeakRef(this), &DetectContext::End});
}

void DefaultDragHoverDetectionProcessor::DetectContext::OnDrag(Data data) {
  const rt::Ref self(this);
  const rt::Ref<DefaultDragHoverDetectionProcessor> proc = _proc.Lock();
  const rt::Ref<SWEntity> entity = hostEntity.Lock();
  if (!proc || !entity) return;
  const rt::Ref<SWEntity> found = Cast(proc->caster, entity, proc->BuildRay(entity, data));
  const uint32_t last = hoveringInstanceId;
  DragHoverDetectionController::UpdateHoveringTargetStatic(found, hostId, hoveringInstanceId);
  // Each one that the finger rests on hears of it, and not only the first.
  if (hoveringInstanceId != last) hoveringTimer = 0;
}

void DefaultDragHoverDetectionProcessor::DetectContext::OnTick(::Quillfox::TimeSession time) {
  const rt::Ref self(this);
  if (hostEntity.Lock())
    DragHoverDetectionController::UpdateHoveringStayStatic(hoveringInstanceId, hoveringTimer, hoverStayDelay, hostId,
                                                           time.GetDeltaTime());
}

void DefaultDragHoverDetectionProcessor::DetectContext::End() {
  const rt::Ref self(this);
  DragHoverDetectionController::UpdateHoveringTargetStatic(nullptr, hostId, hoveringInstanceId);
  TearDown();
}

void DefaultDragHoverDetectionProcessor::DetectContext::TearDown() {
  if (hostId == 0) return;  // a listener has done it
  const rt::Ref self(this);
  clock->GetOnUpdate()->RemoveListener({rt::WeakRef(this), &DetectContext::OnTick});
  moveController->EventDrag->RemoveListener({rt::WeakRef(this), &DetectContext::OnDrag});
  moveController->EventEndDrag->RemoveListener({rt::WeakRef(this), &DetectContext::OnEndDrag});
  if (const rt::Ref<SWEntity> entity = hostEntity.Lock())
    if (const auto onDestroy = entity->GetOnDestroy())
      onDestroy->RemoveListener({rt::WeakRef(this), &DetectContext::End});
  clock = nullptr;
  moveController = nullptr;
  hostEntity = nullptr;
  hostId = hoveringInstanceId = 0;
  hoveringTimer = 0;
  if (const rt::Ref<DefaultDragHoverDetectionProcessor> proc = _proc.Lock()) {
    std::erase(proc->_contextList, self);
    proc->_pool.push_back(self);
  }
}

}  // namespace Kestrum::Nimbo::SimWorld
