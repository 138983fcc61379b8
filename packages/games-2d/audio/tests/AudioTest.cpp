#include "engine/assets/Assets.h"
#include "engine/audio/tests/Ear.h"
#include "engine/device/Preferences.h"
#include "engine/files/Directory.h"
#include "engine/files/File.h"
#include "engine/lua/LuaEnvironment.h"
#include "engine/scene/SceneManager.h"
#include "engine/tasks/Time.h"
#include "foundation/union/DidavUrezi.h"
#include "games-2d/audio/AudioManager.h"
#include "games-2d/framework/Global.h"
#include "games-2d/lua/LuaManager.h"
#include "games-2d/sub-app-layer/AudioNeighbour.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/assets/AssertLoader.h"
#include "services-2d/assets/CatalogKit.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"

namespace Kestrum::Modules::Audio {
namespace {

using App::Info;
using Framework::App::Global;

class AudioManagerTest : public testing::Test {
 protected:
  AudioManagerTest() {
    rt::HostApp::Set(host);
    Zaziv::DidavUrezi::SetAppConfig(rt::New<Zaziv::AppConfig>());
    App::SubAppManageUtil::CheckInit();
    Addressable::CatalogKit::Initialize();
    Addressable::AssertLoader::GetInstance();
    Info::Lang = "fr";
    const auto object = rt::New<rt::SceneObject>("Audio");
    object->SetActive(false);
    manager = object->AddComponent<AudioManager>();
    manager->_masterAudioMixer = rt::New<rt::AudioMixer>();
    manager->_masterAudioMixer->groups = {{"Master"},
                                          {"Master/music", "MusicVolume"},
                                          {"Master/sounds", "SoundVolume"},
                                          {"Master/voices", "VoiceVolume"}};
    object->SetActive(true);
  }
  ~AudioManagerTest() override {
    rt::SceneManager::Reset();
    rt::Assets::TearDown();
    rt::HostApp::Set(nullptr);
  }
  // "hello" at 400 Hz in French and at 600 Hz, twice as long, in German, "drop" at 800 Hz.
  void LoadClips() {
    auto write = [&](const std::string& file, double hertz, double seconds = 0.2) {
      const auto bytes = rt::EncodeWav(test::Tone(hertz, seconds));
      app.Write("content/" + file, std::string(bytes.begin(), bytes.end()));
    };
    write("res#lang_fr/hello.wav", 400);
    write("res#lang_de/hello.wav", 600, 0.4);
    write("drop.wav", 800);
    ASSERT_TRUE(PackModule("farm", app / "content", app / "data/farm"));
    loop.Run(Addressable::CatalogKit::LoadCatalogAsync(app / "data/farm/catalog_ab.json", "farm"));
  }
  rt::Ref<rt::AudioClip> Tone(double hertz, double seconds) {
    const auto clip = rt::New<rt::AudioClip>(test::Tone(hertz, seconds));
    clip->SetName("tone");
    return clip;
  }
  int CountIdle() const {
    int idle = 0;
    for (int i = 0; i < manager->GetTransform()->GetChildCount(); ++i)
      idle += manager->GetTransform()->GetChild(i)->GetName() == "SleepObject";
    return idle;
  }

  test::TempAppFolders app;
  rt::TestLoop loop;
  rt::LogCapture log;
  const rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
  rt::Ref<AudioManager> manager;
};

TEST_F(AudioManagerTest, ALocalisedVoicePlaysThreePassesAndCallsBack) {
  LoadClips();
  int ends = 0;
  const auto voice = manager->PlayVoice("hello.wav", 3);
  ASSERT_TRUE(voice);
  EXPECT_EQ(voice->GetName(), "2D_Voice_" + voice->audioClip->GetName());
  EXPECT_FLOAT_EQ(voice->GetDuration(), 0.2f);
  voice->SetFinishCallback([&] { ++ends; });
  EXPECT_GT(test::Listen(loop, 0.1).At(400), 0.5);
  test::Listen(loop, 0.45);
  EXPECT_EQ(ends, 0);
  EXPECT_TRUE(voice->audioSource->IsPlaying());
  test::Listen(loop, 0.15);
  EXPECT_EQ(ends, 1);
  EXPECT_EQ(voice->audioState, AudioState::Idle);
  EXPECT_EQ(CountIdle(), 10);
  EXPECT_LT(test::Listen(loop, 0.1).Peak(), 0.01f);

  Info::Lang = "de";
  manager->PlayVoice("hello.wav", 1, -1, -1, 0, 0, Addressable::LoadType::Follow, true);
  EXPECT_GT(test::Listen(loop, 0.1).At(600), 0.5) << "by the address of its language";
  EXPECT_FALSE(manager->PlayVoice("nobody"));
  EXPECT_TRUE(log.Contains("Could not find the audio name nobody_de"));
  EXPECT_TRUE(log.Contains("播放音频资源失败, 找不到key值:nobody"));
  manager->defaultClip = nullptr;
  for (auto [lang, length] : {std::pair("fr", 0.2f), {"de", 0.4f}})
    EXPECT_FLOAT_EQ(manager->GetAudioDuration("hello.wav", true, lang, false), length);
}

TEST_F(AudioManagerTest, APooledPlayerBeginsAfresh) {
  // The pool has this one player, which each sound gets in turn.
  std::vector<rt::Ref<AudioPlay>> others;
  for (int i = 0; i < 9; ++i) others.push_back(manager->PlaySound(Tone(200, 10), -1));
  int ends = 0;
  const auto first = manager->PlaySound(Tone(400, 0.3));
  first->SetFinishCallback([&] { ++ends; });
  test::Listen(loop, 0.35);
  EXPECT_EQ(ends, 1);
  // What is asked of it when its sound is over does not reach the next one.
  first->SetOnlyCallback([&] { ends += 10; });
  first->VolumeFadeOut(0.1f);
  const auto second = manager->PlaySound(Tone(400, 0.3));
  ASSERT_EQ(second, first);
  second->SetFinishCallback([&] { ++ends; });
  test::Listen(loop, 0.25);
  EXPECT_EQ(ends, 1) << "the position that the first had reached does not end it";
  EXPECT_EQ(second->audioSource->volume, 1);
  test::Listen(loop, 0.1);
  EXPECT_EQ(ends, 2);

  // A sound shorter than a frame ends too, and its callback may take the player at once.
  rt::Ref<AudioPlay> next;
  manager->PlaySound(Tone(400, 0.005))->SetFinishCallback([&] {
    first->Stop();
    next = manager->PlaySound(Tone(800, 1));
  });
  test::Listen(loop, 0.1);
  ASSERT_EQ(next, first);
  EXPECT_TRUE(next->audioSource->IsPlaying());
  manager->PlaySound(Tone(100, 1));
  EXPECT_EQ(manager->GetTransform()->GetChildCount(), 11) << "the pool grows when it is empty";

  // A callback may also go on with the player itself, until that is stopped.
  next->Stop();
  const auto singer = manager->PlaySound(Tone(400, 0.1), 2);
  std::function<void()> sing = [&, song = singer->audioClip] {
    singer->SetFinishCallback(sing, true);
    singer->Play(song, 2, 1, 1);
  };
  singer->SetFinishCallback(sing, true);
  test::Listen(loop, 0.3);
  EXPECT_EQ(singer->audioState, AudioState::IsPlaying);
  EXPECT_TRUE(singer->audioSource->IsPlaying());
  manager->StopAllAudios();
  EXPECT_EQ(CountIdle(), 11);
}

TEST_F(AudioManagerTest, PlayersPauseFadeAndCallBackInBetween) {
  LoadClips();
  const auto only = manager->PlaySoundOnly("drop.wav");
  ASSERT_TRUE(only);
  EXPECT_FALSE(manager->PlaySoundOnly("drop.wav"));
  only->Stop();
  const auto again = manager->PlaySoundOnly("drop.wav");
  EXPECT_TRUE(again);
  again->SetFinishCallback([&] { EXPECT_TRUE(manager->PlaySoundOnly("drop.wav")); });
  test::Listen(loop, 0.25);
  EXPECT_FALSE(manager->PlaySoundOnly("drop.wav")) << "the end of the one before does not count for this one";
  manager->StopAllSounds();

  const auto music = manager->PlayMusic(Tone(400, 1));
  EXPECT_EQ(manager->GetMusic(), music);
  std::string heard;
  const auto twice = manager->PlaySound(Tone(800, 0.4), 2, 0);
  twice->SetTimeCallback(0.15f, [&] { heard += "time "; });
  test::Listen(loop, 0.2);
  music->SetTempoCallback(120, 1, [&] { heard += "beat "; });  // every half second
  test::Listen(loop, 0.25);
  EXPECT_EQ(heard, "time ");
  test::Listen(loop, 0.25);
  EXPECT_EQ(heard, "time beat time ");
  manager->SetMusicVolume(0.5f);
  EXPECT_NEAR(test::ListenSettled(loop).At(400), 0.5, 0.05);
  EXPECT_FLOAT_EQ(rt::Preferences::GetFloat("MusicVolume"), 0.5f);
  manager->ResetAudioSettings();
  EXPECT_NEAR(test::ListenSettled(loop).At(400), 0.5, 0.05) << "it goes on";
  music->VolumeFadeOut(0.1f);
  test::Listen(loop, 0.15);
  EXPECT_LT(test::Listen(loop, 0.05).Peak(), 0.01f);
  EXPECT_TRUE(music->audioSource->IsPlaying());
  manager->PauseAllAudios();
  EXPECT_EQ(music->audioState, AudioState::IsPlaying);
  manager->PauseAllAudios(true);
  EXPECT_EQ(music->audioState, AudioState::Pause);
  manager->ResumeAllAudios(true);
  EXPECT_TRUE(music->audioSource->IsPlaying());
  EXPECT_TRUE(manager->PlayMusic(Tone(600, 1)));
  EXPECT_EQ(music->audioState, AudioState::Idle);
  EXPECT_FALSE(manager->PlayMusic("nothing"));
  EXPECT_TRUE(manager->GetMusic()->audioSource->IsPlaying());
}

TEST_F(AudioManagerTest, AFigureDancesToMusicWithoutEnd) {
  const auto music = manager->PlayMusic(Tone(400, 1));
  int steps = 0, jumps = 0;
  std::function<void()> step = [&] {
    ++steps;
    music->SetTempoCallback(240, 1, step);  // four in a second
  };
  music->SetTempoCallback(240, 1, step);
  music->SetTimeCallback(0.55f, [&] { ++jumps; });
  test::Listen(loop, 2.9);
  EXPECT_EQ(steps, 12);
  EXPECT_EQ(jumps, 3);
  music->Pause();
  test::Listen(loop, 0.5);
  EXPECT_EQ(steps, 12);
}

TEST_F(AudioManagerTest, WhatIsMutedStaysMuteInItsGame) {
  const auto music = manager->PlayMusic(Tone(400, 1));
  manager->SetMusicVolume(0.25f);
  music->VolumeFadeOut(0.05f);
  test::Listen(loop, 0.1);
  music->VolumeFadeIn(0.05f);
  test::Listen(loop, 0.1);
  EXPECT_EQ(music->audioSource->volume, 0.25f);
  music->VolumeFadeTo(0.1f, 1);
  manager->SetMusicVolume(0);
  test::Listen(loop, 0.2);
  EXPECT_EQ(music->audioSource->volume, 0);

  Info::LoadGameData = rt::New<App::LoadGameData>();
  auto launch = [&](const char* game) {
    Info::LoadGameData->ident = game;
    SubAppSys::AudioNeighbour::Get().readSettings();
    return manager->MusicVolume;
  };
  EXPECT_EQ(launch("farm"), 0) << "what an older version has kept for all games";
  manager->SetMusicVolume(0.5f);
  EXPECT_EQ(launch("pairs"), 0);
  EXPECT_EQ(launch("farm"), 0.5f);
  Info::LoadGameData = nullptr;
}

TEST_F(AudioManagerTest, ThereIsOneMusicAtMost) {
  const auto music = manager->PlayMusic(Tone(400, 1));
  music->Stop();
  EXPECT_FALSE(manager->GetMusic());
  // Sounds take all players, also that of the music.
  std::vector<rt::Ref<AudioPlay>> sounds;
  for (int i = 0; i < 10; ++i) sounds.push_back(manager->PlaySound(Tone(400, 1)));
  manager->PlayMusic(Tone(600, 1));
  for (const auto& sound : sounds) EXPECT_EQ(sound->audioState, AudioState::IsPlaying);
  manager->StopAllSounds();

  // Its end begins another, while a third is asked for.
  manager->GetMusic()->SetOnlyCallback([&] { manager->PlayMusic(Tone(800, 1)); });
  const auto third = manager->PlayMusic(Tone(1200, 1));
  EXPECT_EQ(manager->GetMusic(), third);
  EXPECT_LT(test::ListenSettled(loop).At(800), 0.01);

  // Going back within a sound does not end it.
  const auto sound = manager->PlaySound(Tone(400, 0.5));
  test::Listen(loop, 0.3);
  sound->SetTime(0.1f);
  test::Listen(loop, 0.3);
  EXPECT_EQ(sound->audioState, AudioState::IsPlaying);
  sound->SetTempoCallback(0, 0, [&] { sounds.clear(); });
  test::Listen(loop, 0.08);
  EXPECT_FALSE(sounds.empty());
}

TEST_F(AudioManagerTest, APauseIsNoEnd) {
  const auto sound = manager->PlaySound(Tone(400, 0.3));
  test::Listen(loop, 0.1);
  sound->audioSource->Pause();
  test::Listen(loop, 0.1);
  sound->audioSource->UnPause();
  EXPECT_EQ(sound->audioState, AudioState::IsPlaying);
  sound->Pause();
  sound->SetLoop(1);
  test::Listen(loop, 0.1);
  EXPECT_EQ(sound->audioState, AudioState::Pause);
  sound->SetLoop(-1);
  sound->Resume();
  test::Listen(loop, 0.7);
  EXPECT_TRUE(sound->audioSource->IsPlaying()) << "without end";
  sound->SetLoop(1);
  test::Listen(loop, 0.4);
  EXPECT_EQ(sound->audioState, AudioState::Idle);
}

// Sounds go on while the game has stopped the time.
TEST_F(AudioManagerTest, APausedGameHearsTheEndOfItsSounds) {
  rt::Time::SetTimeScale(0);
  int ends = 0;
  manager->PlaySound(Tone(400, 0.2))->SetFinishCallback([&] { ++ends; });
  const auto music = manager->PlayMusic(Tone(800, 1));
  music->VolumeFadeOut(0.1f);
  music->SetTempoCallback(600, 1, [&] { ++ends; });
  test::Listen(loop, 0.3);
  EXPECT_EQ(ends, 2);
  EXPECT_LT(test::Listen(loop, 0.05).Peak(), 0.01f);
}

TEST_F(AudioManagerTest, FollowsTheHostsVolumes) {
  const char* kParameters[] = {"MusicVolume", "SoundVolume", "VoiceVolume"};
  auto levels = [&] {
    std::string text;
    for (const char* name : kParameters) text += fmt::format("{:.2f} ", manager->GetAudioMixerValue(name));
    return text;
  };
  manager->SetGameSoundSetting(1.5f, -0.2f);
  EXPECT_EQ(levels(), "-80.00 0.00 0.00 ");
  EXPECT_EQ(Global::AudioConfig.bgVolume, -0.2f);
  ASSERT_FALSE(host->GetCalls().empty());
  EXPECT_TRUE(host->GetCalls().back().route.ends_with("business/setGameSoundSetting"));
  EXPECT_EQ(host->GetCalls().back().arguments, R"({"bgVolume":0.0,"soundEffectVolume":1.0})");

  std::string heard;
  manager->OnGameSoundSettingCallback = [&](float music, float effects) {
    heard += fmt::format("{} {},", music, effects);
  };
  using EventListener::CustomEventListener;
  auto tell = [](const char* message) {
    CustomEventListener::DispatchEvent("CommonAction", "GameSoundSetting", message);
  };
  manager->GameSoundSettingListener();
  tell(R"({"actionType":"CommonAction","action":"GameSoundSetting",
           "params":"{\"bgVolume\":0.5,\"soundEffectVolume\":0.0001}"})");
  EXPECT_EQ(heard, "0.5 0.0001,");
  EXPECT_EQ(levels(), "-6.02 -80.00 -80.00 ");
  for (const char* bad : {"", "[]", "{}", R"({"params":"loud"})", R"({"params":null})", "no json"}) tell(bad);
  EXPECT_EQ(heard, "0.5 0.0001,");

  EXPECT_EQ(manager->GetAudioMixerGroup(AudioType::Voice)->GetAudioMixer(), manager->_masterAudioMixer);
  EXPECT_FALSE(manager->GetAudioMixerGroupByNumber(3));
  EXPECT_FALSE(manager->GetAudioMixerGroupByNumber(INT32_MAX) || manager->GetAudioMixerGroupByNumber(INT32_MIN));
}

TEST_F(AudioManagerTest, ServesScriptsAndTheDownloadTips) {
  LoadClips();
  const auto lua = rt::New<rt::LuaEnvironment>();
  lua->DoString(R"(
    local audio = Kestrum.Modules.Audio.AudioManager.Instance
    ends = 0
    local player = audio:PlaySoundByNum('drop.wav', 1, -1, -1, 0, 0, 0)
    player:SetFinishCallback(function() ends = ends + 1 end, true)
    player:Stop()
    audio:PlaySoundByNum(audio:GetAudioClipByNum('drop.wav', false, '', 0, false), 1, 0.5, -1, 0, 0, 0)
      :SetFinishCallback(function() ends = ends + 1 error('slipped') end))",
                "test");
  test::Listen(loop, 0.3);
  EXPECT_EQ(lua->DoString("return ends", "test").at(0).ToString(), "2");
  EXPECT_TRUE(log.Contains("slipped"));
  EXPECT_EQ(CountIdle(), 10) << "the script's error does not keep the player";

  const auto& neighbour = SubAppSys::AudioNeighbour::Get();
  int ends = 0;
  const auto player = neighbour.play("drop.wav", [&] { ++ends; });
  neighbour.stop(player);
  EXPECT_EQ(ends, 1);
  EXPECT_FALSE(neighbour.play("nothing", {}));

  // Each sound starts the next when it ends.
  std::function<void()> again = [&] { manager->PlaySound(Tone(400, 1))->SetFinishCallback([&] { again(); }, true); };
  again();
  manager->StopAllSounds();
  EXPECT_EQ(CountIdle(), 10);

  again = [&] { manager->PlaySound(Tone(400, 1))->SetOnlyCallback([&] { again(); }); };
  again();
  manager->StopAllSounds();
  EXPECT_EQ(CountIdle(), 10);

  using EventListener::CustomEventListener;
  CustomEventListener::ClearAllEventHandlers(true);
  Framework::Luas::LuaManager::GetNeighbours().listenToHost();
  EXPECT_TRUE(CustomEventListener::HasEventListener("CommonAction", "GameSoundSetting")) << "after a boot of scripts";

  // A callback destroys the manager.
  manager->PlaySound(Tone(400, 0.1))->SetFinishCallback([] { AudioManager::ClearEverything(); });
  test::Listen(loop, 0.2);
  EXPECT_FALSE(manager);
  EXPECT_FALSE(AudioManager::Instance);
  EXPECT_FALSE(neighbour.play("drop.wav", {}));
}

}  // namespace
}  // namespace Kestrum::Modules::Audio
