#include "engine/render/ImageEffect.h"

#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/SceneLighting.h"
#include "engine/scene/SceneManager.h"
#include "tests/support/LogCapture.h"
#include "tests/support/SmoothScreen.h"
#include "tests/support/TestLoop.h"

namespace rt {
namespace {

// Passes the picture on with a mark in one pixel of its bottom row.
class Mark : public Component, public IImageEffect {
  RT_LOCAL_OBJECT(Mark, Component, IImageEffect)
  int x = 0;
  bool breaks = false;
  void OnRenderImage(const Ref<RenderTexture>& source, const Ref<RenderTexture>& destination) override {
    auto commands = New<CommandBuffer>();
    commands->Blit(source, destination);
    commands->SetRenderTarget(destination);
    commands->EnableScissorRect({x, 0, 1, 1});
    commands->ClearRenderTarget(false, true, {1, 0, 0, 1});
    commands->DisableScissorRect();
    GraphicsDevice::Get().Execute(*commands);
    if (breaks) throw InvalidOperationException("no effect");
  }
};

TEST(ImageEffects, ReworkTheirCamerasPartOfThePictureInTurn) {
  TestLoop loop;
  LogCapture log;
  GraphicsDevice& device = GraphicsDevice::Get();
  const SmoothScreen smooth;
  Screen::Get() = {.width = 12, .height = 4};
  auto smoothed = New<RenderTexture>(RenderTextureDescriptor{.width = 12, .height = 4, .samples = 4});
  for (Ref<RenderTexture> target : {New<RenderTexture>(12, 4), smoothed, Ref<RenderTexture>()}) {
    auto camera = New<SceneObject>("eye")->AddComponent<Camera>();
    camera->SetTargetTexture(target);
    camera->SetRect({0.5f, 0, 0.5f, 1});
    camera->SetBackgroundColor({0, 0, 1, 1});
    for (int x = 0; x < 4; ++x) {
      auto mark = camera->GetSceneObject()->AddComponent<Mark>();
      mark->x = x;
      mark->breaks = x == 1;
      mark->SetEnabled(x != 2);
    }
    // What is drawn later leaves it as it is.
    auto later = New<SceneObject>("later")->AddComponent<Camera>();
    later->SetTargetTexture(target);
    later->SetRect({0, 0, 0.5f, 1});
    later->SetBackgroundColor({0, 1, 0, 1});
    later->SetDepth(1);
    auto getRow = [&] {
      loop.Step();
      std::string row;
      for (Color color : device.ReadColors(target ? target : device.GetScreen(), {0, 0, 12, 1}))
        row += color.r == 1 ? 'r' : color.g == 1 ? 'g' : color.b == 1 ? 'b' : '?';
      return row;
    };
    EXPECT_EQ(getRow(), "ggggggrbbrbb");
    // It slides out of the picture, first to the right, then to the left.
    later->SetEnabled(false);
    camera->SetRect({0.75f, 0, 0.5f, 1});
    EXPECT_EQ(getRow().substr(9), "rbb");
    camera->SetRect({-0.25f, 0, 0.5f, 1});
    EXPECT_EQ(getRow().substr(0, 3), "rbb");
    SceneManager::Reset();
  }
  EXPECT_EQ(log.Lines().size(), 9u) << "each frame, the one that breaks";
  Screen::Get() = {};
}

TEST(SceneLighting, BelongsToItsScene) {
  SceneLighting::OfActiveScene()->fog = true;
  Ref<Scene> other = SceneManager::CreateScene("other");
  EXPECT_FALSE(SceneLighting::Of(other)->fog);
  EXPECT_EQ(SceneLighting::Of(other)->GetSceneObject()->GetScene(), other);
  EXPECT_TRUE(SceneLighting::OfActiveScene()->fog);
  SceneManager::Reset();
  EXPECT_FALSE(SceneLighting::OfActiveScene()->fog);
  SceneManager::Reset();
}

}  // namespace
}  // namespace rt
