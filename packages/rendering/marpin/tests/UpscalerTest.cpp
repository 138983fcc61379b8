#include "rendering/corvane/rendering/upscaling/SnapdragonGameSuperResolution.h"
#include "rendering/marpin/tests/PipelineFixture.h"

namespace Corvane::Rendering {
namespace {

// Tilted bars and a ball, drawn at 64 pixels for a screen of 128.
class Upscaler : public test::PipelineFixture {
 protected:
  Upscaler() {
    SetScreen(128, 128);
    marpin->SetMaximumResolution(64);
    marpin->SetCreateDepthTexture(true);
    marpin->SetCreateMotionTexture(true);
    Author(*marpin, "m_SuperResolution", ::Ruvik::SuperResolutionMode::SGSR);
    Add(rt::MakeQuad(), {0, 0, 0.5f}, Unlit({0.1f, 0.1f, 0.3f, 1}), {20, 20, 1});
    for (int i = 0; i < 5; ++i) {
      Add(rt::MakeQuad(), {i - 2.0f, 0.5f, 0.05f * i}, Unlit({1, 0.25f * i, 0.2f, 1}), {0.3f, 3, 1})
          ->GetTransform()
          ->SetEulerAngles({0, 0, 7.0f + 17 * i});
    }
  }
  // Returns the mean squared difference from the scene as it stands, drawn with sixteen samples a pixel.
  float GetError(const Picture& picture) {
    SetScreen(512, 512);
    marpin->SetMaximumResolution(512);
    marpin->SetJitter(false);
    Draw();
    const Picture fine = Draw();
    SetScreen(128, 128);
    marpin->SetMaximumResolution(64);
    float sum = 0;
    for (int i = 0; i < 128 * 128; ++i) {
      rt::Color off = picture.colors[i];
      for (int k = 0; k < 16; ++k) off = off - fine.At(i % 128 * 4 + k % 4, i / 128 * 4 + k / 4) * (1 / 16.0f);
      sum += off.r * off.r + off.g * off.g + off.b * off.b;
    }
    return sum / (128 * 128);
  }
  // Returns the last picture of a way that ends where the camera stood.
  Picture Travel(rt::Vector3 step) {
    Picture picture;
    for (int left = 11; left >= 0; --left) {
      camera->GetTransform()->SetPosition(rt::Vector3{0, 0, -5} - step * float(left));
      picture = Draw();
    }
    return picture;
  }
  static std::optional<rt::Vector4> GetParams() {
    for (auto* global : Recorded<rt::command::SetGlobal>()) {
      if (global->id == rt::PropertyId("_SGSRParams").value) return std::get<rt::Vector4>(global->value);
    }
    return {};
  }

  rt::Ref<rt::MeshRenderer> ball = Add(rt::MakeSphere(), {0, -1.8f, -0.5f}, Unlit({1, 1, 1, 1}));
  rt::Ref<SnapdragonGameSuperResolution> upscaler =
      camera->GetSceneObject()->AddComponent<SnapdragonGameSuperResolution>();
};

TEST_F(Upscaler, ItComesNearerToTheFinePictureThanPlainScalingAndNearerStillInMotion) {
  upscaler->SetEnabled(false);
  const float plain = GetError(Draw());
  upscaler->SetEnabled(true);
  for (bool full : {false, true}) {
    Author(*upscaler, "m_FullSamples", full);
    const float still = GetError(Travel({})), moving = GetError(Travel({0.031f, 0.017f, 0}));
    EXPECT_LT(still, plain * 0.75f) << full;
    EXPECT_LT(moving, still * 0.85f) << full << ": only the history can gain from motion";
  }
}

TEST_F(Upscaler, WhatHasGoneLeavesNoGhost) {
  Travel({});
  ball->GetTransform()->SetPosition({1.5f, -1.8f, -0.5f});
  const Picture picture = Draw();
  EXPECT_TRUE(test::IsNear(Seen(picture, {0, -1.8f, -0.5f}), {0.1f, 0.1f, 0.3f}));
  EXPECT_TRUE(test::IsNear(Seen(picture, {1.5f, -1.8f, -0.5f}), {1, 1, 1}));
}

TEST_F(Upscaler, TheHistoryStartsAnewWithACopy) {
  const std::function<void()> breaks[] = {[] {},
                                          [&] {
                                            upscaler->SetEnabled(false);
                                            upscaler->SetEnabled(true);
                                          },
                                          [] { SetScreen(96, 96); }};
  for (auto& interrupt : breaks) {
    interrupt();
    EXPECT_TRUE(test::IsNear(Seen(Draw(), {0, -1.8f, -0.5f}), {1, 1, 1}));
    EXPECT_FALSE(GetParams());
    Draw();
    ASSERT_TRUE(GetParams());
  }
  EXPECT_NEAR(GetParams()->x, 0.577f, 1e-3);
  EXPECT_NEAR(GetParams()->y, 11.39f, 1e-2);
  EXPECT_NE(GetParams()->z, 0);

  marpin->SetCreateMotionTexture(false);
  EXPECT_TRUE(test::IsNear(Seen(Draw(), {0, -1.8f, -0.5f}), {1, 1, 1}));
  EXPECT_TRUE(log.Contains("启用了SGSR的相机必须支持"));
  log.Clear();
}

}  // namespace
}  // namespace Corvane::Rendering
