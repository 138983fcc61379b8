#pragma once
#include "services/zqv/scene/GoBackManager.h"

namespace App::Main {

// The way back through scenes, with one more way: out of the current sub-app.
class AppMainGoBackManager : public ZQV::Impl::Scene::Nimbo::GoBackManager {
  RT_OBJECT(AppMainGoBackManager)
  using Animation = ZQV::Scene::Animation;
  // Past all scenes of the current sub-app. None when there is no other one on the way.
  virtual Session SubAppGoBack(Animation animation) = 0;
};

class BundleGoBackManager : public AppMainGoBackManager {
  RT_OBJECT(BundleGoBackManager)
  Session SubAppGoBack(Animation animation) override;
};

}  // namespace App::Main
