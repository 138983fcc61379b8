#include "app-3d/hotfix-core/ui/UIProfile.h"

#include "engine/core/Describe.h"

RT_CLASS(Hotfix::Core::UIProfile);

namespace Hotfix::Core {

void UIProfile::Forget() {
  view = nullptr;
  uiObj = nullptr;
  binder = nullptr;
}

}  // namespace Hotfix::Core
