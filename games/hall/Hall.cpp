/*
 * Runs the hall scene. OnAwake finds the objects by their paths, connects the friends and the
 * house door, then shows the HUD and starts the music. From there on touches drive it: a friend
 * answers with sound, hearts and a speech bubble, and a knock opens the pond's window.
 */
#include "games/hall/Hall.h"

#include "app-3d/hotfix-core/AppCore.h"
#include "engine/core/Describe.h"
#include "engine/ui/Button.h"
#include "games/hall/PondWindow.h"
#include "games/toybox/Sounds.h"

namespace Hotfix_hall {

using namespace Hotfix::Core;

Hall::Hall()
    : _hud(rt::New<UIProfile>("windows/hud.template", UISchema::HUD, HudWindow::StaticType())),
      _pondWindow(rt::New<UIProfile>("windows/pond.template", UISchema::Normal, PondWindow::StaticType(),
                                     UIMaskType::TransparentShut)) {}

void Hall::OnAwake() {
  _bubble = rt::SceneObject::Find("/Bubble")->GetComponent<Toybox::Bubble>();
  _hearts = rt::SceneObject::Find("/Hearts")->GetComponent<Toybox::Burst>();
  for (const rt::Ref<Toybox::Friend>& who :
       rt::SceneObject::Find("/Friends")->GetComponentsInChildren<Toybox::Friend>())
    who->onTouched.Add({rt::WeakRef(this), &Hall::OnFriendTouched});
  rt::SceneObject::Find("/House/Door")
      ->GetComponent<rt::Button>()
      ->onClick->AddListener({rt::WeakRef(this), &Hall::OnKnock});
  AppCore::GetUI()->Show(_hud);
  Toybox::PlayMusic("sounds/meadow.wav", GetToken());
}

void Hall::OnFriendTouched(const rt::Ref<Toybox::Friend>& who) {
  // The point is given in the friend's own space, the offsets below in world space. For an
  // unturned, unscaled friend at (2, 0, 0), head is (2, 1.5, -0.6) and the hearts play at (2, 1.8,
  // -0.6).
  rt::Vector3 head = who->GetTransform()->TransformPoint({0, 1.5f, -0.6f});
  Toybox::PlaySound("sounds/hello.wav", who->rhythm);
  _hearts->Play(head + rt::Vector3{0, 0.3f, 0});
  _bubble->Say(AppCore::GetText(who->greeting), head + rt::Vector3{0.5f, 0.5f, 0});
}

void Hall::OnKnock() {
  Toybox::PlaySound("sounds/knock.wav");
  AppCore::GetUI()->Show(_pondWindow);
}

}  // namespace Hotfix_hall

RT_CLASS(Hotfix_hall::Hall, RT_BASES(Hotfix::Core::HotfixScene));
