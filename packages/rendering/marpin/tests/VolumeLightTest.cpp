#include "rendering/marpin/tests/LightFixture.h"
#include "rendering/marpin/volume-light/VolumeLightFeature.h"

namespace Marpin::Rendering {
namespace {

// A green beam shines down through the middle of the picture from above it, 60 degrees wide.
class Beam : public test::LightFixture {
 protected:
  Beam() {
    asset->GetFeatures().push_back(feature);
    light->color = {0, 1, 0, 1};
    light->spotAngle = 60;
    light->innerSpotAngle = 59;
    light->range = 6;
    beam->SetScatter(1);
    beam->SetDensity(0.3f);
    beam->SetDistanceFade(0);
  }
  void SetUp() override {
    SetScreen(129, 128);
    marpin->SetCreateDepthTexture(true);
  }
  // What air of the beam's density sends back over that length.
  static float Scattered(float length) { return 1 - std::exp(-0.3f * length); }
  static constexpr float kWidth = 2 * 2.5f * 0.57735f;  // in the middle of the picture

  rt::Ref<VolumeLightFeature> feature = rt::DataAsset::Create<VolumeLightFeature>();
  rt::Ref<rt::Light> light = AddLight(rt::LightType::Spot, {0, 2.5f, 0});
  rt::Ref<VolumeLight> beam = light->GetSceneObject()->AddComponent<VolumeLight>();
};

TEST_F(Beam, IsAsBrightAsTheAirThatTheEyeLooksThrough) {
  const Picture picture = Draw();
  EXPECT_TRUE(test::IsNear(Seen(picture, {}), {0, Scattered(kWidth), 0}));
  EXPECT_EQ(Seen(picture, {2, 1, 0}).g, 0);
  EXPECT_EQ(Taken("_VolumeLight")->width, 64);

  beam->SetIgnoreInside(true);
  EXPECT_LT(LargestDifference(Draw(), picture), 0.03f) << "as a mesh";
  const uint32_t version = beam->GetMesh()->GetVersion();
  Add(rt::MakeQuad(), {}, Unlit({0.5f, 0, 0, 1}));
  EXPECT_TRUE(test::IsNear(Seen(Draw(), {}), {0.5f, Scattered(kWidth / 2), 0})) << "a wall ends it half way";
  EXPECT_EQ(beam->GetMesh()->GetVersion(), version);

  camera->GetTransform()->SetPosition({0, 0, -1.3f});
  EXPECT_EQ(Seen(Draw(), {}).g, 0) << "the mesh from inside";
  beam->SetIgnoreInside(false);
  EXPECT_NEAR(Seen(Draw(), {}).g, Scattered(1), 0.02);
  camera->GetTransform()->SetPositionAndRotation({0, 2, 0}, rt::Quaternion::Euler({90, 0, 0}));
  EXPECT_NEAR(Draw().At(50, 64).g, Scattered(5.3f), 0.03) << "along the beam";
}

TEST_F(Beam, AsAMeshItIsTheSameOnAScaledLampAndAfterAnotherBeam) {
  auto first = AddLight(rt::LightType::Spot, {-2, 2, 0});
  first->range = 1;
  first->intensity = 50;
  first->GetSceneObject()->AddComponent<VolumeLight>()->SetAlpha(0.02f);
  light->innerSpotAngle = light->spotAngle;
  const Picture picture = Draw();
  EXPECT_NEAR(Seen(picture, {}).g, Scattered(kWidth), 0.02);
  beam->SetIgnoreInside(true);
  light->GetTransform()->SetLocalScale({0.2f, 0.2f, 0.2f});
  EXPECT_LT(LargestDifference(Draw(), picture), 0.03f);
}

TEST_F(Beam, ShowsShadowsCookieNoiseAndFading) {
  const float whole = Seen(Draw(), {0, -1, 0}).g;
  auto seenWith = [&](auto change) { return change(), Seen(Draw(), {0, -1, 0}).g / whole; };
  EXPECT_LT(seenWith([&] { beam->SetDistanceFade(1); }), 0.6f);
  beam->SetDistanceFade(0);
  beam->SetDensityNoiseStrength(1);
  EXPECT_EQ(seenWith([&] { beam->SetDensityNoise2D(rt::Texture2D::Black()); }), 0);
  beam->SetDensityNoise2D(nullptr);
  EXPECT_NEAR(seenWith([&] { light->cookie = Plain(4, {0, 128, 0, 255}); }), 0.5, 0.03);

  light->shadows = rt::LightShadows::Hard;
  AddLight(rt::LightType::Directional, {})->color = {1, 0, 0, 1};
  Add(rt::MakeCube(), {1, 1.5f, 0}, Lit(), {2, 0.1f, 2});
  const Picture picture = Draw();
  EXPECT_LT(Seen(picture, {0.7f, -1, 0}).g, 0.02f);
  EXPECT_GT(Seen(picture, {-0.7f, -1, 0}).g, 0.25f);
}

TEST_F(Beam, InHighQualityItGathersOverFrames) {
  feature->SetLowQuality(false);
  marpin->SetCreateMotionTexture(true);
  EXPECT_EQ(Seen(Draw(), {}).g, 0) << "the camera stores no depth";
  marpin->SetIsStoreDepthTexture(true);
  Add(rt::MakeQuad(), {0, 0, 4}, Unlit(rt::Color::Black()), {3, 3, 1});
  for (int i = 0; i < 12; ++i) Draw();
  EXPECT_NEAR(Seen(Draw(), {}).g, Scattered(kWidth), 0.03);
  beam->SetAlpha(0);
  EXPECT_NEAR(Seen(Draw(), {}).g, Scattered(kWidth) * 0.7, 0.03);
  SetScreen(64, 64);
  EXPECT_EQ(Seen(Draw(), {}).g, 0) << "another size starts from black";
}

TEST_F(Beam, IsAbsentWhereItCannotBeSeen) {
  auto runs = [&] { return Draw(), Taken("_VolumeLight").has_value(); };
  EXPECT_TRUE(runs());
  light->type = rt::LightType::Point;
  EXPECT_FALSE(runs());
  light->type = rt::LightType::Spot;
  light->GetTransform()->SetPositionAndRotation({0, 0, -6}, rt::Quaternion::Euler({0, 180, 0}));
  EXPECT_FALSE(runs()) << "behind the camera";
  light->GetTransform()->SetEulerAngles({});
  EXPECT_TRUE(runs());
  marpin->SetCreateDepthTexture(false);
  EXPECT_FALSE(runs());
  marpin->SetCreateDepthTexture(true);
  const rt::Ref<rt::Mesh> mesh = beam->GetMesh();
  beam->SetEnabled(false);
  EXPECT_FALSE(runs());
  EXPECT_FALSE(mesh);
}

class BeamOnLowShaderLevel : public Beam {
  void SetUp() override {
    rt::GraphicsCapabilities::Get().shaderLevel = 35;
    Beam::SetUp();
  }
};
TEST_F(BeamOnLowShaderLevel, OnlyTheSurfacesAreLit) {
  Add(rt::MakeCube(), {0, -2, 0}, Lit(), {3, 1, 3});
  const Picture picture = Draw();
  EXPECT_EQ(Seen(picture, {}).g, 0);
  EXPECT_GT(Seen(picture, {0, -1.5f, 0}).g, 0.2f);
}

}  // namespace
}  // namespace Marpin::Rendering
