/*
 * Follows one finger by reading the touches each frame and turns its phases into calls of Began,
 * Moved, Stationary and Ended. A screen position becomes a share of the picture, then a ray of the
 * texture's camera, and a touch is taken up only if that ray meets this object.
 */
#include "scene-tools/gesture-core/TextureTouch.h"

#include "engine/core/Describe.h"
#include "engine/device/Input.h"
#include "engine/physics/Physics.h"
#include "engine/ui/ScreenPoint.h"

namespace GestureCore {

RT_CLASS(TextureTouch, RT_BASES(rt::Behaviour));

void TextureTouch::OnFrame() {
  for (const rt::Touch touch : rt::Input::GetTouches()) {
    if (!_downState && touch.phase == rt::TouchPhase::Began && IsHit(touch.position)) {
      _fingerId = touch.fingerId;
      _downState = true;
      return Began(touch.position);
    }
    // Once a finger is followed, the others are skipped, even those that begin on the object.
    if (!_downState || touch.fingerId != _fingerId) continue;
    if (touch.phase == rt::TouchPhase::Moved) Moved(touch.position);
    if (touch.phase == rt::TouchPhase::Stationary) Stationary(touch.position);
    if (touch.phase == rt::TouchPhase::Ended || touch.phase == rt::TouchPhase::Canceled) End(touch.position);
    return;
  }
  // Reached with a finger still followed only if it is missing from this frame's touches, which
  // counts as lost.
  LetGo();
}

void TextureTouch::End(rt::Vector2 position) {
  // The state is cleared first, so a callback that calls End again gets no second Ended.
  if (std::exchange(_downState, false)) Ended(position);
}

std::optional<rt::Vector2> TextureTouch::GetViewportPosition(rt::Vector2 position) const {
  if (_picture.screen && _picture.screen->GetSceneObject()->GetActiveInHierarchy())
    return rt::ScreenPointToShare(*_picture.screen, position, _picture.screenCamera);
  if (!_picture.point0 || !_picture.point1) return std::nullopt;
  const rt::Vector2 origin = rt::WorldToScreenPoint(_picture.screenCamera, _picture.point0->GetPosition());
  const rt::Vector2 size = rt::WorldToScreenPoint(_picture.screenCamera, _picture.point1->GetPosition()) - origin;
  if (size.x == 0 || size.y == 0) return std::nullopt;
  // With corners at (100, 100) and (300, 200), the position (150, 150) gives (0.25, 0.5).
  return rt::Vector2{(position.x - origin.x) / size.x, (position.y - origin.y) / size.y};
}

std::optional<rt::Ray> TextureTouch::GetRay(rt::Vector2 position) const {
  const auto place = GetViewportPosition(position);
  if (!place || !GetTextureCamera()) return std::nullopt;
  return GetTextureCamera()->ViewportPointToRay({place->x, place->y, 0});
}

bool TextureTouch::IsHit(rt::Vector2 position) const {
  const auto place = GetViewportPosition(position);
  // GetRay sets no bounds, which lets a drag go on past the picture's edge, so the limits are
  // checked here.
  const bool isInside = place && place->x >= 0 && place->x <= 1 && place->y >= 0 && place->y <= 1;
  const auto ray = isInside ? GetRay(position) : std::nullopt;
  return ray && std::ranges::any_of(rt::Physics::RaycastAll(*ray),
                                    [&](const rt::RayHit& hit) { return hit.transform == GetTransform(); });
}

}  // namespace GestureCore
