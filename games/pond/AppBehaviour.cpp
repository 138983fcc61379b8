/*
 * Holds the pond scene and the app behaviour that offers it under the name "pond". OnAwake
 * connects the frog and every leaf to their touches. A touched leaf makes the frog hop there, and
 * the end of the hop wakes the lily on that leaf, while a touch on the frog itself makes it croak
 * and speak.
 */
#include "app-3d/hotfix-core/AppCore.h"
#include "app-3d/hotfix-core/HotfixAssemblyBehaviour.h"
#include "app-3d/hotfix-core/mvc/HotfixScene.h"
#include "app-3d/hotfix-core/ui/UIProfile.h"
#include "engine/core/Describe.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/Button.h"
#include "games/toybox/Bubble.h"
#include "games/toybox/Friend.h"
#include "games/toybox/HomeWindow.h"
#include "games/toybox/Sounds.h"
#include "scene-tools/back-key/EscapeHandler.h"
#include "scene-tools/effects/EffectManager.h"

namespace Hotfix_pond {

using namespace Hotfix::Core;

// The frog hops to the leaf that is touched, and wakes its water lily.
class Pond : public HotfixScene {
  RT_OBJECT(Pond)
  Pond() : _hud(rt::New<UIProfile>("windows/hud.template", UISchema::HUD, Toybox::HomeWindow::StaticType())) {}
  ZQV::Scene::Tag GetSceneTag() const override { return ZQV::Scene::Tag::Module; }
  std::string SceneName() const override { return "pond"; }

 private:
  void OnInit() override {}

  void OnAwake() override {
    _bubble = rt::SceneObject::Find("/Bubble")->GetComponent<Toybox::Bubble>();
    _frog = rt::SceneObject::Find("/Frog")->GetComponent<Toybox::Friend>();
    _frog->onTouched.Add({rt::WeakRef(this), &Pond::OnFrogTouched});
    // Each listener keeps its own copy of the leaf reference, so one method serves all leaves.
    // Every child of "/Leaves" needs a Button for this.
    for (const rt::Ref<rt::Transform>& leaf : rt::SceneObject::Find("/Leaves")->GetTransform()->GetChildren())
      leaf->GetComponent<rt::Button>()->onClick->AddListener([this, leaf] { OnLeafTouched(leaf); });
    App::Main::EscapeHandler::RegisterHandler(&Toybox::GoHome, GetToken());
    AppCore::GetUI()->Show(_hud);
    Toybox::PlayMusic("sounds/night.wav", GetToken());
  }

  void OnLeafTouched(const rt::Ref<rt::Transform>& leaf) {
    // Touches during a hop are dropped, not queued, so the frog finishes one hop and wakes that
    // lily before it takes another.
    if (_frog->IsHopping()) return;
    Toybox::PlaySound("sounds/hop.wav");
    // The frog lands a little beside and above the leaf's own position: for a leaf at (2, 0, 1)
    // that is (1.65, 0.1, 0.9). The lily waits for the end of the hop.
    _frog->HopTo(leaf->GetPosition() + rt::Vector3{-0.35f, 0.1f, -0.1f})->OnComplete([leaf] { Wake(leaf); });
  }

  void OnFrogTouched(const rt::Ref<Toybox::Friend>& frog) {
    Toybox::PlaySound("sounds/croak.wav");
    _bubble->Say(AppCore::GetText(frog->greeting), frog->GetTransform()->TransformPoint({1, 2.3f, -0.6f}));
  }

  // Static, as it needs only the leaf, so the callback at the end of a hop doesn't have to hold
  // the scene. The leaf must have a "Lily" with a "Glow" in it.
  static void Wake(const rt::Ref<rt::Transform>& leaf) {
    rt::Ref<rt::Transform> glow = leaf->Find("Lily/Glow");
    Toybox::PlaySound("sounds/lily.wav");
    App::Main::EffectManager::Load("effects/stars.template", nullptr)->SetPosition(glow->GetPosition());
    glow->GetSceneObject()->SetActive(true);
    // OutBack carries the scale a little past its goal before it settles, which makes the lily
    // spring open.
    rt::Tweens::Scale(leaf->Find("Lily"), rt::Vector3::One() * 1.5f, 0.4f)->SetEase(rt::Ease::OutBack);
  }

  rt::Ref<Toybox::Friend> _frog;
  rt::Ref<Toybox::Bubble> _bubble;
  const rt::Ref<UIProfile> _hud;
};
RT_CLASS(Pond, RT_BASES(HotfixScene));

}  // namespace Hotfix_pond

// The name that suits every app id: this game also plays under others.
namespace Hotfix {

class AppBehaviour : public Core::HotfixAssemblyBehaviour {
  RT_OBJECT(AppBehaviour)
 protected:
  rt::Ref<Core::ICoreFacade> CreateAppFacade() override { return nullptr; }
  void InitAppScenes(SceneTypes& automatic, SceneTypes&) override {
    automatic["pond"] = &Hotfix_pond::Pond::StaticType();
  }
  // There is nothing to prepare, so the task handed back is already complete.
  rt::Task<> OnStartup(std::string, rt::Box) override { return rt::Task<>::Completed(); }
  void OnCleanup() override {}
};

RT_CLASS(AppBehaviour, RT_BASES(Core::HotfixAssemblyBehaviour));

}  // namespace Hotfix
