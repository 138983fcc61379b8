/*
 * Clears three references a profile holds during its window's life; maskObj stays.
 */
#include "app-3d/hotfix-core/ui/UIProfile.h"

#include "engine/core/Describe.h"

namespace Hotfix::Core {

RT_CLASS(UIProfile);

void UIProfile::Forget() {
  view = nullptr;
  uiObj = nullptr;
  binder = nullptr;
}

}  // namespace Hotfix::Core
