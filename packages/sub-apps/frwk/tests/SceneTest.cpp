/*
 * Exercises the life of scenes: switching, sub-scenes beside the current one, undead scenes that
 * outlive switches, areas, readiness, launching by name and restarting the runtime. SWorld holds
 * the current scene and the others, while the scenes and probes write their hooks to calls. Order
 * is checked through that list and through the log, so both are emptied before the part that
 * counts.
 */
#include "engine/core/Describe.h"
#include "services/zqv/cast/Cast.h"
#include "sub-apps/frwk/launching/FRWKSceneLauncher.h"
#include "sub-apps/frwk/tests/Things.h"

namespace frwk_tests {

class Scenes : public RunningApp {
 protected:
  // Gives the milestone lines since the log was last cleared, without their prefix. The prefix has
  // 12 characters, so "[GS] 20.070.0310 SwitchScene.0" becomes "0310 SwitchScene.0". The whole log
  // is cleared afterwards, other messages included.
  Lines Milestones() {
    Lines result;
    for (const std::string& line : log.Lines()) {
      size_t at = line.find("[GS] 20.070.");
      if (at != std::string::npos) result.push_back(line.substr(at + 12));
    }
    log.Clear();
    return result;
  }
};

TEST_F(Scenes, SwitchInAFixedOrder) {
  SWorld::SwitchScene("game", New<Hall>());
  SSubScene::Launch<Attic>();
  Take();
  log.Clear();
  SWorld::AddOnSceneChanged([] { calls.push_back("changed"); });
  SWorld::SwitchScene("game", New<Garden>());
  // Both old scenes are prepared before either is disposed of, the sub-scene first each time. The
  // new one awakens only when they are gone, and listeners hear of it last.
  EXPECT_EQ(Take(),
            (Lines{"Attic prepare", "Hall prepare", "Attic dispose", "Hall dispose", "Garden awaken", "changed"}));
  EXPECT_FALSE(SSubScene::GetHasCurrent());
  EXPECT_EQ(Milestones(),
            (Lines{"0310 SwitchScene.0 | app=game target=Garden", "0320 SwitchScene.1 | app=game current=Hall",
                   "0330 SwitchScene.2 | app=game count=0", "0340 SwitchScene.3 | app=game target=Garden",
                   "0350 SwitchScene.3.a | app=game target=Garden", "0360 SwitchScene.3.b | app=game target=Garden",
                   "0370 SwitchScene.4 | app=game", "0380 SwitchScene.OK | app=game"}));
  // Without a target the current scene just ends, and the milestones show null for app and target.
  SWorld::SwitchScene();
  EXPECT_EQ(Milestones()[0], "0310 SwitchScene.0 | app=null target=null");
  EXPECT_THROW(SWorld::SwitchScene("", New<Hall>()), rt::ArgumentException);
  EXPECT_TRUE(SWorld::GetCurrentScene().IsNull());
}

// Throws from both of its closing hooks, to show that the rest of the cleanup still happens.
class Ruin : public Hall {
  RT_LOCAL_OBJECT(Ruin, Hall)
  void OnPrepareDispose() override { throw rt::Exception("no"); }
  void OnDispose() override { throw rt::Exception("no"); }
};

TEST_F(Scenes, TakeAlongWhatIsTheirsWhenTheirOwnEndFails) {
  auto ruin = New<Ruin>();
  SWorld::SwitchScene("game", ruin);
  ruin->AddEntity("ghost")->AddComp<Probe>("ghost");
  // Held here so that its state can be read after the scene has dropped it.
  Ref<FRWKTime> time = ruin->GetTime();
  Take();
  SWorld::PrepareSwitchScene();
  EXPECT_TRUE(time->GetDestroyed());
  EXPECT_EQ(Take(), Lines{"ghost prepare"});
  // The scene was already prepared above, so the switch only disposes: "ghost prepare" does not
  // come again.
  SWorld::SwitchScene();
  EXPECT_EQ(Take(), Lines{"ghost dispose"});
}

TEST_F(Scenes, UndeadOnesOutliveSwitches) {
  auto undead = rt::Cast<UndeadScene>(SWorld::InitializeUndeadScene(game));
  auto guest = New<SignalMan>(Root());
  // What is put into FinalCleanup lives as long as the undead scene and is destroyed when that is
  // unloaded.
  undead->FinalCleanup->AddObject(guest);
  SWorld::SwitchScene("game", New<Hall>());
  SWorld::SwitchScene();
  EXPECT_FALSE(undead->GetDestroyed());
  EXPECT_EQ(SWorld::GetUndeadScenes().size(), 1u);

  // A second one is reported in the log but made all the same, which is why one is left after the
  // first is unloaded.
  SWorld::InitializeUndeadScene(game);
  EXPECT_TRUE(log.Contains("热更程序中不允许存在多个UndeadScene!"));
  SWorld::UnloadUndeadScene(undead);
  EXPECT_TRUE(guest->GetDestroyed());
  EXPECT_EQ(SWorld::GetUndeadScenes().size(), 1u);
  // Disposed of directly instead of through SWorld; after the next preparation it must be out of
  // the list.
  SWorld::GetUndeadScenes()[0]->Dispose();
  SWorld::PrepareSwitchScene();
  EXPECT_TRUE(SWorld::GetUndeadScenes().empty());
  SWorld::InitializeUndeadScene(game);
  // Unlike a switch, this takes the undead scenes too.
  SWorld::UnloadAllScenes();
  EXPECT_TRUE(SWorld::GetUndeadScenes().empty());
}

// Makes an entity in Awaken without naming a scene. It lands in the shed only if the shed already
// counts as current by then.
class Shed : public Hall {
  RT_OBJECT(Shed)
  Ref<SEntity> rake;
  void Awaken() override { rake = New<SEntity>("rake"); }
};
RT_CLASS(Shed, RT_BASES(Hall));

TEST_F(Scenes, RunOneSubSceneBesideTheCurrentOne) {
  SWorld::SwitchScene("game", New<Hall>());
  Ref<SScene> sub = SSubScene::Launch("frwk_tests.Garden");
  EXPECT_EQ(SScene::GetCurrent(), sub);
  // Launching the type that is already running returns the running scene, while another type is
  // refused.
  EXPECT_EQ(SSubScene::Launch<Garden>(), sub);
  // New entities go to the sub-scene while there is one, not to the hall.
  EXPECT_EQ(New<SEntity>("a")->GetParentScene(), sub);
  EXPECT_THROW(SSubScene::Launch<Attic>(), rt::InvalidOperationException);
  SSubScene::UnloadCurrent();
  EXPECT_TRUE(sub->GetDestroyed());
  EXPECT_TRUE(SWorld::GetSubScenes().empty());
  EXPECT_EQ(SScene::GetCurrent(), SWorld::GetCurrentScene());
  auto shed = SSubScene::Launch<Shed>();
  EXPECT_EQ(shed->rake->GetParentScene(), shed);
  SSubScene::UnloadCurrent();

  // An unknown name and a known type that is no scene both fail.
  EXPECT_THROW(SSubScene::Launch("frwk_tests.Cellar"), rt::NullReferenceException);
  EXPECT_THROW(SSubScene::Launch("frwk_tests.Probe"), rt::Exception);
  // A domain in this state may not start scenes. The message is compared as well, hence the try
  // block in place of EXPECT_THROW.
  game->SetState(Kestrum::Nimbo::ScriptEngine::DomainState::Created);
  try {
    SSubScene::Launch<Attic>();
    FAIL();
  } catch (const rt::Exception& error) {
    EXPECT_EQ(error.GetMessage(), "[SWorld] 子包 game 域状态异常 Created，无法启动场景");
  }
}

TEST_F(Scenes, KeepTheirEntitiesInAreas) {
  Ref<Hall> hall = New<Hall>();
  SWorld::SwitchScene("game", hall);
  log.Clear();
  // The area "garden" does not exist yet and is made along with the entity.
  Ref<SEntity> lamp = hall->AddEntity("lamp", "garden");
  Ref<SArea> garden = hall->GetArea("garden"), yard = hall->AddArea("yard");
  EXPECT_EQ(lamp->GetParentArea(), garden);
  EXPECT_TRUE(hall->AddArea("yard").IsNull());
  EXPECT_EQ(Errors(), (Lines{"duplicated area name, skip."}));
  // Neither call removes anything: the garden still holds the lamp and the flag is false, and the
  // default area stays even with true.
  hall->RemoveArea("garden", false);
  hall->RemoveArea("default", true);
  EXPECT_FALSE(garden->GetDestroyed());
  EXPECT_THROW(hall->RemoveArea(garden), rt::NotSupportedException);
  // With true the area goes together with its entities, so the lamp is destroyed as well.
  hall->RemoveArea("garden", true);
  EXPECT_TRUE(lamp->GetDestroyed());
  EXPECT_TRUE(hall->GetArea("garden").IsNull());
  EXPECT_EQ(hall->GetArea("yard"), yard);
  EXPECT_FALSE(hall->GetArea("default").IsNull());
}

TEST_F(Scenes, AreReadyByThemselvesOrWhenTheySaySo) {
  Ref<Hall> hall = New<Hall>();
  Ref<Attic> attic = New<Attic>();
  ZQV::Cast::Get("game")->Add(
      "SceneReady", [](const rt::Box& scene) { calls.push_back("ready " + std::string(scene.GetType()->GetName())); });
  SWorld::SwitchScene("game", hall);
  EXPECT_TRUE(hall->GetIsReady());
  // Hall became ready through the switch alone; Attic waits until its Ready is called.
  SWorld::SwitchScene("game", attic);
  EXPECT_FALSE(attic->GetIsReady());
  Take();
  attic->Ready("game");
  // The repeated call sends no second message, so only one "ready Attic" is noted.
  attic->Ready("game");
  EXPECT_TRUE(attic->GetIsReady());
  EXPECT_EQ(Take(), (Lines{"ready Attic"}));
  EXPECT_THROW(attic->Ready(""), rt::ArgumentException);
}

TEST_F(Scenes, AreLaunchedByTheNamesOfLoadedScenes) {
  FRWKSceneLauncher::AddLaunchInfo(game, "hall", &Hall::StaticType());
  FRWKSceneLauncher::AddLaunchInfo(game, "Town/Hall.scene", &Garden::StaticType());
  // Names are compared without regard to case, so this collides with "hall" and the first entry
  // stays.
  FRWKSceneLauncher::AddLaunchInfo(game, "HALL", &Attic::StaticType());
  EXPECT_EQ(Errors().back(), "[AddLaunchInfo] 程序集Hotfix_game已存在场景HALL，无法重复添加！");
  // An empty second value means that no scene is launched. Folders, case and the ".scene" ending
  // do not matter for "hall", and the end of a name is enough, as "Scenes/bighall" shows. The
  // entry with a folder wins for "town/hall.scene", which gives Garden.
  struct {
    const char* name;
    const char* launched;
  } cases[] = {
      {"Hall", "Hall"},
      {"Scenes/Main/Hall", "Hall"},
      {"scenes/hall.scene", "Hall"},
      {"town/hall.scene", "Garden"},
      {"Scenes/bighall", "Hall"},
      {"attic", ""},
  };
  for (auto& [name, launched] : cases) {
    auto scene = FRWKSceneLauncher::TryLaunch(name);
    EXPECT_EQ(scene.IsNull() ? "" : scene->GetType().GetName(), launched) << name;
    if (!scene.IsNull()) EXPECT_EQ(SWorld::GetCurrentScene(), scene);
  }

  auto other = New<GameCode>("game", "other", "Hotfix_other");
  // Without its assembly the domain can still be registered for, but the launch throws.
  other->assembly = nullptr;
  FRWKSceneLauncher::AddLaunchInfo(other, "cellar", &Hall::StaticType());
  FRWKSceneLauncher::AddLaunchInfo(game, "probe", &Probe::StaticType());
  EXPECT_THROW(FRWKSceneLauncher::TryLaunch("cellar"), rt::Exception);
  EXPECT_THROW(FRWKSceneLauncher::TryLaunch("probe"), rt::Exception);
  // Drops the entries of this assembly, so "hall" is no longer found.
  FRWKSceneLauncher::Clear("Hotfix_game");
  EXPECT_TRUE(FRWKSceneLauncher::TryLaunch("hall").IsNull());
}

TEST_F(Scenes, StartAfreshWithTheRuntime) {
  Ref<rt::SceneObject> first = FRWKStartup::GetRootGO();
  // Running again while started keeps the existing root object.
  FRWKStartup::Run();
  EXPECT_EQ(FRWKStartup::GetRootGO(), first);
  Ref<FRWKTime> root = Root();
  FRWKStartup::ClearEverything();
  // The reference is still held but tests false once its object has been destroyed.
  EXPECT_FALSE(first);
  EXPECT_TRUE(root->GetDestroyed());
  // Between clearing and the next Run a switch is only reported in the log and does not throw.
  SWorld::SwitchScene("game", New<Hall>());
  EXPECT_TRUE(log.Contains("[3D] game SwitchScene 未初始化"));
  FRWKStartup::Run();
  EXPECT_TRUE(FRWKStartup::GetRootGO());
  SWorld::SwitchScene("game", New<Hall>());
  EXPECT_TRUE(SWorld::GetCurrentScene()->GetIsReady());
}

}  // namespace frwk_tests
