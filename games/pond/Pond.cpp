/*
 * Runs the pond scene, where touches on leaves and on the frog drive all that happens. OnAwake has
 * to fill _frog and _bubble first, since the touch methods use them unchecked. A leaf's touch
 * leads through the hop to Wake, which lights the lily and lets it grow.
 */
#include "games/pond/Pond.h"

#include "app-3d/hotfix-core/AppCore.h"
#include "engine/core/Describe.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/Button.h"
#include "games/toybox/HomeWindow.h"
#include "games/toybox/Sounds.h"
#include "scene-tools/back-key/EscapeHandler.h"
#include "scene-tools/effects/EffectManager.h"

namespace Hotfix_pond {

using namespace Hotfix::Core;

Pond::Pond() : _hud(rt::New<UIProfile>("windows/hud.template", UISchema::HUD, Toybox::HomeWindow::StaticType())) {}

void Pond::OnAwake() {
  _bubble = rt::SceneObject::Find("/Bubble")->GetComponent<Toybox::Bubble>();
  _frog = rt::SceneObject::Find("/Frog")->GetComponent<Toybox::Friend>();
  _frog->onTouched.Add({rt::WeakRef(this), &Pond::OnFrogTouched});
  for (const rt::Ref<rt::Transform>& leaf : rt::SceneObject::Find("/Leaves")->GetTransform()->GetChildren())
    leaf->GetComponent<rt::Button>()->onClick->AddListener([this, leaf] { OnLeafTouched(leaf); });
  App::Main::EscapeHandler::RegisterHandler(&Toybox::GoHome, GetToken());
  AppCore::GetUI()->Show(_hud);
  Toybox::PlayMusic("sounds/night.wav", GetToken());
}

void Pond::OnFrogTouched(const rt::Ref<Toybox::Friend>& frog) {
  Toybox::PlaySound("sounds/croak.wav");
  _bubble->Say(AppCore::GetText(frog->greeting), frog->GetTransform()->TransformPoint({1, 2.3f, -0.6f}));
}

void Pond::OnLeafTouched(const rt::Ref<rt::Transform>& leaf) {
  // A touch in mid-hop has no effect, not even a sound.
  if (_frog->IsHopping()) return;
  Toybox::PlaySound("sounds/hop.wav");
  // The callback holds the leaf by value, so the reference is still good when the hop ends.
  _frog->HopTo(leaf->GetPosition() + rt::Vector3{-0.35f, 0.1f, -0.1f})->OnComplete([leaf] { Wake(leaf); });
}

void Pond::Wake(const rt::Ref<rt::Transform>& leaf) {
  rt::Ref<rt::Transform> glow = leaf->Find("Lily/Glow");
  Toybox::PlaySound("sounds/lily.wav");
  App::Main::EffectManager::Load("effects/stars.template", nullptr)->SetPosition(glow->GetPosition());
  // The glow is switched on here and nothing in the scene's methods switches it off, so a lily
  // once woken stays lit.
  glow->GetSceneObject()->SetActive(true);
  rt::Tweens::Scale(leaf->Find("Lily"), rt::Vector3::One() * 1.5f, 0.4f)->SetEase(rt::Ease::OutBack);
}

RT_CLASS(Pond, RT_BASES(Hotfix::Core::HotfixScene));

}  // namespace Hotfix_pond
