#include "engine/device/Device.h"
#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/graphics/ShaderSupport.h"
#include "engine/render/ImageEffect.h"
#include "engine/render/LensFlare.h"
#include "engine/tasks/Delay.h"
#include "rendering/marpin/tests/PipelineFixture.h"
#include "tests/support/SmoothScreen.h"

namespace Marpin::Rendering {
namespace {

using test::IsNear;
constexpr rt::Color kRed{1, 0, 0, 1}, kGreen{0, 1, 0, 1}, kBlue{0, 0, 1, 1};

class PipelinePicture : public test::PipelineFixture {
 protected:
  // A red box at the upper left, half behind green glass, on blue.
  void AddScene() {
    camera->SetBackgroundColor(kBlue);
    Add(rt::MakeCube(), {-1, 1, 0}, Unlit(kRed), {2, 2, 1});
    Add(rt::MakeQuad(), {0, 1, -0.6f}, Unlit({0, 1, 0, 0.5f}), {2, 2, 1});
    Add(rt::MakeQuad(), {-1.5f, 1, 2}, Unlit({1, 1, 1, 0.9f}));
  }
  void ExpectScene(const Picture& picture) {
    EXPECT_TRUE(IsNear(Seen(picture, {-1.5f, 1, 0}), kRed));
    EXPECT_TRUE(IsNear(Seen(picture, {-0.5f, 1, -0.6f}), {0.5f, 0.5f, 0}));
    EXPECT_TRUE(IsNear(Seen(picture, {0.5f, 1, -0.6f}), {0, 0.5f, 0.5f}));
    EXPECT_TRUE(IsNear(Seen(picture, {-1.5f, -1, 0}), kBlue));
  }
  static rt::Task<Picture> ReadAtEndOfFrame() {
    co_await rt::EndOfFrame();
    co_return Read(rt::GraphicsDevice::Get().GetScreen());
  }
  rt::Ref<MarpinRenderCamera> AddOverlay(int layer) {
    auto overlay = MarpinRenderCamera::Of(*AddCamera());
    overlay->SetRenderType(RenderType::Overlay);
    overlay->GetPointer()->SetCullingMask(1 << layer);
    camera->SetCullingMask(camera->GetCullingMask() & ~(1 << layer));
    marpin->GetOverlays().push_back(overlay->GetPointer());
    return overlay;
  }
};

TEST_F(PipelinePicture, EveryWayToTheScreenGivesTheSamePicture) {
  AddScene();
  std::optional<rt::SmoothScreen> smooth;
  const std::pair<const char*, std::function<void()>> steps[] = {
      {"straight", [] {}},
      {"on a smooth screen", [&] { smooth.emplace(); }},
      {"readable", [&] { marpin->SetReadableBuffer(true); }},
      {"HDR", [&] { marpin->SetHDR(true); }},
      {"HDR with alpha", [&] { marpin->SetForceAlpha(true); }},
      {"early sky", [&] { marpin->SetEarlySkybox(true); }},
      {"larger", [&] { marpin->SetMinimumResolution(100); }},
      {"multisampled", [&] { marpin->SetMultiSampleAntiAliasing(true); }},
      {"prepass", [&] { marpin->SetPreRenderedDepth(true); }},
      {"preview", [&] { camera->kind = rt::CameraKind::Preview; }},
  };
  for (auto& [name, step] : steps) {
    SCOPED_TRACE(name);
    step();
    ExpectScene(Draw());
  }
  camera->SetTargetTexture(rt::New<rt::RenderTexture>(48, 48));
  Draw();
  ExpectScene(Read(camera->GetTargetTexture()));
}

TEST_F(PipelinePicture, ThePlainestDeviceDrawsItToo) {
  rt::GraphicsCapabilities::Get() = {.shaderLevel = 30,
                                     .hasConstantBuffers = false,
                                     .hasTextureCopies = false,
                                     .hasHiddenSurfaceRemoval = true,
                                     .blendsIntoRGBA16F = false,
                                     .defaultHdrFormat = rt::TextureFormat::RGBA8};
  rt::Device::Get().hasComputeShaders = false;
  AddScene();
  marpin->SetReadableBuffer(true);
  marpin->SetHDR(true);
  ExpectScene(Draw());
  EXPECT_EQ(Recorded<rt::command::GetTemporary>().at(0)->descriptor.color, rt::TextureFormat::RGBA8);
  for (auto* global : Recorded<rt::command::SetGlobal>())
    EXPECT_FALSE(std::holds_alternative<rt::Ref<rt::GraphicsBuffer>>(global->value));
}

TEST_F(PipelinePicture, AnOverlayDrawsOverItsBaseWhateverItsDepthAndSize) {
  AddScene();
  Add(rt::MakeCube(), {-1.5f, 1.7f, 0}, Unlit(kGreen), {0.5f, 0.5f, 0.5f})->GetSceneObject()->SetLayer(5);
  auto overlay = AddOverlay(5);
  for (int resolution : {0, 128}) {
    overlay->SetMinimumResolution(resolution);
    const Picture picture = Draw();
    ExpectScene(picture);
    EXPECT_TRUE(IsNear(Seen(picture, {-1.5f, 1.7f, 0}), kGreen));
  }
  marpin->GetOverlays().clear();
  EXPECT_TRUE(IsNear(Seen(Draw(), {-1.5f, 1.7f, 0}), kRed));
}

TEST_F(PipelinePicture, TwoCamerasShareTheScreen) {
  camera->SetRect({0, 0, 0.5f, 1});
  camera->SetBackgroundColor(kRed);
  auto right = AddCamera();
  right->SetRect({0.5f, 0, 0.5f, 1});
  right->SetBackgroundColor(kGreen);
  const Picture picture = Draw();
  EXPECT_TRUE(IsNear(picture.At(31, 10), kRed));
  EXPECT_TRUE(IsNear(picture.At(32, 10), kGreen));
}

// What it sees, whether it draws by way of its own targets, and which part of the screen it has, changes nothing.
TEST_F(PipelinePicture, ACameraThatClearsDepthAloneDrawsOverTheOneBefore) {
  Add(rt::MakeCube(), {-1, 0, 0}, Unlit({1, 0, 0, 1}));
  auto mark = Add(rt::MakeCube(), {1, 0, 0}, Unlit({0, 1, 0, 1}));
  mark->GetSceneObject()->SetLayer(5);
  camera->SetCullingMask(1);
  auto second = AddCamera();
  second->SetDepth(1);
  second->SetCullingMask(1 << 5);
  second->SetClearFlags(rt::CameraClear::Depth);
  Draw();
  for (bool sees : {true, false})
    for (bool isReadable : {true, false}) {
      mark->SetEnabled(sees);
      second->GetComponent<Corvane::Rendering::EngineCamera>()->SetReadableBuffer(isReadable);
      const Picture picture = Draw();
      EXPECT_TRUE(IsNear(Seen(picture, {-1, 0, -0.5f}), {1, 0, 0, 1})) << sees << isReadable;
      EXPECT_EQ(IsNear(Seen(picture, {1, 0, -0.5f}), {0, 1, 0, 1}), sees);
    }
}

TEST_F(PipelinePicture, ACameraThatClearsLessLeavesTheRestWhereItWas) {
  AddScene();
  const Picture before = Draw();
  auto second = AddCamera();
  second->SetDepth(1);
  second->SetCullingMask(0);
  second->SetClearFlags(rt::CameraClear::Depth);
  // Between pixels, and out over the edges.
  for (rt::Rect part : {rt::Rect{0.29f, 0.118f, 0.5f, 0.5f}, {-0.2f, 0.5f, 1, 1}, {0.6f, -0.3f, 1, 1}}) {
    second->SetRect(part);
    EXPECT_LT(LargestDifference(Draw(), before), 0.02f) << part.x;
  }
  second->SetRect({0, 0, 1, 1});
  second->SetClearFlags(rt::CameraClear::Nothing);
  Draw();
  EXPECT_EQ(Recorded<rt::command::SetTargets>().back()->depth.load, rt::LoadAction::Load);
}

TEST_F(PipelinePicture, AGamesOwnProjectionOutlivesTheJitter) {
  rt::Matrix4x4 own = camera->GetProjectionMatrix();
  own.At(0, 2) = 0.3f;
  camera->SetProjectionMatrix(own);
  marpin->SetJitter(true);
  for (int i = 0; i < 3; ++i) Draw();
  EXPECT_EQ(camera->GetProjectionMatrix(), own);

  // One that is set through the component is for one frame, jittered or not.
  for (bool jitter : {false, true}) {
    marpin->SetJitter(jitter);
    Draw();
    marpin->SetProjectionMatrix(own);
    Draw();
    EXPECT_NE(camera->GetProjectionMatrix(), own) << jitter;
  }
}

TEST_F(PipelinePicture, ACameraWithoutObjectsDoesNotGetTheDepthOfTheOneBefore) {
  Add(rt::MakeCube(), {0, 0, 0}, Unlit(kRed));
  marpin->SetReadableBuffer(true);
  auto second = MarpinRenderCamera::Of(*AddCamera());
  second->GetPointer()->SetDepth(1);
  second->GetPointer()->SetCullingMask(0);
  second->SetReadableBuffer(true);
  second->SetCreateDepthTexture(true);
  EXPECT_EQ(DrawAndRead("_CameraDepthTexture").At(32, 32).r, 1);
}

TEST_F(PipelinePicture, APassWhoseShaderIsWrongIsLeftOutAndReportedOnce) {
  AddScene();
  marpin->SetReadableBuffer(true);
  marpin->SetCreateDepthTexture(true);
  Author(*settings, "m_CopyDepthShader",
         rt::Shader::Parse(R"(shader "Wrong"
pass "Copy"
vertex:
void main() { gl_Position = inPosition; }
fragment:
void main() { gl_FragDepth = nothing; })",
                           "wrong.shader"));
  Draw();
  ExpectScene(Draw());
  EXPECT_EQ(std::ranges::count(GetPasses(), "Copy Depth"), 0);
  EXPECT_EQ(log.Lines(rt::LogType::Error).size(), 1u);
  EXPECT_TRUE(log.Contains("wrong.shader") && log.Contains(":6("));
  log.Clear();
}

TEST_F(PipelinePicture, AKernelIsSupportedWhereItExistsAndCompiles) {
  const auto shader = rt::ComputeShader::Parse(R"(compute "Two"
kernel Right 1 1 1
layout(binding = 0, A_FORMAT) uniform highp image2D A;
layout(binding = 1,B_FORMAT) uniform highp uimage2D B;
void main() { imageStore(B, ivec2(0), uvec4(imageLoad(A, ivec2(0)))); }
kernel Wrong 1 1 1
void main() { nothing; })",
                                               "two.compute");
  EXPECT_TRUE(rt::IsSupported(*shader, 0));
  EXPECT_FALSE(rt::IsSupported(*shader, 1) || rt::IsSupported(*shader, 2) || rt::IsSupported(*shader, -1));
  EXPECT_EQ(log.Lines(rt::LogType::Error).size(), 1u);
  log.Clear();
  rt::Device::Get().hasComputeShaders = false;
  EXPECT_FALSE(rt::IsSupported(*shader, 0));
}

TEST_F(PipelinePicture, TheScreenCanBeReadAtTheEndOfTheFrameThatDrewIt) {
  AddScene();
  const rt::Task<Picture> capture = ReadAtEndOfFrame();
  loop.Step();
  ExpectScene(capture.GetResult());
}

TEST_F(PipelinePicture, AMotionVectorIsTheMovementOnScreenWithoutJitter) {
  marpin->SetCreateMotionTexture(true);
  auto still = Add(rt::MakeQuad(), {-1.5f, 0, 0}, Unlit(kRed));
  auto moving = Add(rt::MakeQuad(), {1, 0, 0}, Unlit(kRed))->GetTransform();
  auto onScreen = [&](rt::Vector3 point) { return camera->WorldToViewportPoint(point); };
  auto asColor = [](rt::Vector3 step) { return rt::Color{step.x, step.y}; };
  marpin->SetJitter(true);
  Draw();

  moving->SetPosition({1.3f, -0.5f, 0});
  Picture motion = DrawAndRead("_CameraMotionTexture");
  EXPECT_TRUE(IsNear(Seen(motion, {1.3f, -0.5f, 0}), asColor(onScreen({1.3f, -0.5f, 0}) - onScreen({1, 0, 0})), 2e-4f));
  EXPECT_TRUE(IsNear(Seen(motion, {-1.5f, 0, 0}), {}, 2e-4f));

  const rt::Vector3 before = onScreen({1.3f, -0.5f, 0});
  camera->GetTransform()->SetPosition({0.4f, 0, -5});
  motion = DrawAndRead("_CameraMotionTexture");
  EXPECT_TRUE(IsNear(Seen(motion, {1.3f, -0.5f, 0}), asColor(onScreen({1.3f, -0.5f, 0}) - before), 2e-4f));
}

TEST_F(PipelinePicture, WhatBonesMoveHasMotionVectorsToo) {
  marpin->SetCreateMotionTexture(true);
  const auto skin = rt::New<rt::SceneObject>("skin")->AddComponent<rt::SkinnedMeshRenderer>();
  const auto bone = rt::New<rt::SceneObject>("bone")->GetTransform();
  skin->mesh = rt::MakeQuad();
  skin->SetSharedMaterial(Unlit(kRed));
  skin->bones = {bone};
  skin->mesh->bindPoses = {rt::Matrix4x4::Identity()};
  skin->mesh->boneWeights.assign(4, {{0}, {1}});
  auto stepTo = [&](rt::Vector3 place) {
    const rt::Vector3 before = camera->WorldToViewportPoint(bone->GetPosition());
    bone->SetPosition(place);
    const Picture motion = DrawAndRead("_CameraMotionTexture");
    const rt::Vector3 step = camera->WorldToViewportPoint(place) - before;
    EXPECT_TRUE(IsNear(Seen(motion, place), {step.x, step.y}, 2e-4f)) << place.x;
  };
  Draw();
  for (rt::Vector3 place : {rt::Vector3{0.3f, 0, 0}, {0.8f, 0.2f, 0}, {0.8f, 0.2f, 0}, {0.5f, 0, 0}}) stepTo(place);
}

// Shows what a full-screen shader makes of the pipeline's textures and constants.
class Looking : public PipelinePicture {
 protected:
  Picture Show(const std::string& expression, PassEvent event = PassEvent::AfterRenderingPostProcessing) {
    auto material = rt::New<rt::Material>(rt::Shader::Parse(R"(shader "Test"
shared:
#include "Corvane/Common.glsl"
#include "Corvane/FullScreen.glsl"
pass "Show"
depth Always off
vertex:
fragment:
#include "Corvane/Blocks.glsl"
uniform sampler2D _CameraDepthTexture, _CameraNormalTexture, _CameraColorTexture;
out vec4 color;
void main() { color = vec4()" + expression + ", 1.0); }",
                                                            "test"));
    auto shown = rt::New<rt::RenderTexture>(64, 64, rt::TextureFormat::RGBA32F, rt::TextureFormat::None);
    At(event, [=](Context& context) {
      context.GetGraphics().SetColorRenderTarget(shown, rt::LoadAction::DontCare, rt::StoreAction::Store);
      context.GetGraphics().DrawFullScreen(material, 0);
    });
    Draw();
    return Read(shown);
  }
};

TEST_F(Looking, DepthGivesBackThePlaceInTheWorld) {
  Add(rt::MakeCube(), {1, -1, 2}, Unlit(kRed), {2, 2, 2});
  marpin->SetReadableBuffer(true);
  for (int way = 0; way < 4; ++way) {
    marpin->SetCreateDepthTexture(way & 1);
    marpin->SetPreRenderedDepth(!(way & 1));
    camera->SetIsOrthographic(way & 2);
    const rt::Color place = Seen(Show("WorldPosition(uv, texture(_CameraDepthTexture, uv).r)"), {1.5f, -0.5f, 1});
    EXPECT_TRUE(IsNear(place, {1.5f, -0.5f, 1}, 0.1f)) << way;
    EXPECT_NEAR(place.b, 1, 0.005) << way;
  }
}

TEST_F(Looking, ThePrepassWritesTheWorldsNormals) {
  Add(rt::MakeCube(), {2, 0, 0}, Unlit(kRed), {1, 1, 3});
  marpin->SetPreRenderedDepth(true);
  marpin->SetPreRenderedNormal(true);
  const Picture normals = Show("DecodeNormal(texture(_CameraNormalTexture, uv).xy)");
  EXPECT_TRUE(IsNear(Seen(normals, {1.5f, 0, 0}), {-1, 0, 0}));
  EXPECT_TRUE(IsNear(Seen(normals, {1.8f, 0, -1.5f}), {0, 0, -1}));
}

TEST_F(Looking, TheColorTextureIsThePictureAtItsEvent) {
  AddScene();
  marpin->SetReadableBuffer(true);
  marpin->SetCreateColorTexture(true);
  marpin->SetColorTextureMips(true);
  marpin->GetColorEvents() = {{PassEvent::AfterRenderingSkybox, 0}};
  EXPECT_TRUE(IsNear(Seen(Show("texture(_CameraColorTexture, uv).rgb"), {-0.5f, 1, -0.6f}), kRed));
  const rt::Color mean = Show("textureLod(_CameraColorTexture, uv, 6.0).rgb").At(0, 0);
  EXPECT_TRUE(IsNear(mean, {0.148f, 0, 0.852f}, 0.03f));
  marpin->GetColorEvents().push_back({PassEvent::AfterRenderingTransparents, 1});
  ExpectScene(Show("texture(_CameraColorTexture, uv).rgb"));
}

TEST_F(Looking, TheBlocksHoldWhatTheGlobalsHold) {
  camera->GetTransform()->SetEulerAngles({10, 20, 30});
  marpin->SetJitter(true);
  Draw();
  EXPECT_TRUE(IsNear(Show("cameraBlock.rebuildParams == _RebuildParams && cameraBlock.invView == engine_MatrixInvV, "
                          "cameraBlock.noJitterInvViewProjection == engine_NoJitterMatrixInvVP && "
                          "engine_NoJitterMatrixVP != engine_MatrixVP, frameBlock.fogParams == engine_FogParams")
                         .At(1, 1),
                     {1, 1, 1}));
}

TEST_F(PipelinePicture, StoredTexturesOutliveTheFrameAndGoWithTheirSwitch) {
  AddScene();
  marpin->SetReadableBuffer(true);
  marpin->SetIsStoreColorTexture(true);
  marpin->SetIsStoreDepthTexture(true);
  Draw();
  SetScreen(80, 80);
  Draw();
  EXPECT_EQ(marpin->GetPreviousColorTexture()->GetWidth(), 80);
  ExpectScene(Read(marpin->GetPreviousColorTexture()));
  rt::ShaderGlobals::GetValues().SetTexture("_Stored", marpin->GetPreviousDepthTexture());
  const Picture depth = DrawAndRead("_Stored");
  EXPECT_NEAR(Seen(depth, {-1.5f, 1, 0}).r, (1 / 0.3 - 1 / 4.5) / (1 / 0.3 - 1 / 50.0), 1e-4);
  EXPECT_EQ(Seen(depth, {-1.5f, -1, 0}).r, 1);
  marpin->SetIsStoreDepthTexture(false);
  Draw();
  EXPECT_FALSE(marpin->GetPreviousDepthTexture());
  EXPECT_TRUE(marpin->GetPreviousColorTexture());
}

TEST_F(PipelinePicture, AnOverrideShaderReadsTheObjectsOwnMaterial) {
  AddScene();
  marpin->SetOverrideShader(rt::Shader::Parse(R"(shader "Test"
pass "Draw"
vertex:
void main() { gl_Position = ObjectToClip(inPosition.xyz); }
fragment:
uniform vec4 _Color;
out vec4 color;
void main() { color = _Color.grba; })",
                                              "test"));
  EXPECT_TRUE(IsNear(Seen(Draw(), {-1.5f, 1, 0}), kGreen));
  marpin->SetOverrideShader(settings->GetDepthOnlyShader());
  EXPECT_TRUE(IsNear(Seen(Draw(), {-1.85f, 1, 2}), kBlue)) << "the box is unseen, and hides the white glass";
}

class PaintingGreen : public rt::Component, public rt::IImageEffect {
  RT_LOCAL_OBJECT(PaintingGreen, rt::Component, rt::IImageEffect)
  void OnRenderImage(const rt::Ref<rt::RenderTexture>& source, const rt::Ref<rt::RenderTexture>& destination) override {
    given = rt::GraphicsDevice::Get().ReadColors(source, {0, 0, 1, 1})[0];
    auto commands = rt::New<rt::CommandBuffer>();
    commands->SetRenderTarget(destination);
    commands->ClearRenderTarget(false, true, kGreen);
    rt::GraphicsDevice::Get().Execute(*commands);
  }
  rt::Color given;
};

TEST_F(PipelinePicture, AnImageEffectReworksTheFinishedPicture) {
  const rt::SmoothScreen smooth;
  camera->SetBackgroundColor(kBlue);
  marpin->SetReadableBuffer(true);
  auto effect = camera->GetSceneObject()->AddComponent<PaintingGreen>();
  auto later = AddCamera();
  later->SetDepth(1);
  later->SetRect({0.5f, 0, 0.5f, 1});
  later->SetBackgroundColor(kRed);
  const Picture picture = Draw();
  EXPECT_TRUE(IsNear(picture.At(5, 5), kGreen));
  EXPECT_TRUE(IsNear(picture.At(60, 5), kRed));
  EXPECT_TRUE(IsNear(effect->given, kBlue));
}

TEST_F(PipelinePicture, ALensFlareGlowsUnlessSomethingStandsBeforeIt) {
  marpin->SetPreRenderedDepth(true);
  marpin->SetLensFlareShader(rt::Shader::Find("Hidden/Corvane/Lens Flare"));
  At(PassEvent::BeforeRenderingPostProcessing, [](Context& context) {
    context.GetGraphics().DrawLensFlare(context.GetColorTarget(), context.GetColorDescriptor());
  });
  const auto bulb = Add(rt::MakeCube(), {1, 1, 0}, Unlit(kRed), {0.4f, 0.4f, 0.4f});
  bulb->GetSceneObject()->AddComponent<rt::LensFlare>();
  const Picture picture = Draw();
  EXPECT_GT(Seen(picture, {1, 1, 0}).g, 0.8f);
  EXPECT_EQ(Seen(picture, {-1, 1, 0}).g, 0);
  const auto pole = Add(rt::MakeCube(), {1, -2, 0}, Unlit(kRed), {0.1f, 5, 0.1f});
  pole->GetTransform()->SetParent(bulb->GetTransform());  // however far it reaches, it is not before the bulb
  Add(rt::MakeQuad(), {0.8f, 0.8f, -1}, Unlit(kRed));
  EXPECT_EQ(Seen(Draw(), {1, 1, 0}).g, 0);
}

}  // namespace
}  // namespace Marpin::Rendering
