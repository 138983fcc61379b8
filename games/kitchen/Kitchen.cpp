/*
 * Brings the kitchen scene to life once it awakes: the back key leads home, the HUD appears and
 * the morning music plays.
 */
#include "games/kitchen/Kitchen.h"

#include "app-3d/hotfix-core/AppCore.h"
#include "engine/core/Describe.h"
#include "games/toybox/HomeWindow.h"
#include "games/toybox/Sounds.h"
#include "scene-tools/back-key/EscapeHandler.h"

namespace Hotfix_kitchen {

using namespace Hotfix::Core;

Kitchen::Kitchen() : _hud(rt::New<UIProfile>("windows/hud.template", UISchema::HUD, Toybox::HomeWindow::StaticType())) {}

void Kitchen::OnAwake() {
  // GoHome is a free function, so the handler holds no reference to the scene.
  App::Main::EscapeHandler::RegisterHandler(&Toybox::GoHome, GetToken());
  AppCore::GetUI()->Show(_hud);
  Toybox::PlayMusic("sounds/morning.wav", GetToken());
}

RT_CLASS(Kitchen, RT_BASES(Hotfix::Core::HotfixScene));

}  // namespace Hotfix_kitchen
