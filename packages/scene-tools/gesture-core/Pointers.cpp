#include "scene-tools/gesture-core/Pointers.h"

#include "engine/device/Input.h"
#include "engine/ui/events/PointerInputModule.h"

namespace GestureCore {

bool IsDown(int pointerId) {
  using Module = rt::PointerInputModule;
  if (pointerId >= Module::kMouseLeftId && pointerId <= Module::kMouseMiddleId)
    return rt::Input::GetMouseButton(pointerId - Module::kMouseLeftId);
  return std::ranges::any_of(rt::Input::GetTouches(), [&](const rt::Touch& touch) {
    return touch.fingerId == pointerId && touch.phase != rt::TouchPhase::Ended &&
           touch.phase != rt::TouchPhase::Canceled;
  });
}

}  // namespace GestureCore
