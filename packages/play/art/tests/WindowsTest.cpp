// A game blurs its world behind a window, which another camera of the stack draws.
#include "play/art/Blurs.h"
#include "rendering/marpin/tests/PipelineFixture.h"

namespace KestrumPostProcessing {
namespace {

// Splits the scene between two cameras of one stack: the base camera draws a red quad as the
// world, the overlay a green one as the window.
class WindowsBeforeABlurredWorld : public test::PipelineFixture {
 protected:
  static constexpr int kWindows = 5;
  WindowsBeforeABlurredWorld() {
    ::Marpin::Rendering::MarpinRenderCamera::Of(*overlay)->SetRenderType(::Marpin::Rendering::RenderType::Overlay);
    marpin->GetOverlays() = {overlay};
    // Layer 5 is bit 32: the base camera sees everything but that bit, the overlay nothing else.
    camera->SetCullingMask(~(1 << kWindows));
    overlay->SetCullingMask(1 << kWindows);
    Add(rt::MakeQuad(), {-1, 0, 0}, Unlit({1, 0, 0, 1}));
    Add(rt::MakeQuad(), {1, 0, 0}, Unlit({0, 1, 0, 1}))->GetSceneObject()->SetLayer(kWindows);
  }
  // Its initializer runs before the constructor's body, which already uses it.
  const rt::Ref<rt::Camera> overlay = AddCamera();
};

TEST_F(WindowsBeforeABlurredWorld, AreSharp) {
  const auto blur = camera->GetSceneObject()->AddComponent<MaskBlurEffect>();
  blur->BlurShader = rt::Shader::Find(MaskBlurEffect::ShaderName);
  blur->DownSampleNum = 2;
  blur->BlurIterations = 3;
  const Picture picture = Draw();
  // The blur thins the red quad, while the window keeps its full green because it is drawn after
  // the blur.
  EXPECT_LT(Seen(picture, {-1, 0, 0}).r, 0.6f);
  EXPECT_GT(Seen(picture, {1, 0, 0}).g, 0.95f);
}

TEST_F(WindowsBeforeABlurredWorld, AppearBeforeItsStillPicture) {
  Draw();
  const auto material = rt::New<rt::Material>(rt::Shader::Find("Corvane/Unlit"));
  const auto backdrop = Add(rt::MakeQuad(), {}, material)->GetSceneObject();
  backdrop->SetLayer(kWindows);
  // Keeps the blur from starting before its fields are set.
  backdrop->SetActive(false);
  const auto blur = backdrop->AddComponent<FrameBlurEffect>();
  blur->BlurShader = rt::Shader::Find(FrameBlurEffect::ShaderName);
  blur->BlurCameras = {camera};
  blur->FrameBlurMaterial = material;
  blur->TargetCam = overlay;
  const int seen = camera->GetCullingMask();
  backdrop->SetActive(true);
  EXPECT_GT(Seen(Draw(), {1, 0, 0}).g, 0.95f);
  backdrop->SetActive(false);
  // Whatever the backdrop does to the camera's mask while shown must be undone when it goes.
  EXPECT_EQ(camera->GetCullingMask(), seen);
}

}  // namespace
}  // namespace KestrumPostProcessing
