#pragma once
#include "engine/animation/AnimationCurve.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/CancelToken.h"
#include "engine/tasks/Task.h"

namespace rt {
class Animator;
class CanvasGroup;
class UIImage;
}  // namespace rt

namespace App::Main {

// Plays one loading cover, from its fading in until it destroys it. All its times are unscaled.
class DefaultLoadingView : public rt::Object {
  RT_OBJECT(DefaultLoadingView)
 public:
  // 0 while it fades in, 1 once it hides everything, 2 when the windmill has come.
  int32_t stage = 0;

  explicit DefaultLoadingView(rt::Ref<rt::SceneObject> go);
  void Start();
  rt::Task<> PlayCoroutine(rt::CancelToken token);
  // What the cover hides is ready.
  void SetCompleted() { _completed = true; }
  // It fades out, or the app's exit has stopped it.
  bool IsOver() const { return _isOver || !_root; }
  // How much of a long wait is over, from 0 to 1. Until the first call the cover has no bar.
  void SetProgress(float progress);

 private:
  rt::Task<> Play(rt::CancelToken token);
  rt::Task<> Fade(float seconds, bool in, rt::CancelToken token);
  void Spin();

  const rt::Ref<rt::SceneObject> _root;
  rt::Ref<rt::SceneObject> _mill;
  rt::Ref<rt::SceneObject> _bar;
  rt::Ref<rt::CanvasGroup> _canvasGroup;
  rt::Ref<rt::Animator> _animator;
  float _spinSpeed = 0;  // degrees a second
  float _fadeInTime = 0, _fadeOutTime = 0, _waitTime = 0;
  const rt::AnimationCurve _fadeAnim = rt::AnimationCurve::EaseInOut(0, 0, 1, 1);
  bool _completed = false;
  bool _isOver = false;
  rt::Ref<rt::CancelSource> _cts;
};

}  // namespace App::Main
