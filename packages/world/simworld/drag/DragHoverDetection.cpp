#include "world/simworld/drag/DragHoverDetection.h"

#include "engine/render/Camera.h"
#include "saving/stowbin-hybrid/Marks.h"
#include "scripting/quilox/signal-system/SignalBus.h"
#include "world/simworld/SimWorldMan.h"
#include "world/simworld/camera/RaycastUtil.h"
#include "world/simworld/drag/EntityDragConf.h"
#include "world/simworld/drag/EntityHoverSignalHelper.h"
#include "world/simworld/drag/internal/DragHelpers.h"
#include "world/simworld/entity/EntityRegistry.h"
#include "world/simworld/entity/EntityStates.h"
#include "world/simworld/time-zone/TimeZoneMember.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(DragHoverDetectionController, RT_BASES(EntityControllerBase));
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

// ---- One drag

DragHover::DragHover(const rt::Ref<SWEntity>& dragged, Kind kind, float stayDelay, FindTarget find)
    : _dragged(dragged),
      _draggedId(dragged->GetInstanceId()),
      _mover(dragged->GetController<EntityMoveControllerBase>()),
      _kind(kind),
      _stayDelay(stayDelay),
      _find(std::move(find)),
      _clock(dragged->GetTimeZone()) {}

void DragHover::Begin() {
  _clock->GetOnUpdate()->AddListener({rt::WeakRef(this), &DragHover::OnTick});
  if (!_mover.IsNull()) _mover->EventDrag->AddListener({rt::WeakRef(this), &DragHover::OnDrag});
  if (_kind == Kind::Own) return;
  _mover->EventEndDrag->AddListener({rt::WeakRef(this), &DragHover::OnEndDrag});
  _dragged.Lock()->GetOnDestroy()->AddListener({rt::WeakRef(this), &DragHover::End});
}

void DragHover::End() {
  const rt::Ref self(this);
  if (Stop()) DragHoverDetectionController::UpdateHoveringTargetStatic(nullptr, _draggedId, _targetId);
}

bool DragHover::Stop() {
  const auto clock = std::exchange(_clock, nullptr);
  if (clock.IsNull()) return false;
  clock->GetOnUpdate()->RemoveListener({rt::WeakRef(this), &DragHover::OnTick});
  if (!_mover.IsNull()) {
    _mover->EventDrag->RemoveListener({rt::WeakRef(this), &DragHover::OnDrag});
    _mover->EventEndDrag->RemoveListener({rt::WeakRef(this), &DragHover::OnEndDrag});
  }
  const rt::Ref<SWEntity> entity = _dragged.Lock();
  if (const auto onDestroy = entity ? entity->GetOnDestroy() : nullptr)
    onDestroy->RemoveListener({rt::WeakRef(this), &DragHover::End});
  return true;
}

void DragHover::OnDrag(Data data) {
  const rt::Ref self(this);
  const rt::Ref<SWEntity> entity = _dragged.Lock();
  if (!entity || HasEnded()) return;
  const uint32_t last = _targetId;
  DragHoverDetectionController::UpdateHoveringTargetStatic(_find(entity, data), _draggedId, _targetId);
  if (_kind == Kind::Own || _targetId != last) _timer = 0;
}

void DragHover::OnTick(::Quillfox::TimeSession time) {
  const rt::Ref self(this);
  if (_dragged.Lock())
    DragHoverDetectionController::UpdateHoveringStayStatic(_targetId, _timer, _stayDelay, _draggedId,
                                                           time.GetDeltaTime());
}

// ---- The detection of one entity

DragHoverDetectionController::DragHoverDetectionController(const rt::Ref<SWEntity>& entity)
    : EntityControllerBase(entity), _conf(entity->entityConf->GetSection<DragHoverDetectionConf>()) {
  if (!FindMoveConf<EntityDragConfBase>(entity)) {
    SimWorldMan::GetLogger()->Error(
        entity, "当前entity: {0} 未进行的EntityTouchConf未配置，或其moveConf不是基于EntityDragConfBase的实现", entity);
    return;
  }
  SignalBus::Probe<EntityStateTransitionSignal>(
      EntitySignalHelper::BuildTopic(entity->GetInstanceId(), CommonEventNames::StateTransition), this,
      {rt::WeakRef(this), &DragHoverDetectionController::OnStateTransition});
}

void DragHoverDetectionController::OnDispose() {
  SignalBus::UnProbe(rt::Ref<Plainkit::IDestroyable>(this));
  End();
  EntityControllerBase::OnDispose();
}

void DragHoverDetectionController::OnStateTransition(const ::Quillfox::SignalTopicInfo&,
                                                     const EntityStateTransitionSignal& signal) {
  const rt::Ref self(this);
  if (signal.IsInState(EntityStates::Drag)) {
    _hover = rt::New<DragHover>(GetOwnerEntity(), DragHover::Kind::Own, _conf->hoverStayDelay,
                                [this](const rt::Ref<SWEntity>& entity, const Data& data) {
                                  return Cast(_conf->caster, entity, BuildRay(data));
                                });
    _hover->Begin();
  }
  if (signal.IsOutState(EntityStates::Drag)) End();
}

void DragHoverDetectionController::End() {
  if (const auto hover = _hover) hover->End();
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
  for (const auto& hover : std::exchange(_hovers, {})) hover->Stop();
  SignalBus::UnProbe(rt::Ref<Plainkit::IDestroyable>(this));
}

void DefaultDragHoverDetectionProcessor::OnStateTransition(const ::Quillfox::SignalTopicInfo& topic,
                                                           const EntityStateTransitionSignal& signal) {
  const uint32_t id = EntitySignalHelper::GetInstanceId(topic);
  if (signal.IsOutState(EntityStates::Drag)) {
    for (const auto& hover : std::vector(_hovers))
      if (hover->GetDraggedId() == id) hover->End();
  }
  std::erase_if(_hovers, [](const auto& hover) { return hover->HasEnded(); });
  if (!_enabled || !signal.IsInState(EntityStates::Drag)) return;
  const rt::Ref<SWEntity> entity = SimWorldMan::GetEntityRegistry()->GetEntity(id);
  if (!entity || entity->GetController<DragHoverDetectionController>()) return;
  if (!entity->GetController<EntityMoveControllerBase>())
    return SimWorldMan::GetLogger()->Error(entity, "当前正在拖拽的 Entity: {0}竟然没有 MoveController", entity);
  const auto hover = rt::New<DragHover>(entity, DragHover::Kind::Default,
                                        hoveringStayDelay > 0 ? hoveringStayDelay : DEFAULT_HOVER_DELAY,
                                        [this](const rt::Ref<SWEntity>& dragged, const Data& data) {
                                          return Cast(caster, dragged, BuildRay(dragged, data));
                                        });
  _hovers.push_back(hover);
  hover->Begin();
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

}  // namespace Kestrum::Nimbo::SimWorld
