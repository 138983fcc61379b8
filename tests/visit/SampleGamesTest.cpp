#include "app-3d/hotfix-core/AppCore.h"
#include "app-3d/launcher/AppMainScriptEngineAgent.h"
#include "app-3d/loaders/UrlLoader.h"
#include "engine/assets/Assets.h"
#include "engine/audio/AudioListener.h"
#include "engine/audio/tests/Ear.h"
#include "engine/core/Log.h"
#include "engine/core/Module.h"
#include "engine/device/Application.h"
#include "engine/device/InputFeed.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/files/Path.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/ParticleSystem.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/SceneObject.h"
#include "engine/tasks/Delay.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/Text.h"
#include "host/stage/Remains.h"
#include "host/stage/Visit.h"
#include "services/caching/NimboCaching.h"
#include "services/zqv/aud/Aud.h"
#include "sub-apps/asset-toolkit/CatalogKit.h"
#include "sub-apps/script-engine/DomainManager.h"
#include "sub-apps/script-engine/HybridScriptEngine.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace {

using host::Remains;
using Lines = std::vector<std::string>;

// What the host has heard, without the times.
Lines WithoutTimes(Lines milestones) {
  for (std::string& text : milestones) {
    if (text.ends_with("ms")) text.resize(text.rfind(", "));
  }
  return milestones;
}

// Through the door from one sample game into the other, which has to be installed, and back.
TEST(SampleGamesTest, TheSecondVisitIsLikeTheFirst) {
  rt::TestLoop loop;
  rt::LogCapture log;
  host::Stage stage(
      {.language = "fr", .games = GetBuiltGames(), .installed = {"hall"}, .offered = {"pond"}, .cheats = true});
  stage.Start();
  loop.Step();
  // Time stands still while something is loaded or downloaded.
  auto runFrame = [&] { loop.StepWithWorkers(); };

  auto visit = [&] {
    Lines scenes;
    stage.GetHost().ClearCalls();
    Lines hints;
    rt::AudioRecorder recorder;
    auto onScene = [&](const std::string& scene) {
      scenes.push_back(scene);
      const float peak = test::Heard{recorder.Take().samples}.Peak();
      if (scene == "friend" || scene == "door" || scene == "frog") EXPECT_GT(peak, 0.25f) << "the touch of " << scene;
      if (scene == "hall" || scene == "pond") EXPECT_TRUE(peak > 0.005f && peak < 0.25f) << scene << ": " << peak;
      auto burst = rt::SceneManager::FindComponent<rt::ParticleSystem>();
      EXPECT_EQ(burst && burst->GetParticleCount() > 0, scene == "friend" || scene == "frog") << scene;
      EXPECT_GT(rt::Tweens::GetActiveCount(), 10) << "what sways in " << scene;
      if (scene == "friend") EXPECT_GT(rt::SceneObject::Find("/Friends/Bunny")->GetTransform()->GetPosition().y, 0.8f);
      auto hint = rt::SceneObject::Find("/UI_Root/Container/HUDLayer/UI_Hud/Hint/Label");
      if (scene == "hall" || scene == "pond") hints.push_back(hint->GetComponent<rt::Text>()->GetText());
    };
    host::Visit(stage, runFrame, onScene).Run();
    EXPECT_EQ(hints, (Lines{"Touche un ami ou frappe à la porte !", "Touche une feuille et réveille son nénuphar !"}));
    loop.Pass(1.1);  // no second tap
    EXPECT_EQ(scenes, (Lines{"hall", "friend", "door", "installation", "pond", "frog", "home"}));
    EXPECT_EQ(stage.GetHost().GetStatuses().front(), "1");
    EXPECT_EQ(stage.GetHost().GetStatuses().back(), "100");
    return WithoutTimes(stage.GetHost().GetMilestones());
  };
  const std::string pond = rt::Path::Combine(stage.GetStorage(), "games/pond");
  EXPECT_FALSE(rt::Directory::Exists(pond));
  const Lines milestones = visit();
  const Remains first;
  EXPECT_EQ(first.modules, 1u);
  EXPECT_EQ(first.mappedCode, 0);
  EXPECT_EQ(milestones.back(), "50.900.9999 ExitGame.Over!");
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines{});

  // As on another phone.
  EXPECT_TRUE(rt::Directory::Delete(pond));
  EXPECT_EQ(visit(), milestones);
  EXPECT_EQ(Remains(), first);
}

// The music is still fading in, one sound is to cross scenes, and another and a picture are being loaded.
TEST(SampleGamesTest, APauseAndTheExitEndEverySound) {
  rt::TestLoop loop;
  rt::LogCapture log;
  host::Stage stage({.games = GetBuiltGames(), .installed = {"hall"}});
  stage.Start();
  loop.Step();
  auto visit = [&] {
    stage.LoadGame("hall");
    EXPECT_TRUE(loop.RunUntil([] { return rt::AudioOutput::GetVoiceCount() == 1; }));
    EXPECT_GT(test::Listen(loop, 0.5).Peak(), 0.005f);
    rt::Application::SetPaused(true);
    EXPECT_EQ(test::Listen(loop, 0.1).Peak(), 0);
    rt::Application::SetPaused(false);
    ZQV::Aud::GetChannel("door")->Play("sounds/knock.wav", true)->MarkAsCrossSceneAudio();
    ZQV::Aud::GetChannel("friend")->PlayAsync("sounds/hello.wav", {}, true).Forget();
    auto picture = rt::New<rt::SceneObject>()->AddComponent<App::Main::UrlLoader>();
    picture->url = stage.GetServer().GetUrl("/late.png");
    stage.GetServer().Misbehave("/late.png", {.delay = 60});
    picture->Load();
    EXPECT_TRUE(std::exchange(picture, nullptr)->IsLoading());
    stage.ExitGame();
    // Time has to pass although the picture's server is silent.
    for (int step = 0; step < 3000 && !stage.HasExited(); ++step) rt::detail::WaitForPost(0.01), loop.Step();
    EXPECT_TRUE(stage.HasExited());
    EXPECT_EQ(test::Listen(loop, 2).Peak(), 0);
    EXPECT_FALSE(rt::SceneManager::FindComponent<rt::AudioSource>(true));
    EXPECT_TRUE(rt::AudioOutput::ConfigurationChanged.IsEmpty());
    EXPECT_THROW(Kestrum::Nimbo::Caching::NimboCaching::GetPool(), rt::InvalidOperationException);
    EXPECT_TRUE(loop.RunUntil([] { return rt::OutsideWork::GetCount() == 0; }));
    return Remains();
  };
  const Remains first = visit();
  EXPECT_EQ(visit(), first);
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines{});
}

// The door lies on the screen for some frames more.
TEST(SampleGamesTest, TouchesDuringTheExitDoNothing) {
  rt::TestLoop loop;
  rt::LogCapture log;
  host::Stage stage({.games = GetBuiltGames(), .installed = {"hall"}, .cheats = true});
  stage.Start();
  loop.Step();
  stage.LoadGame("hall");
  EXPECT_TRUE(loop.RunUntil([] { return bool(rt::SceneObject::Find("/UI_Root/Container/HUDLayer/UI_Hud")); }));
  loop.Pass(1);
  const rt::Vector3 door = rt::SceneObject::Find("/House/Door")->GetComponent<rt::Collider>()->GetBounds().center;
  const rt::Vector2 place = rt::Camera::GetMain()->WorldToScreenPoint(door).XY();
  for (stage.ExitGame(); !stage.HasExited(); loop.Step()) {
    rt::InputFeed::TouchDown(0, place);
    loop.Step();
    rt::InputFeed::TouchUp(0);
  }
  loop.Pass(2);
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines());
}

// The one game is still being unloaded, and the other about to start.
TEST(SampleGamesTest, TheExitMayCutASwitchOfGamesShort) {
  using Kestrum::Nimbo::SubAppSys::SubAppSystem;
  rt::TestLoop loop;
  rt::LogCapture log;
  host::Stage stage({.games = GetBuiltGames(), .installed = {"hall", "pond"}, .cheats = true});
  stage.Start();
  loop.Step();
  for (int frames = 0; frames <= 48; frames += 6) {
    SCOPED_TRACE(frames);
    stage.LoadGame("hall");
    EXPECT_TRUE(loop.RunUntil([] { return bool(rt::SceneObject::Find("/UI_Root/Container/HUDLayer/UI_Hud")); }));
    loop.Pass(1);
    SubAppSystem::Launch("pond");
    for (int i = 0; i < frames; ++i) loop.Step();
    // Time does not wait for the unloading.
    for (stage.ExitGame(); !stage.HasExited(); loop.Step()) rt::detail::WaitForPost(0.001);
    EXPECT_EQ(rt::Module::All().size(), 1u);
    log.Clear();
    loop.Pass(2);
    EXPECT_EQ(log.Lines(rt::LogType::Error), Lines());
  }
}

// Reads a game's code slowly.
class SlowAgent : public App::Main::AppMainScriptEngineAgent {
  RT_LOCAL_OBJECT(SlowAgent, AppMainScriptEngineAgent)
  explicit SlowAgent(double seconds) : seconds(seconds) {}
  const double seconds;
  bool isReading = false;
  rt::Task<std::vector<uint8_t>> LoadDllBytes(std::string appId, std::string fileName) override {
    isReading = fileName == Kestrum::Nimbo::ScriptEngine::DomainManager::HOTFIX_FILENAME;
    const std::vector<uint8_t> code = co_await AppMainScriptEngineAgent::LoadDllBytes(appId, fileName);
    if (isReading) co_await rt::Delay(seconds, rt::Clock::Real);
    co_return code;
  }
};

// Code that came after the exit would stay for good, and break the game's next start.
TEST(SampleGamesTest, TheExitWaitsForCodeThatIsBeingRead) {
  using namespace Kestrum::Nimbo::ScriptEngine;
  rt::TestLoop loop;
  rt::LogCapture log;
  host::Stage stage({.games = GetBuiltGames(), .installed = {"hall"}, .cheats = true});
  stage.Start();
  loop.Step();
  auto measureExit = [&] {
    const double start = rt::Time::GetRealTime();
    stage.ExitGame();
    EXPECT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
    return rt::Time::GetRealTime() - start;
  };
  for (const double seconds : {2., 1e9}) {
    SCOPED_TRACE(seconds);
    stage.GetHost().ClearCalls();
    stage.LoadGame("hall");
    EXPECT_TRUE(loop.RunUntil([] { return bool(DomainManager::ScriptEngine); }));
    const auto agent = rt::New<SlowAgent>(seconds);
    DomainManager::StartEngine(rt::New<HybridScriptEngine>(agent));
    EXPECT_TRUE(loop.RunUntil([&] { return agent->isReading; }));
    log.Clear();
    EXPECT_LT(measureExit(), 6);
    for (int frame = 0; frame < 200; ++frame) loop.StepWithWorkers();
    EXPECT_EQ(rt::Module::All().size(), 1u);
    EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines());
    EXPECT_EQ(log.Lines(rt::LogType::Error), Lines());
  }
  stage.GetHost().ClearCalls();
  stage.LoadGame("hall");
  EXPECT_TRUE(loop.RunUntil([&] { return std::ranges::count(stage.GetHost().GetStatuses(), "2") > 0; }));
  EXPECT_LT(measureExit(), 3) << "it does not wait again for what never came";
}

void WaitFor(rt::TestLoop& loop, const std::string& game) {
  using namespace Kestrum::Nimbo::SubAppSys;
  EXPECT_TRUE(loop.RunUntil([&] {
    const auto& current = SubAppSystem::GetCurrentSubApp();
    return current && current->GetAppId() == game && current->GetState() == SubApp::StateValue::Running;
  })) << game;
  loop.Pass(2);
}

TEST(SampleGamesTest, LeavingAGameFromACustomFolderIsSilent) {
  using Kestrum::Nimbo::SubAppSys::SubAppSystem;
  rt::TestLoop loop;
  rt::LogCapture log;
  host::Stage stage({.games = GetBuiltGames(), .installed = {"hall", "pond"}});
  stage.Start();
  loop.Step();
  stage.LoadGame("hall");
  WaitFor(loop, "hall");
  SubAppSystem::LaunchCustom("pond", stage.GetInstalledGames() + "/pond");
  WaitFor(loop, "pond");
  SubAppSystem::Launch("hall");
  EXPECT_TRUE(loop.RunUntil([] { return rt::AudioListener::GetVolume() == 0; }));
  rt::AudioListener::SetVolume(0);
  WaitFor(loop, "hall");
  EXPECT_EQ(rt::AudioListener::GetVolume(), 0) << "the game has muted itself meanwhile";
  rt::AudioListener::SetVolume(1);
  EXPECT_GT(test::Listen(loop, 0.5).Peak(), 0.005f);
  stage.ExitGame();
  EXPECT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
  loop.Pass(2);
}

// The hall's content and code stay loaded meanwhile.
TEST(SampleGamesTest, AGameThatIsLaunchedBesideAnotherHasItsOwnSaves) {
  using namespace Kestrum::Nimbo::SubAppSys;
  using Hotfix::Core::AppCore;
  rt::TestLoop loop;
  rt::LogCapture log;
  host::Stage stage({.games = GetBuiltGames(), .installed = {"hall", "pond"}, .cheats = true});
  stage.Start();
  loop.Step();
  stage.LoadGame("hall");
  WaitFor(loop, "hall");
  AppCore::GetDataSave()->SetValue("friend", "bunny");
  for (int visit = 0; visit < 2; ++visit) {
    SubAppSystem::Launch("pond", nullptr, SubAppLaunchMode::Multiple);
    WaitFor(loop, "pond");
    EXPECT_FALSE(AppCore::GetDataSave()->Has("friend") || AppCore::GetIsCanceled());
    SubAppSystem::Launch("hall");
    WaitFor(loop, "hall");
    EXPECT_TRUE(AppCore::GetDataSave()->Has("friend"));
  }
  stage.ExitGame();
  EXPECT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
  loop.Pass(1);
  EXPECT_EQ(rt::Module::All().size(), 1u);
  EXPECT_TRUE(rt::Assets::GetCatalogs().empty() && Kestrum::Nimbo::AssetToolkit::CatalogKit::GetCatalogDic().empty());
  EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines());
}

// The pond is damaged, or not there. Whether the host or the hall has opened it, the child finds itself at home.
TEST(SampleGamesTest, AGameThatFailsLeadsBackToTheMainWorld) {
  rt::TestLoop loop;
  host::Stage stage({.games = GetBuiltGames(), .installed = {"hall", "pond"}});
  const std::string code = rt::Path::Combine(stage.GetStorage(), "games/pond/hotfix.dll.bytes");
  auto count = [&](const char* status) { return std::ranges::count(stage.GetHost().GetStatuses(), status); };
  auto isHome = [&] { return count("2") == 1 && rt::SceneObject::Find("/Friends/Bunny"); };
  stage.Start();
  loop.Step();
  rt::File::WriteAllText(code, "no code");
  for (bool isThere : {true, false}) {
    if (!isThere) rt::Directory::Delete(rt::Path::GetDirectoryName(code));
    stage.GetHost().ClearCalls();
    stage.LoadGame("pond");
    EXPECT_TRUE(loop.RunUntil(isHome));
    EXPECT_EQ(count("404"), 1);
    if (isThere) {
      loop.Pass(2);
      stage.GetHost().ClearCalls();
      Kestrum::Nimbo::SubAppSys::SubAppSystem::Launch("pond");
      EXPECT_TRUE(loop.RunUntil([&] { return count("404") == 1; }));
      EXPECT_TRUE(loop.RunUntil(isHome));
    }
    loop.Pass(2);
    stage.ExitGame();
    EXPECT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
    loop.Pass(2);
  }
}

}  // namespace
