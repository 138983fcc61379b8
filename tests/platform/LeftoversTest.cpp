#include "app-3d/ingame-ad/ImmersiveAdManager.h"
#include "engine/audio/AudioListener.h"
#include "engine/device/Application.h"
#include "engine/device/Input.h"
#include "engine/fonts/TextSettings.h"
#include "engine/graphics/ShaderValues.h"
#include "engine/graphics/TextureTools.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Physics2D.h"
#include "engine/render/RenderContext.h"
#include "engine/render/SortingLayers.h"
#include "engine/scene/Layers.h"
#include "engine/tasks/Time.h"
#include "engine/tween/Tweens.h"
#include "foundation/core3d/Core3DUtils.h"
#include "foundation/plainkit/LoggerMan.h"
#include "games-2d/framework/localization/LocalizationHelper.h"
#include "games-2d/network/HostData.h"
#include "games-2d/screens/Interstitial.h"
#include "games-2d/sub-app-layer/download/SubAppDownloadManager.h"
#include "rendering/performance-control/PerformanceController.h"
#include "scene-tools/simple-animation/SimpleAnimationDatabase.h"
#include "scripting/quilox/lib/motions/Easing.h"
#include "services-2d/app-data/Info.h"
#include "services/analytics/Analytics.h"
#include "services/zqv/aud/Aud.h"
#include "services/zqv/cheat/Cheat.h"
#include "services/zqv/dl/DL.h"
#include "services/zqv/log/Log.h"
#include "services/zqv/save/Save.h"
#include "services/zqv/sys/Sys.h"
#include "sub-apps/frwk/events/SceneObjectExtensions.h"
#include "sub-apps/frwk/world/SWorld.h"
#include "sub-apps/sub-app-system/super-download/SubAppSuperDownloadMan.h"
#include "tests/platform/RunningApp.h"

namespace test {
namespace {

using Animations = Kestrum::Nimbo::SimpleAnim::SimpleAnimationDatabase;
using Kestrum::Nimbo::SubAppSys::SuperDownload::ISubAppSuperDownloadProvider;
using Kestrum::Nimbo::SubAppSys::SuperDownload::SubAppSuperDownloadMan;
using Performance = Kestrum::Nimbo::PerformanceControl::PerformanceController;
using IAudioChannel = ZQV::Aud::IAudioChannel;
using IRegionProvider = ZQV::Save::IRegionProvider;

// One of the things that games can change.
struct Setting {
  const char* name;
  std::function<void()> change;
  // Notes how it is, and gives what tells whether it is so again.
  std::function<std::function<bool()>()> note;
};
template <class Get, class Set, class T>
Setting Make(const char* name, Get get, Set set, T other) {
  using Value = std::decay_t<decltype(get())>;
  return {name, [=] { set(Value(other)); }, [=] { return [get, noted = Value(get())] { return noted == get(); }; }};
}
#define PROPERTY(Class, Name, other) Make(#Class "::" #Name, &Class::Get##Name, &Class::Set##Name, other)
#define VARIABLE(variable, other) \
  Make(                           \
      #variable, [] { return variable; }, [](const auto& value) { variable = value; }, other)

// The services of the app that games set.
template <class T>
rt::Ref<T> Find();
template <>
rt::Ref<ZQV::Aud::IAudioChannel> Find() {
  return ZQV::Aud::GetChannel("toybox.sound");
}
template <>
rt::Ref<ZQV::Save::IRegionProvider> Find() {
  return ZQV::Save::GetProvider();
}
template <>
rt::Ref<ISubAppSuperDownloadProvider> Find() {
  return SubAppSuperDownloadMan::GetCurrent();
}
#define MEMBER(Class, Name, other)                                  \
  Make(                                                             \
      #Class "::" #Name, [] { return Find<Class>()->Get##Name(); }, \
      [](const auto& value) { Find<Class>()->Set##Name(value); }, other)

const rt::PropertyId kWind("_Wind"), kRain("RAIN");

const std::vector<Setting> kSettings = {
    PROPERTY(rt::AudioListener, Volume, 0.5f),
    PROPERTY(rt::Time, TimeScale, 0.5f),
    PROPERTY(rt::Time, PhysicsStep, 0.1f),
    PROPERTY(rt::Time, MaximumDeltaTime, 1.0f),
    PROPERTY(rt::Time, TargetFrameRate, 12),
    PROPERTY(rt::Physics, Gravity, rt::Vector3(1, 2, 3)),
    PROPERTY(rt::Physics2D, Gravity, rt::Vector2(1, 2)),
    PROPERTY(rt::SortingLayers, Names, (std::vector<std::string>{"mine"})),
    Make("Time::CaptureFrameRate", &rt::Time::GetCaptureFrameRate, &rt::Time::SetCaptureFrameRate, 50),
    Make("Input::CursorLocked", &rt::Input::IsCursorLocked, &rt::Input::SetCursorLocked, true),
    Make("Input::MultiTouch", &rt::Input::IsMultiTouchEnabled, &rt::Input::SetMultiTouchEnabled, false),
    Make(
        "a pair of layers", [] { return rt::Physics::GetLayerPairs().Get(3, 4); },
        [](bool on) { rt::Physics::GetLayerPairs().Set(3, 4, on); }, false),
    Make(
        "a pair of layers in 2D", [] { return rt::Physics2D::GetLayerPairs().Get(3, 4); },
        [](bool on) { rt::Physics2D::GetLayerPairs().Set(3, 4, on); }, false),
    Make(
        "a layer", [] { return rt::Layers::GetName(20); },
        [](const std::string& name) { rt::Layers::SetName(20, name); }, "toys"),
    Make(
        "a shader value", [] { return rt::ShaderGlobals::GetValues().Find(kWind) != nullptr; },
        [](bool) { rt::ShaderGlobals::GetValues().Set(kWind, 3.0f); }, true),
    Make(
        "a shader keyword", [] { return rt::ShaderGlobals::GetKeywords().Contains(kRain); },
        [](bool) { rt::ShaderGlobals::GetKeywords().Enable(kRain); }, true),
    Make(
        "stack traces", [] { return rt::GetStackTraceMode(rt::LogType::Error); },
        [](auto mode) { rt::SetStackTraceMode(rt::LogType::Error, mode); }, rt::StackTraceMode::None),
    VARIABLE(rt::Application::Get().qualityLevel, 0),
    VARIABLE(rt::Screen::Get().sleepTimeout, 7),
    VARIABLE(rt::Screen::Get().orientation, rt::ScreenOrientation::Portrait),
    VARIABLE(rt::RenderSettings::Get().ambientLight, rt::Color(1, 0, 0)),
    VARIABLE(rt::RenderSettings::Get().fogDensity, 0.7f),
    VARIABLE(rt::TextSettings::Get().isThai, true),
    VARIABLE(rt::TextSettings::Get().isRightAlignedForArabic, true),
    VARIABLE(rt::TextureSettings::Get().masterTextureLimit, 2),
    VARIABLE(rt::Tweens::GetSettings().defaultEase, rt::Ease::InBounce),
    VARIABLE(rt::Tweens::GetSettings().isSafe, false),
    PROPERTY(Plainkit::LoggerMan, GlobalEnabled, false),
    VARIABLE(Plainkit::LogFactory::defaultLogLevel, Plainkit::LogLevel::Error),
    VARIABLE(ZQV::Log::GlobalEnabled, false),
    VARIABLE(ZQV::DL::defaultRequestTimeout, 99.0f),
    VARIABLE(ZQV::DL::defaultThreadCount, 9),
    VARIABLE(ZQV::DL::downloadBufferSize, 9999),
    PROPERTY(ZQV::Scene, DefaultMinLoadingSceneStayTime, 0.1f),
    Make(
        "the usual loading screen", [] { return bool(ZQV::Scene::GetDefaultSwitchSceneAnimation()); },
        [](bool) { ZQV::Scene::SetDefaultSwitchSceneAnimation(nullptr); }, false),
    VARIABLE(Kestrum::Zaziv::Core3D::Core3DUtils::CanQuitGame, false),
    VARIABLE(Kestrum::Nimbo::Product::Analytics::DisableAnalyticsV1, true),
    Make("adverts in games", &Kestrum::Engine::IngameAd::ImmersiveAdManager::IsCanShowAd,
         &Kestrum::Engine::IngameAd::ImmersiveAdManager::SetIsCanShowAd, true),
    Make(
        "the scripts' usual ease", &Quillfox::Lib::Tween::GetDefault,
        [](const auto& ease) { Quillfox::Lib::Tween::SetDefault(ease); }, nullptr),
    PROPERTY(Quillfox::Lib::Tween, DefaultReversed, nullptr),
    Make(
        "an animation", [] { return bool(Animations::Find("hop", "mine")); },
        [](bool) { Animations::Load(R"([{"name":"hop"}])", "mine"); }, true),
    VARIABLE(Kestrum::App::Info::IsAllowExit, false),
    VARIABLE(Kestrum::Modules::Localization::LocalizationHelper::Code, "fr"),
    VARIABLE(Kestrum::Modules::Data::GamePersistHelper::platformSystemClass, "mine"),
    VARIABLE(Kestrum::Modules::SubAppSys::SubAppDownloadManager::IsPausedEnable, true),
    VARIABLE(Kestrum::Modules::Interstitial::SceneInfo::nextScenekey, "mine"),
};

// 2D games do not have these.
const std::vector<Setting> kServiceSettings = {
    MEMBER(IAudioChannel, Mute, true),
    MEMBER(IAudioChannel, Volume, 0.1f),
    MEMBER(IAudioChannel, DefaultPlayPolicy, ZQV::Aud::PlayPolicy::IgnoreFromAny),
    MEMBER(IAudioChannel, UsePercentVolume, true),
    MEMBER(IAudioChannel, PercentVolume, 0.1f),
    Make(
        "the music's mixer", [] { return ZQV::Aud::GetAudioManager()->GetMixerGroup("bgm")->GetGain(); },
        &ZQV::Aud::SetBgmVolume, 0),
    MEMBER(IRegionProvider, SavingPolicy, ZQV::Save::SavingPolicy::Manual),
    PROPERTY(ZQV::Save, EncryptionProvider, nullptr),
    Make(
        "the frames of a hot device",
        [] {
          Performance::GetInstance()->ConfigureStatus(Kestrum::Nimbo::PerformanceControl::ThrottlingStatusType::Throttling);
          return rt::Time::GetTargetFrameRate();
        },
        [](int fps) { Performance::GetInstance()->SetupFps(fps, fps, 60, 3); }, 15),
    MEMBER(ISubAppSuperDownloadProvider, ConcurrentDownloadNumber, 7),
    MEMBER(ISubAppSuperDownloadProvider, PriorityTag, "mine"),
    Make(
        "paused downloads", [] { return Find<ISubAppSuperDownloadProvider>()->IsPaused(); },
        [](bool paused) { Find<ISubAppSuperDownloadProvider>()->SetIsPaused(paused); }, true),
};

using Notes = std::vector<std::function<bool()>>;
Notes Note(const std::vector<Setting>& settings) {
  Notes notes;
  for (const Setting& setting : settings) notes.push_back(setting.note());
  return notes;
}
void ExpectAgain(const Notes& notes, const std::vector<Setting>& settings, const char* way) {
  for (size_t i = 0; i < notes.size(); ++i) EXPECT_TRUE(notes[i]()) << settings[i].name << " " << way;
}

class Leftovers : public RunningApp {
 protected:
  Leftovers() : RunningApp(Build::Logging, {"hall", "pond", "keeper", "pairs"}) {}
  // Leaves the running game by way of the host, and enters another.
  void Reenter(const std::string& game) {
    stage.ExitGame();
    ASSERT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
    loop.Pass(1.1);  // no second tap
    stage.GetHost().ClearCalls();
    stage.LoadGame(game);
    ASSERT_TRUE(loop.RunUntil([&] { return std::ranges::count(stage.GetHost().GetStatuses(), "2") > 0; })) << game;
    loop.Pass(1);
  }
};

TEST_F(Leftovers, AGameFindsTheSameSettingsWhateverTheOneBeforeHasChanged) {
  Enter("hall");
  const std::pair<const char*, std::function<void()>> ways[] = {
      {"from 3D to 3D", [&] { Launch("pond"); }},
      {"from 3D to 2D", [&] { Reenter("pairs"); }},
      {"from 2D to 3D", [&] { Reenter("hall"); }},
  };
  const Notes first = Note(kSettings);
  std::vector<Notes> clean;
  for (const auto& [way, goOn] : ways) {
    goOn();
    clean.push_back(Note(kSettings));
  }
  ExpectAgain(first, kSettings, "without any change");
  auto noted = clean.begin();
  for (const auto& [way, goOn] : ways) {
    for (const Setting& setting : kSettings) setting.change();
    goOn();
    ExpectAgain(*noted++, kSettings, way);
  }
  // The first 2D game makes it, and all later ones use it.
  rt::SceneObject::Find("Boot")->DestroyImmediate();
}

TEST_F(Leftovers, AGameFindsTheSameServices) {
  Enter("hall");
  const Notes first = Note(kServiceSettings);
  for (const char* game : {"pond", "hall"}) {
    Launch(game);
    ExpectAgain(first, kServiceSettings, game);
    for (const Setting& setting : kServiceSettings) setting.change();
  }
  Launch("pond");
  ExpectAgain(first, kServiceSettings, "at last");
}

// A game listens to the frames of an object. What the listener holds has ended with the scene's class.
TEST_F(Leftovers, NoFrameComesToASceneThatHasEnded) {
  Enter("hall");
  int late = 0;
  SceneObjectExtensions::HandleUpdateEvent(rt::SceneManager::FindComponent<rt::Camera>()->GetSceneObject(),
                                           [&late] { late += Ferrowick::SWorld::GetCurrentScene().IsNull(); });
  loop.Pass(0.2);
  Exit();
  EXPECT_EQ(late, 0);
}

// It hands over objects, functions and values of its own wherever it can. See games/keeper.
TEST_F(Leftovers, NothingHoldsAGameThatHasEnded) {
  Enter("hall");
  for (const char* saved : {"the keeper has 0 stars", "the keeper has 3 stars"}) {
    Launch("keeper");
    EXPECT_TRUE(log.Contains(saved));
    auto answer = ZQV::Cast::GetDefault()->QueryAsync("question", {});
    Launch("hall");
    EXPECT_FALSE(rt::Module::Find("keeper"));
    EXPECT_EQ(log.Lines(rt::LogType::Exception), Lines());
    ASSERT_TRUE(answer.IsCompleted());
    EXPECT_TRUE(rt::IsError<rt::OperationCanceledException>(answer.GetResult()->GetException()));
    EXPECT_EQ(std::ranges::count(log.Lines(), "a ghost goes"), 4);
    log.Clear();
  }
}

struct DebuggedLeftovers : RunningApp {
  DebuggedLeftovers() : RunningApp(Build::Debug, {"hall", "keeper"}) {}
};

TEST_F(DebuggedLeftovers, TheDebugPanelForgetsAGameThatHasEnded) {
  Enter("hall");
  ZQV::Cheat::AddCheat(ZQV::Cheat::Entry::Button("ours", [] {}));
  Launch("keeper");
  EXPECT_TRUE(ZQV::Cheat::Invoke(ZQV::Cheat::DEFAULT_GROUP_NAME, "mine"));
  Launch("hall");
  EXPECT_FALSE(ZQV::Cheat::Invoke(ZQV::Cheat::DEFAULT_GROUP_NAME, "mine"));
  EXPECT_TRUE(ZQV::Cheat::Invoke(ZQV::Cheat::DEFAULT_GROUP_NAME, "ours"));
}

}  // namespace
}  // namespace test
