#pragma once
#include "world/simworld/automations/Automation.h"
#include "world/simworld/drag/EntityMove.h"

namespace Kestrum::Nimbo::SimWorld {

// What happens when a child touches the entity. It gets an EntityTouch with this section.
//
//   - !Kestrum.Nimbo.SimWorld.EntityTouchConf
//     touchMode: TapAndMove
//     tapConf: {onTap: [!Kestrum.Nimbo.SimWorld.TriggerReactionActionConf {name: ring}]}
//     moveConf: !Kestrum.Nimbo.SimWorld.EntityDragConf {}
class EntityTouchConf : public rt::Object, public virtual IAfterSectionDataDriven, public virtual IDataDriven {
  RT_OBJECT(EntityTouchConf)
  enum class TouchMode : int32_t { None = 0, TapOnly = 1, MoveOnly = 2, TapAndMove = 3 };
  RT_NESTED_ENUM(TouchMode, None, TapOnly, MoveOnly, TapAndMove)
  using Actions = RecordList<rt::Ref<IEntityActionConf>>;

  class TapData : public rt::Object {
    RT_OBJECT(TapData)
    // What becomes of a finger that stays: nothing, a hold, or a drag.
    enum class HoldMode : int32_t { None = 0, Enable = 1, RedirectToMove = 2 };
    RT_NESTED_ENUM(HoldMode, None, Enable, RedirectToMove)

    Actions onDown = Actions::value_type();
    Actions onTap = Actions::value_type();
    Actions onUp = Actions::value_type();
    // These two are stored only.
    bool doubleTappable = false;
    Actions onDoubleTap = Actions::value_type();
    HoldMode holdMode = HoldMode::None;
    Actions onHoldStart = Actions::value_type();
    Actions onHoldEnd = Actions::value_type();
    bool GetHoldable() const { return holdMode > HoldMode::None; }
  };

  TouchMode touchMode = TouchMode::None;
  rt::Ref<TapData> tapConf;
  rt::Ref<EntityMoveConf> moveConf;
  bool GetTappable() const { return int32_t(touchMode) & int32_t(TouchMode::TapOnly); }
  bool GetMovable() const { return int32_t(touchMode) & int32_t(TouchMode::MoveOnly); }

  void MembersToDrive(DrivenMembers& members) override;
  // NullReferenceException for a mode that lacks its record.
  void AfterDataDriven(const rt::Ref<SWEntity>& entity) override;
};

}  // namespace Kestrum::Nimbo::SimWorld
