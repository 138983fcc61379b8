#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/scene/content/ContentText.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/core/EventCaster.h"
#include "rendering/corvane/rendering/passes/CopyPasses.h"
#include "rendering/corvane/rendering/passes/DrawPasses.h"
#include "rendering/marpin/quality/GraphicsConfiguration.h"
#include "rendering/marpin/tests/PipelineFixture.h"
#include "services/zqv/Bootstrapper.h"
#include "tests/support/Allocations.h"

namespace Marpin::Rendering {
namespace {

namespace Base = ::Corvane::Rendering;
namespace command = rt::command;
using test::IsNear;
constexpr rt::Color kRed{1, 0, 0, 1}, kGlass{0, 1, 0, 0.5f};

class PipelineFrame : public test::PipelineFixture {
 protected:
  rt::Ref<MarpinRenderCamera> AddOverlay() {
    auto overlay = MarpinRenderCamera::Of(*AddCamera());
    overlay->SetRenderType(RenderType::Overlay);
    marpin->GetOverlays().push_back(overlay->GetPointer());
    return overlay;
  }
  void SwitchAllOn() {
    marpin->SetPreRenderedDepth(true);
    marpin->SetCreateMotionTexture(true);
    marpin->SetCreateDepthTexture(true);
    marpin->SetCreateColorTexture(true);
    marpin->SetIsStoreColorTexture(true);
    marpin->GetColorEvents() = {{PassEvent::AfterRenderingOpaques, 10}, {PassEvent::AfterRenderingSkybox, 0}};
  }
  // Returns the passes of the next frame that are built in or a test's own: lights and effects have their own tests.
  Names DrawPasses() {
    loop.Step();
    Names passes = GetPasses();
    std::erase_if(passes, [](const std::string& name) { return name == "Lighting" || name == "Post Processing"; });
    return passes;
  }
  // Returns each clear of the last frame with the pass that made it.
  static Names GetClears() {
    Names clears;
    std::string pass;
    for (const command::Any& any : rt::RenderLoop::GetCommands().GetCommands()) {
      if (auto begin = std::get_if<command::BeginSample>(&any)) pass = begin->name;
      if (auto clear = std::get_if<command::Clear>(&any))
        clears.push_back(pass + (clear->color ? ": colour" : ": depth"));
    }
    return clears;
  }
  template <class Command>
  static Names GetTargetNames() {
    Names names;
    for (const Command* each : Recorded<Command>()) names.push_back(rt::PropertyId(each->id).GetName());
    std::ranges::sort(names);
    return names;
  }
  Names TakeErrors() {
    Names errors = log.Lines(rt::LogType::Error);
    errors.resize(errors.size() + log.Lines(rt::LogType::Exception).size(), "exception");
    log.Clear();
    return errors;
  }

  rt::Ref<rt::MeshRenderer> box = Add(rt::MakeCube(), {}, Unlit(kRed));
  rt::Ref<rt::MeshRenderer> glass = Add(rt::MakeQuad(), {2, 0, 0}, Unlit(kGlass));
};

class CustomPasses : public rt::Component, public Base::ICorvaneCustomPass {
  RT_LOCAL_OBJECT(CustomPasses, rt::Component, Base::ICorvaneCustomPass)
  const Base::RenderPasses& GetRenderPasses() override { return passes; }
  Base::RenderPasses passes;
};

TEST_F(PipelineFrame, ABaseAndAnOverlayCameraRunTheirPassesInOrder) {
  SwitchAllOn();
  AddOverlay();
  At(
      PassEvent::BeforeRenderingSkybox, [](Context&) {}, "Feature");
  camera->GetSceneObject()->AddComponent<CustomPasses>()->passes = {
      Base::NewPass<test::CallingPass>("Component", PassEvent::BeforeRenderingSkybox, [](Context&) {})};
  EXPECT_EQ(DrawPasses(), (Names{"Start", "Motion Vectors", "Depth Only", "Draw Opaque", "Copy Depth", "Copy Color",
                                 "Draw Skybox", "Component", "Feature", "Copy Color", "Draw Transparent", "Store",
                                 "Start", "Draw Opaque", "Feature", "Draw Transparent", "Final Pass"}));
  EXPECT_EQ(GetClears(), (Names{"Start: colour", "Motion Vectors: colour", "Depth Only: depth", "Start: depth"}));
  const Names taken = GetTargetNames<command::GetTemporary>();
  EXPECT_EQ(taken, (Names{"RenderBuffer_0", "RenderBuffer_1", "_CopyColorBuffer310", "_CopyColorBuffer400",
                          "_CorvaneCopyDepthPassTemp0", "_MotionPasDepth", "_MotionPassTemp0", "_PreRenderingDepth"}));
  const Names released = GetTargetNames<command::ReleaseTemporary>();
  EXPECT_TRUE(std::ranges::includes(released, taken));
  EXPECT_EQ(std::ranges::count(released, "RenderBuffer_0"), 1);
}

TEST_F(PipelineFrame, ACameraClearsAsItsFlagsSayWhateverItSees) {
  EXPECT_EQ(DrawPasses(), (Names{"Start", "Draw Opaque", "Draw Skybox", "Draw Transparent"}));
  EXPECT_EQ(Recorded<command::GetTemporary>().size(), 0u);
  marpin->SetEarlySkybox(true);
  EXPECT_EQ(DrawPasses(), (Names{"Start", "Draw Skybox", "Draw Opaque", "Draw Transparent"}));
  camera->SetClearFlags(rt::CameraClear::SolidColor);
  box->SetSharedMaterial(rt::New<rt::Material>(rt::Shader::Find("Lit/Simple")));  // its tag is none of the pipeline's
  glass->SetEnabled(false);
  EXPECT_EQ(DrawPasses(), Names{"Start"});
  EXPECT_EQ(GetClears(), Names{"Start: colour"});
  camera->SetClearFlags(rt::CameraClear::Depth);
  DrawPasses();
  EXPECT_EQ(GetClears(), Names{"Start: depth"});
}

TEST_F(PipelineFrame, AnObjectPassDrawsItsLayersAsOftenAsAskedWithItsDepthState) {
  auto pass = Base::NewPass<Base::CorvaneDrawObjectPass>("Again", false);
  pass->SetShaderTypes({rt::kDefaultLightMode});
  pass->SetRenderingLayerMask(2);
  pass->SetLoops(3);
  AddPass(pass);
  auto hidden = Add(rt::MakeQuad(), {0, 0, 2}, Unlit(kGlass));
  hidden->renderingLayerMask = 2;
  EXPECT_TRUE(IsNear(Draw().At(32, 32), kRed));
  pass->ConfigureDepthState(true, {rt::CompareFunction::Always, false});
  const Picture picture = Draw();
  EXPECT_TRUE(IsNear(picture.At(32, 32), {0.125f, 0.875f, 0}));
  EXPECT_TRUE(IsNear(Seen(picture, {2, 0, 0}), {0, 0.5f, 0}));
  EXPECT_EQ(rt::ShaderGlobals::GetValues().Get<rt::Vector4>("_DrawPassParam"), (rt::Vector4{2, 3, 0, 0}));
  pass->SetLoops(129);
  EXPECT_EQ(std::ranges::count(DrawPasses(), "Again"), 0);
}

TEST_F(PipelineFrame, AStackHoldsTheActiveOverlaysAndSharesTargetsOfOneSize) {
  SetScreen(200, 128);
  auto same = AddOverlay(), off = AddOverlay(), base = AddOverlay(), half = AddOverlay();
  off->GetPointer()->SetEnabled(false);
  base->SetRenderType(RenderType::Base);
  half->SetMaximumResolution(10);
  marpin->GetOverlays().push_back(nullptr);
  same->GetOverlays() = {same->GetPointer()};
  Names seen;
  auto name = [](const rt::TargetId& id) { return id.property ? rt::PropertyId(id.property).GetName() : "screen"; };
  At(PassEvent::BeforeRendering, [&](Context& c) {
    seen.push_back(fmt::format("{} {} to {} {}", name(c.GetColorTarget()), c.GetRenderWidth(),
                               name(c.GetOutputTarget()), c.GetOutputWidth()));
  });
  Draw();
  EXPECT_EQ(seen, (Names{"RenderBuffer_0 200 to RenderBuffer_0 200", "RenderBuffer_0 200 to RenderBuffer_2 100",
                         "RenderBuffer_2 100 to screen 200", "screen 200 to screen 200"}));
}

TEST_F(PipelineFrame, ShadowsEndAtTheNearestLimitAndLightsAtTheTablesSize) {
  for (int i = 0; i < 40; ++i)
    rt::New<rt::SceneObject>("lamp")->AddComponent<rt::Light>()->shadows = rt::LightShadows::Hard;
  std::tuple<float, size_t, size_t> seen;
  At(PassEvent::BeforeRendering, [&](Context& c) {
    seen = {c.GetCullingParameters().shadowDistance, c.GetCullingInfo().shadowCasters.size(), c.GetLights().size()};
  });
  for (auto [global, own, wanted] : {std::array{1000.f, 70.f, 50.f}, {20, 70, 20}, {20, 10, 10}, {20, -1, 0}}) {
    settings->SetShadowClipPlane(global);
    marpin->SetShadowClipPlane(own);
    Draw();
    EXPECT_EQ(seen, std::tuple(wanted, wanted > 0 ? 2u : 0u, 32u));
  }
}

class Upscaler : public rt::Component, public Base::ISuperResolution {
  RT_LOCAL_OBJECT(Upscaler, rt::Component, Base::ISuperResolution)
  using Descriptor = rt::RenderTextureDescriptor;
  bool Initialize(::Ruvik::IRuvikGraphics&) override { return true; }
  void Execute(::Ruvik::IRuvikGraphics&, const rt::TargetId&, const Descriptor& from, const rt::TargetId&,
               const Descriptor& to) override {
    widths = {from.width, to.width};
  }
  std::pair<int, int> widths;
};

TEST_F(PipelineFrame, AMissingUpscalerIsReportedAndThePicturePresentedPlainly) {
  SetScreen(96, 96);
  marpin->SetMaximumResolution(64);
  marpin->SetSuperResolution(::Ruvik::SuperResolutionMode::SGSR);
  EXPECT_TRUE(IsNear(Draw().At(48, 48), kRed));
  EXPECT_EQ(TakeErrors(), Names{"The camera has enabled SGSR but no corresponding components have been added."});
  auto upscaler = camera->GetSceneObject()->AddComponent<Upscaler>();
  Draw();
  EXPECT_EQ(upscaler->widths, std::pair(64, 96));
}

// Does something in the middle of its camera's work.
class Meddler : public rt::Component, public rt::ICameraListener {
  RT_LOCAL_OBJECT(Meddler, rt::Component, rt::ICameraListener)
  void OnPreCull() override { act(0); }
  void OnPreRender() override { act(1); }
  std::function<void(int)> act;
};

TEST_F(PipelineFrame, WhateverGoesWrongWithOneCameraTheNextIsDrawn) {
  marpin->SetReadableBuffer(true);
  rt::Ref<rt::Camera> first;
  rt::Ref<rt::SceneObject> thing;
  const std::tuple<const char*, size_t, std::function<void()>> mishaps[] = {
      {"no size", 0, [&] { first->SetRect({}); }},
      {"camera", 0, [&] { rt::DestroyImmediate(first->GetSceneObject()); }},
      {"component", 0, [&] { rt::DestroyImmediate(MarpinRenderCamera::Of(*first)); }},
      {"target", 0, [&] { rt::DestroyImmediate(first->GetTargetTexture()); }},
      {"light and renderer", 0, [&] { rt::DestroyImmediate(thing); }},
      {"a frame in the frame", 0, [&] { rt::RenderLoop::Render(camera); }},
      {"error", 1, [] { throw rt::InvalidOperationException("broken"); }},
  };
  std::function<void(int)> act;
  At(PassEvent::BeforeRendering, [&](Context& c) { c.GetCurrentCamera() == first ? act(2) : void(); });
  for (auto& [name, errors, mishap] : mishaps) {
    for (int moment = -1; moment < 3; ++moment) {
      SCOPED_TRACE(fmt::format("{} at {}", name, moment));
      if (moment < 0 && errors) continue;
      first = AddCamera();
      first->SetDepth(-1);
      first->SetTargetTexture(rt::New<rt::RenderTexture>(8, 8));
      MarpinRenderCamera::Of(*first)->SetIsStoreColorTexture(true);
      thing = Add(rt::MakeCube(), {0, 2, 0}, box->GetSharedMaterial())->GetSceneObject();
      thing->AddComponent<rt::Light>();
      act = [&](int now) { now == moment ? mishap() : void(); };
      first->GetSceneObject()->AddComponent<Meddler>()->act = act;
      act(-1);
      box->GetSharedMaterial()->SetColor({moment * 0.2f + 0.4f, 0, 0, 1});
      EXPECT_TRUE(IsNear(Draw().At(32, 32), box->GetSharedMaterial()->GetColor()));
      EXPECT_EQ(log.Lines().size(), errors) << testing::PrintToString(log.Lines());
      log.Clear();
      rt::DestroyImmediate(first->GetSceneObject());
      rt::DestroyImmediate(thing);
    }
  }
}

class ChangeCounter : public rt::Object, public ::Corvane::EventCaster::IReceiver {
  RT_LOCAL_OBJECT(ChangeCounter, ::Corvane::EventCaster::IReceiver)
  std::vector<int> GetListenMessages() const override { return {::Corvane::Core::Events::RENDER_PIPELINE_CHANGE()}; }
  void ExecuteMessage(int, ::Corvane::EventCaster::Data) override { ++count; }
  int count = 0;
};

TEST_F(PipelineFrame, ItSurvivesMissingSettingsAndDisposedParts) {
  auto changes = rt::New<ChangeCounter>();
  ::Corvane::Core::GetCaster().Register(changes);
  asset->GetFeatures().push_back(nullptr);
  auto pipeline = rt::Cast<MarpinRenderPipeline>(asset->CreatePipeline());
  pipeline->Dispose();
  EXPECT_EQ(changes->count, 2);
  rt::RenderContext engine;
  pipeline->Render(engine, {camera});
  EXPECT_EQ(TakeErrors(), (Names{"Render context was accidentally disposed.", "Renderer was accidentally disposed."}));
  EXPECT_EQ(engine.GetSubmitted()->Count<command::DrawMesh>(), 2);

  rt::RenderLoop::SetGlobalSettings(MarpinRenderPipeline::StaticType(),
                                    rt::DataAsset::Create<Base::CorvaneRenderPipelineGlobalSettings>());
  EXPECT_EQ(DrawPasses(), Names());
  EXPECT_EQ(TakeErrors(), Names{"Not find valid global settings."});
}

TEST_F(PipelineFrame, NothingPilesUpAndNothingStaysBehind) {
  auto countAfter = [&](int frames) {
    for (int i = 0; i < frames; ++i) loop.Step();
    return rt::Object::GetLiveCount();
  };
  SwitchAllOn();
  AddOverlay()->SetMultiSampleAntiAliasing(true);
  std::vector<int64_t> left;
  for (int visit = 0; visit < 2; ++visit) {
    rt::RenderLoop::SetDefaultPipeline(asset);
    const int64_t early = countAfter(visit ? 2 : 6);
    SetScreen(48 - visit * 16, 32);
    EXPECT_EQ(countAfter(visit ? 100 : 6), early);
    rt::RenderLoop::SetDefaultPipeline(nullptr);
    left.push_back(countAfter(6));
    for (auto& [id, value] : rt::ShaderGlobals::GetValues().GetEntries())
      EXPECT_FALSE(std::holds_alternative<rt::Ref<rt::GraphicsBuffer>>(value)) << rt::PropertyId(id).GetName();
  }
  EXPECT_EQ(left[1], left[0]);
}

TEST_F(PipelineFrame, CullingAndRecordingASteadyFrameAllocatesNothing) {
  SwitchAllOn();
  AddOverlay();
  rt::New<rt::SceneObject>("lamp")->AddComponent<rt::Light>();
  auto pipeline = rt::Cast<MarpinRenderPipeline>(asset->CreatePipeline());
  Context& context = *pipeline->GetRenderContext();
  rt::RenderContext engine;
  int64_t allocations = 0;
  for (int frame = 0; frame < 6; ++frame) {
    const int64_t before = test_support::CountAllocations();
    engine.BeginFrame();
    ASSERT_TRUE(context.Setup(engine) && context.SetupRenderLoop(camera));
    for (; context.SetupRender(); context.CleanupRender()) pipeline->GetRenderer()->Render(context);
    context.CleanupRenderLoop();
    allocations = test_support::CountAllocations() - before;
    context.Cleanup();
    Read(rt::GraphicsDevice::Get().GetScreen());  // the device's threads allocate too, until they are done
  }
  EXPECT_EQ(allocations, 0);
}

using Level = ::ZQV::Sys::PerfLevel;

class Perf : public rt::Object, public ::ZQV::Sys::IPerf {
  RT_LOCAL_OBJECT(Perf, ::ZQV::Sys::IPerf)
  Level GetComputing() override { return Level::Good; }
  Level GetGraphics() override { return _graphics; }
  Level GetIO() override { return Level::Good; }
  Level GetMemory() override { return Level::Good; }
  Level GetOverall() override { return Level::Good; }
  void Evaluate() override {}
  void SetPerfLevel(Level level) override { _graphics = level; }

 private:
  Level _graphics = Level::Average;
};

TEST_F(PipelineFrame, ACameraFollowsTheDevicesLevelAndEachLevelDrawsThePicture) {
  auto load = [](const std::string& fields) {
    return rt::Cast<CameraQuailitySetting>(rt::DataAsset::Load(
        rt::ContentText("Marpin.Rendering.CameraQuailitySetting Level\n" + fields, "level"), nullptr));
  };
  SetScreen(128, 128);
  rt::DestroyImmediate(marpin);
  auto configuration = camera->GetSceneObject()->AddComponent<CameraGraphicsConfiguration>();
  configuration->m_LowSetting = load("  m_MaximumResolution: 10\n");
  configuration->m_MiddleSetting = load("  m_MaximumResolution: 96\n  m_HDR: true\n  m_CreateColorTexture: true\n");
  configuration->m_HighSetting = load("  m_MaximumResolution: 20000\n  m_MultiSampleAntiAliasing: true\n");
  int width = 0;
  At(PassEvent::BeforeRendering, [&](Context& context) { width = context.GetRenderWidth(); });
  auto drawnWidth = [&] {
    const Picture picture = Draw();
    EXPECT_TRUE(IsNear(Seen(picture, {}), kRed));
    EXPECT_TRUE(IsNear(Seen(picture, {2, 0, 0}), {0, 0.5f, 0}));
    return width;
  };
  EXPECT_EQ(drawnWidth(), 128) << "the camera gets its component only now";
  marpin = MarpinRenderCamera::Of(*camera);
  EXPECT_EQ(drawnWidth(), 128);
  EXPECT_EQ(marpin->GetMaximumResolution(), 8192);
  auto perf = rt::New<Perf>();
  ::ZQV::Bootstrapper::Add("Sys", [perf] { ::ZQV::Sys::SetInstance(rt::Ref<::ZQV::Sys::IPerf>(perf)); });
  EXPECT_EQ(drawnWidth(), 96);
  Draw();
  EXPECT_EQ(std::ranges::count(GetPasses(), "Copy Color"), 1);
  perf->SetPerfLevel(Level::Poor);
  EXPECT_EQ(drawnWidth(), 64);
  EXPECT_FALSE(marpin->GetHDR());

  marpin->SetShadowClipPlane(7);
  configuration->Save();
  EXPECT_EQ(configuration->m_LowSetting->m_ShadowClipPlane, 7);
  log.Clear();  // the system's facade misses its other parts
}

TEST_F(PipelineFrame, AScenesSettingsReplaceTheGamesAsSoonAsTheyAreThere) {
  auto configuration = rt::New<rt::SceneObject>("quality")->AddComponent<SceneGraphicsConfiguration>();
  float distance = 0;
  At(PassEvent::BeforeRendering, [&](Context& context) { distance = context.GetCullingParameters().shadowDistance; });
  configuration->SetQuality(Level::Good);
  log.Clear();  // it has asked the system's facade for the device's level
  Draw();
  EXPECT_EQ(distance, 50);
  settings->SetShadowClipPlane(5);
  configuration->m_HighSetting = rt::DataAsset::Create<MarpinRenderPipelineGlobalSettings>();
  configuration->m_HighSetting->Clone(settings);
  settings->SetShadowClipPlane(9);
  Draw();
  EXPECT_EQ(distance, 5);
  rt::DestroyImmediate(configuration->m_HighSetting);
  Draw();
  EXPECT_EQ(distance, 9);
}

}  // namespace
}  // namespace Marpin::Rendering
