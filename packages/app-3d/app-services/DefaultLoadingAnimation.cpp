/*
 * Shows a copy of the cover prefab and steers it through a view object, which the first phase
 * makes or takes over, the progress calls reach and the last phase finishes and lets go.
 */
#include "app-3d/app-services/DefaultLoadingAnimation.h"

#include "app-3d/app-services/DefaultLoadingView.h"
#include "engine/assets/Resources.h"
#include "engine/core/Describe.h"
#include "engine/scene/KeepForApp.h"
#include "engine/scene/Transform.h"
#include "engine/scene/content/Copy.h"
#include "engine/tasks/Delay.h"

namespace App::Main {

RT_CLASS(DefaultLoadingAnimation, RT_BASES(ZQV::Scene::ISwitchSceneAnimation));

rt::Task<> DefaultLoadingAnimation::CurrentToLoadingPhase() {
  // A switch that failed has left its cover behind.
  if (!_view || _view->IsOver()) {
    if (!_pref) _pref = rt::Resources::Load<rt::SceneObject>(PATH);
    _root = rt::Copy(_pref);
    rt::KeepForApp(_root);
    _root->GetTransform()->SetPosition({1500, 1500, 1500});
    _view = rt::New<DefaultLoadingView>(_root);
    _view->Start();
  }
  // TargetPhaseComplete() may empty _view during this wait, so the loop holds its own reference.
  // IsOver() ends it when the cover goes before it has reached stage 1.
  const rt::Ref<DefaultLoadingView> view = _view;
  while (view->stage < 1 && !view->IsOver()) co_await rt::Delay(0.05, rt::Clock::Unscaled);
}

rt::Task<> DefaultLoadingAnimation::TargetPhaseComplete() {
  if (_view) _view->SetCompleted();
  _view = nullptr;
  return rt::Task<>::Completed();
}

void DefaultLoadingAnimation::SetProgress(float progress) {
  if (_view) _view->SetProgress(progress);
}

}  // namespace App::Main
