#include "games/kitchen/Kitchen.h"

#include "app-3d/hotfix-core/AppCore.h"
#include "engine/core/Describe.h"
#include "engine/ui/Button.h"
#include "games/toybox/Sounds.h"
#include "scene-tools/back-key/EscapeHandler.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace Hotfix_kitchen {

using namespace Hotfix::Core;

void HudWindow::InitFinder() { FindWidget<rt::Button>(transform, "Home")->onClick->AddListener(&Kitchen::GoHome); }

Kitchen::Kitchen() : _hud(rt::New<UIProfile>("windows/hud.template", UISchema::HUD, HudWindow::StaticType())) {}

void Kitchen::OnAwake() {
  App::Main::EscapeHandler::RegisterHandler({rt::WeakRef(this), &Kitchen::OnBackKey}, GetToken());
  AppCore::GetUI()->Show(_hud);
  Toybox::PlayMusic("sounds/morning.wav", GetToken());
}

void Kitchen::GoHome() { ::Kestrum::Nimbo::SubAppSys::SubAppSystem::Launch("hall"); }
bool Kitchen::OnBackKey() {
  GoHome();
  return true;
}

}  // namespace Hotfix_kitchen

RT_CLASS(Hotfix_kitchen::HudWindow, RT_BASES(Hotfix::Core::WindowView));
RT_CLASS(Hotfix_kitchen::Kitchen, RT_BASES(Hotfix::Core::HotfixScene));
