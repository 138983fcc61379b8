#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/scene/content/SceneReader.h"
#include "rendering/corvane/animation/ParticleRenderer.h"
#include "rendering/corvane/animation/ParticleSystemAnimationPlayer.h"
#include "rendering/marpin/tests/PipelineFixture.h"

namespace Corvane::Particles {
namespace {

using test::IsNear;
using Materials = std::vector<rt::Ref<rt::Material>>;
using Meshes = std::vector<rt::Ref<rt::Mesh>>;

class Particles : public test::PipelineFixture {
 protected:
  // Takes quarter seconds, and returns how many particles there are after each.
  std::vector<int> Steps(int count) {
    std::vector<int> counts;
    for (int i = 0; i < count; ++i) {
      loop.Step(0.25);
      counts.push_back(manager->GetElementCount());
    }
    return counts;
  }
  // Has so many born at once, and none after them.
  void Burst(int count, float life = 100) {
    manager->SetMinimumLiftTime(life);
    manager->SetMaximumParticles(count);
    manager->SetRateOverTime(8.0f * count);
    Steps(2);
    manager->SetRateOverTime(0);
  }
  rt::Ref<ParticleTrack> AddTrack(const std::vector<rt::Vector3>& places) {
    auto path = rt::New<rt::SceneObject>("track");
    for (rt::Vector3 place : places) {
      auto point = rt::New<rt::SceneObject>("point")->AddComponent<ParticleTrackPoint>();
      point->SetAngle(45.0f * path->GetTransform()->GetChildCount());
      point->GetTransform()->SetParent(path->GetTransform());
      point->GetTransform()->SetPosition(place);
    }
    auto track = path->AddComponent<ParticleTrack>();
    Author(*manager, "m_Track", track);
    return track;
  }
  static rt::Ref<rt::Material> Instanced(const std::string& kind, rt::Color color = {1, 1, 1, 1}) {
    auto material = rt::New<rt::Material>(rt::Shader::Find("Corvane/Particles/" + kind));
    material->enableInstancing = true;
    material->SetColor(color);
    return material;
  }
  rt::Ref<ParticleRenderer> AddRenderer(const Materials& materials, const Meshes& meshes = {rt::MakeQuad()}) {
    auto renderer = object->AddComponent<ParticleRenderer>();
    Author(*renderer, "m_Materials", materials);
    Author(*renderer, "m_Meshes", meshes);
    return renderer;
  }
  static std::vector<int> GetBatches() {
    std::vector<int> sizes;
    for (auto* draw : Recorded<rt::command::DrawInstanced>()) sizes.push_back(int(draw->matrices.size()));
    return sizes;
  }

  rt::Ref<::Corvane::Rendering::CorvaneRenderFeature> feature = AddFeature("Marpin.Rendering.MarpinParticleFeature");
  rt::Ref<rt::SceneObject> object = rt::New<rt::SceneObject>("particles");
  rt::Ref<ParticleManager> manager = object->AddComponent<ParticleManager>();
};

TEST_F(Particles, EmissionFollowsRateDurationAndState) {
  manager->SetMinimumLiftTime(2);
  manager->SetRateOverTime(2);
  manager->SetDuration(1.5f);
  manager->SetLooping(false);
  EXPECT_EQ(Steps(13), (std::vector{0, 0, 1, 1, 2, 2, 2, 2, 2, 2, 1, 1, 0}));
  manager->SetLooping(true);
  manager->SetRateOverTime(4);
  manager->SetMaximumParticles(5);
  manager->Play();
  EXPECT_EQ(Steps(7), (std::vector{0, 1, 2, 3, 4, 5, 5}));
  manager->Pause();
  EXPECT_EQ(Steps(12).back(), 5);
  manager->Stop();
  EXPECT_EQ(Steps(2), (std::vector{0, 0}));

  manager->SetDuration(0);
  manager->Play();
  EXPECT_EQ(Steps(3).back(), 0);
  manager->SetDuration(1);
  EXPECT_GT(Steps(1).back(), 0);
  manager->SetEnabled(false);
  EXPECT_EQ(manager->GetElementCount(), 0);
}

TEST_F(Particles, WhatWasHeldBackIsNotMadeUpFor) {
  manager->SetMinimumLiftTime(100);
  manager->SetRateOverTime(0);
  Steps(8);
  manager->SetRateOverTime(4);
  manager->SetMaximumParticles(2);
  EXPECT_EQ(Steps(8), (std::vector{1, 2, 2, 2, 2, 2, 2, 2}));
  manager->SetMaximumParticles(100);
  EXPECT_EQ(Steps(2), (std::vector{4, 5}));
}

TEST_F(Particles, EachIsBornWithinItsRangesAndAgesByTheCurves) {
  manager->SetShape(ParticleManager::SHAPES::ELLIPSE);
  Author(*manager, "m_Ellipse", Math::Ellipse{{3, 1}, 0});
  Author(*manager, "m_DensityCurve", rt::AnimationCurve::Linear(0, 1, 1, 3));
  manager->GetSizeCurve() = rt::AnimationCurve::Linear(0, 1, 1, 0);
  manager->GetSpeedCurve() = rt::AnimationCurve::Constant(0, 1, 4);
  manager->GetBaseGradient()->alphaKeys = {{1, 0}, {0, 1}};
  manager->SetMaximumSize({2, 3, 1});
  manager->SetMaximumEulerAngles({0, 0, 90});
  Burst(500, 1);
  Steps(2);
  rt::Bounds spread{{0, 0, 2}, {}};
  std::set<int> sizes, turns;
  for (const ParticleElement& particle : manager->GetElements()) {
    const rt::Vector3 place = particle.GetPosition(), scale = particle.GetScale();
    spread.Encapsulate(place);
    sizes.insert(int(particle.scale.x * 10));
    turns.insert(int(particle.GetRotation().GetEulerAngles().z / 10));
    ASSERT_LE((rt::Vector2{place.x / 6, place.y / 2}.Magnitude()), 1.001f);
    ASSERT_NEAR(scale.z, 0.5f, 1e-4);
    ASSERT_NEAR(scale.y - 0.5f, 2 * (scale.x - 0.5f), 1e-4);
    ASSERT_NEAR(particle.color.a, 0.5f, 1e-4);
  }
  EXPECT_LT(rt::Distance(spread.extents, {6, 2, 0}), 1.5f);
  EXPECT_NEAR(spread.extents.z, 0, 1e-4);
  EXPECT_NEAR(sizes.size(), 10, 1);
  EXPECT_NEAR(turns.size(), 9, 1);
}

TEST_F(Particles, ANewbornLooksAsInItsNextMoment) {
  manager->GetSizeCurve() = rt::AnimationCurve::Linear(0, 0.25f, 1, 1);
  Author(*manager, "m_DensityCurve", rt::AnimationCurve::Linear(0, 0, 1, 1));
  manager->GetBaseGradient()->colorKeys = {{{1, 0, 0, 1}, 0}, {{0, 0, 1, 1}, 1}};
  for (auto alignment : {ParticleManager::ALIGNMENTS::LOCAL, ParticleManager::ALIGNMENTS::VELOCITY}) {
    manager->SetAlignment(alignment);
    manager->Play();
    Burst(1);
    const ParticleElement first = manager->GetElements()[0];
    Steps(1);
    const ParticleElement& next = manager->GetElements()[0];
    EXPECT_LT(rt::Angle(first.GetRotation(), next.GetRotation()), 0.1f) << int(alignment);
    EXPECT_NEAR(first.dynamic_scale, next.dynamic_scale, 0.01f);
    EXPECT_NEAR(first.density, next.density, 0.01f);
    EXPECT_TRUE(IsNear(first.color, next.color));
    manager->Stop();
  }
}

TEST_F(Particles, TheYoungerAreDrawnOverTheOlder) {
  manager->SetMinimumLiftTime(2);
  manager->SetRateOverTime(1500);
  manager->SetMaximumParticles(4000);
  for (int i = 0; i < 20; ++i) {
    loop.Step(0.15);
    ASSERT_TRUE(std::ranges::is_sorted(manager->GetElements(), {}, &ParticleElement::life_time)) << i;
  }
  EXPECT_GT(manager->GetElementCount(), 2500);
}

TEST_F(Particles, OneFollowsItsTrackTwistsWithItAndGoesOnPastTheEnd) {
  object->GetTransform()->SetPositionAndRotation({5, 5, 5}, rt::Quaternion::Euler(10, 70, 0));
  auto track = AddTrack({{0, 0, 0}, {2, 0, 0}, {2, 2, 0}});
  auto last = track->GetTransform()->GetChild(2);
  EXPECT_EQ(last->Find("Tangent Handle")->GetPosition(), (rt::Vector3{2, 3, 0}));
  const float length = track->GetTrack().GetLength();
  manager->SetSpeed(2 * length);
  manager->SetAxisAngleSpeed(2);
  manager->SetAlignment(ParticleManager::ALIGNMENTS::VELOCITY);
  auto expect = [&](rt::Vector3 place, float twist) {
    const ParticleElement& particle = manager->GetElements()[0];
    EXPECT_LT(rt::Distance(object->GetTransform()->TransformPoint(particle.GetPosition()), place), 1e-2f) << place.y;
    EXPECT_NEAR(particle.axis_angle, twist, 0.1f);
  };
  Burst(1);
  expect({0, 0, 0}, 0);
  Steps(1);
  expect({2, 0, 0}, 90);
  Steps(3);
  expect({2, 2 + length, 0}, 180);
  EXPECT_NEAR(
      (object->GetTransform()->GetRotation() * manager->GetElements()[0].GetRotation() * rt::Vector3::Forward()).y, 1,
      1e-3);

  last->SetPosition({2, 9, 0});
  track->SetIsDynamic(false);
  Steps(1);
  EXPECT_EQ(track->GetTrack().GetLength(), length);
  track->SetIsDynamic(true);
  Steps(1);
  EXPECT_GT(track->GetTrack().GetLength(), 11);
}

TEST_F(Particles, LookWhereTheyFlyWhileTheirTrackIsCarriedAlong) {
  AddTrack({{0, 0, 0}, {0, 4, 0}})->GetTransform()->SetParent(object->GetTransform());
  manager->SetAlignment(ParticleManager::ALIGNMENTS::VELOCITY);
  Burst(1);
  for (float step : {0.1f, 0.02f, 0.1f}) {
    object->GetTransform()->SetPosition(object->GetTransform()->GetPosition() + rt::Vector3{step, 0, 0});
    loop.Step();
    EXPECT_GT((manager->GetElements()[0].GetRotation() * rt::Vector3::Forward()).y, 0.99f);
  }
}

// Every particle has its own place and age, so a batch drawn with another's values shows.
class OnDevices : public Particles, public testing::WithParamInterface<std::tuple<bool, bool>> {};
INSTANTIATE_TEST_SUITE_P(, OnDevices, testing::Combine(testing::Bool(), testing::Bool()));

TEST_P(OnDevices, ThreeHundredOnATrackDrawInBatchesEachWithItsColourAndLifeTime) {
  const auto [isMobile, hasBuffers] = GetParam();
  rt::GraphicsCapabilities::Get().usesMobileShaders = isMobile;
  rt::GraphicsCapabilities::Get().hasConstantBuffers = hasBuffers;
  AddTrack({{-2.4f, 0, 0}, {2.4f, 0, 0}})->GetTransform()->GetChild(0)->GetChild(0)->SetPosition({2.4f, 0, 0});
  AddRenderer({Instanced("Opaque")}, {rt::MakeCube()});
  manager->GetBaseGradient()->colorKeys = {{{1, 0, 0, 1}, 0}, {{0, 0, 1, 1}, 1}};
  manager->SetMinimumSize({0.4f, 0.4f, 0.4f});
  manager->SetMaximumSize({0.4f, 0.4f, 0.4f});
  manager->SetMinimumLiftTime(1.5f);
  manager->SetSpeed(3.2f);
  manager->SetRateOverTime(240);
  manager->SetMaximumParticles(300);
  EXPECT_EQ(Steps(6).back(), 300);
  manager->Pause();
  const Picture picture = Draw();
  EXPECT_EQ(GetBatches(), (isMobile ? std::vector{128, 128, 44} : std::vector{256, 44}));
  for (const ParticleElement& particle : manager->GetElements())
    ASSERT_TRUE(IsNear(Seen(picture, particle.GetPosition()), particle.color));
  EXPECT_TRUE(IsNear(Seen(picture, {0, 0.4f, 0}), {}));

  auto fading = Instanced("Additive", {1, 1, 1, 0.015f});
  fading->SetFloat("_FadeTime", 3);
  Author(*object->GetComponent<ParticleRenderer>(), "m_Materials", Materials{fading});
  EXPECT_TRUE(IsNear(Seen(Draw(), {-2.4f, 0, 0}), {0.94f, 0, 0}, 0.06f))
      << "two faces each of sixty newborn at half their alpha";
}

TEST_F(Particles, EachPairOfMeshAndMaterialIsOneDrawOfWhatIsInView) {
  manager->SetShape(ParticleManager::SHAPES::ELLIPSE);
  Author(*manager, "m_Ellipse", Math::Ellipse{{8, 1}, 0});
  manager->SetSpeed(0);
  const Materials materials{Instanced("Opaque"), Instanced("Transparent", {0, 1, 0, 0.5f})};
  const Meshes meshes{rt::MakeQuad(), rt::MakeQuad(), rt::MakeQuad()};
  auto renderer = AddRenderer(materials, meshes);
  camera->GetTransform()->SetLocalScale({0.5f, 1, 0.01f});
  Burst(300);
  Draw();
  std::vector<int> expected(6);
  for (const ParticleElement& particle : manager->GetElements()) {
    expected[particle.material_index % 2 * 3 + particle.mesh_index % 3] +=
        std::abs(particle.position.x) < 0.5f + 5 / std::sqrt(3.0f);
    ASSERT_TRUE(renderer->GetBox().Contains({particle.position.x, particle.position.y, renderer->GetBox().center.z}));
  }
  ASSERT_EQ(GetBatches(), expected);
  EXPECT_EQ(Recorded<rt::command::DrawInstanced>()[4]->material, materials[1]);
  EXPECT_EQ(Recorded<rt::command::DrawInstanced>()[4]->mesh, meshes[1]);

  camera->SetCullingMask(2);
  Draw();
  EXPECT_EQ(std::ranges::count(GetPasses(), "Particles"), 0);
}

TEST_F(Particles, RenderersShareThePassOfTheirEventAndUnfitOnesDrawNothing) {
  auto material = Instanced("Opaque");
  material->SetName("Spark");
  auto first = AddRenderer({material}), second = AddRenderer({material}), late = AddRenderer({material});
  late->SetPassEvent(PassEvent::BeforeRenderingTransparents);
  late->SetPassEventOffset(3);
  Burst(1);
  ASSERT_EQ(feature->GetRenderPasses().size(), 2);
  EXPECT_EQ(int(feature->GetRenderPasses()[0]->GetRenderEvent()), 453);
  EXPECT_EQ(GetBatches().size(), 3);

  late->SetEnabled(false);
  Author(*first, "m_Meshes", Meshes{rt::MakeQuad(), nullptr});
  material->enableInstancing = false;
  Draw();
  EXPECT_EQ(log.Lines(), (Names{"the mesh 1 is null.", "the material Spark is not suppored instancing."}));
  EXPECT_TRUE(feature->GetRenderPasses().empty());
  log.Clear();
}

TEST_F(Particles, AnAuthorCanWriteAllOfAnEmitter) {
  const rt::ContentText text(R"(object Sparks
  Corvane.Particles.ParticleManager
    m_Shape: ELLIPSE
    m_Alignment: VELOCITY
    m_Ellipse: {radius: (2 1) rad: 0.5}
    m_SizeCurve: {keys: [{time: 0 value: 1} {time: 1 value: 0}]}
    m_BaseGradient: !rt.Gradient
      colorKeys: [{color: (1 0 0 1) time: 0}]
    m_Track: &path
  Corvane.Particles.ParticleRenderer
    m_PassEvent: BeforeRenderingTransparents
  object Path &path
    Corvane.Particles.ParticleTrack
)",
                             "sparks.template");
  const auto read = rt::SceneReader(text, nullptr).ReadObjects().at(0);
  EXPECT_EQ(read->GetComponent<ParticleManager>()->GetBaseGradient()->Evaluate(0), (rt::Color{1, 0, 0, 1}));
  EXPECT_EQ(read->GetComponent<ParticleManager>()->GetShape(), ParticleManager::SHAPES::ELLIPSE);
  rt::DestroyImmediate(read);
}

class Interrupting : public rt::Behaviour {
  RT_LOCAL_OBJECT(Interrupting, rt::Behaviour)
  void OnFrame() override { Count(); }
  void OnLateFrame() override { Count(); }
  void Count() {
    if (calls-- == 0) call();
  }
  int calls = -1;
  std::function<void()> call;
};

TEST_F(Particles, AnythingMayGoWhileJobsRunOrTheFrameIsDrawn) {
  rt::Ref<Interrupting> interrupting;
  At(PassEvent::AfterRenderingPrePasses, [&](Context&) { interrupting->Count(); });
  for (int round = 0; round < 15; ++round) {
    rt::DestroyImmediate(object);
    object = rt::New<rt::SceneObject>("particles");
    manager = object->AddComponent<ParticleManager>();
    manager->SetMinimumSize({0.01f, 0.01f, 0.01f});
    manager->SetMaximumSize({0.01f, 0.01f, 0.01f});
    auto track = AddTrack({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}});
    auto renderer = AddRenderer({Instanced("Opaque")});
    const rt::Ref<rt::EngineObject> victims[] = {manager, track, renderer, renderer->GetMesh(0),
                                                 track->GetTransform()->GetChild(1)->GetSceneObject()};
    interrupting = object->AddComponent<Interrupting>();
    interrupting->call = [&] { rt::DestroyImmediate(victims[round / 3]); };
    Burst(2000);
    interrupting->calls = round % 3;
    Steps(2);
    EXPECT_EQ(GetBatches().size(), round / 3 == 1 || round / 3 == 4 ? 16 : 0) << round;
    if (log.Contains("the mesh 0 is null.")) log.Clear();
  }
}

TEST_F(Particles, TheAnimationPlayerRunsAClockInOneChannelOfWhatFlies) {
  auto system = object->AddComponent<rt::ParticleSystem>();
  system->rate = 0;
  system->Emit(2);
  system->Stop();
  auto player = object->AddComponent<Animation::ParticleSystemAnimationPlayer>();
  player->SetSpeed(2);
  player->SetChannel(7);
  player->SetStream(rt::ParticleCustomData::Custom2);
  Steps(3);
  system->Pause();
  Steps(1);
  std::vector<rt::Vector4> data;
  system->GetCustomData(data, rt::ParticleCustomData::Custom2);
  EXPECT_EQ(data, std::vector(2, rt::Vector4{0, 0, 0, 1.5f}));
}

}  // namespace
}  // namespace Corvane::Particles
