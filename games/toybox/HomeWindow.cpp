#include "games/toybox/HomeWindow.h"

#include "engine/core/Describe.h"
#include "engine/ui/Button.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace Toybox {

bool GoHome() {
  ::Kestrum::Nimbo::SubAppSys::SubAppSystem::Launch("hall");
  return true;
}

void HomeWindow::InitFinder() {
  FindWidget<rt::Button>(transform, "Home")->onClick->AddListener([] { GoHome(); });
}

RT_CLASS(HomeWindow, RT_BASES(Hotfix::Core::WindowView));

}  // namespace Toybox
