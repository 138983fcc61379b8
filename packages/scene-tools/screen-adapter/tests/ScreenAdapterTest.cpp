#include "engine/files/File.h"
#include "engine/scene/content/Copy.h"
#include "engine/ui/tests/UIFixture.h"
#include "scene-tools/screen-adapter/SafeArea.h"
#include "scene-tools/screen-adapter/ScreenAdapters.h"
#include "stand-ins/ScriptedHost.h"

namespace Kestrum::Nimbo::ScreenAdapter {
namespace {

class ScreenAdapterTest : public rt::UIFixture {
 protected:
  ScreenAdapterTest() {
    rt::HostApp::Set(host);
    host->Answer("util/hasNotch", "false");
    scaler = canvas->GetSceneObject()->AddComponent<rt::CanvasScaler>();
    scaler->SetScaleMode(rt::ScaleMode::ScaleWithScreenSize);
    scaler->SetReferenceResolution({640, 360});
  }
  ~ScreenAdapterTest() override { rt::HostApp::Set(nullptr); }

  static void SetScreen(int width, int height, std::optional<rt::Rect> safeArea = {}) {
    rt::Screen::Get().SetResolution(width, height);
    rt::Screen::Get().safeArea = safeArea;
  }
  static rt::RectTransform& RectOf(const rt::Ref<rt::Component>& component) {
    return rt::RectTransform::Of(*component->GetSceneObject());
  }
  static void ExpectOnScreenAt(const rt::Ref<rt::Component>& component, rt::Rect area) {
    const auto corners = RectOf(component).GetWorldCorners();
    EXPECT_NEAR(corners[0].x, area.x, 2);
    EXPECT_NEAR(corners[0].y, area.y, 2);
    EXPECT_NEAR(corners[2].x, area.Max().x, 2);
    EXPECT_NEAR(corners[2].y, area.Max().y, 2);
  }
  void AddCorners(const rt::Ref<rt::Component>& parent, float size, rt::Color color) {
    for (rt::Vector2 corner : {rt::Vector2{0, 0}, {0, 1}, {1, 0}, {1, 1}}) {
      rt::RectTransform& rect = RectOf(AddImage("corner", {0, 0, size, size}, color, parent->GetTransform()));
      rect.SetAnchors(corner, corner);
      rect.SetPivot(corner);
    }
  }

  // A green stage of 16 x 9 with yellow corners, and over it a red button in each corner of the safe area.
  rt::Ref<SafeAreaContainer> MakeScene() {
    auto camera = rt::New<rt::SceneObject>("eye")->AddComponent<rt::Camera>();
    camera->GetTransform()->SetPosition({0, 0, -10});
    camera->SetIsOrthographic(true);
    camera->SetOrthographicSize(4.5f);
    camera->SetClearFlags(rt::CameraClear::SolidColor);
    camera->SetBackgroundColor({0.55f, 0.75f, 0.9f, 1});
    camera->GetSceneObject()->AddComponent<CameraScreenAdapterV2>();
    auto world = rt::New<rt::SceneObject>("world")->AddComponent<rt::Canvas>();
    world->SetMode(rt::CanvasMode::World);
    world->GetTransform()->SetPosition({});
    RectOf(world).SetSizeDelta({16, 9});
    AddCorners(AddImage("stage", {0, 0, 16, 9}, {0.2f, 0.6f, 0.3f, 1}, world->GetTransform()), 2, {1, 0.9f, 0.2f, 1});

    canvas->GetSceneObject()->AddComponent<CanvasScreenAdapter>();
    auto object = rt::New<rt::SceneObject>("safe");
    object->GetTransform()->SetParent(canvas->GetTransform(), false);
    auto safe = object->AddComponent<SafeAreaContainer>();
    AddCorners(safe, 40, {0.9f, 0.2f, 0.2f, 1});
    return safe;
  }
  // Where the parts of the scene belong, in pixels.
  struct Layout {
    rt::Rect stage, safe;
    float button;

    int RedAt(float x, float y) const {
      auto isInCorner = [&](rt::Rect area, float size) {
        return area.Contains({x, y}) && std::min(x - area.x, area.Max().x - x) < size &&
               std::min(y - area.y, area.Max().y - y) < size;
      };
      if (isInCorner(safe, button)) return 230;
      return isInCorner(stage, stage.width / 8) ? 255 : stage.Contains({x, y}) ? 51 : 140;
    }
    // An edge may be off by two pixels, as the containers work in whole units.
    bool Allows(int red, int x, int y) const {
      for (float dx : {0.5f, -1.5f, 2.5f}) {
        for (float dy : {0.5f, -1.5f, 2.5f})
          if (std::abs(RedAt(x + dx, y + dy) - red) < 10) return true;
      }
      return false;
    }
  };
  void ExpectPicture(const std::string& name, const Layout& layout) {
    const rt::Image drawn = DrawFrame();
    int misplaced = 0;
    for (int y = 0; y < drawn.height; ++y) {
      for (int x = 0; x < drawn.width; ++x) misplaced += !layout.Allows(PixelOf(drawn, x, y).r, x, y);
    }
    EXPECT_EQ(misplaced, 0) << name;

    const std::string path = "packages/scene-tools/screen-adapter/tests/" + name;
    if (std::getenv("NEW_PICTURES")) rt::WritePng(drawn, path);
    const rt::Image wanted = rt::DecodeImage(rt::File::ReadAllBytes(path), path);
    ASSERT_EQ(wanted.pixels.size(), drawn.pixels.size());
    size_t different = 0;
    for (size_t i = 0; i < drawn.pixels.size(); ++i) different += std::abs(drawn.pixels[i].r - wanted.pixels[i].r) > 30;
    EXPECT_LT(different, drawn.pixels.size() / 200) << "see " << name;
  }

  rt::Ref<rt::ScriptedHost> host = rt::New<rt::ScriptedHost>();
  rt::Ref<rt::CanvasScaler> scaler;
};

TEST_F(ScreenAdapterTest, OneSceneFitsATablet) {
  SetScreen(512, 384);
  auto safe = MakeScene();
  ExpectPicture("Tablet.png", {.stage = {0, 48, 512, 288}, .safe = {0, 0, 512, 384}, .button = 32});
  ExpectOnScreenAt(safe, {0, 0, 512, 384});
}

TEST_F(ScreenAdapterTest, OneSceneFitsAPhoneWithANotch) {
  host->Answer("util/hasNotch", "true");
  host->Answer("util/getNotchSize", "96");
  SetScreen(672, 288, rt::Rect{36, 0, 636, 288});
  auto safe = MakeScene();
  ExpectPicture("Phone.png", {.stage = {80, 0, 512, 288}, .safe = {36, 0, 636, 288}, .button = 32});
  ExpectOnScreenAt(safe, {36, 0, 636, 288});
  EXPECT_EQ(host->GetCalls("util/getNotchSize").size(), 1u);

  auto panel = AddImage("panel", {0, 0, 10, 10})->GetSceneObject();
  panel->AddComponent<SafeAreaContainer>();
  rt::DestroyImmediate(panel);
  loop.Step();
  ExpectOnScreenAt(safe, {36, 0, 636, 288});
  EXPECT_EQ(host->GetCalls("util/getNotchSize").size(), 1u) << "another container that goes changes nothing";

  rt::Screen::Get().orientation = rt::ScreenOrientation::LandscapeRight;
  rt::Screen::Get().safeArea.reset();
  for (int frame = 0; frame < 2; ++frame)
    EXPECT_EQ(SafeAreaUtility::GetSafeArea(66, false), (rt::Rect{36, 0, 600, 288})) << "what only the host tells stays";
  EXPECT_EQ(host->GetCalls("util/getNotchSize").size(), 2u);
}

TEST_F(ScreenAdapterTest, ACanvasOfConstantSizeHasItsWholeScreen) {
  SetScreen(640, 360);
  scaler->SetScaleMode(rt::ScaleMode::ConstantPixelSize);
  ExpectOnScreenAt(MakeScene(), {0, 0, 640, 360});
}

TEST_F(ScreenAdapterTest, OneSceneFollowsAScreenThatFolds) {
  SetScreen(768, 320);
  auto safe = MakeScene();
  DrawFrame();
  ExpectOnScreenAt(safe, {27.5f, 0, 713, 320});
  SetScreen(384, 320);
  loop.Pass(1.1);
  ExpectPicture("Folded.png", {.stage = {0, 52, 384, 216}, .safe = {0, 0, 384, 320}, .button = 24});
  ExpectOnScreenAt(safe, {0, 0, 384, 320});
}

TEST_F(ScreenAdapterTest, CamerasWidenOnlyOnNarrowScreensAndOnlyWhileEnabled) {
  SetScreen(1024, 768);
  auto camera = rt::New<rt::SceneObject>("plain")->AddComponent<rt::Camera>();
  camera->SetFieldOfView(60);
  auto linear = camera->GetSceneObject()->AddComponent<CameraScreenAdapter>();
  auto rig = rt::New<rt::SceneObject>("rig")->AddComponent<VirtualCamera>();
  auto exact = rig->GetSceneObject()->AddComponent<CameraScreenAdapterV2>();
  EXPECT_NEAR(camera->GetFieldOfView(), 80, 1e-3);
  EXPECT_NEAR(*rig->lens.FieldOfView, 75.178, 1e-2);
  EXPECT_NEAR(CameraScreenAdapterV2::CalFOVTo16x9(*rig->lens.FieldOfView), 60, 1e-3);

  exact->CheckScaleApplyOrthographicSize(3);
  EXPECT_NEAR(*rig->lens.OrthographicSize, 4, 1e-4);
  EXPECT_NEAR(exact->GetDesignOrthographicSize(), 3, 1e-4);
  EXPECT_NEAR(exact->GetDesignFOV(), 60, 1e-3);
  rig->lens.FieldOfView = 20;
  loop.Pass(1.1);
  EXPECT_EQ(rig->lens.FieldOfView, 20);

  linear->SetEnabled(false);
  SetScreen(2400, 1080);
  loop.Pass(1.1);
  EXPECT_EQ(rig->lens.FieldOfView, 60);
  EXPECT_NEAR(camera->GetFieldOfView(), 80, 1e-3);
  linear->SetEnabled(true);
  loop.Pass(1.1);
  EXPECT_EQ(camera->GetFieldOfView(), 60);
}

TEST_F(ScreenAdapterTest, AVirtualCamerasFittedLensReachesTheMainCamera) {
  SetScreen(1024, 768);
  auto camera = rt::New<rt::SceneObject>("eye")->AddComponent<rt::Camera>();
  camera->GetSceneObject()->SetTag("MainCamera");
  auto original = rt::New<rt::SceneObject>("rig");
  original->SetActive(false);
  original->AddComponent<VirtualCamera>()->lens = {.OrthographicSize = 3, .Orthographic = true};
  original->AddComponent<CameraScreenAdapterV2>()->Reset();
  const auto rig = rt::Copy(original);
  rig->SetActive(true);
  loop.Step();
  EXPECT_TRUE(camera->GetIsOrthographic());
  EXPECT_NEAR(camera->GetOrthographicSize(), 4, 1e-4);
  rt::DestroyImmediate(rig);
  auto bare = rt::New<rt::SceneObject>("bare");
  bare->AddComponent<VirtualCamera>();
  loop.Step();
  SetScreen(1280, 720);
  bare->AddComponent<CameraScreenAdapterV2>();
  loop.Step();
  EXPECT_TRUE(camera->GetIsOrthographic()) << "which a lens without settings leaves as it is";
  EXPECT_NEAR(camera->GetOrthographicSize(), 4, 1e-4);
}

TEST_F(ScreenAdapterTest, AnAdaptiveContainerKeepsWhatIsSafeOfItsAuthoredExtent) {
  SetScreen(640, 360, rt::Rect{10, 0, 620, 360});
  auto bar = Add<SafeAreaAdaptiveContainer>("bar", {});
  RectOf(bar).SetAnchors({0, 1}, {1, 1});
  RectOf(bar).SetPivot({0.5f, 1});
  RectOf(bar).SetSizeDelta({0, 50});
  RectOf(bar).SetAnchoredPosition({});
  auto container = Add<SafeAreaAdaptiveContainer>("adaptive", {});
  RectOf(container).SetAnchors({0, 0}, {1, 1});
  RectOf(container).SetOffsetMin({20, 30});
  RectOf(container).SetOffsetMax({-40, -50});
  int fits = 0;
  container->OnSafeAreaChange.Add([&] { ++fits; });
  loop.Pass(0.1);
  ExpectOnScreenAt(bar, {10, 310, 620, 50});
  rt::DestroyImmediate(bar);
  ExpectOnScreenAt(container, {20, 30, 580, 280});
  EXPECT_EQ(fits, 1);

  SetScreen(640, 360, rt::Rect{60, 45, 500, 315});
  container->fitMode = SafeAreaAdaptiveContainer::FitMode::Width;
  loop.Step();
  ExpectOnScreenAt(container, {60, 30, 500, 280});

  scaler->SetScreenMatchMode(rt::ScreenMatchMode::Expand);
  loop.Step();
  EXPECT_EQ(log.Lines(rt::LogType::Error),
            std::vector<std::string>{"SafeAreaContainer仅支持MatchWidthOrHeight模式的Canvas"});
  log.Clear();
}

}  // namespace
}  // namespace Kestrum::Nimbo::ScreenAdapter
