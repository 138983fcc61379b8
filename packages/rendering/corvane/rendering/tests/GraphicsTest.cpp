/*
 * Checks the graphics wrapper, the camera helpers and the pass settings by what they record,
 * return or log. The fixture owns an EngineGraphics whose command buffer is searched for recorded
 * commands, so most checks count bindings or read back the global values set under a name. Device
 * differences are played through by changing the shared capabilities before the calls. The loop
 * advances frames where the age of pooled objects matters.
 */
#include <gtest/gtest.h>

#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/scene/SceneManager.h"
#include "rendering/corvane/rendering/graphics/CameraExtension.h"
#include "rendering/corvane/rendering/graphics/CommandBufferExtension.h"
#include "rendering/corvane/rendering/graphics/EngineGraphics.h"
#include "rendering/corvane/rendering/passes/DrawPasses.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace Corvane::Rendering {
namespace {

namespace command = rt::command;
using Lines = std::vector<std::string>;
constexpr auto kLoad = rt::LoadAction::Load, kNoLoad = rt::LoadAction::DontCare;
constexpr auto kStore = rt::StoreAction::Store, kNoStore = rt::StoreAction::DontCare;

class Graphics : public testing::Test {
 protected:
  // The scene objects that a test adds live in the shared scene manager, so they are cleared here
  // for the next test.
  ~Graphics() override { rt::SceneManager::Reset(); }
  int Bindings() const { return graphics.GetCommand().Count<command::SetTargets>(); }
  // Returns the values that were recorded under the name.
  template <class T>
  std::vector<T> Globals(rt::PropertyId name) const {
    std::vector<T> values;
    for (auto* global : graphics.GetCommand().Find<command::SetGlobal>()) {
      // The type asked for has to be the one that was recorded, as std::get throws for another.
      // The values come in the order of recording.
      if (global->id == name.value) values.push_back(std::get<T>(global->value));
    }
    return values;
  }
  static rt::Ref<rt::Camera> AddCamera() { return rt::New<rt::SceneObject>("camera")->AddComponent<rt::Camera>(); }
  static rt::Ref<EngineCamera> AddEngineCamera() { return AddCamera()->GetSceneObject()->AddComponent<EngineCamera>(); }

  rt::TestLoop loop;
  rt::LogCapture log;
  EngineGraphics graphics;
  rt::PropertyId a = "_A", b = "_B", depth = "_Depth";
  rt::Ref<rt::Material> material = rt::New<rt::Material>(rt::Shader::Find("Solid/Color"));
};

TEST_F(Graphics, OnlyBindingsThatChangeSomethingAreRecorded) {
  using List = std::vector<command::TargetBinding>;
  // Each step gives the number of SetTargets commands it may add. The steps build on the binding
  // left by those before them, so their order matters. Load actions alone do not cause a new
  // binding, whereas a change of store action or of the number of targets does. The refused calls
  // must leave the binding as it was, which "still the first" confirms.
  const std::tuple<const char*, int, std::function<void()>> steps[] = {
      {"first", 1, [&] { graphics.SetRenderTarget(a, kLoad, kStore, depth, kLoad, kStore); }},
      {"other load actions", 0, [&] { graphics.SetRenderTarget(a, kNoLoad, kStore, depth, kNoLoad, kStore); }},
      {"as a list", 0, [&] { EXPECT_EQ(graphics.SetRenderTarget(List{{a}}, {depth}), 0); }},
      {"no colour", 0, [&] { EXPECT_EQ(graphics.SetRenderTarget(List{{}}, {depth}), -1); }},
      {"no depth", 0, [&] { EXPECT_EQ(graphics.SetRenderTarget(List{{b}}, {}), -1); }},
      {"five", 0,
       [&] { EXPECT_THROW(graphics.SetRenderTarget(List(5, {a}), {depth}), rt::ArgumentOutOfRangeException); }},
      {"still the first", 0, [&] { graphics.SetRenderTarget(List{{a}}, {depth}); }},
      {"one more", 1,
       [&] {
         graphics.SetRenderTarget(List{{a}, {b}}, {depth});
       }},
      {"one less", 1, [&] { graphics.SetRenderTarget(List{{a}}, {depth}); }},
      {"another store action", 1, [&] { graphics.SetRenderTarget(a, kLoad, kStore, depth, kLoad, kNoStore); }},
      {"after a blit", 0, [&] { graphics.Blit(a, b), graphics.SetRenderTarget(b, kLoad, kStore, kLoad, kStore); }},
      {"after a copy", 0,
       [&] { graphics.CopyTexture(b, a), graphics.SetRenderTarget(b, kLoad, kStore, kLoad, kStore); }},
      {"taken anew", 1,
       [&] { graphics.GetTemporaryRT(b, {}), graphics.SetRenderTarget(b, kLoad, kStore, kLoad, kStore); }},
  };
  // The difference is counted, since the command buffer keeps growing from step to step. A blit
  // leaves its destination bound without a SetTargets of its own.
  for (auto& [name, added, step] : steps) {
    const int before = Bindings();
    step();
    EXPECT_EQ(Bindings() - before, added) << name;
  }
  // Taking b anew has made its contents undefined. A clear that clears nothing does not change
  // that, while clearing one part is enough to mark it as initialized, until Submit forgets it.
  graphics.ClearRenderTarget(false, false, {});
  EXPECT_FALSE(graphics.IsInitialized(b));
  graphics.ClearRenderTarget(true, false, {});
  EXPECT_TRUE(graphics.IsInitialized(b));
  graphics.Submit();
  EXPECT_FALSE(graphics.IsInitialized(b));
}

TEST_F(Graphics, AWeakDeviceBlitsAndGetsNoBuffers) {
  // Has to be set before the calls below, which choose their path by it.
  rt::GraphicsCapabilities::Get() = {.shaderLevel = 44, .hasConstantBuffers = false, .hasTextureCopies = false};
  auto buffer = graphics.GetTemporaryBuffer(rt::GraphicsBuffer::Target::Constant, 1, 16);
  graphics.SetGlobalBuffer(a, buffer);
  graphics.SetGlobalConstantBuffer(a, buffer);
  graphics.CopyTexture(a, b);
  graphics.SetRenderTarget(b, kLoad, kStore, kLoad, kStore);
  // The one command is the blit that replaces the copy. Neither buffer call records anything, and
  // b needs no binding because the blit has left it bound.
  EXPECT_EQ(graphics.GetCommand().GetCommands().size(), 1u);
  EXPECT_EQ(graphics.GetCommand().Count<command::Blit>(), 1);
}

TEST_F(Graphics, PooledThingsGoAfterFourIdleFrames) {
  auto take = [&](int count) { return graphics.GetTemporaryBuffer(rt::GraphicsBuffer::Target::Constant, count, 16); };
  graphics.Submit();
  loop.Step();
  // The two buffers differ in count, so a request for one cannot be met with the other.
  auto idle = take(1), busy = take(2);
  // Held weakly, so that the test itself does not keep the texture alive.
  rt::WeakRef forgotten = graphics.PeekRenderTexture(1, {});
  auto kept = graphics.PeekRenderTexture(2, {});
  graphics.ReleaseTemporaryBuffer(idle);
  for (int frame = 0; frame < 6; ++frame) {
    graphics.ReleaseTemporaryBuffer(busy);
    graphics.Submit();
    // Released before frame 0, the idle buffer outlives the Submit of frames 0 to 3 and goes in
    // that of frame 4. The reference held here turns false, so the buffer is destroyed and not
    // merely dropped by the pool.
    EXPECT_EQ(bool(idle), frame < 4) << frame;
    EXPECT_EQ(forgotten.IsAlive(), frame < 4) << frame;
    loop.Step();
    EXPECT_EQ(take(2), busy);
    // Asking again in each frame keeps the texture in the pool, and another mip count does not
    // replace it. Another width does, as the last check shows.
    EXPECT_EQ(graphics.PeekRenderTexture(2, {.mipCount = 2}), kept);
  }
  EXPECT_EQ(graphics.PeekRenderTexture(2, {.width = 2})->GetWidth(), 2);
}

TEST_F(Graphics, WithoutAContextOrCameraItSaysSo) {
  rt::CullingResults results;
  EngineGraphics::Lists lists;
  // None of these calls throws. Each logs one error and returns, and the errors are compared in
  // the order of the calls.
  graphics.Cull({}, results);
  graphics.DrawShadows({});
  graphics.CreateRendererLists({}, lists);
  graphics.SetupCameraProperties(nullptr);
  EXPECT_EQ(log.Lines(rt::LogType::Error),
            (Lines{"cull is failed,because context is null.", "draw shadow is failed, because context is null.",
                   "create render lists is failed. context is null.",
                   "setup camera properties is failed. current camera is null."}));
}

TEST_F(Graphics, MatricesTurnOverForTexturesThatBeginAtTheTop) {
  rt::GraphicsCapabilities::Get().uvStartsAtTop = true;
  graphics.SetupCameraProperties(AddEngineCamera());
  graphics.DrawFullScreen(material, 0);
  graphics.SetColorRenderTarget(BuiltinRenderTexture::CameraTarget(), kLoad, kStore);
  // The matrices depend on the target bound at the time of the upload, so they have to be sent
  // again after the target changes.
  graphics.UploadCameraProperties();
  graphics.DrawFullScreen(material, 0);
  for (const char* name : {"glstate_matrix_projection", "_FSProjectionMatrix"}) {
    auto matrices = Globals<rt::Matrix4x4>(name);
    ASSERT_EQ(matrices.size(), 2u);
    EXPECT_LT(matrices[0].At(1, 1), 0);
    // A centred projection has no other entry in its second row, so turning this one over is the
    // whole difference between a texture and the camera target.
    matrices[0].At(1, 1) *= -1;
    EXPECT_EQ(matrices[0], matrices[1]);
  }
}

TEST_F(Graphics, ReversedDepthRunsFromOneToZeroAndGivesBackTheDistance) {
  rt::GraphicsCapabilities::Get().usesReversedDepth = true;
  const rt::Matrix4x4 perspective = rt::Matrix4x4::Perspective(60, 1, 2, 20);
  auto depthAt = [](const rt::Matrix4x4& m, float distance) {
    // The camera looks along negative z, so a distance in front of it goes in with its sign
    // changed.
    return EngineGraphics::GetGPUProjectionMatrix(m, false).MultiplyPoint({0, 0, -distance}).z;
  };
  for (const rt::Matrix4x4& projection : {perspective, rt::Matrix4x4::Ortho(-1, 1, -1, 1, 2, 20)}) {
    EXPECT_NEAR(depthAt(projection, 2), 1, 1e-5);
    EXPECT_NEAR(depthAt(projection, 20), 0, 1e-5);
  }
  const rt::Vector4 params = EngineGraphics::GetZBufferParams(2, 20);
  // The reciprocal of the distance is linear in depth: 1/20 at depth 0 and 1/2 at depth 1, so z is
  // 0.45 and w is 0.05. At a distance of 7 the depth is 0.206, and 0.45 * 0.206 + 0.05 = 1/7.
  EXPECT_NEAR(1 / (params.z * depthAt(perspective, 7) + params.w), 7, 1e-4);
}

TEST_F(Graphics, EachCubeFaceLooksAlongItsAxisIntoItsTile) {
  const rt::Vector3 eye{1, 2, 3}, axes[] = {{1, 0, 0}, {-1, 0, 0}, {0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
  for (int face = 0; face < 6; ++face) {
    const rt::Matrix4x4 view = EngineGraphics::GetCubemapViewMatrix(face, eye);
    // A pure rotation would give 1. The -1 means that the view also mirrors one axis.
    EXPECT_NEAR(view.Determinant(), -1, 1e-5);
    const rt::Matrix4x4 toTile =
        EngineGraphics::ConvertVPToAtlasVP(rt::Matrix4x4::Perspective(90, 1, 1, 5) * view, {2, 1}, {0.25f, 0.5f});
    // The point lies on the far plane in the middle of the face, hence the depth of 1. The middle
    // of tile (2, 1) is (2 + 0.5) * 0.25 = 0.625 and (1 + 0.5) * 0.5 = 0.75.
    EXPECT_LT(rt::Distance(toTile.MultiplyPoint(eye + axes[face] * 5), {0.625f, 0.75f, 1}), 1e-5) << face;
  }
}

TEST_F(Graphics, ARepeatedDrawWrapsRoundTheBuffer) {
  using Areas = std::vector<rt::RectInt>;
  // Each case lists the pieces and, for each piece, the scale and offset of its part of the
  // picture. In the first, 40 texels from -10 split into 10 at the right edge, a quarter of the
  // width, and 30 from 0 with the remaining 0.75 starting at 0.25. With both axes split, the
  // pieces go through y before x. An offset of -0.25 rounds to 0, -250 wraps to 50, and a viewport
  // that is not a number draws nothing.
  const std::tuple<rt::Rect, Areas, std::vector<rt::Vector4>> cases[] = {
      {{-10, 0, 40, 20}, {{90, 0, 10, 20}, {0, 0, 30, 20}}, {{0.25f, 1, 0, 0}, {0.75f, 1, 0.25f, 0}}},
      {{-0.25f, 0, 40, 20}, {{0, 0, 40, 20}}, {{1, 1, 0, 0}}},
      {{-10, 90, 40, 20},
       {{90, 90, 10, 10}, {90, 0, 10, 10}, {0, 90, 30, 10}, {0, 0, 30, 10}},
       {{0.25f, 0.5f, 0, 0}, {0.25f, 0.5f, 0, 0.5f}, {0.75f, 0.5f, 0.25f, 0}, {0.75f, 0.5f, 0.25f, 0.5f}}},
      {{50, 0, 200, 20},
       {{50, 0, 50, 20}, {0, 0, 100, 20}, {0, 0, 50, 20}},
       {{0.25f, 1, 0, 0}, {0.5f, 1, 0.25f, 0}, {0.25f, 1, 0.75f, 0}}},
      {{-250, 0, 20, 20}, {{50, 0, 20, 20}}, {{1, 1, 0, 0}}},
      {{NAN, 0, 20, 20}, {}, {}},
  };
  for (auto& [viewport, areas, parts] : cases) {
    // Commands pile up otherwise, and the pieces of earlier cases would be found again.
    graphics.Reset();
    CommandBufferExtension::DrawFullScreenRepeat(graphics.GetCommand(), material, 0, viewport, {100, 100}, false);
    Areas recorded;
    for (auto* set : graphics.GetCommand().Find<command::SetViewport>()) recorded.push_back(set->area);
    EXPECT_EQ(recorded, areas) << viewport.x;
    EXPECT_EQ(Globals<rt::Vector4>("_FSLocalST"), parts) << viewport.x;
  }
}

TEST_F(Graphics, JitterComesAFrameLaterLastsOneAndLeavesTheCameraAsItWas) {
  auto camera = AddEngineCamera();
  const rt::Matrix4x4 plain = camera->GetProjectionMatrix();
  // Plays one whole frame and returns the sideways shift in the projection that was used, times
  // the width, so that the result does not depend on the resolution. Cleaning up must put the
  // camera's own matrix back, and the previous matrix must not pick up the shift either.
  auto shiftOfAFrame = [&] {
    graphics.Reset();
    graphics.SetupCameraProperties(camera);
    graphics.CleanCameraProperties();
    camera->EndFrameRendering();
    EXPECT_EQ(camera->GetProjectionMatrix(), plain);
    EXPECT_EQ(camera->GetPreviousProjectionMatrix(), plain);
    return graphics.GetCameraProjectionMatrix().At(0, 2) * camera->GetViewport().width;
  };
  // A round is 32 frames long: the one of the request without a shift, one with it, and 30 more
  // without. The second round has to give the same shift as the first.
  for (int round = 0; round < 2; ++round) {
    camera->SetJitter(true);
    EXPECT_EQ(shiftOfAFrame(), 0);
    EXPECT_FLOAT_EQ(shiftOfAFrame(), -0.125f);
    for (int frame = 2; frame < 32; ++frame) EXPECT_EQ(shiftOfAFrame(), 0);
  }
}

TEST_F(Graphics, AMirrorCameraSeesTheImageAndNothingBehindTheMirror) {
  auto camera = AddCamera(), mirror = AddCamera();
  camera->GetTransform()->SetPosition({0, 3, -4});
  camera->GetTransform()->SetEulerAngles({30, 0, 0});
  // The plane is y - 1 = 0, so a height of 3 is mirrored to 2 * 1 - 3 = -1. In the same way the
  // point at 0.5 below has its image at 1.5.
  CameraExtension::ConfigureMirrorCamera(*camera, *mirror, rt::Plane{{0, 1, 0}, -1});
  EXPECT_LT(rt::Distance(mirror->GetTransform()->GetPosition(), {0, -1, -4}), 1e-5);
  // Its picture stands on its head.
  const rt::Vector3 image = camera->WorldToViewportPoint({1, 0.5f, 2}),
                    seen = mirror->WorldToViewportPoint({1, 1.5f, 2});
  EXPECT_LT(rt::Distance(seen, {image.x, 1 - image.y, image.z}), 1e-4);
  const rt::Matrix4x4 toClip = mirror->GetProjectionMatrix() * mirror->GetWorldToCameraMatrix();
  // A clip depth of -1 is the near plane. Points just above and just below the mirror fall on
  // either side of it, so the near plane lies in the mirror itself.
  EXPECT_GT(toClip.MultiplyPoint({0, 1.1f, 0}).z, -1);
  EXPECT_LT(toClip.MultiplyPoint({0, 0.9f, 0}).z, -1);
  // The camera looks 30 degrees down. The first box lies 31 degrees down, almost on its axis; the
  // second is 22 degrees up and so 52 degrees off it.
  EXPECT_TRUE(CameraExtension::IsVisible(*camera, {{0, 0, 1}, {0.1f, 0.1f, 0.1f}}));
  EXPECT_FALSE(CameraExtension::IsVisible(*camera, {{0, 5, 1}, {0.1f, 0.1f, 0.1f}}));
}

TEST_F(Graphics, APassRefusesActionsThatMakeNoSense) {
  auto pass = rt::New<CorvaneDrawSkyboxPass>();
  pass->SetProfilerTag("Sky");
  // A blank tag is ignored, as the messages at the end still name the pass Sky.
  pass->SetProfilerTag("   ");
  pass->SetColorTarget(a);
  pass->SetDepthTarget(depth);
  pass->SetColorStoreAction(kStore);
  pass->SetDepthLoadAction(kLoad);
  pass->SetNumTargets(3);
  // Refused with a message, and the 3 set before stays in force.
  pass->SetNumTargets(5);
  EXPECT_EQ(std::tuple(pass->GetNumTargets(), pass->GetColorTarget(), pass->GetColorStoreAction()),
            std::tuple(3, a, kStore));
  pass->SetIsClearColor(true);
  pass->SetIsClearDepth(true);
  // Loading what is about to be cleared is refused, and both load actions are DontCare afterwards,
  // although the depth action was set to Load before clearing was turned on.
  pass->SetColorLoadAction(kLoad);
  pass->SetDepthLoadAction(kLoad);
  EXPECT_EQ(std::pair(pass->GetColorLoadAction(), pass->GetDepthLoadAction()), std::pair(kNoLoad, kNoLoad));
  pass->SetColorTarget({});
  // The Store accepted earlier does not survive the loss of the target either, so the action ends
  // as DontCare.
  pass->SetColorStoreAction(kStore);
  EXPECT_EQ(pass->GetColorStoreAction(), kNoStore);
  // Without a colour target nothing is bound, even though a depth target is set.
  pass->SetRenderTarget(graphics);
  EXPECT_TRUE(graphics.GetCommand().GetCommands().empty());
  EXPECT_EQ(log.Lines(), (Lines{"render pass Sky set numTargets5,but maximum num target is 4.",
                                "render pass Sky cant set color load action0,because color target is cleared.",
                                "render pass Sky cant set depth load action,because depth target is cleared.",
                                "render pass Sky cant set color store action0,because color target0 is none."}));
}

}  // namespace
}  // namespace Corvane::Rendering
