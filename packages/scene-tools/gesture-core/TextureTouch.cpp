#include "scene-tools/gesture-core/TextureTouch.h"

#include "engine/core/Describe.h"
#include "engine/device/Input.h"
#include "engine/physics/Physics.h"
#include "engine/ui/ScreenPoint.h"

namespace GestureCore {

RT_CLASS(TextureTouch, RT_BASES(rt::Behaviour));

void TextureTouch::Init(const rt::Ref<rt::Camera>& screenCamera, const rt::Ref<rt::RectTransform>& screen,
                        const rt::Ref<rt::Camera>& renderTextureCamera) {
  _renderType = RenderType::RawImage;
  _screenCamera = screenCamera;
  _screen = screen;
  RenderTexutreCamera = renderTextureCamera;
}

void TextureTouch::Init(const rt::Ref<rt::Camera>& screenCamera, const rt::Ref<rt::Transform>& point0,
                        const rt::Ref<rt::Transform>& point1, const rt::Ref<rt::Camera>& renderTextureCamera) {
  _renderType = RenderType::Model;
  _screenCamera = screenCamera;
  _point0 = point0;
  _point1 = point1;
  RenderTexutreCamera = renderTextureCamera;
}

void TextureTouch::OnFrame() {
  for (const rt::Touch touch : rt::Input::GetTouches()) {
    if (!_downState && touch.phase == rt::TouchPhase::Began && IsHit(touch.position)) {
      _fingerId = touch.fingerId;
      _downState = true;
      return Began(touch.position);
    }
    if (!_downState || touch.fingerId != _fingerId) continue;
    if (touch.phase == rt::TouchPhase::Moved) Moved(touch.position);
    if (touch.phase == rt::TouchPhase::Stationary) Stationary(touch.position);
    if (touch.phase == rt::TouchPhase::Ended || touch.phase == rt::TouchPhase::Canceled) End(touch.position);
    return;
  }
  LetGo();
}

void TextureTouch::End(rt::Vector2 position) {
  if (std::exchange(_downState, false)) Ended(position);
}

std::optional<rt::Vector2> TextureTouch::GetViewportPosition(rt::Vector2 position) const {
  rt::Vector3 lowerLeft, upperRight;
  if (_renderType == RenderType::RawImage && _screen) {
    const auto corners = _screen->GetWorldCorners();
    lowerLeft = corners[0];
    upperRight = corners[2];
  } else if (_renderType == RenderType::Model && _point0 && _point1) {
    lowerLeft = _point0->GetPosition();
    upperRight = _point1->GetPosition();
  }
  const rt::Vector2 origin = rt::WorldToScreenPoint(_screenCamera, lowerLeft);
  const rt::Vector2 size = rt::WorldToScreenPoint(_screenCamera, upperRight) - origin;
  if (size.x == 0 || size.y == 0) return std::nullopt;
  return rt::Vector2{(position.x - origin.x) / size.x, (position.y - origin.y) / size.y};
}

std::optional<rt::Ray> TextureTouch::GetRay(rt::Vector2 position) const {
  const auto place = GetViewportPosition(position);
  if (!place || !RenderTexutreCamera) return std::nullopt;
  return RenderTexutreCamera->ViewportPointToRay({place->x, place->y, 0});
}

bool TextureTouch::IsHit(rt::Vector2 position) const {
  const auto place = GetViewportPosition(position);
  const bool isInside = place && place->x >= 0 && place->x <= 1 && place->y >= 0 && place->y <= 1;
  const auto ray = isInside ? GetRay(position) : std::nullopt;
  return ray && std::ranges::any_of(rt::Physics::RaycastAll(*ray),
                                    [&](const rt::RayHit& hit) { return hit.transform == GetTransform(); });
}

}  // namespace GestureCore
