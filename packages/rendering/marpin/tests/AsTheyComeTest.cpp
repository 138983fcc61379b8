// What an author adds to a camera without naming any of the app's own shaders and tables.
#include "engine/render/LensFlare.h"
#include "engine/render/SimpleSettings.h"
#include "rendering/corvane/image-processing/effects/AntiAliasing.h"
#include "rendering/marpin/effects/FrameBlur.h"
#include "rendering/marpin/tests/PipelineFixture.h"

namespace {

class AsTheyCome : public test::PipelineFixture {
 protected:
  static rt::Ref<rt::Material> MakeSky() { return rt::New<rt::Material>(rt::Shader::Find("Skybox/Gradient")); }
};

TEST_F(AsTheyCome, EffectsAreSeen) {
  marpin->SetReadableBuffer(true);
  marpin->SetCreateDepthTexture(true);
  Add(rt::MakeQuad(), {}, Unlit({1, 0, 0, 1}))->GetTransform()->SetLocalEulerAngles({0, 0, 20});
  const Picture plain = Draw();
  const auto expectSeen = [&](const rt::Ref<rt::Component>& effect) {
    Draw();  // a blur takes its still first
    EXPECT_GT(LargestDifference(plain, Draw()), 0.01f) << effect->GetType().GetName();
    effect->DestroyImmediate();
  };
  expectSeen(rt::New<rt::SceneObject>("flare")->AddComponent<rt::LensFlare>());
  expectSeen(camera->GetSceneObject()->AddComponent<::Marpin::Rendering::FrameBlur>());
  expectSeen(
      camera->GetSceneObject()->AddComponent<::Corvane::Rendering::SubpixelMorphologicalAntialiasingProcessing>());
}

TEST_F(AsTheyCome, ACameraHasItsOwnSky) {
  camera->SetClearFlags(rt::CameraClear::Skybox);
  camera->GetSceneObject()->AddComponent<rt::Skybox>()->material = MakeSky();
  const Picture picture = Draw();
  EXPECT_FALSE(picture.At(32, 1) == picture.At(32, 62)) << "one flat colour";
}

// No setter has changed the clear flags of an overlay that comes from content.
TEST_F(AsTheyCome, AnOverlayLeavesTheWorldSeen) {
  rt::RenderSettings::Get().skybox = MakeSky();
  const auto overlay = AddCamera();
  Author(*::Marpin::Rendering::MarpinRenderCamera::Of(*overlay), "m_RenderType",
         ::Marpin::Rendering::RenderType::Overlay);
  marpin->GetOverlays() = {overlay};
  overlay->SetClearFlags(rt::CameraClear::Skybox);
  overlay->SetCullingMask(0);
  Add(rt::MakeQuad(), {}, Unlit({1, 0, 0, 1}));
  const rt::Color seen = Seen(Draw(), {});
  EXPECT_GT(seen.r, 0.95f);
  EXPECT_LT(seen.g, 0.05f);
}

}  // namespace
