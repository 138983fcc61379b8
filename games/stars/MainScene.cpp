#include "games/stars/MainScene.h"

#include "app-3d/hotfix-core/AppCore.h"
#include "engine/core/Describe.h"
#include "engine/ui/Button.h"
#include "engine/ui/Text.h"
#include "games/toybox/Sounds.h"
#include "scene-tools/back-key/EscapeHandler.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"

namespace Hotfix_stars {

using Hotfix::Core::AppCore;

void MainScene::OnAwake() {
  _star = rt::SceneObject::Find("/Star")->GetComponent<Draggable>();
  _star->onDropped.Add({rt::WeakRef(this), &MainScene::OnDropped});
  if (AppCore::GetDataSave()->Has("place"))
    _star->GetTransform()->SetPosition(AppCore::GetDataSave()->GetValue<rt::Vector3>("place"));
  ShowCount();
  Toybox::PlayMusic("sounds/night.wav", GetToken());

  App::Main::EscapeHandler::RegisterHandler(&MainScene::GoHome, GetToken());
  rt::SceneObject::Find("/Screen/Safe/Home")->GetComponent<rt::Button>()->onClick->AddListener([] { GoHome(); });
}

// The system writes what has changed: every ten seconds, and when the app is left.
void MainScene::OnDropped() {
  auto save = AppCore::GetDataSave();
  save->SetValue("drags", save->GetValue<int>("drags") + 1);
  save->SetValue("place", _star->GetTransform()->GetPosition());
  ShowCount();
  Toybox::PlaySound("sounds/shine.wav");
}

void MainScene::ShowCount() {
  const int drags = AppCore::GetDataSave()->GetValue<int>("drags");
  const auto bear = rt::SceneObject::Find("/Bear")->GetTransform();
  const int most = bear->GetChildCount();
  for (int i = 0; i < most; ++i) bear->GetChild(i)->GetSceneObject()->SetActive(i < drags % (most + 1));
  // The texts 2 to 5 of _table/localization.csv, one after the other.
  const std::string praise = AppCore::GetText(std::to_string(2 + drags % 4));
  rt::SceneObject::Find("/Screen/Count")->GetComponent<rt::Text>()->SetText(std::to_string(drags) + " ★ " + praise);
}

bool MainScene::GoHome() {
  Kestrum::Nimbo::SubAppSys::SubAppSystem::Launch("hall");
  return true;
}

RT_CLASS(MainScene, RT_BASES(Hotfix::Core::HotfixScene));

}  // namespace Hotfix_stars
