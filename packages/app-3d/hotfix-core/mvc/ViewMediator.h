#pragma once
#include "app-3d/hotfix-core/mvc/BaseMediator.h"

namespace Hotfix::Core {

// Speaks for a window.
class ViewMediator : public BaseMediator {
  RT_OBJECT(ViewMediator)
 public:
  ViewMediator(std::string name, const rt::Ref<rt::Object>& view);
  void OnRegister() override;
  // Returns the effect player on the window's child "EffectPlayer".
  rt::Ref<App::Main::Effects::EffectPlayer> GetEffectPlayer();

  virtual void OnInitData() {}
  virtual void OnInitWidget() {}
  virtual void OnDisable() {}
  // Called before the mediator is removed, while its view and the scene's proxies still exist.
  virtual void OnPrepareDispose() {}
  // Each time that the window is shown; then, once, when all of it is in place.
  virtual void OnShowed() {}
  virtual void OnInitCompleted() {}
  // Called for the back key. Returns true when the mediator has dealt with the key itself.
  virtual bool OnKeyEventBack() { return false; }

 private:
  rt::Ref<App::Main::Effects::EffectPlayer> _effectPlayer;
};

}  // namespace Hotfix::Core
