/*
 * Runs the life of a cover as one coroutine that can be cancelled: fade in, wait, show the
 * windmill if the wait grows long, fade out, destroy. Start() makes the token that both this
 * coroutine and the spinning in each frame depend on. The owner and the coroutine meet only in
 * plain fields: the owner reads `stage` and sets _completed, which the coroutine looks at once a
 * frame.
 */
#include "app-3d/app-services/DefaultLoadingView.h"

#include "engine/animation/Animator.h"
#include "engine/core/Describe.h"
#include "engine/scene/Transform.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Time.h"
#include "engine/ui/CanvasGroup.h"
#include "engine/ui/UIImage.h"
#include "foundation/core3d/CoreToken.h"
#include "scene-tools/mono-events/Mono_Extensions.h"
#include "sub-apps/frwk/data/SECSData.h"

namespace App::Main {

RT_CLASS(DefaultLoadingView);

DefaultLoadingView::DefaultLoadingView(rt::Ref<rt::SceneObject> go) : _root(std::move(go)) {
  if (!_root) throw rt::NullReferenceException("go");
  const rt::Ref<rt::Transform> canvas = _root->GetTransform()->Find("Canvas");
  const auto data = canvas->GetComponent<Ferrowick::SSimpleData>();
  _spinSpeed = data->GetValue("_spinSpeed").Get<float>();
  _mill = data->GetValue("_mill").Get<rt::Ref<rt::SceneObject>>();
  _fadeInTime = data->GetValue("_fadeInTime").Get<float>();
  _fadeOutTime = data->GetValue("_fadeOutTime").Get<float>();
  _waitTime = data->GetValue("_waitTime").Get<float>();
  _animator = canvas->GetComponent<rt::Animator>();
  _canvasGroup = canvas->GetComponent<rt::CanvasGroup>();
  _canvasGroup->alpha = 0;
  // The bar is optional: in a prefab without "Progress" _bar stays null and SetProgress() does
  // nothing.
  if (auto bar = canvas->Find("Progress")) _bar = bar->GetSceneObject();
}

void DefaultLoadingView::Start() {
  // The new source is in _cts before the earlier one is cancelled. The earlier Play() therefore
  // sees that it has been replaced and leaves the cover to the new run.
  if (auto earlier = std::exchange(_cts, Kestrum::Zaziv::Core3D::CoreToken::Create())) {
    earlier->Cancel();
    earlier->Dispose();
  }
  const rt::CancelToken token = _cts->GetToken();
  Tovu::E3D::Events::Mono_Extensions::OnUpdate(_root, {rt::WeakRef(this), &DefaultLoadingView::Spin}, token);
  Play(token).Forget();
}

rt::Task<> DefaultLoadingView::Play(rt::CancelToken token) {
  const rt::Ref<rt::CancelSource> source = _cts;
  rt::Task<> play = PlayCoroutine(token);
  co_await play.End();
  // However it ended, by the app's exit too, the cover goes; unless it was started anew.
  if (source == _cts) {
    _isOver = true;
    rt::Destroy(_root);
  }
  // A failure is passed on only now, after the cover has been removed; a cancelled run ends
  // quietly.
  if (play.GetStatus() != rt::TaskStatus::Cancelled) play.GetResult();
}

rt::Task<> DefaultLoadingView::PlayCoroutine(rt::CancelToken token) {
  co_await Fade(_fadeInTime, true, token);
  stage = 1;
  // The wait counts from the moment the cover is opaque, so the fade-in takes nothing from
  // _waitTime.
  const double start = rt::Time::GetAwakeTime();
  while (!_completed && rt::Time::GetAwakeTime() - start < _waitTime) co_await rt::NextFrame(token);
  if (!_completed) {
    stage = 2;
    _animator->Play("windmill_show");
    while (!_completed) co_await rt::NextFrame(token);
  }
  co_await Fade(_fadeOutTime, false, token);
  co_await rt::NextFrame(token);
  rt::Destroy(_root);
}

rt::Task<> DefaultLoadingView::Fade(float seconds, bool in, rt::CancelToken token) {
  // With 0.5 seconds and a frame of 0.1, the first step leaves 0.4, a share of 0.8, and a fade-in
  // evaluates the curve at 0.2. A length of 0 skips the loop and with it the division.
  for (float left = seconds; left > 0;) {
    left -= rt::Time::GetUnscaledDeltaTime();
    const float share = left / seconds;
    _canvasGroup->alpha = _fadeAnim.Evaluate(in ? 1 - share : share);
    co_await rt::NextFrame(token);
  }
}

void DefaultLoadingView::Spin() {
  const rt::Ref<rt::Transform>& mill = _mill->GetTransform();
  // A mill scaled to nothing isn't turned.
  if (mill->GetLocalScale().x > 0) mill->Rotate(rt::Vector3::Forward(), _spinSpeed * rt::Time::GetUnscaledDeltaTime());
}

void DefaultLoadingView::SetProgress(float progress) {
  if (!_bar) return;
  _bar->SetActive(true);
  _bar->GetTransform()->Find("Fill")->GetComponent<rt::UIImage>()->SetFillAmount(progress);
}

}  // namespace App::Main
