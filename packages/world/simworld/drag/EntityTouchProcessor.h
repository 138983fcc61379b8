#pragma once
#include "engine/ui/events/EventData.h"
#include "world/simworld/Processors.h"

namespace Kestrum::Nimbo::SimWorld {

class IEntityTouchProcessUnit;

// Decides whether a touch may begin: it may unless one of the units, which games add, says no.
class EntityTouchProcessor : public SingletonProcessor<EntityTouchProcessor> {
  RT_OBJECT(EntityTouchProcessor)
  enum class TouchType { Tap = 0, Hold = 1, Drag = 2 };
  RT_NESTED_ENUM(TouchType, Tap, Hold, Drag)

  // A unit that is there already is asked once all the same.
  void AddProcessUnit(const rt::Ref<IEntityTouchProcessUnit>& pu);
  void RemoveProcessUnit(const rt::Ref<IEntityTouchProcessUnit>& pu);
  bool RequestTouch(TouchType touchMode, const rt::Ref<SWEntity>& ent, const rt::Ref<rt::PointerEventData>& eventData);

 protected:
  void OnDispose() override;

 private:
  std::vector<rt::Ref<IEntityTouchProcessUnit>> _units;
};

class IEntityTouchProcessUnit : public virtual rt::Interface {
  RT_INTERFACE(IEntityTouchProcessUnit)
  virtual bool RequestTouch(EntityTouchProcessor::TouchType touchMode, const rt::Ref<SWEntity>& ent,
                            const rt::Ref<rt::PointerEventData>& eventData) = 0;
};

}  // namespace Kestrum::Nimbo::SimWorld
