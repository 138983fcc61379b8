#include "engine/mouse/MouseListener.h"

#include "engine/core/Describe.h"
#include "engine/core/StateReset.h"
#include "engine/device/Input.h"
#include "engine/physics/Collider2D.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawOrder.h"
#include "engine/tasks/MainLoop.h"

namespace rt {

RT_CLASS(MouseListener, RT_BASES(Behaviour));

namespace {

// Those that are enabled. Without any, a frame casts no ray.
std::vector<MouseListener*> listeners;
WeakRef<SceneObject> hovered, pressed;
const StateReset reset([] { hovered = pressed = nullptr; });

// Returns how far along the ray it passes through the shape.
std::optional<float> FindHit(const Ray& ray, const Collider2D& collider) {
  const Transform& place = *collider.GetTransform();
  float distance = (place.GetPosition().z - ray.origin.z) / ray.direction.z;
  if (!(distance >= 0) || std::isinf(distance)) return std::nullopt;
  return collider.Contains(ray.GetPoint(distance)) ? std::optional(distance) : std::nullopt;
}

Ref<SceneObject> FindNearest(const Camera& camera, Vector2 mouse) {
  const Ray ray = camera.ScreenPointToRay({mouse.x, mouse.y, 0});
  const uint32_t layers = uint32_t(camera.GetCullingMask()) & Physics::kDefaultRayLayers;
  float reach = (camera.GetFarClipPlane() - camera.GetNearClipPlane()) /
                Dot(ray.direction, camera.GetTransform()->GetRotation() * Vector3::Forward());
  Ref<SceneObject> nearest;
  std::optional<DrawOrder> front;  // of what lies there
  if (std::optional<RayHit> hit = Physics::Raycast(ray, reach, layers)) {
    nearest = hit->collider->GetSceneObject();
    reach = hit->distance;
  }
  for (MouseListener* listener : listeners) {
    if (!(layers >> listener->GetSceneObject()->GetLayer() & 1)) continue;
    for (const Ref<Collider2D>& collider : listener->GetComponents<Collider2D>()) {
      std::optional<float> distance = collider->GetEnabled() ? FindHit(ray, *collider) : std::nullopt;
      if (!distance || *distance > reach) continue;
      const DrawOrder order(*listener->GetSceneObject(), camera);
      if (*distance == reach && front >= order) continue;
      nearest = listener->GetSceneObject();
      reach = *distance;
      front = order;
    }
  }
  return nearest;
}

Ref<SceneObject> FindUnderMouse() {
  const Vector2 mouse = Input::GetMousePosition();
  const std::vector<Ref<Camera>> cameras = Camera::GetAll();
  for (size_t i = cameras.size(); i-- > 0;) {
    const Camera& camera = *cameras[i];
    if (camera.GetTargetTexture() || !camera.GetPixelRect().Contains(mouse)) continue;
    if (Ref<SceneObject> found = FindNearest(camera, mouse)) return found;
    // It has painted over what the cameras below it show.
    if (camera.GetClearFlags() <= CameraClear::SolidColor) break;
  }
  return nullptr;
}

}  // namespace

class MouseCalls {
 public:
  static void Step() {
    const Ref<SceneObject> under = listeners.empty() ? nullptr : FindUnderMouse();
    FollowButton(under);
    if (Ref<SceneObject> before = std::exchange(hovered, under).Lock(); before != under) {
      Tell(before, &MouseListener::OnMouseExit);
      Tell(under, &MouseListener::OnMouseEnter);
    }
    Tell(under, &MouseListener::OnMouseOver);
  }

 private:
  static void FollowButton(const Ref<SceneObject>& under) {
    if (Input::GetMouseButtonDown(0)) {
      pressed = under;
      Tell(under, &MouseListener::OnMouseDown);
    } else if (Input::GetMouseButton(0)) {
      Tell(pressed.Lock(), &MouseListener::OnMouseDrag);
    } else if (Ref<SceneObject> released = std::exchange(pressed, nullptr).Lock()) {
      if (released == under) Tell(released, &MouseListener::OnMouseUpAsButton);
      Tell(released, &MouseListener::OnMouseUp);
    }
  }

  static void Tell(const Ref<SceneObject>& object, void (MouseListener::*call)()) {
    if (!object) return;
    for (const Ref<MouseListener>& listener : object->GetComponents<MouseListener>()) {
      if (listener && listener->IsActiveAndEnabled()) Guarded([&] { (*listener.*call)(); }, listener.Get());
    }
  }
};

static const MainLoop::OwnStep loopStep(MainLoop::kUpdate, MainLoop::kWaits, {"Mouse", &MouseCalls::Step});

void MouseListener::Enter() {
  Behaviour::Enter();
  listeners.push_back(this);
}

void MouseListener::Leave() {
  std::erase(listeners, this);
  Behaviour::Leave();
}

}  // namespace rt
