#include "world/simworld/drag/EntityTouchProcessor.h"

#include "engine/core/Describe.h"
#include "world/simworld/entity/SWEntity.h"

namespace Kestrum::Nimbo::SimWorld {

RT_CLASS(EntityTouchProcessor, RT_BASES(IProcessor));
RT_CLASS(IEntityTouchProcessUnit);

void EntityTouchProcessor::AddProcessUnit(const rt::Ref<IEntityTouchProcessUnit>& pu) {
  if (!std::ranges::count(_units, pu)) _units.push_back(pu);
}

void EntityTouchProcessor::RemoveProcessUnit(const rt::Ref<IEntityTouchProcessUnit>& pu) { std::erase(_units, pu); }

bool EntityTouchProcessor::RequestTouch(TouchType touchMode, const rt::Ref<SWEntity>& ent,
                                        const rt::Ref<rt::PointerEventData>& eventData) {
  return std::ranges::all_of(std::vector(_units),
                             [&](const auto& unit) { return unit->RequestTouch(touchMode, ent, eventData); });
}

void EntityTouchProcessor::OnDispose() {
  _units.clear();
  SingletonProcessor::OnDispose();
}

}  // namespace Kestrum::Nimbo::SimWorld
