#include "engine/files/File.h"
#include "engine/render/Light.h"
#include "engine/render/SceneLighting.h"
#include "rendering/corvane/image-processing/effects/Bloom.h"
#include "rendering/corvane/rendering/layered/IRSBaseRenderer.h"
#include "rendering/marpin/tests/PipelineFixture.h"

namespace {

// A toy on a floor, with the toybox's material.
class SoftToys : public test::PipelineFixture {
 protected:
  SoftToys() {
    rt::New<rt::SceneObject>("sun")->AddComponent<rt::Light>()->type = rt::LightType::Directional;
    material->SetVector("_Tint", {0.5f, 0.5f, 0.5f, 1});
    Add(rt::MakeCube(), {0, -1.5f, 0}, material, {10, 1, 10});
  }
  rt::Ref<rt::Material> material = rt::New<rt::Material>(
      rt::Shader::Parse(rt::File::ReadAllText("games/toybox/content/toybox/soft.shader"), "soft.shader"));
  rt::Ref<rt::MeshRenderer> toy = Add(rt::MakeCube(), {0, 0, 2}, material, {10, 2, 1});
};

TEST_F(SoftToys, StandInTheScenesFogInBothPipelines) {
  const auto fog = rt::New<rt::SceneObject>("fog")->AddComponent<rt::SceneLighting>();
  fog->fogColor = rt::Color{1, 0, 1, 1};
  fog->fogDensity = 1;
  for (const auto& pipeline : {rt::Ref<rt::RenderPipelineAsset>(asset), rt::Ref<rt::RenderPipelineAsset>()}) {
    rt::RenderLoop::SetDefaultPipeline(pipeline);
    fog->fog = false;
    EXPECT_GT(Seen(Draw(), {0, 0, 1.5f}).g, 0.2f);
    fog->fog = true;
    EXPECT_TRUE(test::IsNear(Seen(Draw(), {0, 0, 1.5f}), {1, 0, 1}));
  }
}

TEST_F(SoftToys, ShadeTheFloorAndGlowInTheirOwnLight) {
  marpin->SetReadableBuffer(true);
  marpin->SetPreRenderedDepth(true);
  marpin->SetPreRenderedNormal(true);
  AddFeature("Marpin.Rendering.IRSFeature");
  const Picture plain = Draw();
  Author(*marpin, "m_AmbientType", ::Corvane::AMBIENT_TYPES::SCREEN_SPACE);
  EXPECT_GT(LargestDifference(Draw(), plain), 0.03f);
  Author(*marpin, "m_AmbientType", ::Corvane::AMBIENT_TYPES::NONE);

  const auto glow = rt::Cast<::Corvane::Rendering::IRSBaseRenderer>(
      toy->GetSceneObject()->AddComponent(*rt::Type::Find("BloomRenderer")));
  Author(*glow, "m_Bloom", rt::DataAsset::Create<::Corvane::Rendering::Bloom>());
  glow->SetCombinerShader(rt::Shader::Find("Corvane/ISR/Over"));
  EXPECT_TRUE(test::IsNear(Seen(Draw(), {0, 0, 1.5f}), Seen(plain, {0, 0, 1.5f})));
}

}  // namespace
