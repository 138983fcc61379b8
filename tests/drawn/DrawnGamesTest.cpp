/*
 * Draws two games for real and checks that they cast shadows and that leaving them frees what they
 * drew with. Each visit notes the resources of a frame through weak references, counts shadowed
 * pixels, exits and expects the references to be dead. What remains after the second visit is
 * compared with what remained after the first.
 */
#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/render/RenderPipeline.h"
#include "host/stage/Remains.h"
#include "host/stage/Stage.h"
#include "sub-apps/sub-app-system/launching/SubAppSystem.h"
#include "tests/support/Games.h"
#include "tests/support/LogCapture.h"
#include "tests/support/SmoothScreen.h"
#include "tests/support/TestLoop.h"

namespace {

using Kestrum::Nimbo::SubAppSys::SubAppSystem;
using host::Remains;
using Resources = std::vector<rt::WeakRef<rt::EngineObject>>;

class DrawnGamesTest : public testing::Test {
 protected:
  DrawnGamesTest() {
    rt::Screen::Get().SetResolution(160, 90, false);
    stage.Start();
    loop.Step();
  }

  // Long frames are few frames to draw.
  void Pass(double seconds) {
    // Rounds up to whole steps: Pass(1) makes 4 steps and so 1.2 seconds.
    for (double passed = 0; passed < seconds; passed += 0.3) loop.Step(0.3);
  }
  void WaitFor(const std::string& path) {
    // A failed ASSERT leaves only this helper, not the test that called it.
    ASSERT_TRUE(loop.RunUntil([&] { return bool(rt::SceneObject::Find(path)); }));
    Pass(1.5);
  }

  // Returns the last frame's targets and buffers, and its materials apart from those of the engine's own shaders.
  static Resources CollectResources() {
    const rt::CommandBuffer& frame = rt::RenderLoop::GetCommands();
    // Weak references, so that the list itself does not keep alive what ExpectGone wants to see
    // gone.
    Resources used;
    for (auto* draw : frame.Find<rt::command::DrawMesh>()) {
      const std::string& shader = draw->material->GetShader()->GetName();
      if (shader.starts_with("Toybox/") || shader.starts_with("Hidden/Corvane/")) used.emplace_back(draw->material);
    }
    for (auto* draw : frame.Find<rt::command::DrawInstanced>()) used.emplace_back(draw->material);
    for (auto* write : frame.Find<rt::command::WriteBuffer>()) used.emplace_back(write->buffer);
    for (auto* taken : frame.Find<rt::command::GetTemporary>()) {
      // The command holds a descriptor, not the target, so the pool is asked for a target of that
      // kind. Its device object shows that it has been in use, and it is handed back at once.
      const rt::Ref<rt::RenderTexture> target = rt::RenderTexture::GetTemporary(taken->descriptor);
      EXPECT_TRUE(target->deviceObject) << "the frame has drawn into it";
      used.emplace_back(target);
      rt::RenderTexture::ReleaseTemporary(target);
    }
    return used;
  }
  static void ExpectGone(const Resources& resources) {
    // Keeps the test from passing on an almost empty list.
    EXPECT_GT(resources.size(), 20u);
    for (const auto& each : resources) EXPECT_TRUE(each.Lock().IsNull()) << each.Lock()->ToString();
  }

  // Counts the pixels that get clearly brighter when the lights cast no shadows.
  static int CountShadowedPixels() {
    auto draw = [] {
      rt::RenderLoop::RenderFrame();
      return rt::GraphicsDevice::Get().ReadColors(rt::GraphicsDevice::Get().GetScreen(), {0, 0, 160, 90});
    };
    const std::vector<rt::Color> shadowed = draw();
    // The lights are not set back afterwards. Resources must therefore be collected before this is
    // called, or the last frame would be one without shadows.
    for (rt::Light* light : rt::Light::GetActive()) light->shadows = rt::LightShadows::None;
    const std::vector<rt::Color> plain = draw();
    int count = 0;
    // Compares the green channel alone; the threshold keeps tiny differences between the two
    // frames from counting.
    for (size_t i = 0; i < plain.size(); ++i) count += plain[i].g - shadowed[i].g > 0.04f;
    return count;
  }

  rt::SmoothScreen smooth;
  rt::TestLoop loop;
  rt::LogCapture log;
  // Declared last, so the stage is destroyed first, while the loop and the log still exist.
  host::Stage stage{{.games = GetBuiltGames(), .installed = {"hall", "pond"}}};
};

TEST_F(DrawnGamesTest, TheyHaveShadowsAndLeaveNoTargetBufferOrMaterial) {
  std::optional<Remains> first;
  // The first visit may leave things that are loaded once and kept. The second must add nothing to
  // them.
  for (int visit = 0; visit < 2; ++visit) {
    stage.LoadGame("hall");
    WaitFor("/Friends/Bunny");
    const Resources ofHall = CollectResources();
    EXPECT_GT(rt::RenderLoop::GetCommands().Find<rt::command::DrawInstanced>().size(), 5u) << "the bear's fur";
    EXPECT_GT(CountShadowedPixels(), 200);

    // Launched while the hall is still running; the single exit below has to free the resources of
    // both.
    SubAppSystem::Launch("pond");
    WaitFor("/Frog");
    const Resources ofPond = CollectResources();
    EXPECT_GT(CountShadowedPixels(), 30);

    stage.ExitGame();
    ASSERT_TRUE(loop.RunUntil([&] { return stage.HasExited(); }));
    // Gives objects that are released over several frames the time to go.
    Pass(3);
    ExpectGone(ofHall);
    ExpectGone(ofPond);
    if (!first) first.emplace();
  }
  EXPECT_EQ(Remains(), *first);
  EXPECT_EQ(log.Lines(rt::LogType::Exception), std::vector<std::string>{});
  EXPECT_FALSE(log.Contains("does not compile"));
}

}  // namespace
