#include "play/story/StoryCommon.h"

#include "engine/device/Screen.h"
#include "engine/physics/Physics.h"
#include "engine/render/ParticleSystem.h"
#include "engine/tasks/Waits.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/events/EventSystem.h"
#include "engine/video/VideoPlayer.h"

namespace Kestrum::Nimbo::Story {

namespace {
rt::Routine CallAfter(float seconds, rt::Action<> action) {
  co_yield rt::WaitSeconds(seconds);
  action();
}
}  // namespace

void StoryCommon::SetLayer(const Object& obj, int layer, bool includeChild) {
  obj->SetLayer(layer);
  if (!includeChild) return;
  for (const auto& child : obj->GetTransform()->GetChildren()) SetLayer(child->GetSceneObject(), layer);
}

bool StoryCommon::IsRayHit(const Object& obj, const rt::Ref<rt::Camera>& camera, rt::Vector2 screenPosition,
                           int layerMask) {
  return IsRayHit(obj, camera->ScreenPointToRay({screenPosition.x, screenPosition.y, 0}), layerMask);
}

bool StoryCommon::IsRayHit(const Object& obj, const rt::Ref<rt::Camera>& camera, rt::Vector3 WorldPosition,
                           int layerMask) {
  return IsRayHit(obj, camera->ScreenPointToRay(camera->WorldToScreenPoint(WorldPosition)), layerMask);
}

bool StoryCommon::IsRayHit(const Object& obj, const rt::Ray& ray, int layerMask) {
  return std::ranges::any_of(rt::Physics::RaycastAll(ray, 2000, uint32_t(layerMask)),
                             [&](const rt::RayHit& hit) { return hit.collider->GetSceneObject() == obj; });
}

bool StoryCommon::IsOverUI(rt::Vector2 screenPosition) {
  const auto events = rt::EventSystem::GetCurrent();
  if (!events) return false;
  const auto pointer = rt::New<rt::PointerEventData>(events);
  pointer->position = screenPosition;
  std::vector<rt::RaycastResult> hits;
  events->RaycastAll(pointer, hits);
  return !hits.empty();
}

rt::VideoFit StoryCommon::GetScreenFit() {
  const rt::Screen& screen = rt::Screen::Get();
  return screen.height * 10 > screen.width * 6 ? rt::VideoFit::Horizontally : rt::VideoFit::Vertically;
}

void StoryCommon::PlayEffect(const Object& obj) {
  for (const auto& particles : obj->GetComponentsInChildren<rt::ParticleSystem>()) particles->Play();
}

void StoryCommon::StopEffect(const Object& obj, bool isClear) {
  for (const auto& particles : obj->GetComponentsInChildren<rt::ParticleSystem>()) {
    particles->Stop();
    if (isClear) particles->Clear();
  }
}

rt::Ref<rt::Tween> StoryCommon::PlayScale(const rt::Ref<rt::Transform>& tf, rt::Action<> complete, float scale,
                                          float time) {
  if (rt::Tweens::IsTweening(tf)) return nullptr;
  const auto bounce = rt::Tweens::Scale(tf, tf->GetLocalScale() * scale, time);
  return bounce->SetLoops(2, rt::LoopType::BackAndForth)->SetUnscaled()->OnComplete(std::move(complete));
}

rt::Ref<rt::RunningRoutine> StoryCommon::InvokeWaitForSeconds(const rt::Ref<rt::Behaviour>& component,
                                                              rt::Action<> action, float time) {
  return action ? component->StartRoutine(CallAfter(time, std::move(action))) : nullptr;
}

}  // namespace Kestrum::Nimbo::Story
