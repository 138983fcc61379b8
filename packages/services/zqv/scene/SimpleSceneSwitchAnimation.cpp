/*
 * Covers a scene change with a full-screen white image that fades in at the start and out at the
 * end. Both fades share the overlay made for the first, which is kept across scene loads.
 */
#include "services/zqv/scene/SimpleSceneSwitchAnimation.h"

#include "engine/core/Describe.h"
#include "engine/scene/KeepForApp.h"
#include "engine/tasks/Delay.h"
#include "engine/tasks/Time.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/UIImage.h"

namespace ZQV::Impl::Scene::Nimbo {

RT_CLASS(SimpleSceneSwitchAnimation, RT_BASES(ZQV::Scene::ISwitchSceneAnimation));

rt::Task<> SimpleSceneSwitchAnimation::CurrentToLoadingPhase() {
  ShowOverlay();
  return Fade(0, 1, 0.25f);
}

rt::Task<> SimpleSceneSwitchAnimation::TargetPhaseComplete() {
  if (!_image) co_return;
  // Held locally, because a new ShowOverlay during the fade replaces the member, and this call
  // must destroy only the overlay it began with.
  rt::Ref<rt::SceneObject> overlay = _overlayGo;
  co_await Fade(_image->GetAlpha(), 0, 0.15f);
  if (overlay) rt::Destroy(overlay);
}

void SimpleSceneSwitchAnimation::ShowOverlay() {
  ClearEverything();
  _overlayGo = rt::New<rt::SceneObject>("SimpleSceneSwitchAnimation");
  rt::KeepForApp(_overlayGo);
  rt::Ref<rt::Canvas> canvas = _overlayGo->AddComponent<rt::Canvas>();
  canvas->SetMode(rt::CanvasMode::Overlay);
  canvas->SetSortingOrder(900);

  auto cover = rt::New<rt::SceneObject>("Image");
  _image = cover->AddComponent<rt::UIImage>();
  _image->SetColor({1, 1, 1, 0});
  cover->GetTransform()->SetParent(_overlayGo->GetTransform(), false);
  rt::RectTransform& rect = rt::RectTransform::Of(*cover);
  rect.SetAnchors({0, 0}, {1, 1});
  rect.SetAnchoredPosition({0, 0});
  rect.SetSizeDelta({0, 0});
}

// It goes on while the game's time stands still, and ends early when the overlay is taken away.
rt::Task<> SimpleSceneSwitchAnimation::Fade(float from, float to, float seconds) {
  rt::Ref<rt::UIImage> image = _image;
  for (float left = seconds; left > 0;) {
    co_await rt::NextFrame();
    if (!image) co_return;
    left -= rt::Time::GetUnscaledDeltaTime();
    // Weighs the start value by the share of time left: from 0 to 1 in 0.25 s, with 0.1 s left,
    // gives 1 - 0.1 / 0.25 = 0.6. The clamp makes the last frame land exactly on the end value.
    image->SetAlpha(to + (from - to) * std::max(left, 0.0f) / seconds);
  }
}

void SimpleSceneSwitchAnimation::ClearEverything() {
  if (_overlayGo) _overlayGo->DestroyImmediate();
  _overlayGo = nullptr;
  _image = nullptr;
}

}  // namespace ZQV::Impl::Scene::Nimbo
