#include "games/stars/Draggable.h"

#include "engine/core/Describe.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/Time.h"

namespace Hotfix_stars {

void Draggable::OnFrame() {
  GetTransform()->Rotate({0, 0, turnSpeed * rt::Time::GetDeltaTime()});
  // The screen may have been turned, or be another one than yesterday.
  MoveTo(rt::Camera::GetMain()->WorldToScreenPoint(GetTransform()->GetPosition()).XY());
}

void Draggable::OnDrag(const rt::Ref<rt::PointerEventData>& finger) { MoveTo(finger->position); }

// The finger may leave the window; the object must not get lost there, nor below the button that leads home.
void Draggable::MoveTo(rt::Vector2 place) {
  auto camera = rt::Camera::GetMain();
  const float distance = camera->WorldToScreenPoint(GetTransform()->GetPosition()).z;
  const float x = std::clamp(place.x, 0.0f, float(camera->GetPixelWidth()));
  const float y = std::clamp(place.y, 0.0f, 0.8f * float(camera->GetPixelHeight()));
  GetTransform()->SetPosition(camera->ScreenToWorldPoint({x, y, distance}));
}

// A handler is called only when it is among the bases here, and a scene can set only the fields that are named.
RT_CLASS(Draggable, RT_BASES(rt::Behaviour, rt::IDragHandler, rt::IEndDragHandler), RT_FIELD(turnSpeed));

}  // namespace Hotfix_stars
