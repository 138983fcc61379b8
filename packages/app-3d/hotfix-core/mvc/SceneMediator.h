#pragma once
#include "app-3d/hotfix-core/mvc/BaseMediator.h"
#include "app-3d/hotfix-core/mvc/CoreFacade.h"

namespace Hotfix::Core {

// Speaks for a scene. Its calls come in the order below, but for those at its end.
class SceneMediator : public BaseMediator {
  RT_OBJECT(SceneMediator)
 public:
  using BaseMediator::BaseMediator;
  void OnRegister() override;
  // Returns the effect player on the scene's root object "EffectPlayer".
  rt::Ref<App::Main::Effects::EffectPlayer> GetEffectPlayer();

  virtual Proxies RegisterProxies() = 0;
  virtual CommandTypes RegisterCommandTypes() = 0;
  virtual void OnInitData() {}
  virtual void OnInitWidget() {}
  virtual void ManualBindUI() {}
  virtual void OnFinalCall() {}
  // Everything still exists.
  virtual void OnPrepareDispose() {}

 private:
  rt::Ref<App::Main::Effects::EffectPlayer> _effectPlayer;
};

}  // namespace Hotfix::Core
