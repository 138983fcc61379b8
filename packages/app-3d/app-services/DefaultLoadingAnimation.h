#pragma once
#include "services/zqv/scene/Scene.h"

namespace rt {
class SceneObject;
}

namespace App::Main {

class DefaultLoadingView;

// What a child sees between two scenes, unless somebody has something else to show: a cover that fades in, turns its
// windmill when the next scene takes long, and fades out.
class DefaultLoadingAnimation : public rt::Object, public ZQV::Scene::ISwitchSceneAnimation {
  RT_OBJECT(DefaultLoadingAnimation)
  static constexpr const char* PATH = "DefaultLoading/Prefab";

  // Ends when the cover hides everything.
  rt::Task<> CurrentToLoadingPhase() override;
  rt::Task<> LoadingPhaseComplete() override { return rt::Task<>::Completed(); }
  rt::Task<> LoadingToTargetPhase() override { return rt::Task<>::Completed(); }
  // The cover goes by itself. Without one nothing happens.
  rt::Task<> TargetPhaseComplete() override;

  // How much of a long wait is over, such as that for a sub-app's installation: from 0 to 1. Before its scene switch
  // begins, the first phase puts up the cover, which then stays for the switch:
  //
  //   co_await cover->CurrentToLoadingPhase();  ...  cover->SetProgress(0.3f);  ...  SubAppSystem::Launch(appId,
  //   cover);
  void SetProgress(float progress);

 private:
  static inline rt::Ref<rt::SceneObject> _pref;
  rt::Ref<DefaultLoadingView> _view;
  rt::Ref<rt::SceneObject> _root;
};

}  // namespace App::Main
