#include "engine/render/SimpleSettings.h"
#include "rendering/corvane/image-processing/effects/Bloom.h"
#include "rendering/corvane/image-processing/tests/EffectFixture.h"
#include "rendering/corvane/rendering/layered/IRSBaseRenderer.h"
#include "rendering/marpin/effects/FrameBlur.h"

namespace Marpin::Rendering {
namespace {

using test::IsNear;
using PipelineEffects = test::EffectFixture;

TEST_F(PipelineEffects, AFrameBlurFreezesTheOpaqueObjectsUntilItIsEnabledAgain) {
  auto square = Add(rt::MakeQuad(), {}, Unlit(Grey(1)))->GetTransform();
  const Light plain = Measure(Draw());
  auto blur = AddEffect<FrameBlur>();
  blur->SetCoreShader(rt::Shader::Find("Marpin/Frame Blur"));
  const Picture still = Draw();
  const Light light = Measure(still);
  EXPECT_NEAR(light.sum, plain.sum, 3);
  EXPECT_NEAR(light.centre.x, 32, 0.1f);
  EXPECT_GT(light.spread.x, plain.spread.x * 1.3f);

  square->SetPosition({1, 0, 0});
  EXPECT_EQ(LargestDifference(Draw(), still), 0);
  EXPECT_EQ(SizesOf("_GaussianBlur0"), Sizes());
  Add(rt::MakeQuad(), {-2, 2, 0}, Unlit({0, 1, 0, 0.5f}));
  EXPECT_TRUE(IsNear(Seen(Draw(), {-2, 2, 0}), {0, 0.5f, 0}));
  square->GetSceneObject()->SetActive(false);
  EXPECT_EQ(Draw().At(32, 32).r, still.At(32, 32).r) << "no opaque object is left";
  blur->SetEnabled(false);
  blur->SetEnabled(true);
  camera->SetBackgroundColor({0, 0, 1, 1});
  EXPECT_TRUE(IsNear(Draw().At(32, 32), {0, 0, 1})) << "a still of nothing";
  square->GetSceneObject()->SetActive(true);
  blur->SetEnabled(false);
  blur->SetEnabled(true);
  EXPECT_GT(Measure(Draw()).centre.x, 40);

  SetScreen(40, 20);
  blur->SetIterations(9);
  Draw();
  EXPECT_EQ(SizesOf("_GaussianBlur0"), (Sizes{{40, 20}, {20, 10}}));
  marpin->SetReadableBuffer(false);
  Draw();
  EXPECT_EQ(std::ranges::count(GetPasses(), "Frame Blur"), 0);
}

TEST_F(PipelineEffects, AFrameBlurTakesTheSkyAndWhatGlowsAlong) {
  AddFeature("Marpin.Rendering.IRSFeature");
  camera->SetClearFlags(rt::CameraClear::Skybox);
  camera->GetSceneObject()->AddComponent<rt::Skybox>()->material =
      rt::New<rt::Material>(rt::Shader::Find("Skybox/Gradient"));
  auto glowing = rt::Cast<::Corvane::Rendering::IRSBaseRenderer>(
      Add(rt::MakeQuad(), {}, Unlit({1, 0, 0, 1}))->GetSceneObject()->AddComponent(*rt::Type::Find("BloomRenderer")));
  glowing->SetCombinerShader(rt::Shader::Find("Corvane/ISR/Over"));
  Author(*glowing, "m_Bloom", rt::DataAsset::Create<::Corvane::Rendering::Bloom>());
  const rt::Vector3 atItsEdge{0.44f, 0, 0};
  EXPECT_EQ(Seen(Draw(), atItsEdge).g, 0);
  AddEffect<FrameBlur>();
  EXPECT_GT(Seen(Draw(), atItsEdge).g, 0.1f);
}

TEST_F(PipelineEffects, ARoundThingGlowsWithSmoothEdgesTooAndGlassStaysGlass) {
  SetScreen(128, 128);
  AddFeature("Marpin.Rendering.IRSFeature");
  const auto ball = Add(rt::MakeSphere(), {}, Unlit({1, 0, 0, 1}));
  auto glowing = rt::Cast<::Corvane::Rendering::IRSBaseRenderer>(
      ball->GetSceneObject()->AddComponent(*rt::Type::Find("BloomRenderer")));
  glowing->SetCombinerShader(rt::Shader::Find("Corvane/ISR/Over"));
  Author(*glowing, "m_Bloom", rt::DataAsset::Create<::Corvane::Rendering::Bloom>());
  for (bool isSmooth : {false, true}) {
    marpin->SetMultiSampleAntiAliasing(isSmooth);
    EXPECT_GT(Seen(Draw(), {0.56f, 0, 0}).r, 0.06f) << isSmooth;
  }
  marpin->SetMultiSampleAntiAliasing(false);
  Add(rt::MakeQuad(), {0, 0, -2}, Unlit({0, 0, 1, 1}), {0.05f, 9, 1});
  const Picture withCable = Draw();
  for (float x : {-0.01f, 0.01f}) EXPECT_GT(Seen(withCable, {x, 0, -2}).b, 0.5f) << "a cable hangs before it";
  ball->SetSharedMaterial(Unlit({1, 0, 0, 0.4f}));
  EXPECT_LT(Seen(Draw(), {0.2f, 0, 0}).r, 0.7f);
}

TEST_F(PipelineEffects, ABloomRendererLetsItsObjectAloneGlow) {
  SetScreen(128, 128);
  AddFeature("Marpin.Rendering.IRSFeature");
  Add(rt::MakeQuad(), {0, 0, 1}, Unlit({0, 0, 0.5f, 1}), {20, 20, 1});
  const rt::Color red{1, 0, 0, 1};
  Add(rt::MakeQuad(), {1.5f, 0, 0}, Unlit(red));
  auto glowing = rt::Cast<::Corvane::Rendering::IRSBaseRenderer>(
      Add(rt::MakeQuad(), {-1.5f, 0, 0}, Unlit(red))->GetSceneObject()->AddComponent(*rt::Type::Find("BloomRenderer")));
  glowing->SetCombinerShader(rt::Shader::Find("Corvane/ISR/Over"));
  Draw();
  EXPECT_EQ(std::ranges::count(GetPasses(), "IRS"), 0);

  auto bloom = rt::DataAsset::Create<::Corvane::Rendering::Bloom>();
  Author(*glowing, "m_Bloom", bloom);
  const rt::Vector3 beside{-0.92f, 0, 0};
  Picture picture = Draw();
  EXPECT_GT(Seen(picture, beside).r, 0.06f);
  EXPECT_NEAR(Seen(picture, beside).b, 0.5f, 0.01f);
  EXPECT_EQ(Seen(picture, {0.92f, 0, 0}).r, 0);

  // The camera does not see either of them by itself.
  camera->SetCullingMask(1);
  auto front = Add(rt::MakeQuad(), {0, 2, 0}, Unlit({0, 1, 0, 1}));
  front->GetSceneObject()->SetLayer(5);
  glowing->GetSceneObject()->SetLayer(5);
  Author(*glowing, "m_OverrideRenderer", rt::Ref<rt::Renderer>(front));
  bloom->SetActived(false);
  picture = Draw();
  EXPECT_EQ(Seen(picture, beside).r, 0);
  EXPECT_TRUE(IsNear(Seen(picture, {-1.5f, 0, 0}), red));
  EXPECT_TRUE(IsNear(Seen(picture, {0, 2, 0}), {0, 1, 0}));
}

}  // namespace
}  // namespace Marpin::Rendering
