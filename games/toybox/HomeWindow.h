#pragma once
#include "app-3d/hotfix-core/mvc/WindowView.h"

namespace Toybox {

// Leaves the game for the hall. It can be the back key's handler.
bool GoHome();

// What to do in a game, and the way home.
class HomeWindow : public Hotfix::Core::WindowView {
  RT_OBJECT(HomeWindow)
  void InitFinder() override;
};

}  // namespace Toybox
