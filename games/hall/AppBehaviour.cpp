#include "app-3d/hotfix-core/AppCore.h"
#include "app-3d/hotfix-core/HotfixAssemblyBehaviour.h"
#include "app-3d/hotfix-core/mvc/HotfixScene.h"
#include "app-3d/hotfix-core/ui/UIProfile.h"
#include "engine/core/Describe.h"
#include "engine/render/Camera.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/Button.h"
#include "games/hall/DoorWindow.h"
#include "games/toybox/Bubble.h"
#include "games/toybox/Friend.h"
#include "games/toybox/Sounds.h"
#include "scene-tools/back-key/EscapeHandler.h"
#include "scene-tools/effects/EffectManager.h"
#include "scripting/quilox/lib/instructions/audio/ChannelMediator.h"
#include "services/zqv/aud/Aud.h"
#include "sub-apps/sub-app-system/registry/SubAppMan.h"

namespace Hotfix_hall {

using namespace Hotfix::Core;

// The meadow: friends who answer a touch, the house with the door to the pond, and a door on a cloud for each other
// game that the host app knows.
class Hall : public HotfixScene {
  RT_OBJECT(Hall)
  Hall()
      : _hud(rt::New<UIProfile>("windows/hud.template", UISchema::HUD, HudWindow::StaticType())),
        _doorWindow(rt::New<UIProfile>("windows/door.template", UISchema::Normal, DoorWindow::StaticType(),
                                       UIMaskType::TransparentShut)) {}
  ZQV::Scene::Tag GetSceneTag() const override { return ZQV::Scene::Tag::Module; }
  std::string SceneName() const override { return "hall"; }

 private:
  void OnInit() override {}

  void OnAwake() override {
    _bubble = rt::SceneObject::Find("/Bubble")->GetComponent<Toybox::Bubble>();
    for (const rt::Ref<Toybox::Friend>& who :
         rt::SceneObject::Find("/Friends")->GetComponentsInChildren<Toybox::Friend>())
      who->onTouched.Add({rt::WeakRef(this), &Hall::OnFriendTouched});
    LeadTo(kPond, rt::SceneObject::Find("/House/Door"));
    AddCloudDoors();
    App::Main::EscapeHandler::RegisterHandler({rt::WeakRef(this), &Hall::OnBackKey}, GetToken());
    AppCore::GetUI()->Show(_hud);
    Toybox::PlayMusic("sounds/meadow.wav", GetToken());
  }

  void OnFriendTouched(const rt::Ref<Toybox::Friend>& who) {
    rt::Vector3 head = who->GetTransform()->TransformPoint({0, 1.5f, -0.6f});
    Toybox::PlaySound("sounds/hello.wav", who->rhythm);
    App::Main::EffectManager::Load("effects/hearts.template", nullptr)->SetPosition(head + rt::Vector3{0, 0.3f, 0});
    _bubble->Say(AppCore::GetText(who->greeting), head + rt::Vector3{0.5f, 0.5f, 0});
  }

  // In one row across the sky, or two when there are many. The more there are, the smaller they get.
  void AddCloudDoors() {
    constexpr float kRowWidth = 12, kWidestStep = 2.1f, kDoorWidth = 3.9f;
    constexpr size_t kMostInARow = 7;
    std::vector<std::string> games = GetHostGames();
    for (const auto& [game, folder] : Kestrum::Nimbo::SubAppSys::SubAppMan::RelationSubPaths) {
      if (game != AppCore::GetAppId() && game != kPond) games.push_back(game);
    }
    std::ranges::sort(games);
    auto model = AppCore::GetRes()->Load<rt::SceneObject>("figures/cloud-door.template")->GetResult<rt::SceneObject>();
    const rt::Vector3 eye = rt::Camera::GetMain()->GetTransform()->GetPosition();
    const size_t inARow = games.size() > kMostInARow ? (games.size() + 1) / 2 : games.size();
    for (size_t i = 0; i < games.size(); ++i) {
      const size_t row = i / inARow;
      const float count = float(row == 0 ? inARow : games.size() - inARow);
      const float step = std::min(kWidestStep, kRowWidth / float(inARow));
      rt::Ref<rt::SceneObject> door = rt::Copy(model);
      door->SetName("Door to " + games[i]);
      const rt::Vector3 place{(float(i % inARow) - (count - 1) / 2) * step, 4.3f - 1.7f * float(row), -1};
      door->GetTransform()->SetPosition(place);
      // Each faces the child, else the outer signs would stand beside their clouds.
      door->GetTransform()->SetRotation(rt::Quaternion::LookRotation({place.x - eye.x, 0, place.z - eye.z}));
      door->GetTransform()->SetLocalScale(rt::Vector3::One() * (step / kDoorWidth));
      door->GetComponentInChildren<rt::Text>()->SetText(GetTitle(games[i]));
      LeadTo(games[i], door);
    }
  }

  void LeadTo(const std::string& game, const rt::Ref<rt::SceneObject>& door) {
    door->GetComponent<rt::Button>()->onClick->AddListener([this, game] { OnKnock(game); });
  }

  void OnKnock(const std::string& game) {
    Toybox::PlaySound("sounds/knock.wav");
    AppCore::GetUI()->Show(_doorWindow, {game});
  }

  // From home the way back leads out of the app, not into the game that the child has come from.
  bool OnBackKey() {
    ZQV::Scene::GetGoBackManager()->Clear();
    return AppCore::GetUI()->CloseTopView();
  }

  rt::Ref<Toybox::Bubble> _bubble;
  const rt::Ref<UIProfile> _hud, _doorWindow;
};
RT_CLASS(Hall, RT_BASES(HotfixScene));

class AppBehaviour : public HotfixAssemblyBehaviour {
  RT_OBJECT(AppBehaviour)
 protected:
  rt::Ref<ICoreFacade> CreateAppFacade() override { return nullptr; }
  void InitAppScenes(SceneTypes& automatic, SceneTypes&) override { automatic["hall"] = &Hall::StaticType(); }
  // Authored scripts call the channel of our sounds "sound". They do not make a channel that is missing.
  rt::Task<> OnStartup(std::string, rt::Box) override {
    ZQV::Aud::GetChannel("toybox.sound");
    Quillfox::Lib::Audio::ChannelMediator::RegisterChannel("sound", "toybox.sound");
    return rt::Task<>::Completed();
  }
  void OnCleanup() override { Quillfox::Lib::Audio::ChannelMediator::UnregisterChannel("sound"); }
};

RT_CLASS(AppBehaviour, RT_BASES(HotfixAssemblyBehaviour));

}  // namespace Hotfix_hall
