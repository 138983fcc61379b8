#include "engine/core/text/Text.h"
#include "engine/device/AndroidDevice.h"
#include "engine/device/InputFeed.h"
#include "engine/device/Screen.h"
#include "engine/files/File.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/lua/LuaTable.h"
#include "engine/physics/Collider.h"
#include "engine/render/MeshRenderer.h"
#include "engine/ui/Canvas.h"
#include "engine/ui/Text.h"
#include "games-2d/framework/ILuaBehaviour.h"
#include "games-2d/framework/tools/CaptureTools.h"
#include "games-2d/framework/tools/DeviceTools.h"
#include "tests/support/ColorPictures.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TempAppFolders.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Framework::Tools {
namespace {

struct Script : rt::Behaviour, Luas::ILuaBehaviour {
  RT_LOCAL_OBJECT(Script, rt::Behaviour, Luas::ILuaBehaviour)
  static inline int count = 0;
  void OnCreated() override { ++count; }
  rt::Ref<rt::LuaTable> GetLuaTable() override { return nullptr; }
  std::string GetLuaPath() override { return ""; }
  std::string GetFileName() override { return ""; }
};

// Makes its object black at first.
struct Blackboard : rt::Behaviour {
  RT_LOCAL_OBJECT(Blackboard, rt::Behaviour)
  void OnCreated() override { GetComponent<rt::Renderer>()->SetMaterial(test::Flat({0, 0, 0, 1})); }
};

struct ToolsTest : testing::Test {
  ToolsTest() {
    rt::Screen::Get().width = 128;
    rt::Screen::Get().height = 64;
    rt::GraphicsDevice::Get();
  }
  ~ToolsTest() override {
    rt::SceneManager::Reset();
    rt::Screen::Get() = {};
  }
  PictureCallback Hear() {
    return [this](const std::optional<std::string>& path) { heard.push_back(path.value_or("none")); };
  }
  static rt::Image Read(const std::string& path) { return rt::DecodeImage(rt::File::ReadAllBytes(path), path); }
  static char At(const rt::Image& image, int x, int y) {
    return test::Picture::Letter(image.pixels[size_t(y * image.width + x)]);
  }
  static rt::Ref<rt::Camera> AddMainCamera() {
    auto camera = rt::New<rt::SceneObject>("main")->AddComponent<rt::Camera>();
    camera->GetSceneObject()->SetTag("MainCamera");
    camera->GetTransform()->SetPosition({0, 0, -5});
    camera->SetIsOrthographic(true);
    camera->SetOrthographicSize(2);
    camera->SetClearFlags(rt::CameraClear::SolidColor);
    camera->SetBackgroundColor({0, 0, 0, 0});
    return camera;
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  test::TempAppFolders app;
  std::vector<std::string> heard;
};

TEST_F(ToolsTest, ThumbnailsAreMadeOneAfterTheOther) {
  const auto red = test::Show(rt::MakeQuad(), test::Flat({1, 0, 0, 1}), {50, 0, 0});
  const auto blue = test::Show(rt::MakeQuad(), test::Flat({0, 0, 1, 1}), {50, 0, 0.5f});
  auto shoot = [&](const rt::Ref<rt::SceneObject>& object, const std::string& path) {
    SceneObjectShotTool::CaptureImage(object->GetTransform(), Hear(), path, 32, 32, 1);
  };
  shoot(red, app / "data/red.png");
  shoot(blue, "");
  shoot(rt::New<rt::SceneObject>("empty"), "");
  shoot(blue, app / "base.apk/assets/../../data");  // a folder is in the way
  ASSERT_TRUE(loop.RunUntil([&] { return heard.size() == 4; }));
  EXPECT_EQ(heard[0], app / "data/red.png");
  EXPECT_TRUE(heard[1].starts_with(SceneObjectShotTool::GetSavePath() + "/thing_")) << heard[1];
  EXPECT_EQ(heard[2] + heard[3], "nonenone");
  EXPECT_TRUE(log.Contains("目标对象未找到 Renderer 组件。"));
  EXPECT_EQ(At(Read(heard[0]), 16, 16), 'r');
  EXPECT_EQ(At(Read(heard[1]), 16, 16), 'b');
  EXPECT_EQ(red->GetLayer(), 0);
  EXPECT_THROW(SceneObjectShotTool::CaptureImage(nullptr, {}, "", 1, 1, 1), rt::ArgumentNullException);
}

TEST_F(ToolsTest, TheScreenAndSingleObjectsBecomeFiles) {
  const auto camera = AddMainCamera();
  const auto red = test::Show(rt::MakeQuad(), test::Flat({1, 0, 0, 1}), {-1, 1, 0});
  const auto green = test::Show(rt::MakeQuad(), test::Flat({0, 1, 0, 1}), {0, 1, 0});
  const auto part = rt::New<rt::SceneObject>("part")->GetTransform();
  part->SetParent(red->GetTransform());
  green->GetTransform()->SetParent(part);
  test::Show(rt::MakeQuad(), test::Flat({0, 0, 1, 1}), {-1, 1, -1});  // in front of the red one
  Screenshot::ShotFullScene(app / "data/all.png", Hear());
  ScreenshotTool::CaptureImage(app / "data/all.jpg", Hear());
  ASSERT_TRUE(loop.RunUntil([&] { return heard.size() == 2; }));
  for (const std::string& path : heard) {
    const rt::Image all = Read(path);
    EXPECT_EQ(std::pair(all.width, all.height), std::pair(128, 64));
    EXPECT_EQ(At(all, 48, 48), 'b') << path;
    EXPECT_EQ(At(all, 64, 48), 'g') << path;
    EXPECT_EQ(all.pixels[0].a, 255) << path;
  }

  // 16 pixels to a unit: the box from (-1.5, 0.5) to (0.5, 1.5).
  EXPECT_EQ(Screenshot::GetBoundsRect(red, 16), (rt::Rect{40, 40, 32, 16}));
  EXPECT_EQ(Screenshot::GetBoundsRect(rt::New<rt::SceneObject>(), 16), rt::Rect());
  // It may be part of something, and a camera need not stand at the origin.
  const auto group = rt::New<rt::SceneObject>("group")->GetTransform();
  group->SetPosition({9, 0, 0});
  group->SetLocalScale({2, 2, 2});
  red->GetTransform()->SetParent(group);
  red->AddComponent<Script>();
  const auto chalk = red->GetComponent<rt::Renderer>()->GetMaterial();
  red->AddComponent<Blackboard>();
  red->GetComponent<rt::Renderer>()->SetMaterial(chalk);
  camera->GetTransform()->SetPosition({0, 0.5f, -5});
  Screenshot::ShotGo(app / "data/one.png", red, Hear());
  const rt::Image one = Read(heard.at(2));
  EXPECT_EQ(std::pair(one.width, one.height), std::pair(32, 16));
  EXPECT_EQ(At(one, 8, 8), 'r');
  EXPECT_EQ(At(one, 24, 8), 'g');
  EXPECT_EQ(red->GetLayer() + green->GetLayer(), 0);
  // What is hidden begins anew.
  group->GetSceneObject()->SetActive(false);
  Screenshot::ShotGo(app / "data/hidden.png", red, Hear());
  const rt::Image hidden = Read(heard.at(3));
  EXPECT_EQ(std::pair(hidden.width, hidden.height), std::pair(32, 16));
  EXPECT_NE(At(hidden, 8, 8), 'r');
  EXPECT_EQ(At(hidden, 24, 8), 'g');
  EXPECT_EQ(Script::count, 1) << "the script does not live twice";
  Screenshot::ShotGo(app / "data/none.png", rt::New<rt::SceneObject>(), Hear());
  EXPECT_EQ(heard.at(4), "none");
  ScreenshotTool::RefreshPhoto("a.jpg");
  EXPECT_EQ(rt::AndroidDevice::Get().scannedFiles, std::vector<std::string>{"a.jpg"});
}

TEST_F(ToolsTest, ACameraFollowsItsTarget) {
  const auto red = test::Show(rt::MakeQuad(), test::Flat({1, 0, 0, 1}), {5, 0, 0});
  red->GetTransform()->SetLocalEulerAngles({0, 180, 0});
  const auto camera = RenderCameraTool::CreateCamera(rt::CameraClear::SolidColor, -1);
  const auto tool = RenderCameraTool::CreateRender(camera, 32, 32, 24, rt::TextureFormat::RGBA8);
  tool->SetTarget(red, rt::Vector3{0, 0, 7});
  EXPECT_LT((camera->GetTransform()->GetPosition() - rt::Vector3{5, 0, -7}).Magnitude(), 0.001f);
  loop.Step();
  EXPECT_EQ(At(rt::DecodeImage(tool->GetBytes(), "picture"), 16, 16), 'r');
  tool->SetTarget(red);
  EXPECT_EQ(camera->GetTransform()->GetLocalPosition(), RenderCameraTool::TARGET_POS);
  tool->Destroy();
  loop.Step();
  EXPECT_FALSE(camera || tool->renderTexture);
}

TEST_F(ToolsTest, RaysMeetOneLayer) {
  AddMainCamera();
  const auto box = rt::New<rt::SceneObject>("box");
  box->AddComponent<rt::BoxCollider>();
  box->SetLayer(8);
  rt::InputFeed::MouseMove({64, 32});
  loop.Step();
  EXPECT_TRUE(PhysicsTool::RayCastLayer(100, 8) && PhysicsTool::RayCastLayers(100, 256));
  EXPECT_FALSE(PhysicsTool::RayCastLayer(100, 7) || PhysicsTool::RayCastLayer(1, 8));
  rt::RayHit hit;
  EXPECT_TRUE(PhysicsTool::Linecast({-3, 0, 0}, {3, 0, 0}, hit));
  EXPECT_FLOAT_EQ(hit.distance, 2.5f);
  EXPECT_FALSE(PhysicsTool::Linecast({-3, 0, 0}, {-1, 0, 0}, hit));
  rt::InputFeed::Reset();
}

TEST_F(ToolsTest, AToastRisesAndGoes) {
  EXPECT_THROW(ToastSystem::Show("hi", 1), rt::InvalidOperationException);
  rt::Screen::Get().width = 1067;
  rt::Screen::Get().height = 600;
  const auto canvas = rt::New<rt::SceneObject>("canvas")->AddComponent<rt::Canvas>();
  ToastSystem::Show("hi", 1);
  const auto text = canvas->GetComponentInChildren<rt::Text>();
  ASSERT_TRUE(text);
  EXPECT_EQ(text->GetText(), "hi");
  loop.Pass(0.5);
  test::KeepPicture(rt::GraphicsDevice::Get().ReadPixels(rt::TargetId::CameraTarget()), "toast");
  EXPECT_GT(text->GetTransform()->GetParent()->GetLocalPosition().y, 60);
  loop.Pass(0.7);
  EXPECT_FALSE(text);
  loop.Pass(0.5);
  EXPECT_EQ(log.Lines(rt::LogType::Warning), std::vector<std::string>());
}

TEST_F(ToolsTest, AnImageShowsTheDevicesCamera) {
  const auto canvas = rt::New<rt::SceneObject>("canvas")->AddComponent<rt::Canvas>();
  const auto object = rt::New<rt::SceneObject>("image");
  object->GetTransform()->SetParent(canvas->GetTransform(), false);
  const auto image = object->AddComponent<rt::RawImage>();
  rt::AndroidDevice::Get().deniedPermissions = {"android.permission.CAMERA"};
  const auto tool = WebCamTool::GetInstance();
  auto start = [&](bool front) {
    tool->StartWebCamera(image, front);
    for (int i = 0; i < 3; ++i) loop.Step();
    return bool(tool->GetWebCamera());
  };
  EXPECT_FALSE(start(true));
  rt::AndroidDevice::Get().deniedPermissions.clear();
  rt::DeviceCamera::GetAll().pop_back();
  EXPECT_FALSE(start(true));  // no camera on that side
  rt::DeviceCamera& back = rt::DeviceCamera::GetAll().front();
  back.rotation = 90;
  back.isMirrored = true;
  tool->StartWebCamera(image, false);
  tool->StopWebCamera();  // while it asks for the permission
  for (int i = 0; i < 3; ++i) loop.Step();
  EXPECT_FALSE(tool->GetWebCamera());
  ASSERT_TRUE(start(false));
  EXPECT_EQ(image->GetTexture(), tool->GetWebCamera());
  back.Show({1, 2, {{255, 0, 0, 255}, {0, 0, 255, 255}}});
  loop.Step();
  const rt::Vector2 size = rt::RectTransform::Of(*object).GetSize();
  EXPECT_FLOAT_EQ(size.x / size.y, 0.5f);
  const rt::Image seen = tool->GetWebCamera()->ToImage();
  EXPECT_EQ(At(seen, 0, 0), 'r');
  EXPECT_EQ(At(seen, 0, 1), 'b');
  EXPECT_EQ(image->GetTransform()->GetLocalScale(), (rt::Vector3{0.5f, -0.5f, 0.5f}));
  EXPECT_NEAR(image->GetTransform()->GetLocalEulerAngles().z, 270, 0.01f);

  const rt::Ref<rt::CameraTexture> medal = UserAuthorizationTool::OpenCamera(0, 1, 1, 30);
  medal->Play();
  back.Show({});  // as some devices do at first
  back.Show({3, 1, {{255, 0, 0, 255}, {0, 0, 255, 255}, {255, 0, 0, 255}}});
  EXPECT_EQ(medal->GetWidth(), 1);
  EXPECT_EQ(At(medal->ToImage(), 0, 0), 'b') << "the middle of the picture, not stretched";

  const rt::Ref<rt::CameraTexture> camera = tool->GetWebCamera();
  object->DestroyImmediate();
  loop.Step();
  EXPECT_FALSE(camera->IsPlaying()) << "nobody sees it";
  tool->Destroy();
  loop.Step();
  EXPECT_FALSE(WebCamTool::HasInstance());
}

}  // namespace
}  // namespace Kestrum::Framework::Tools
