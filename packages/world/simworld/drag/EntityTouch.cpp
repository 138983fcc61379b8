#include "world/simworld/drag/EntityTouch.h"

#include "engine/tasks/Time.h"
#include "world/simworld/automations/EntityActionProcessor.h"
#include "world/simworld/internal/WorldLog.h"
#include "world/simworld/time-zone/TimeZoneMember.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityTouch, RT_BASES(SWBehavior, rt::IPointerDownHandler, rt::IPointerUpHandler, rt::IBeginDragHandler,
                               rt::IDragHandler, rt::IEndDragHandler));

using TapData = EntityTouchConf::TapData;
using TouchType = EntityTouchProcessor::TouchType;

void EntityTouch::OnCreated() {
  _ent = GetEntity();
  _interactData = _ent->entityConf->GetSection<EntityTouchConf>();
  if (!_interactData) throw rt::NullReferenceException("无法找到EntityTouchConf配置");
  _dragCtrl = _ent->GetController<EntityMoveControllerBase>();
  // An entity that is not assembled has no clock. Its assembly brings another component.
  if (const auto clock = _ent->GetTimeZone())
    clock->GetOnPauseStateChanged()->AddListener({rt::WeakRef(this), &EntityTouch::OnPauseStateChanged});
}

void EntityTouch::OnDestroyed() {
  _dragCtrl = nullptr;
  _ent = nullptr;
}

bool EntityTouch::GetHoldable() const {
  return _interactData && _interactData->tapConf && _interactData->tapConf->GetHoldable();
}
bool EntityTouch::GetMoveOnly() const {
  return _interactData && _interactData->touchMode == EntityTouchConf::TouchMode::MoveOnly;
}
bool EntityTouch::GetMovable() const { return _interactData && _interactData->GetMovable(); }
bool EntityTouch::GetTappable() const {
  return _interactData && _interactData->GetTappable() &&
         (_interactData->tapConf || _interactData->touchMode == EntityTouchConf::TouchMode::TapOnly);
}

bool EntityTouch::IsPaused() const {
  const auto clock = Plainkit::IsValid(_ent) ? _ent->GetTimeZone() : nullptr;
  return !clock || clock->GetPaused();
}

rt::Ref<EntityMoveControllerBase> EntityTouch::FindMover() const {
  return GetMovable() && Plainkit::IsValid(_ent) ? _dragCtrl : nullptr;
}

bool EntityTouch::CheckTouchable(TouchType touchMode, const Data& eventData) {
  const auto processor = EntityTouchProcessor::GetInstanceMaybe();
  return !processor || processor->RequestTouch(touchMode, _ent, eventData);
}

void EntityTouch::Tell(const rt::Ref<PointerEvent>& event, Actions TapData::*actions, const Data& eventData) {
  event->Trigger(eventData);
  const rt::Ref<TapData> conf = _interactData->tapConf;
  // An action that fails must not leave the gesture half done.
  if (conf) LogFailure([&] { RunActions(_ent, (*conf).*actions); });
}

void EntityTouch::OnPointerDown(const Data& eventData) {
  const rt::Ref self(this);
  if (_endedPointer == eventData->pointerId) _endedPointer.reset();
  if (IsPaused() || IsDraggedByOther(eventData) || !CheckTouchable(TouchType::Tap, eventData)) return;
  _downTime = rt::Time::GetRealTime();
  _pointer = eventData->pointerId;
  _isDown = true;
  Press(eventData);
}

void EntityTouch::Press(const Data& eventData) {
  if (GetTappable()) Tell(EventMouseDown, &TapData::onDown, eventData);
  if (!_isDown) return;  // a listener has taken the gesture back
  if (!_holdCheck.IsNull()) {
    StopRoutine(std::exchange(_holdCheck, nullptr));
  } else if (GetHoldable()) {
    _holdCheck = CheckHold(eventData);
    StartRoutine(_holdCheck);
  }
  PressMover(eventData);
  if (_isDown && GetMoveOnly()) OnBeginDrag(eventData);
}

void EntityTouch::PressMover(const Data& eventData) {
  const auto mover = FindMover();
  if (!mover) return;
  _isMoverPressed = true;
  mover->InvokeMouseDown(eventData);
}

rt::Routine EntityTouch::CheckHold(Data eventData) {
  auto mayBecomeHold = [this] { return _isDown && !_isDrag && GetHoldable(); };
  while (mayBecomeHold() && rt::Time::GetRealTime() - _downTime < MIN_HOLD_WAIT_TIME) co_yield nullptr;
  if (mayBecomeHold() && CheckTouchable(TouchType::Hold, eventData)) BeginHold(eventData);
}

void EntityTouch::BeginHold(const Data& eventData) {
  if (_interactData->tapConf->holdMode != TapData::HoldMode::RedirectToMove) {
    _isHold = true;
    Tell(EventBeginHold, &TapData::onHoldStart, eventData);
  } else if (GetMovable()) {
    OnBeginDrag(eventData);
  } else {
    GetWorldLogger()->Error(
        "当前的HoldMode设置为RedirectToDrag，但没有配置可拖动的MoveConf，请检查EntityTouchConf配置！");
  }
}

void EntityTouch::EndHold(const Data& eventData) {
  if (std::exchange(_isHold, false)) Tell(EventEndHold, &TapData::onHoldEnd, eventData);
}

void EntityTouch::OnPointerUp(const Data& eventData) {
  const rt::Ref self(this);
  if (IsDraggedByOther(eventData)) return;
  // A press that ended because the input was switched off is no click.
  const bool isTap = eventData->eligibleForClick && rt::Time::GetRealTime() - _downTime < MIN_HOLD_WAIT_TIME;
  if (_isDown && !_isDrag && isTap && GetTappable()) Tell(EventClick, &TapData::onTap, eventData);
  EndHold(eventData);
  EndDrag(eventData);
  Release(eventData);
}

void EntityTouch::OnBeginDrag(const Data& eventData) {
  const rt::Ref self(this);
  if (IsPaused() || _isDrag || _endedPointer == eventData->pointerId || !CheckTouchable(TouchType::Drag, eventData) ||
      !GetMovable())
    return;
  SetDragging(true);
  _pointer = eventData->pointerId;
  const auto mover = FindMover();
  if (!mover) return;
  // The press itself may have been refused.
  if (!_isMoverPressed) PressMover(eventData);
  mover->InvokeBeginDrag(eventData);
  // A listener may have had the drag taken back before the mover began it.
  if (!_isDrag) mover->InvokeResetDrag();
}

void EntityTouch::OnDrag(const Data& eventData) {
  if (IsPaused() || !_isDrag || IsDraggedByOther(eventData)) return;
  if (const auto mover = FindMover())
    mover->InvokeDrag(eventData);
  else if (_dragCtrl)
    _dragCtrl->InvokeResetDrag();
}

void EntityTouch::OnEndDrag(const Data& eventData) {
  const rt::Ref self(this);
  if (!IsDraggedByOther(eventData)) EndDrag(eventData);
}

void EntityTouch::EndDrag(const Data& eventData) {
  if (!_isDrag) return;
  SetDragging(false);
  const auto mover = FindMover();
  if (!mover) return;
  if (eventData.IsNull())
    mover->InvokeResetDrag();
  else
    mover->InvokeEndDrag(eventData);
}

void EntityTouch::Release(const Data& eventData) {
  if (std::exchange(_isDown, false)) {
    if (!_holdCheck.IsNull()) StopRoutine(std::exchange(_holdCheck, nullptr));
    if (GetTappable()) Tell(EventMouseUp, &TapData::onUp, eventData);
  }
  if (!std::exchange(_isMoverPressed, false)) return;
  if (const auto mover = FindMover()) mover->InvokeMouseUp(eventData);
}

void EntityTouch::SetDragging(bool isDrag) {
  _isDrag = isDrag;
  const auto clock = _ent ? _ent->GetTimeZone() : nullptr;
  if (!clock) return;
  if (isDrag)
    clock->GetOnUpdate()->AddListener({rt::WeakRef(this), &EntityTouch::OnTick});
  else
    clock->GetOnUpdate()->RemoveListener({rt::WeakRef(this), &EntityTouch::OnTick});
}

void EntityTouch::OnTick(TimeSession time) {
  if (!IsPaused() && _isDrag && _dragCtrl) _dragCtrl->Update(time);
}

void EntityTouch::ResetEvent() {
  const rt::Ref self(this);
  if (_isDown || _isDrag) _endedPointer = _pointer;
  EndDrag(nullptr);
  Release(nullptr);
  EndHold(nullptr);
}

void EntityTouch::OnPauseStateChanged(bool paused) {
  if (paused) ResetEvent();
}
void EntityTouch::OnPaused(bool paused) {
  if (paused) ResetEvent();
}
void EntityTouch::OnFocused(bool focused) {
  if (!focused) ResetEvent();
}

}  // namespace Kestrum::Nimbo::SimWorld
