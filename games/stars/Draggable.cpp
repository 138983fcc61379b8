#include "games/stars/Draggable.h"

#include "engine/core/Describe.h"
#include "engine/render/Camera.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/Time.h"

namespace Hotfix_stars {

void Draggable::OnFrame() { GetTransform()->Rotate({0, 0, turnSpeed * rt::Time::GetDeltaTime()}); }

void Draggable::OnDrag(const rt::Ref<rt::PointerEventData>& finger) {
  auto camera = rt::Camera::GetMain();
  const float distance = camera->WorldToScreenPoint(GetTransform()->GetPosition()).z;
  // The finger may leave the window; the object must not get lost there, nor below the button that leads home.
  const float x = std::clamp(finger->position.x, 0.0f, float(camera->GetPixelWidth()));
  const float y = std::clamp(finger->position.y, 0.0f, 0.8f * float(camera->GetPixelHeight()));
  GetTransform()->SetPosition(camera->ScreenToWorldPoint({x, y, distance}));
}

// A handler is called only when it is among the bases here, and a scene can set only the fields that are named.
RT_CLASS(Draggable, RT_BASES(rt::Behaviour, rt::IDragHandler, rt::IEndDragHandler), RT_FIELD(turnSpeed));

}  // namespace Hotfix_stars
