#include "app-3d/hotfix-core/mvc/WindowView.h"

#include "engine/core/Describe.h"

namespace Hotfix::Core {

RT_CLASS(WindowView, RT_BASES(BaseView));

void WindowView::Setup() {
  InitFinder();
  InitMediator();
}

}  // namespace Hotfix::Core
