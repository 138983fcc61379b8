#pragma once
#include "engine/ui/events/Handlers.h"
#include "world/simworld/drag/EntityTouchConf.h"
#include "world/simworld/drag/EntityTouchProcessor.h"
#include "world/simworld/entity/SWBehavior.h"

namespace Kestrum::Nimbo::SimWorld {

// Turns what a finger does on its entity into taps, holds and drags, as the entity's EntityTouchConf says: it raises
// its own events, runs the configured actions and drives the entity's move controller. A tap is released within 0.2
// seconds of real time; a hold begins after them. The gesture is taken back when the entity's clock is paused, when the
// app loses its user's attention and when the component is disabled.
class EntityTouch : public SWBehavior,
                    public rt::IPointerDownHandler,
                    public rt::IPointerUpHandler,
                    public rt::IBeginDragHandler,
                    public rt::IDragHandler,
                    public rt::IEndDragHandler {
  RT_OBJECT(EntityTouch)
  static constexpr float MIN_HOLD_WAIT_TIME = 0.2f;
  using Data = rt::Ref<rt::PointerEventData>;
  using PointerEvent = Plainkit::SimpleEventOf<Data>;

  // The ends of gestures that were taken back come without data.
  const rt::Ref<PointerEvent> EventMouseDown = rt::New<PointerEvent>();
  const rt::Ref<PointerEvent> EventClick = rt::New<PointerEvent>();
  const rt::Ref<PointerEvent> EventMouseUp = rt::New<PointerEvent>();
  const rt::Ref<PointerEvent> EventBeginHold = rt::New<PointerEvent>();
  const rt::Ref<PointerEvent> EventEndHold = rt::New<PointerEvent>();

  bool GetHoldable() const;
  bool GetMoveOnly() const;
  bool GetMovable() const;
  bool GetTappable() const;

  void OnPointerDown(const Data& eventData) override;
  void OnPointerUp(const Data& eventData) override;
  void OnBeginDrag(const Data& eventData) override;
  void OnDrag(const Data& eventData) override;
  void OnEndDrag(const Data& eventData) override;
  // Takes the present gesture back.
  void ResetEvent();

 protected:
  void OnCreated() override;
  void OnDisabled() override { ResetEvent(); }
  void OnDestroyed() override;
  void OnPaused(bool paused) override;
  void OnFocused(bool focused) override;

 private:
  using Actions = EntityTouchConf::Actions;
  bool CheckTouchable(EntityTouchProcessor::TouchType touchMode, const Data& eventData);
  // Also true once the entity is on its way out of the world.
  bool IsPaused() const;
  // Returns what moves the entity, or none.
  rt::Ref<EntityMoveControllerBase> FindMover() const;
  // Raises the event, then runs the actions of the same name.
  void Tell(const rt::Ref<PointerEvent>& event, Actions EntityTouchConf::TapData::*actions, const Data& eventData);
  // While one finger drags, others count for nothing.
  bool IsDraggedByOther(const Data& eventData) const { return _isDrag && eventData->pointerId != _pointer; }
  void Press(const Data& eventData);
  void PressMover(const Data& eventData);
  rt::Routine CheckHold(Data eventData);
  void BeginHold(const Data& eventData);
  void EndHold(const Data& eventData);
  void EndDrag(const Data& eventData);
  void Release(const Data& eventData);
  // Has the entity's clock call while a drag lasts: most entities rest in most frames.
  void SetDragging(bool isDrag);
  void OnTick(Quillfox::TimeSession time);
  void OnPauseStateChanged(bool paused);

  rt::Ref<SWEntity> _ent;
  rt::Ref<EntityTouchConf> _interactData;
  rt::Ref<EntityMoveControllerBase> _dragCtrl;
  rt::Ref<rt::Enumerator> _holdCheck;
  bool _isDown = false;
  bool _isDrag = false;
  int _pointer = 0;  // the finger that pressed last, or drags
  std::optional<int> _endedPointer;  // a finger whose gesture was taken back: it is over until the finger is up
  bool _isMoverPressed = false;
  bool _isHold = false;
  double _downTime = 0;
};

}  // namespace Kestrum::Nimbo::SimWorld
