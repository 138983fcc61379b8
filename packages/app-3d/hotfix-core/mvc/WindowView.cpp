#include "app-3d/hotfix-core/mvc/WindowView.h"

#include "app-3d/hotfix-core/mvc/ViewMediator.h"
#include "engine/core/Describe.h"

RT_CLASS(Hotfix::Core::WindowView, RT_BASES(Hotfix::Core::BaseView));

namespace Hotfix::Core {

void WindowView::Setup() {
  InitFinder();
  InitMediator();
}

}  // namespace Hotfix::Core
