#pragma once
#include "services/zqv/scene/Scene.h"

namespace rt {
class SceneObject;
class UIImage;
}  // namespace rt

namespace ZQV::Impl::Scene::Nimbo {

// Fades to white and back.
class SimpleSceneSwitchAnimation : public rt::Object, public ::ZQV::Scene::ISwitchSceneAnimation {
  RT_OBJECT(SimpleSceneSwitchAnimation)
 public:
  rt::Task<> CurrentToLoadingPhase() override;
  rt::Task<> LoadingPhaseComplete() override { return rt::Task<>::Completed(); }
  rt::Task<> LoadingToTargetPhase() override { return rt::Task<>::Completed(); }
  // Fades the white screen out and destroys it. Does nothing without a white screen.
  rt::Task<> TargetPhaseComplete() override;
  // Takes a white screen away at once.
  void ClearEverything();

 private:
  void ShowOverlay();
  rt::Task<> Fade(float from, float to, float seconds);

  rt::Ref<rt::SceneObject> _overlayGo;
  rt::Ref<rt::UIImage> _image;
};

}  // namespace ZQV::Impl::Scene::Nimbo
