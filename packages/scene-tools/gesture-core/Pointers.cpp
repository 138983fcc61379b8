#include "scene-tools/gesture-core/Pointers.h"

#include "engine/device/Input.h"
#include "engine/ui/events/PointerInputModule.h"

namespace GestureCore {
namespace {

bool IsDown(int pointerId) {
  using Module = rt::PointerInputModule;
  if (pointerId >= Module::kMouseLeftId && pointerId <= Module::kMouseMiddleId)
    return rt::Input::GetMouseButton(pointerId - Module::kMouseLeftId);
  return std::ranges::any_of(rt::Input::GetTouches(), [&](const rt::Touch& touch) {
    return touch.fingerId == pointerId && touch.phase != rt::TouchPhase::Ended &&
           touch.phase != rt::TouchPhase::Canceled;
  });
}

}  // namespace

bool FollowedPointer::Take(const Pointer& press) {
  if (!_press || IsLost()) _press = press;
  return Is(press);
}

bool FollowedPointer::IsLost() const { return _press && (!IsDown(_press->pointerId) || _press->released); }

void SendToOthers(const Pointer& pointer, const std::function<void(const rt::Ref<rt::SceneObject>&)>& send) {
  static bool isSending = false;
  const rt::Ref<rt::EventSystem> system = rt::EventSystem::GetCurrent();
  if (!system || isSending) return;
  std::vector<rt::RaycastResult> hits;
  system->RaycastAll(pointer, hits);
  const rt::Ref<rt::SceneObject> first = pointer->pointerCurrentRaycast.object;
  isSending = true;
  for (const rt::RaycastResult& hit : hits) {
    if (hit.object != first) rt::Guarded([&] { send(hit.object); });
  }
  isSending = false;
}

}  // namespace GestureCore
