#pragma once
#include "services/zqv/scene/Scene.h"
#include "sub-apps/sub-app-system/launching/LaunchServices.h"

namespace App::Main {

// Answers the running sub-app when it asks on its channel to go back, or to be left. What it sends along may be the
// animation to show meanwhile.
class BundleCastingHandler : public rt::Object, public Kestrum::Nimbo::SubAppSys::ISubAppCastingHandler {
  RT_OBJECT(BundleCastingHandler)
 public:
  void AddListeners(const rt::Ref<ZQV::Cast::ICaster>& caster) override;
  // Out of the sub-app, to the one before it or to the main one. Inside the host app the host decides: it is told to
  // exit the game, or to pause it.
  virtual void OnQuit(const rt::Box& data);
  // Goes back to the nearest module that the child came from. When that lies in another sub-app, this is a quit.
  virtual void OnBack(const rt::Box& data);
  void OnDozariQuit();

 private:
  rt::Task<> QuitAsync(ZQV::Scene::Animation animation);
  ZQV::Scene::Animation ChooseQuitAnimation(const ZQV::Scene::Animation& wanted);

  ZQV::Scene::Animation _defaultLoadingAni;
};

}  // namespace App::Main
