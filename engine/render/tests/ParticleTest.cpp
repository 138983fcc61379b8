#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/physics/Physics.h"
#include "engine/render/Camera.h"
#include "engine/render/ParticleSystem.h"
#include "engine/render/RenderPipeline.h"
#include "engine/scene/ParticleListener.h"
#include "engine/scene/SceneManager.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace particle_test {
using namespace rt;

class Ear : public Component, public IParticleListener {
  RT_OBJECT(Ear)
  std::vector<std::string> heard;
  void OnParticleHit(const Ref<SceneObject>& other) override { heard.push_back(other->GetName()); }
};

class ParticleTest : public testing::Test {
 protected:
  ~ParticleTest() override {
    SceneManager::Reset();
    RenderLoop::Reset();
    Screen::Get() = Screen();
    EXPECT_EQ(log.Lines(LogType::Error), std::vector<std::string>());
  }
  // One that has sent out nothing yet.
  static Ref<ParticleSystem> Add(const char* name, const Ref<SceneObject>& parent = nullptr) {
    auto object = New<SceneObject>(name);
    if (parent) object->GetTransform()->SetParent(parent->GetTransform(), false);
    auto particles = object->AddComponent<ParticleSystem>();
    particles->Stop();
    return particles;
  }

  LogCapture log;
  TestLoop loop;
};

TEST_F(ParticleTest, AWideSpreadReachesAllSidesAndANarrowOneIsACone) {
  for (auto [spread, back] : {std::pair(180.f, -1.f), {90.f, 0.f}, {45.f, 0.7f}}) {
    auto burst = Add("burst");
    burst->spread = spread;
    burst->speed = 1;
    burst->size = 0;
    burst->Emit(1000);
    loop.Pass(1);
    const Bounds bounds = burst->GetBounds();
    EXPECT_NEAR(bounds.center.z + bounds.extents.z, 1, 0.05f) << spread;
    EXPECT_NEAR(bounds.center.z - bounds.extents.z, back, 0.05f) << spread;
    EXPECT_NEAR(bounds.extents.x, spread < 90 ? 0.7f : 1, 0.05f) << spread;
  }
}

TEST_F(ParticleTest, OnePassEndsWithItsLastParticle) {
  auto sparks = Add("sparks"), smoke = Add("smoke", sparks->GetSceneObject());
  for (auto& system : {sparks, smoke}) {
    system->duration = 1;
    system->lifetime = 0.5f;
    system->rate = 4;
    system->isLooping = false;
  }
  smoke->isLooping = true;
  sparks->burst = 3;
  EXPECT_FALSE(sparks->IsAlive());
  sparks->Play();
  EXPECT_TRUE(smoke->IsPlaying());
  EXPECT_EQ(sparks->GetParticleCount(), 0);
  loop.Step(0.25);
  EXPECT_EQ(sparks->GetParticleCount(), 4);
  EXPECT_EQ(smoke->GetParticleCount(), 1);
  loop.Step(0.25);
  EXPECT_EQ(sparks->GetParticleCount(), 5);
  loop.Step(0.25);  // the first four are old
  EXPECT_EQ(sparks->GetParticleCount(), 2);
  loop.Step(0.25);
  EXPECT_FALSE(sparks->IsPlaying());
  EXPECT_TRUE(sparks->IsAlive(false));
  loop.Pass(0.5);
  EXPECT_FALSE(sparks->IsAlive(false));
  EXPECT_TRUE(sparks->IsAlive());
  sparks->Stop();
  loop.Pass(0.5);
  EXPECT_FALSE(sparks->IsAlive());
}

TEST_F(ParticleTest, EachPlayOfABurstSendsIt) {
  auto stars = Add("stars");
  stars->isLooping = false;
  stars->rate = 0;
  stars->burst = 12;
  stars->lifetime = 1;
  for (int play = 1; play <= 2; ++play) {
    stars->Play();
    stars->Play();
    loop.Step(0.25);
    EXPECT_EQ(stars->GetParticleCount(), 12 * play);
    EXPECT_TRUE(stars->IsPlaying());
  }
}

TEST_F(ParticleTest, AHiddenOneKeepsNothingForLater) {
  auto sparks = Add("sparks");
  sparks->playOnStart = false;
  sparks->GetSceneObject()->SetActive(false);
  sparks->Emit(5);
  sparks->GetSceneObject()->SetActive(true);
  EXPECT_EQ(sparks->GetParticleCount(), 0);
}

TEST_F(ParticleTest, OddSettingsDoNoHarm) {
  auto particles = Add("odd");
  particles->Play();
  particles->duration = 0;
  particles->rate = 1e30f;
  particles->spread = -90;
  particles->maxParticles = 7;
  particles->lifetime = 0;
  loop.Step(0.1);
  EXPECT_EQ(particles->GetParticleCount(), 0);
  for (float wrong : {1e-40f, -1.f, std::nanf("")}) {
    particles->duration = wrong;
    loop.Step(0.1);
  }
  particles->duration = 1;
  particles->lifetime = 1;
  loop.Step(0.1);
  EXPECT_LE(particles->GetParticleCount(), 7);
  particles->GetSceneObject()->SetActive(false);
  EXPECT_FALSE(particles->IsAlive());
}

TEST_F(ParticleTest, BouncesOffWhatItHits) {
  auto wall = New<SceneObject>("wall");
  wall->AddComponent<BoxCollider>()->SetSize({10, 10, 1});
  wall->GetTransform()->SetPosition({0, 0, 3});
  auto ear = wall->AddComponent<Ear>();
  auto zone = New<SceneObject>("a trigger just in front of the wall")->AddComponent<BoxCollider>();
  zone->SetSize({10, 10, 1.2f});
  zone->SetIsTrigger(true);
  zone->GetTransform()->SetPosition({0, 0, 3});
  auto ball = Add("ball");
  auto own = ball->GetSceneObject()->AddComponent<Ear>();
  ball->collides = true;
  ball->burst = 2;
  ball->rate = ball->spread = 0;
  ball->size = 0.2f;
  ball->speed = 10;
  ball->isLooping = false;
  ball->Play();
  loop.Step(0.1);
  EXPECT_EQ(ear->heard.size(), 0u);
  for (int i = 0; i < 5; ++i) loop.Step(0.1);
  EXPECT_EQ(ear->heard, std::vector<std::string>{"ball"});
  EXPECT_EQ(own->heard, std::vector<std::string>{"wall"});
  EXPECT_LT(ball->GetBounds().center.z, 2.5f);
}

TEST_F(ParticleTest, APauseHoldsAllAndCustomDataStaysWithItsParticle) {
  auto sparks = Add("sparks");
  sparks->lifetime = 0.6f;
  sparks->rate = 4;
  sparks->Play();
  for (int i = 0; i < 2; ++i) loop.Step(0.25);
  std::vector<Vector4> data{{1, 0, 0, 0}, {2, 0, 0, 0}, {3, 0, 0, 0}};
  sparks->SetCustomData(data, ParticleCustomData::Custom2);
  sparks->Pause();
  loop.Pass(2);
  EXPECT_TRUE(!sparks->IsPlaying() && sparks->IsAlive());
  sparks->Play();
  for (int i = 0; i < 2; ++i) loop.Step(0.25);
  sparks->GetCustomData(data, ParticleCustomData::Custom2);
  EXPECT_EQ(data, (std::vector<Vector4>{{2, 0, 0, 0}, {}, {}}));
  sparks->Stop();
  sparks->Pause();
  sparks->Play();
  EXPECT_TRUE(sparks->IsPlaying()) << "what was stopped before the pause begins anew";
  sparks->Stop(true, ParticleStopBehavior::StopEmittingAndClear);
  EXPECT_FALSE(sparks->IsAlive());
}

TEST_F(ParticleTest, FacesTheCameraWhereverThatIs) {
  Screen::Get().width = Screen::Get().height = 64;
  auto eye = New<SceneObject>("eye");
  eye->GetTransform()->SetPosition({5, 0, 0});
  eye->GetTransform()->LookAt(Vector3());
  auto camera = eye->AddComponent<Camera>();
  camera->SetClearFlags(CameraClear::SolidColor);
  camera->SetBackgroundColor(Color::Black());
  auto particles = Add("square");
  particles->burst = 1;
  particles->rate = particles->speed = 0;
  particles->size = 2;
  particles->startColor = particles->endColor = {1, 0, 0, 1};
  particles->Play();
  GraphicsDevice::Get();
  loop.Step(0.01);
  Image image = GraphicsDevice::Get().ReadPixels(TargetId::CameraTarget());
  auto pixel = [&](int x, int y) { return image.pixels[static_cast<size_t>(y) * 64 + x]; };
  EXPECT_EQ(pixel(32, 32), (Color32{255, 0, 0, 255}));
  EXPECT_EQ(pixel(23, 41), (Color32{255, 0, 0, 255}));  // 2 of 5.8 units, a third of the picture
  EXPECT_EQ(pixel(18, 32), (Color32{0, 0, 0, 255}));
}

RT_CLASS(Ear, RT_BASES(rt::Component, rt::IParticleListener));

}  // namespace particle_test
