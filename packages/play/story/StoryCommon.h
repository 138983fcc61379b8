#pragma once
#include "engine/math/Shapes.h"
#include "engine/render/Camera.h"
#include "engine/scene/Behaviour.h"
#include "engine/tween/Tween.h"

namespace rt {
enum class VideoFit;
}

namespace Kestrum::Nimbo::Story {

// Small things that stories and their interactions do to scene objects.
class StoryCommon {
  using Object = rt::Ref<rt::SceneObject>;

 public:
  static void SetLayer(const Object& obj, int layer, bool includeChild = true);

  // These tell whether a ray meets a collider of the object itself within 2000 units, whatever stands before it.
  static bool IsRayHit(const Object& obj, const rt::Ref<rt::Camera>& camera, rt::Vector2 screenPosition,
                       int layerMask = -1);
  static bool IsRayHit(const Object& obj, const rt::Ref<rt::Camera>& camera, rt::Vector3 WorldPosition,
                       int layerMask = -1);
  static bool IsRayHit(const Object& obj, const rt::Ray& ray, int layerMask = -1);

  // Tells whether any UI element lies at that place. Without an event system none does.
  static bool IsOverUI(rt::Vector2 screenPosition);
  // Returns the fit of a story's films: they fill the width of a screen that is higher than 5:3, and else its height.
  static rt::VideoFit GetScreenFit();

  // These act on the active particle systems of the object and its children.
  static void PlayEffect(const Object& obj);
  static void StopEffect(const Object& obj, bool isClear = false);

  // Bounces to a multiple of the scale and back, in `time` unscaled seconds each way. When the transform is tweening
  // already it returns none, and `complete` is never called.
  static rt::Ref<rt::Tween> PlayScale(const rt::Ref<rt::Transform>& tf, rt::Action<> complete, float scale = 1.25f,
                                      float time = 0.12f);
  static rt::Ref<rt::Tween> PlayScale(const Object& obj, rt::Action<> complete, float scale = 1.25f,
                                      float time = 0.12f) {
    return PlayScale(obj->GetTransform(), std::move(complete), scale, time);
  }

  // Calls the action from a routine of the component. Returns none when there is no action.
  static rt::Ref<rt::RunningRoutine> InvokeWaitForSeconds(const rt::Ref<rt::Behaviour>& component, rt::Action<> action,
                                                          float time);
};

}  // namespace Kestrum::Nimbo::Story
