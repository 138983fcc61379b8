#include "app-3d/hotfix-core/mvc/ViewMediator.h"

#include "app-3d/hotfix-core/mvc/WindowView.h"
#include "engine/core/Describe.h"

namespace Hotfix::Core {

RT_CLASS(ViewMediator, RT_BASES(BaseMediator));

ViewMediator::ViewMediator(std::string name, const rt::Ref<rt::Object>& view) : BaseMediator(std::move(name), view) {
  if (auto window = rt::Cast<WindowView>(view)) window->mediator = this;
}
void ViewMediator::OnRegister() {
  OnInitData();
  OnInitWidget();
  OnRegistered();
}
rt::Ref<App::Main::Effects::EffectPlayer> ViewMediator::GetEffectPlayer() {
  if (_effectPlayer) return _effectPlayer;
  auto window = rt::Cast<WindowView>(GetViewComponent());
  rt::Ref<rt::Transform> found = window ? window->transform->Find("EffectPlayer") : nullptr;
  if (found) _effectPlayer = found->GetComponent<App::Main::Effects::EffectPlayer>();
  return _effectPlayer;
}

}  // namespace Hotfix::Core
