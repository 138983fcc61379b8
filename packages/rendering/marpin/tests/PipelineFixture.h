#pragma once
#include <gtest/gtest.h>

#include "engine/device/Screen.h"
#include "engine/graphics/GraphicsDevice.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/render/MeshRenderer.h"
#include "engine/scene/SceneManager.h"
#include "rendering/marpin/pipeline/MarpinRenderCamera.h"
#include "rendering/marpin/pipeline/MarpinRenderPipeline.h"
#include "rendering/marpin/pipeline/MarpinRenderPipelineGlobalSettings.h"
#include "tests/support/LogCapture.h"
#include "tests/support/TestLoop.h"

namespace test {

// A pass that calls a function, for looking at the pipeline from inside a frame.
class CallingPass : public ::Corvane::Rendering::CorvaneBaseRenderPass {
  RT_LOCAL_OBJECT(CallingPass, ::Corvane::Rendering::CorvaneBaseRenderPass)
  using Call = std::function<void(::Corvane::Rendering::CorvaneRenderContext&)>;
  CallingPass(::Corvane::Rendering::CorvanePassEvent event, Call call)
      : CorvaneBaseRenderPass(event), _call(std::move(call)) {}

 private:
  void OnExecute(::Corvane::Rendering::CorvaneRenderContext& context) override { _call(context); }
  Call _call;
};

class ListFeature : public ::Corvane::Rendering::CorvaneRenderFeature {
  RT_LOCAL_OBJECT(ListFeature, ::Corvane::Rendering::CorvaneRenderFeature)
  using CorvaneRenderFeature::m_Passes;
};

// A scene that the app's pipeline draws, 64 pixels square. The camera stands at (0, 0, -5), looks along +z and clears
// to black. A test fails for every error or warning that it leaves in `log`.
//
//   Add(rt::MakeCube(), {0, 0, 0}, Unlit({1, 0, 0, 1}));
//   EXPECT_NEAR(Draw().At(32, 32).r, 1, 0.01);
class PipelineFixture : public testing::Test {
 protected:
  using Context = ::Corvane::Rendering::CorvaneRenderContext;
  using PassEvent = ::Corvane::Rendering::CorvanePassEvent;
  using Names = std::vector<std::string>;

  // Rows count from the bottom.
  struct Picture {
    int width = 0, height = 0;
    std::vector<rt::Color> colors;
    rt::Color At(int x, int y) const { return colors.at(y * width + x); }
  };

  PipelineFixture() {
    rt::GraphicsDevice::Get();
    SetScreen(64, 64);
    rt::RenderLoop::SetDefaultPipeline(asset);
    rt::RenderLoop::SetGlobalSettings(::Marpin::Rendering::MarpinRenderPipeline::StaticType(), settings);
    asset->GetFeatures().push_back(_feature);
  }
  ~PipelineFixture() override {
    for (auto type : {rt::LogType::Error, rt::LogType::Exception, rt::LogType::Warning})
      EXPECT_EQ(log.Lines(type), Names());
    rt::SceneManager::Reset();
  }

  // Each puts a new feature of that class into the pipeline's list.
  rt::Ref<::Corvane::Rendering::CorvaneRenderFeature> AddFeature(std::string_view fullName) {
    return asset->GetFeatures().emplace_back(
        rt::Cast<::Corvane::Rendering::CorvaneRenderFeature>(rt::DataAsset::Create(*rt::Type::Find(fullName))));
  }
  template <class F>
  rt::Ref<F> AddFeature() {
    return rt::Cast<F>(AddFeature(F::StaticType().GetFullName()));
  }
  static void SetScreen(int width, int height) {
    rt::Screen::Get().width = width;
    rt::Screen::Get().height = height;
  }
  static rt::Ref<rt::Camera> AddCamera() {
    auto added = rt::New<rt::SceneObject>("camera")->AddComponent<rt::Camera>();
    added->GetTransform()->SetPosition({0, 0, -5});
    added->SetFarClipPlane(50);
    added->SetBackgroundColor(rt::Color::Black());
    return added;
  }
  static rt::Ref<rt::Material> Unlit(rt::Color color) {
    auto material =
        rt::New<rt::Material>(rt::Shader::Find(color.a < 1 ? "Corvane/Unlit Transparent" : "Corvane/Unlit"));
    material->SetColor(color);
    return material;
  }
  static rt::Ref<rt::MeshRenderer> Add(const rt::Ref<rt::Mesh>& mesh, rt::Vector3 position,
                                       const rt::Ref<rt::Material>& material, rt::Vector3 scale = {1, 1, 1}) {
    auto object = rt::New<rt::SceneObject>("thing");
    object->GetTransform()->SetPosition(position);
    object->GetTransform()->SetLocalScale(scale);
    object->AddComponent<rt::MeshFilter>()->mesh = mesh;
    auto renderer = object->AddComponent<rt::MeshRenderer>();
    renderer->SetSharedMaterial(material);
    return renderer;
  }
  // Sets an authored field that has no setter.
  template <class T>
  static void Author(rt::Object& object, std::string_view field, T value) {
    const rt::Type::Found found = object.GetType().FindField(field);
    found->Set(rt::Type::Cast(&object, *found.owner), rt::Box(value));
  }

  // From now on every camera runs the pass, or calls the function at the event.
  void AddPass(const rt::Ref<::Corvane::Rendering::CorvaneBaseRenderPass>& pass) { _feature->m_Passes.push_back(pass); }
  void At(PassEvent event, CallingPass::Call call, std::string_view tag = "Test") {
    AddPass(::Corvane::Rendering::NewPass<CallingPass>(tag, event, std::move(call)));
  }

  // Runs one frame and returns the screen.
  Picture Draw() {
    loop.Step();
    return Read(rt::GraphicsDevice::Get().GetScreen());
  }
  static Picture Read(const rt::Ref<rt::RenderTexture>& texture) {
    const int width = texture->GetWidth(), height = texture->GetHeight();
    return {width, height, rt::GraphicsDevice::Get().ReadColors(texture, {0, 0, width, height})};
  }
  // Runs one frame and returns what the global texture or temporary of that name holds at the event, in full precision.
  // Depth comes as red.
  Picture DrawAndRead(rt::PropertyId name, PassEvent event = PassEvent::AfterRenderingPostProcessing) {
    rt::Ref<rt::RenderTexture> copy;
    At(event, [&](Context& context) {
      copy = rt::New<rt::RenderTexture>(context.GetRenderWidth(), context.GetRenderHeight(), rt::TextureFormat::RGBA32F,
                                        rt::TextureFormat::None);
      context.GetGraphics().Blit(name, copy);
    });
    loop.Step();
    _feature->m_Passes.pop_back();
    return Read(copy);
  }
  // Returns the colour at the place on the screen where the camera sees the point.
  rt::Color Seen(const Picture& picture, rt::Vector3 point) const {
    const rt::Vector3 place = camera->WorldToViewportPoint(point);
    return picture.At(int(place.x * picture.width), int(place.y * picture.height));
  }
  static float LargestDifference(const Picture& a, const Picture& b) {
    float largest = 0;
    for (size_t i = 0; i < a.colors.size(); ++i) {
      const rt::Color off = a.colors[i] - b.colors.at(i);
      largest = std::max({largest, std::abs(off.r), std::abs(off.g), std::abs(off.b)});
    }
    return largest;
  }
  static void SavePng(const std::string& path) { rt::WritePng(rt::GraphicsDevice::Get().GetScreen(), path); }

  // These return what the last frame recorded: the commands of one kind, and the tags of the passes that ran.
  template <class Command>
  static std::vector<const Command*> Recorded() {
    return rt::RenderLoop::GetCommands().Find<Command>();
  }
  static Names GetPasses() {
    Names names;
    int depth = 0;
    for (const rt::command::Any& command : rt::RenderLoop::GetCommands().GetCommands()) {
      if (auto begin = std::get_if<rt::command::BeginSample>(&command); begin && depth++ == 0)
        names.emplace_back(begin->name);
      if (std::holds_alternative<rt::command::EndSample>(command)) --depth;
    }
    return names;
  }

  rt::TestLoop loop;
  rt::LogCapture log;
  rt::Ref<::Marpin::Rendering::MarpinRenderPipelineAsset> asset =
      rt::DataAsset::Create<::Marpin::Rendering::MarpinRenderPipelineAsset>();
  rt::Ref<::Marpin::Rendering::MarpinRenderPipelineGlobalSettings> settings =
      rt::DataAsset::Create<::Marpin::Rendering::MarpinRenderPipelineGlobalSettings>();
  rt::Ref<rt::Camera> camera = AddCamera();
  rt::Ref<::Marpin::Rendering::MarpinRenderCamera> marpin = ::Marpin::Rendering::MarpinRenderCamera::Of(*camera);

 private:
  rt::Ref<ListFeature> _feature = rt::New<ListFeature>();
};

// Succeeds when red, green and blue each lie within the tolerance.
inline testing::AssertionResult IsNear(rt::Color seen, rt::Color wanted, float tolerance = 0.02f) {
  const rt::Color off = seen - wanted;
  if (std::abs(off.r) <= tolerance && std::abs(off.g) <= tolerance && std::abs(off.b) <= tolerance)
    return testing::AssertionSuccess();
  return testing::AssertionFailure() << fmt::format("({}, {}, {}) is not ({}, {}, {})", seen.r, seen.g, seen.b,
                                                    wanted.r, wanted.g, wanted.b);
}

}  // namespace test
