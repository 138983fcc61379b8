#include "engine/animation/Animator.h"
#include "engine/assets/Assets.h"
#include "engine/assets/Resources.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/tests/Ear.h"
#include "engine/core/text/Text.h"
#include "engine/files/File.h"
#include "engine/lua/LuaEnvironment.h"
#include "engine/render/Camera.h"
#include "engine/render/SpriteRenderer.h"
#include "engine/scene/content/Copy.h"
#include "engine/tween/Tweens.h"
#include "engine/ui/Graphic.h"
#include "engine/ui/Text.h"
#include "engine/ui/tests/UIFixture.h"
#include "foundation/union/DidavUrezi.h"
#include "games-2d/boot/SubManager.h"
#include "games-2d/framework/tests/Named.h"
#include "games-2d/screens/Interstitial.h"
#include "games-2d/screens/SafeArea.h"
#include "games-2d/screens/TopTips.h"
#include "games-2d/sub-app-layer/SubAppInfo.h"
#include "games-2d/sub-app-layer/download/SubAppDownloadManager.h"
#include "services-2d/app-data/Info.h"
#include "services-2d/app-data/SubAppManageUtil.h"
#include "services-2d/assets/AssertLoader.h"
#include "services-2d/assets/CatalogKit.h"
#include "services-2d/prefs/Preferences.h"
#include "stand-ins/ScriptedHost.h"
#include "tests/support/Games.h"
#include "tests/support/KeepPicture.h"
#include "tests/support/TempAppFolders.h"

namespace Kestrum::Modules {
namespace {

using App::Info;
using EventListener::CustomEventListener;
using SubAppSys::SubAppInfo;

class ScreensTest : public rt::UIFixture {
 protected:
  ScreensTest() {
    canvas = nullptr;
    rt::SceneManager::Reset();
    rt::Resources::Load<rt::SceneObject>("PersistentManagers");  // opens them, with their scenes
    rt::HostApp::Set(host);
    Zaziv::DidavUrezi::SetAppConfig(rt::New<Zaziv::AppConfig>());
    App::SubAppManageUtil::CheckInit();
    Addressable::CatalogKit::Initialize();
    Addressable::AssertLoader::GetInstance();
    SetScreen(534, 300);
  }
  ~ScreensTest() override {
    rt::SceneManager::Reset();
    rt::Assets::TearDown();
    rt::HostApp::Set(nullptr);
  }
  static void SetScreen(int width, int height) {
    rt::Screen::Get().SetResolution(width, height);
    Info::SetScreenSize({float(width), float(height)});
  }
  // The game's own scene "Day".
  void LoadGame() {
    app.Write("content/Day.scene", "object Sun\n");
    app.Write("content/Curtain.template",
              "object Curtain\n  Kestrum.Modules.MeshSprite\n    width: 20\n    height: 10\n");
    ASSERT_TRUE(PackModule("farm", app / "content", app / "data/farm"));
    loop.Run(Addressable::CatalogKit::LoadCatalogAsync(app / "data/farm/catalog_ab.json", "farm"));
  }
  static bool IsIn(const char* scene) { return rt::SceneManager::GetActiveScene()->GetName() == scene; }
  std::string TakeCalls() {
    std::string calls;
    for (const auto& call : host->GetCalls()) calls += call.route.substr(call.route.rfind('/') + 1) + " ";
    host->ClearCalls();
    return calls;
  }

  test::TempAppFolders app;
  const rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
};

// ---- The opening and the reward

struct ScienceTest : ScreensTest {
  std::string GetStatuses() const { return rt::Join(" ", host->GetStatuses()); }
  const rt::Ref<App::SubManager> game = App::SubManager::GetInstance();
};

TEST_F(ScienceTest, TheOpeningLeadsToTheEntryScene) {
  LoadGame();
  SubAppInfo::EntryScene = "Day.scene";
  game->title = "On the farm";
  App::SubManager::titleAudioPath = app / "title.wav";
  const auto sound = rt::EncodeWav(test::Tone(400, 1));
  app.Write("title.wav", std::string(sound.begin(), sound.end()));
  rt::SceneManager::LoadScene("ScienceOpen");
  loop.Step();
  EXPECT_EQ(GetStatuses(), "1");
  const auto layer = test::Find("Kestrum.Modules.Science.OpenLayer");
  const auto croakle = test::Read<rt::Ref<rt::Animator>>(layer, "animatorCroakle");
  EXPECT_EQ(test::Read<rt::Ref<rt::Text>>(layer, "textTitle")->GetText(), "On\u00A0the\u00A0farm");
  EXPECT_FALSE(croakle->GetEnabled());
  for (const char* part : {"rendererTitle", "transTip"})
    EXPECT_FALSE(test::Read<rt::Ref<rt::Component>>(layer, part)->GetSceneObject()->GetActiveSelf());
  game->StartGame("");
  loop.Pass(1);
  EXPECT_TRUE(croakle->GetEnabled() && test::Read<rt::Ref<rt::SceneObject>>(layer, "objTitilEff")->GetActiveSelf());
  const auto voice = test::Read<rt::Ref<rt::AudioSource>>(layer, "audioSource");
  ASSERT_TRUE(loop.RunUntil([&] { return voice->IsPlaying(); }));
  test::KeepPicture(DrawFrame(), "science-open");
  loop.Pass(0.5);
  EXPECT_TRUE(IsIn("ScienceOpen"));
  ASSERT_TRUE(loop.RunUntil([] { return IsIn("Day"); }));
}

TEST_F(ScienceTest, ALongTitleIsBrokenBetweenItsWords) {
  game->title = "The little red fox and its many friends go to the farm";
  rt::SceneManager::LoadScene("ScienceOpen");
  loop.Step();
  game->StartGame("");
  loop.Pass(1);
  const auto layer = test::Find("Kestrum.Modules.Science.OpenLayer");
  EXPECT_EQ(test::Read<rt::Ref<rt::Text>>(layer, "textTitle")->GetText(), game->title);
}

TEST_F(ScienceTest, TheOpeningShowsAPictureAndGoesOnWithoutASound) {
  LoadGame();
  SubAppInfo::EntryScene = "nowhere";
  app.Write("title.png", "no picture");
  game->titleImagePath = app / "title.png";
  rt::SceneManager::LoadScene("ScienceOpen");
  auto getTitle = [] {
    return test::Read<rt::Ref<rt::SpriteRenderer>>(test::Find("Kestrum.Modules.Science.OpenLayer"), "rendererTitle");
  };
  EXPECT_FALSE(getTitle()->sprite);
  rt::WritePng({40, 20, std::vector<rt::Color32>(800, {255, 0, 0, 255})}, app / "title.png");
  rt::SceneManager::LoadScene("ScienceOpen");
  const auto title = getTitle();
  ASSERT_TRUE(title->sprite);
  EXPECT_EQ(title->sprite->GetRect().Size(), rt::Vector2(40, 20));
  loop.Step();
  game->StartGame("");
  loop.Pass(1.2);
  EXPECT_NEAR(title->GetTransform()->GetLocalScale().x, 1.35f, 0.01);
  EXPECT_EQ(title->color.a, 1);
  loop.Pass(3);
  EXPECT_TRUE(log.Contains("=== PlayComplete"));
  EXPECT_TRUE(log.Contains("cannot enter the scene nowhere"));
  EXPECT_EQ(GetStatuses(), "1 2 404");
  log.Clear();
}

TEST_F(ScienceTest, CoinsArePaidAndCounted) {
  host->Answer("business/getLexivoUserInfo", R"({"coin":42})");
  rt::SceneManager::LoadScene("EndReward");
  loop.Step();
  const auto layer = test::Find("Kestrum.Modules.Science.EndRewardLayer");
  EXPECT_EQ(test::Read<rt::Ref<rt::AudioSource>>(layer, "sourceVoice")->GetClip(),
            test::Read<rt::Ref<rt::AudioClip>>(layer, "clipGetCoin"));
  const auto preferences = Prefs::Preferences::GetPreferences("_GLOBAL_/_GLOBAL_");
  EXPECT_EQ(preferences->GetString("CORE_REWARD_DAY", "").size(), 8u);
  loop.Pass(2);
  test::KeepPicture(DrawFrame(), "end-reward-coins");
  EXPECT_EQ(layer->GetTransform()->GetChildCount(), 9) << "three coins";
  EXPECT_EQ(GetStatuses(), "");
  TakeCalls();
  const auto view = test::Read<rt::Ref<rt::Component>>(layer, "coinView");
  ASSERT_TRUE(loop.RunUntil([&] { return test::Read<int>(view, "coinNum") == 45; }));
  EXPECT_EQ(host->GetCalls().at(0).arguments,
            R"({"isUse":false,"type":"coin","coins":3,"coinDes":"\u5b8c\u6210\u4e3b\u8bfe"})");
  test::KeepPicture(DrawFrame(), "end-reward-counter");
  ASSERT_TRUE(loop.RunUntil([&] { return GetStatuses() == "11"; }));
  EXPECT_FALSE(test::Read<rt::Ref<rt::SceneObject>>(layer, "objLightRing")->GetActiveSelf());
  EXPECT_EQ(layer->GetTransform()->GetChildCount(), 6);

  game->hasClickSkipButton = true;
  rt::SceneManager::LoadScene("EndReward");
  ASSERT_TRUE(loop.RunUntil([&] { return GetStatuses() == "11 11"; }));
  EXPECT_EQ(TakeCalls().find("setLexivoUserInfo", 20), std::string::npos) << "a skipped game pays nothing";
}

TEST_F(ScienceTest, TheCounterHasAsManyDigitsAsItNeeds) {
  for (auto [coins, digits, width] : {std::tuple(-5, "0", 4.0f),
                                      {7, "7", 4.0f},
                                      {42, "42", 4.2f},
                                      {105, "105", 4.4f},
                                      {999, "999", 4.4f},
                                      {1500, "999plus", 4.6f}}) {
    host->Answer("business/getLexivoUserInfo", fmt::format(R"({{"coin":{}}})", coins));
    rt::SceneManager::LoadScene("EndReward");
    const auto view = test::Find("Kestrum.Modules.Science.EndRewardCoinView");
    std::string shown;
    for (const auto& digit : test::Read<std::vector<rt::Ref<rt::SpriteRenderer>>>(view, "listRendererNum"))
      if (digit->GetSceneObject()->GetActiveSelf()) shown += digit->sprite->GetName();
    EXPECT_EQ(shown, digits);
    const auto back = test::Read<rt::Ref<rt::SpriteRenderer>>(view, "rendererBg");
    const float pictureWidth = back->sprite->GetBounds().GetSize().x;
    EXPECT_NEAR(back->GetTransform()->GetLocalScale().x * pictureWidth, width, 0.001);
  }
  SetScreen(400, 300);
  rt::SceneManager::LoadScene("EndReward");
  const auto place = test::Find("Kestrum.Modules.Science.EndRewardCoinView")->GetTransform()->GetPosition();
  EXPECT_GT(rt::Camera::GetMain()->WorldToViewportPoint(place).y, 0.1f) << "a high screen shows all of it";
}

// ---- Top tips

TEST_F(ScreensTest, TipsFollowTheirObjects) {
  using namespace TopTips;
  const auto eye = rt::New<rt::SceneObject>("eye");
  eye->SetTag("MainCamera");
  eye->GetTransform()->SetPosition({0, 0, -10});
  const auto camera = eye->AddComponent<rt::Camera>();
  camera->SetIsOrthographic(true);
  camera->SetOrthographicSize(3);
  auto add = [](float x) {
    const auto object = rt::New<rt::SceneObject>("animal");
    object->GetTransform()->SetPosition({x, 1, 0});
    return object->AddComponent<TopTipsNode>();
  };
  const auto cow = add(-2), duck = add(2);
  cow->SetText("Ani: walk");
  duck->SetText("Ani: swim LoopCount: 3\nAni: blink");
  const auto button = rt::New<rt::SceneObject>("button");
  button->GetTransform()->SetParent(rt::New<rt::SceneObject>("overlay")->AddComponent<rt::Canvas>()->GetTransform(),
                                    false);
  rt::RectTransform::Of(*button).SetAnchoredPosition({0, -100});
  button->AddComponent<rt::UIImage>()->SetColor(rt::Color::Black());
  button->AddComponent<TopTipsNode>()->SetText("go");
  loop.Pass(0.2);
  EXPECT_EQ(cow->Target->GetTransform()->GetPosition(), rt::Vector3(-2, 1, 0));
  const rt::Image picture = DrawFrame();
  test::KeepPicture(picture, "top-tips");
  auto lights = [&](int from, int to) {
    int count = 0;
    for (int i = 0; i < int(picture.pixels.size()); ++i)
      count += i % picture.width >= from && i % picture.width < to && picture.pixels[i].r > 150;
    return count;
  };
  EXPECT_GT(lights(100, 230), 50) << "the cow stands at 167";
  EXPECT_GT(lights(300, 450), 100);
  EXPECT_GT(lights(250, 290), 20) << "over the button in the middle";
  const auto text = cow->Target->labelText;
  EXPECT_EQ(cow->Target->backgroundRectTransform->GetSizeDelta(),
            rt::Vector2(text->GetPreferredWidth() + 20, text->GetPreferredHeight() + 10));

  // It keeps its size beside a scene that is fitted into the width of an upright screen.
  auto getScale = [&] { return cow->Target->GetTransform()->GetLossyScale().x; };
  const float scale = getScale();
  SetScreen(300, 534);
  camera->SetOrthographicSize(3 * 1.78f * 1.78f);
  loop.Step();
  EXPECT_NEAR(getScale(), scale, scale / 100);
  SetScreen(534, 300);
  camera->SetOrthographicSize(3);

  // It moves ten times a second.
  cow->GetTransform()->SetPosition({});
  loop.Step(0.03);
  EXPECT_NE(cow->Target->GetTransform()->GetPosition(), rt::Vector3());
  loop.Pass(0.1);
  EXPECT_EQ(cow->Target->GetTransform()->GetPosition(), rt::Vector3());

  for (bool isOn : {false, true}) {
    for (const auto& node : {cow, duck}) node->SetEnabled(isOn);
  }
  EXPECT_EQ(cow->Target->GetTextValue(), "Ani: walk") << "the labels have changed places";
  EXPECT_EQ(cow->Target->GetTransform()->GetPosition(), rt::Vector3());
  const auto calf = rt::Copy(cow->GetSceneObject());
  EXPECT_EQ(calf->GetComponent<TopTipsNode>()->Target->GetTextValue(), "Ani: walk");
  rt::DestroyImmediate(calf);

  const auto label = cow->Target;
  TopTipsManager::AddTopTipsNode(cow);
  EXPECT_EQ(cow->Target, label);
  cow->SetEnabled(false);
  EXPECT_FALSE(label->GetSceneObject()->GetActiveSelf());
  EXPECT_EQ(add(0)->Target, label);
  rt::SceneManager::LoadScene("__Empty__");
  EXPECT_TRUE(TopTipsManager::GetTopTipCanvasSceneObject());

  // Labels that are on their way out go to nobody.
  const auto pig = add(0);
  const auto old = TopTipsManager::GetTopTipCanvasSceneObject();
  TopTipsManager::ClearEverything();
  const auto hen = add(1);
  pig->SetEnabled(false);
  pig->SetEnabled(true);
  loop.Step();
  EXPECT_FALSE(old);
  EXPECT_TRUE(pig->Target && hen->Target && pig->Target != hen->Target);

  // The next one has the label of the last.
  hen->SetText("Ani: peck");
  loop.Step();
  hen->SetEnabled(false);
  const auto owl = add(2);
  loop.Step();
  for (const auto& node : {pig, owl}) EXPECT_EQ(node->Target->backgroundRectTransform->GetSizeDelta(), rt::Vector2());
}

// ---- Screen adapters

struct AdapterCase {
  int width, height;
  float size, cameraY, match;
  rt::Rect safe;
};

TEST_F(ScreensTest, ScenesFitTheScreen) {
  using namespace ScreenAdapter;
  const auto eye = rt::New<rt::SceneObject>("eye");
  const auto camera = eye->AddComponent<rt::Camera>();
  eye->SetTag("MainCamera");
  camera->SetIsOrthographic(true);
  camera->SetOrthographicSize(3);
  camera->SetClearFlags(rt::CameraClear::SolidColor);
  eye->GetTransform()->SetPosition({0, 0, -10});
  const auto root = rt::New<rt::SceneObject>("canvas");
  root->AddComponent<rt::Canvas>();
  const auto scaler = root->AddComponent<rt::CanvasScaler>();
  scaler->SetScaleMode(rt::ScaleMode::ScaleWithScreenSize);
  scaler->SetReferenceResolution({1068, 600});
  test::Add(eye, "Kestrum.Modules.ScreenAdapter.CameraScreenAdapter");
  const auto panel = rt::New<rt::SceneObject>("safe");
  panel->GetTransform()->SetParent(root->GetTransform(), false);
  panel->AddComponent<rt::UIImage>()->SetColor({0.2f, 0.7f, 0.3f, 1});
  const auto safe = panel->AddComponent<SafeAreaContainer>();
  test::Add(root, "Kestrum.Modules.ScreenAdapter.CanvasScreenAdapter");
  int changes = 0;
  safe->OnSafeAreaChange.Add([&] { ++changes; });

  for (const AdapterCase& each : {AdapterCase{1068, 600, 3, 0, 1, {0, 0, 1068, 600}},
                                  {1800, 1200, 3.56f, 0.56f, 0, {0, 0, 1068, 712}},
                                  {2400, 1080, 3, 0, 1, {66, 0, 1201, 600}},
                                  {600, 1200, 10.68f, 7.68f, 0, {66, 0, 936, 2136}}}) {
    rt::Screen::Get().SetResolution(each.width, each.height);
    CustomEventListener::DispatchEvent("FOLD_SCREEN_CHANGE",
                                       fmt::format(R"({{"x":{},"y":{}}})", each.width, each.height));
    const std::string name = fmt::format("{} x {}", each.width, each.height);
    EXPECT_NEAR(camera->GetOrthographicSize(), each.size, 0.001) << name;
    EXPECT_NEAR(eye->GetTransform()->GetPosition().y, each.cameraY, 0.001) << name;
    EXPECT_EQ(scaler->GetMatchWidthOrHeight(), each.match) << name;
    const int changesBefore = changes;
    CustomEventListener::DispatchEvent("FOLD_SCREEN_CHANGE", "no size");
    EXPECT_EQ(changes, changesBefore) << "the engine's size is the same";
    const rt::RectTransform& rect = rt::RectTransform::Of(*panel);
    const rt::Vector2 corner = rect.GetAnchoredPosition() - rect.GetSizeDelta() * rect.GetPivot();
    EXPECT_NEAR(corner.x, each.safe.x, 1.1) << name;
    EXPECT_NEAR(rect.GetSizeDelta().x, each.safe.width, 1.1) << name;
    EXPECT_NEAR(rect.GetSizeDelta().y, each.safe.height, 1.1) << name;
    test::KeepPicture(DrawFrame(), "screen-adapter-" + std::to_string(each.width));
  }
  EXPECT_GE(changes, 4);
  log.Clear();  // "no size" is an error
  panel->SetActive(false);
  CustomEventListener::DispatchEvent("FOLD_SCREEN_CHANGE", R"({"x":1068,"y":600})");
  panel->SetActive(true);
  EXPECT_EQ(rt::RectTransform::Of(*panel).GetSizeDelta(), rt::Vector2(1068, 600)) << "folded while it was hidden";

  // In games of the Vyr line the panel is the whole canvas, and 16:9 matches the width.
  Info::LoadGameData = rt::New<App::LoadGameData>();
  Info::LoadGameData->graftType = "GRAFT_VYR";
  Info::SetGameType(App::EGameType::Vyr);
  SetScreen(1920, 1080);
  const auto vyr = rt::New<rt::SceneObject>("vyr");
  vyr->GetTransform()->SetParent(root->GetTransform(), false);
  test::Add(root, "Kestrum.Modules.ScreenAdapter.CanvasScreenAdapter");
  EXPECT_EQ(scaler->GetMatchWidthOrHeight(), 0);
  vyr->AddComponent<SafeAreaContainer>();
  EXPECT_EQ(rt::RectTransform::Of(*vyr).GetSizeDelta(), rt::Vector2(1068, 600));
}

TEST_F(ScreensTest, AnOldAnchorBecomesThePivotOnce) {
  const auto adapter = test::Add(rt::New<rt::SceneObject>("eye"), "Kestrum.Modules.ScreenAdapter.CameraScreenAdapter");
  auto load = [&](rt::Vector2 anchor) {
    test::Write(adapter, "anchor", anchor);
    rt::Cast<rt::ISaveCallbacks>(adapter)->AfterLoad();
  };
  load({-2, 0});
  EXPECT_FALSE(test::Read<bool>(adapter, "isPivot"));
  load({1, 1});
  load({0, 0});
  EXPECT_EQ(test::Read<rt::Vector2>(adapter, "pivot"), rt::Vector2(1, 1));
}

// ---- The scene between

struct InterstitialTest : ScreensTest {
  InterstitialTest() {
    LoadGame();
    SubAppSys::SubAppDownloadManager::IsPausedEnable = true;
    host->Answer("ad/isInterstitialLoad", "true");
  }
  ~InterstitialTest() override { SubAppSys::SubAppDownloadManager::GetInstance()->SetIsPaused(false); }
  static bool IsPaused() { return SubAppSys::SubAppDownloadManager::GetInstance()->GetIsPaused(); }
};

TEST_F(InterstitialTest, ScriptsChangeScenesWithAnAdvertInBetween) {
  const auto lua = rt::New<rt::LuaEnvironment>();
  lua->DoString(R"(
    said = ''
    Kestrum.Modules.Interstitial.SceneInfo.LoadSceneAsync('Day.scene', 0, true,
      function() said = said .. 'end' end, function() said = said .. 'unload ' error('slipped') end))",
                "test");
  auto said = [&] { return lua->DoString("return said", "test").at(0).ToString(); };
  ASSERT_TRUE(loop.RunUntil([] { return IsIn("_Interstitial"); }));
  loop.Step();
  const auto manager = test::Find("Kestrum.Modules.Interstitial.InterstitialManager");
  EXPECT_EQ(manager->GetComponent<rt::Graphic>()->GetColor(), rt::Color::White());
  EXPECT_FALSE(Interstitial::SceneInfo::screenTexture2D);
  EXPECT_TRUE(IsPaused());
  TakeCalls();
  loop.Pass(1.4);
  EXPECT_EQ(said(), "unload ");
  EXPECT_EQ(TakeCalls(), "");
  loop.Pass(0.15);
  EXPECT_EQ(TakeCalls(), "showInterstitial ");
  ASSERT_TRUE(loop.RunUntil([] { return IsIn("Day"); }));
  ASSERT_TRUE(loop.RunUntil([&] { return said() == "unload end"; }));
  log.Clear();

  // The advert ends after the scene between has gone.
  EXPECT_TRUE(IsPaused());
  rt::Application::SetPaused(true);
  EXPECT_TRUE(IsPaused());
  rt::Application::SetPaused(false);
  EXPECT_FALSE(IsPaused());
}

TEST_F(InterstitialTest, TheStillPictureGoesWhenASceneWasAdded) {
  Interstitial::SceneInfo::LoadSceneAsync("Day.scene", rt::LoadSceneMode::Additive, true, nullptr, nullptr);
  ASSERT_TRUE(loop.RunUntil([] { return IsIn("_Interstitial"); }));
  EXPECT_TRUE(loop.RunUntil([] { return IsIn("Day") && rt::SceneManager::GetScenes().size() == 1; }));
}

TEST_F(InterstitialTest, ABackgroundIsSeenInItsPlace) {
  Interstitial::SceneInfo::interstitialBgKey = "Curtain.template";
  Interstitial::SceneInfo::LoadSceneAsync("Day.scene", rt::LoadSceneMode::Single, true, nullptr, nullptr);
  ASSERT_TRUE(loop.RunUntil([] { return IsIn("_Interstitial"); }));
  loop.Step();
  EXPECT_EQ(DrawFrame().pixels[0], (rt::Color32{255, 255, 255, 255}));
  EXPECT_TRUE(loop.RunUntil([] { return IsIn("Day"); }));
}

TEST_F(InterstitialTest, DownloadsGoOnWhenNoAdvertComes) {
  Interstitial::SceneInfo::interstitialBgKey = "";
  std::string said;
  auto change = [&](const char* name) {
    Interstitial::SceneInfo::LoadSceneAsync(
        "Day.scene", rt::LoadSceneMode::Single, true, [&said, name] { said += name; }, nullptr);
  };
  change("none");
  change("first");  // a child may tap twice
  ASSERT_TRUE(loop.RunUntil([&] { return !said.empty(); }));
  change("none");
  ASSERT_TRUE(loop.RunUntil([] { return IsIn("_Interstitial"); }));
  loop.Pass(0.5);
  change("second");
  ASSERT_TRUE(loop.RunUntil([] { return IsIn("Day"); }));
  ASSERT_TRUE(loop.RunUntil([&] { return said != "first"; }));
  EXPECT_EQ(said, "firstsecond") << "each took the place of the one before";
  EXPECT_TRUE(IsPaused());
  loop.Pass(10);
  EXPECT_FALSE(IsPaused());
}

TEST_F(InterstitialTest, ASecondTapAtAnyFrameTakesThePlaceOfTheFirst) {
  for (int frames = 0; frames < 4; ++frames) {
    std::string said;
    auto change = [&](const char* name) {
      Interstitial::SceneInfo::LoadSceneAsync(
          "Day.scene", rt::LoadSceneMode::Single, true, [&said, name] { said += name; }, nullptr);
    };
    change("first");
    for (int i = 0; i < frames; ++i) loop.Step();
    change("second");
    EXPECT_TRUE(loop.RunUntil([&] { return !said.empty(); })) << frames;
    EXPECT_EQ(said, "second");
  }
}

TEST_F(InterstitialTest, TheHostHearsOfASceneThatCannotBeEntered) {
  Interstitial::SceneInfo::interstitialBgKey = "";
  Interstitial::SceneInfo::LoadSceneAsync(
      "Nowhere.scene", rt::LoadSceneMode::Single, true, [] { FAIL(); }, nullptr);
  ASSERT_TRUE(loop.RunUntil([&] { return log.Contains("GameStatus:Error"); }));
  log.Clear();
}

TEST_F(InterstitialTest, AnExitAtAnyFrameEndsTheChange) {
  std::string said;
  bool hasArrived = false;
  for (int frames = 0; !hasArrived; ++frames) {
    ASSERT_LT(frames, 100);
    rt::SceneManager::LoadScene("__Empty__");
    Interstitial::SceneInfo::LoadSceneAsync(
        "Day.scene", rt::LoadSceneMode::Single, true, [&] { said += "end"; }, [] {});
    for (int i = 0; i < frames; ++i) {
      loop.Step(0.1);
      loop.StepWithWorkers();
    }
    hasArrived = IsIn("Day");
    said.clear();
    Zaziv::DidavUrezi::BeginGameExit();
    rt::SceneManager::LoadScene("__Empty__");
    loop.Pass(2);
    EXPECT_TRUE(IsIn("__Empty__")) << frames;
    EXPECT_EQ(said, "") << frames;
    EXPECT_FALSE(IsPaused()) << frames;
    using Interstitial::SceneInfo;
    EXPECT_FALSE(SceneInfo::endCallback || SceneInfo::unLoadCallBack || SceneInfo::screenTexture2D) << frames;
    Zaziv::DidavUrezi::EndGameExit();
  }
}

}  // namespace
}  // namespace Kestrum::Modules
