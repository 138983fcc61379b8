#include "app-3d/hotfix-core/mvc/SceneMediator.h"

#include "engine/core/Describe.h"

namespace Hotfix::Core {

RT_CLASS(SceneMediator, RT_BASES(BaseMediator));

void SceneMediator::OnRegister() {
  OnInitData();
  OnInitWidget();
  OnRegistered();
}
rt::Ref<App::Main::Effects::EffectPlayer> SceneMediator::GetEffectPlayer() {
  if (_effectPlayer) return _effectPlayer;
  if (auto object = rt::SceneObject::Find("/EffectPlayer"))
    _effectPlayer = object->GetComponent<App::Main::Effects::EffectPlayer>();
  return _effectPlayer;
}

}  // namespace Hotfix::Core
