#include "engine/core/Describe.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/render/LineRenderer.h"
#include "engine/render/MeshRenderer.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/SceneManager.h"
#include "engine/scene/content/Copy.h"
#include "play/water/ReadyWater.h"
#include "tests/support/Allocations.h"
#include "tests/support/ColorPictures.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Kestrum::Nimbo::Water2D {

// Moves the camera after a player, as late in the frame as a game can.
struct CameraMan : rt::Behaviour {
  RT_OBJECT(CameraMan)
  void OnLateFrame() override { rt::Camera::GetMain()->GetTransform()->Translate({0.1f, 0, 0}); }
};
RT_CLASS(CameraMan, RT_BASES(rt::Behaviour));

namespace {

using rt::Ref;

struct WaterTest : testing::Test {
  rt::TestLoop loop;
  rt::LogCapture log;
  Ref<rt::Camera> camera;
  Ref<WaterController> tap;

  WaterTest() {
    rt::Screen::Get().width = rt::Screen::Get().height = 256;
    camera = rt::New<rt::SceneObject>("eye")->AddComponent<rt::Camera>();
    camera->GetSceneObject()->SetTag("MainCamera");
    camera->GetTransform()->SetPosition({0, 2, -5});
    camera->SetIsOrthographic(true);
    camera->SetOrthographicSize(2.5f);
    camera->SetClearFlags(rt::CameraClear::SolidColor);
    camera->SetBackgroundColor({1, 0.8f, 0.4f, 1});
    tap = AddReadyWater({0, 4, 0});
  }
  ~WaterTest() {
    EXPECT_EQ(log.Lines(), std::vector<std::string>());
    rt::SceneManager::Reset();
    rt::RenderLoop::Reset();
    rt::Screen::Get() = rt::Screen();
  }
  int CountActive() const {
    return std::ranges::count_if(tap->waterList, [](auto& water) { return water->GetActive(); });
  }
  // Runs frames without drawing them, which is most of their cost.
  void PassUnseen(double seconds) {
    auto cameras = rt::Camera::GetAll();
    for (auto& each : cameras) each->SetEnabled(false);
    loop.Pass(seconds);
    for (auto& each : cameras) each->SetEnabled(true);
  }
};

TEST_F(WaterTest, CollectsInACupAndIsDrawnAsOneLiquid) {
  auto cup = rt::New<rt::SceneObject>("cup");
  for (auto [offset, size] : {std::pair<rt::Vector2, rt::Vector2>{{0, -0.25f}, {3, 0.5f}},
                              {{-1.25f, 1.5f}, {0.5f, 3}},
                              {{1.25f, 1.5f}, {0.5f, 3}}}) {
    auto wall = cup->AddComponent<rt::BoxCollider2D>();
    wall->offset = offset;
    wall->size = size;
  }
  auto outline = cup->AddComponent<rt::LineRenderer>();
  outline->positions = {{-1.15f, 3, 0}, {-1.15f, 0, 0}, {-1, -0.15f, 0}, {1, -0.15f, 0}, {1.15f, 0, 0}, {1.15f, 3, 0}};
  outline->startWidth = outline->endWidth = 0.15f;
  tap->setting.particleCount = 80;
  tap->GetTransform()->Rotate({0, 0, 5});
  rt::GraphicsDevice::Get();
  auto look = [&](const char* name) {
    loop.Step();
    test::Picture image(rt::TargetId::CameraTarget(), name);
    return image;
  };
  loop.Pass(0.05);
  const ImageController& images = *tap->imageController;
  EXPECT_FALSE(images.backgroundCollection->GetSceneObject()->GetActiveSelf());
  EXPECT_EQ(images.waterCollection->RenderTexture->GetWidth(), 128);
  EXPECT_LT(Distance(images.waterRenderer->GetTransform()->GetLocalScale(), {5, 5, 1}), 1e-3f);
  PassUnseen(2.5);
  look("water-pouring");
  PassUnseen(4);
  for (const Ref<Water>& water : tap->waterList) {
    rt::Vector3 place = water->GetTransform()->GetPosition();
    EXPECT_TRUE(water->GetActive() && std::abs(place.x) < 1 && place.y > 0 && place.y < 2);
  }

  rt::Image image = look("water");
  auto at = [&](float x, float y) {
    rt::Vector3 pixel = camera->WorldToScreenPoint({x, y, 0});
    return image.pixels[int(pixel.y) * image.width + int(pixel.x)];
  };
  int gaps = 0;
  for (float x = -0.8f; x < 0.8f; x += 0.02f)
    for (float y = 0.2f; y < 1.1f; y += 0.02f) gaps += at(x, y).r > 110 || at(x, y).b < 200;
  EXPECT_EQ(gaps, 0);
  EXPECT_NEAR(at(0, 0.5f).r, 255 * (0.8f * 0.13f + 0.2f), 15) << "the background shines through";
  EXPECT_EQ(at(0, 2.5f), (rt::Color32{255, 204, 102, 255}));

  camera->SetBackgroundColor({0, 0.8f, 0.4f, 1});
  EXPECT_NEAR((image = look("water-over-another-colour"), at(0, 0.5f).r), 255 * 0.8f * 0.13f, 15);
  camera->SetBackgroundColor({1, 0.8f, 0.4f, 1});

  const auto figure = rt::New<rt::SceneObject>("figure");
  figure->GetTransform()->SetPosition({0, 0.5f, -1});
  figure->AddComponent<rt::MeshFilter>()->mesh = rt::MakeSphere();
  figure->AddComponent<rt::MeshRenderer>()->SetSharedMaterial(rt::New<rt::Material>(rt::Shader::Find("Solid/Color")));
  EXPECT_EQ((image = look("water-behind-a-figure"), at(0, 0.5f)), (rt::Color32{255, 255, 255, 255}));
  // Seen from above, it is nearer than the water in the cup, but not than the tap.
  figure->GetTransform()->SetPosition({0, 1, -0.866f});
  camera->GetTransform()->SetPositionAndRotation({0, 3, -4.33f}, rt::Quaternion::Euler({30, 0, 0}));
  EXPECT_EQ((image = look("water-from-above"), at(0, 0.5f)), (rt::Color32{255, 255, 255, 255}));
  camera->GetTransform()->SetPositionAndRotation({0, 2, -5}, rt::Quaternion::Identity());
  figure->DestroyImmediate();

  // A second tap shows the same water, also while it waits.
  const auto copy = rt::Copy(tap->GetTransform()->GetRoot()->GetSceneObject());
  AddReadyWater({0, 9, 0})->setting.playOnAwake = false;
  rt::Screen::Get().width = 128;
  camera->SetOrthographicSize(5);
  camera->GetTransform()->Translate({0.5f, -1, 0});
  image = look("water-from-afar");
  EXPECT_EQ(images.waterCollection->RenderTexture->GetWidth(), 64);
  EXPECT_NEAR(at(0, 0.5f).r, 255 * (0.8f * 0.13f + 0.2f), 15) << "it stays in the cup when the view changes";
  EXPECT_EQ(at(0, -1), (rt::Color32{255, 204, 102, 255}));
  copy->DestroyImmediate();

  // The driver allocates for its draws, so the renderers are asked without it.
  for (auto& each : rt::Camera::GetAll()) each->SetEnabled(false);
  std::vector<rt::RendererDraw> draws;
  int64_t before = 0;
  for (int frame = 0; frame < 60; ++frame) {
    if (frame == 50) before = test_support::CountAllocations();
    tap->waterList[0]->rigidbody->velocity = {0, 0.1f};  // keeps them all awake
    loop.Step();
    draws.clear();
    for (const Ref<Water>& water : tap->waterList) {
      water->spriteRenderer->CollectDraws(draws);
      water->trailRenderer->CollectDraws(draws);
    }
  }
  EXPECT_EQ(test_support::CountAllocations(), before);
}

TEST_F(WaterTest, SpreadsOnTheGroundAlsoWhenItFallsStraightDown) {
  const auto ground = rt::New<rt::SceneObject>("ground")->AddComponent<rt::BoxCollider2D>();
  ground->size = {100, 1};
  for (const float speed : {4.0f, 0.0f}) {
    tap->setting.particleCount = 40;
    tap->setting.particle.speed = speed;
    tap->ResetGame();
    PassUnseen(4);
    for (const Ref<Water>& water : tap->waterList) EXPECT_LT(water->GetTransform()->GetPosition().y, 1.5f);
  }
}

TEST_F(WaterTest, PoursAtItsIntervalAndGoesOnWhereItWasStopped) {
  tap->setting.intervalTime = 0.1f;
  tap->setting.particleCount = 10;
  tap->setting.particle.physics = {.colliderSize = 0.1f, .gravityScale = 0};
  tap->GetTransform()->Rotate({0, 0, 90});
  PassUnseen(0.36);
  EXPECT_EQ(CountActive(), 4);
  EXPECT_LT(Distance(tap->waterList[0]->rigidbody->velocity, {4, 0}), 0.01f);
  tap->StopPourWater();
  PassUnseen(1);
  EXPECT_EQ(CountActive(), 4);
  for (bool shown : {false, true}) tap->GetSceneObject()->SetActive(shown);
  PassUnseen(0.25);
  EXPECT_EQ(CountActive(), 4) << "the game has stopped it";
  for (int i = 0; i < 3; ++i) tap->ContinuePourWater();
  PassUnseen(0.25);
  EXPECT_EQ(CountActive(), 7);
  PassUnseen(1);
  EXPECT_GT(tap->waterList[0]->GetTransform()->GetPosition().x, 9) << "launched once only";

  tap->loopTime = -1;
  tap->setting.particle.lifeTime = 1.5f;
  tap->ResetGame();
  PassUnseen(1.1);
  for (int launch = 0; launch < 10; ++launch, PassUnseen(0.1)) EXPECT_EQ(CountActive(), 10) << "a life is a whole one";
  tap->setting.particle.lifeTime = 0.3f;
  tap->ResetGame();
  EXPECT_EQ(CountActive(), 0);
  PassUnseen(3.08);
  EXPECT_NEAR(CountActive(), 3, 1);
  tap->setting.particleCount = 0;
  tap->ResetGame();
  PassUnseen(0.1);  // An endless pouring of nothing ends.
}

TEST_F(WaterTest, GoesOnAfterItWasHidden) {
  tap->setting.particleCount = 20;
  PassUnseen(0.5);
  for (bool shown : {false, true}) tap->GetSceneObject()->SetActive(shown);
  PassUnseen(3);
  EXPECT_EQ(CountActive(), 20);

  tap->setting.particle.lifeTime = 0.3f;
  tap->ResetGame();
  PassUnseen(0.2);
  EXPECT_GT(CountActive(), 2);
  tap->GetSceneObject()->SetActive(false);
  PassUnseen(0.5);
  EXPECT_EQ(CountActive(), 0) << "drops that have left a tap live no longer for its being hidden";
  tap->ResetGame();
  tap->GetSceneObject()->SetActive(true);
  PassUnseen(0.2);
  EXPECT_GT(CountActive(), 2);
}

TEST_F(WaterTest, FollowsTheGameToAnotherCamera) {
  rt::GraphicsDevice::Get();
  loop.Step();
  const Ref<rt::Camera> closeUp = rt::Copy(camera);
  closeUp->SetOrthographicSize(1);
  closeUp->SetCullingMask(-1);
  camera->SetEnabled(false);
  loop.Step();
  EXPECT_EQ(tap->imageController->waterCollection->camera->GetOrthographicSize(), 1);
  EXPECT_EQ(closeUp->GetCullingMask(), ~(1 << kDropLayer)) << "it sees the water, not the drops";
  rt::New<rt::SceneObject>("player")->AddComponent<CameraMan>();
  loop.Pass(0.1);
  EXPECT_EQ(tap->imageController->waterCollection->camera->GetTransform()->GetPosition(),
            closeUp->GetTransform()->GetPosition());
}

TEST_F(WaterTest, IsSeenAfterAnotherTapHasGoneWithItsCan) {
  const auto can = rt::New<rt::SceneObject>("can");
  tap->GetTransform()->SetParent(can->GetTransform());
  PassUnseen(0.1);
  const auto copy = rt::Copy(can);
  rt::Destroy(can);
  PassUnseen(0.1);
  EXPECT_TRUE(copy->GetComponentInChildren<WaterController>()->imageController->waterRenderer->GetEnabled());
  rt::Destroy(copy);
  tap = AddReadyWater({0, 4, 0});
  PassUnseen(0.1);
  EXPECT_TRUE(tap->imageController->waterRenderer->GetEnabled());
}

TEST_F(WaterTest, KeepsTenSpareParticlesAndLeavesNothing) {
  auto countAll = [] { return rt::SceneManager::FindComponents<Water>(true).size(); };
  tap->setting.particleCount = 30;
  PassUnseen(0.1);
  const Ref<Water> spare = tap->waterList[14];
  tap->setting.particleCount = 5;
  tap->ResetGame();
  PassUnseen(0.1);
  EXPECT_EQ(countAll(), 15u);
  tap->setting.particleCount = 6;
  tap->setting.particle.trail.startSize = -1;
  tap->ResetGame();
  EXPECT_TRUE(tap->waterList[5] == spare && !spare->trailRenderer->GetEnabled());
  const auto cupboard = rt::New<rt::SceneObject>("cupboard");
  cupboard->SetActive(false);
  rt::Copy(tap, cupboard->GetTransform())->ResetGame();
  rt::Destroy(cupboard);
  tap->setting.particle.layerStr = "unknown";
  EXPECT_THROW(tap->ResetGame(), rt::ArgumentException);
  rt::Destroy(tap->GetTransform()->GetRoot()->GetSceneObject());
  loop.Pass(0.05);
  EXPECT_EQ(rt::SceneManager::GetAllRoots().size(), 1u);
}

}  // namespace
}  // namespace Kestrum::Nimbo::Water2D
