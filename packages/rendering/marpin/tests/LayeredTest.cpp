#include "engine/render/Light.h"
#include "rendering/corvane/rendering/layered/IRSBaseFeature.h"
#include "rendering/marpin/tests/PipelineFixture.h"

namespace Corvane::Rendering {
namespace {

using test::IsNear;
constexpr rt::Color kRed{1, 0, 0, 1}, kGreen{0, 1, 0, 1}, kBlue{0, 0, 1, 1};

// Paints its whole rectangle, when it has paint.
class PaintedLayer : public IRSBaseRenderer {
  RT_LOCAL_OBJECT(PaintedLayer, IRSBaseRenderer)
  CorvanePassEvent GetPassEvent() const override { return event; }
  void SetPassEvent(CorvanePassEvent value) override { event = value; }
  int GetPassOffset() const override { return offset; }
  void SetPassOffset(int value) override { offset = value; }
  bool OnPostProcessing(::Ruvik::IRuvikGraphics& graphics, const rt::TargetId&, const rt::TargetId& destination,
                        const rt::RenderTextureDescriptor& descriptor) override {
    size = {descriptor.width, descriptor.height};
    if (fails) throw rt::InvalidOperationException("no paint");
    if (!paint) return false;
    graphics.SetColorRenderTarget(destination, rt::LoadAction::DontCare, rt::StoreAction::Store);
    graphics.ClearRenderTarget(false, true, *paint);
    return true;
  }

  CorvanePassEvent event = CorvanePassEvent::AfterRenderingTransparents;
  int offset = 0;
  std::optional<rt::Color> paint;
  bool fails = false;
  rt::Vector2Int size;
};

class Layered : public test::PipelineFixture {
 protected:
  Layered() {
    asset->GetFeatures().push_back(feature);
    marpin->SetReadableBuffer(true);
    camera->SetBackgroundColor(kBlue);
    camera->SetCullingMask(1);
  }
  // The camera sees the object only as a layer.
  rt::Ref<PaintedLayer> AddLayer(const rt::Ref<rt::Mesh>& mesh, rt::Vector3 position, rt::Vector3 scale = {2, 2, 2}) {
    auto object = Add(mesh, position, Unlit(kRed), scale)->GetSceneObject();
    object->SetLayer(3);
    auto layer = object->AddComponent<PaintedLayer>();
    layer->SetCombinerShader(rt::Shader::Find("Corvane/ISR/Over"));
    return layer;
  }
  rt::Ref<IRSBaseFeature> feature = rt::DataAsset::Create<IRSBaseFeature>();
};

TEST_F(Layered, ALayerLiesWhereItsObjectIsAndTheSceneHidesIt) {
  auto layer = AddLayer(rt::MakeSphere(), {1, 1, 1});
  Add(rt::MakeQuad(), {1.3f, 0.8f, -1}, Unlit(kGreen));
  const Picture picture = Draw();
  EXPECT_TRUE(IsNear(Seen(picture, {0.5f, 1, 1}), kRed));
  EXPECT_TRUE(IsNear(Seen(picture, {1.6f, 1.1f, 1}), kGreen));
  EXPECT_TRUE(IsNear(Seen(picture, {0.1f, 0.1f, 1}), kBlue)) << "inside the rectangle, beside the ball";

  marpin->SetMultiSampleAntiAliasing(true);
  EXPECT_TRUE(IsNear(Seen(Draw(), {1.6f, 1.1f, 1}), kGreen));
  marpin->SetHDR(true);
  EXPECT_TRUE(IsNear(Seen(Draw(), {0.1f, 0.1f, 1}), kBlue)) << "in a format without alpha";

  layer->SetCombinerShader(rt::Shader::Find("Corvane/ISR/Add"));
  Draw();
  EXPECT_TRUE(IsNear(Seen(Draw(), {0.5f, 1, 1}), {1, 0, 1}));
}

TEST_F(Layered, ALayerIsLitAsItsObjectIs) {
  rt::New<rt::SceneObject>("sun")->AddComponent<rt::Light>()->type = rt::LightType::Directional;
  auto layer = AddLayer(rt::MakeCube(), {});
  layer->GetRenderer()->SetSharedMaterial(rt::New<rt::Material>(rt::Shader::Find("Corvane/Lit")));
  const rt::Color alone = Seen(Draw(), {0, 0, -1});
  EXPECT_GT(alone.r, 0.2f);
  layer->SetEnabled(false);
  layer->GetSceneObject()->SetLayer(0);
  EXPECT_TRUE(IsNear(Seen(Draw(), {0, 0, -1}), alone));
}

TEST_F(Layered, TheReworkedPictureCoversJustTheVisibleRectangle) {
  camera->GetTransform()->SetEulerAngles({0, 90, 0});
  auto layer = AddLayer(rt::MakeCube(), {5, 0, -5 - 2.887f}, {0, 2, 2});  // half of it beyond the right edge
  layer->paint = kGreen;
  const Picture picture = Draw();
  EXPECT_EQ(layer->size, (rt::Vector2Int{11, 22}));
  EXPECT_EQ(std::ranges::count(picture.colors, kGreen), 11 * 22);
  EXPECT_EQ(picture.At(63, 32), kGreen);

  for (auto [x, size] : {std::pair{0.5f, 64}, {-5.0f, 0}}) {
    layer->GetTransform()->SetPosition({x, 0, -5});
    layer->GetTransform()->SetLocalScale({2, 2, 2});
    layer->size = {};
    Draw();
    EXPECT_EQ(layer->size.x, size) << "around the eye it takes the whole screen, behind it nothing";
  }
}

TEST_F(Layered, AsTheFirstPassItClearsOnceEvenWhenNothingIsSeen) {
  auto left = AddLayer(rt::MakeQuad(), {-1.5f, 0, 0}), right = AddLayer(rt::MakeQuad(), {1.5f, 0, 0});
  left->event = right->event = CorvanePassEvent::AfterRenderingPrePasses;
  right->fails = true;
  Picture picture = Draw();
  EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1);
  log.Clear();
  EXPECT_TRUE(IsNear(Seen(picture, {-1.5f, 0, 0}), kRed));
  EXPECT_TRUE(IsNear(Seen(picture, {1.5f, 0, 0}), kRed));
  camera->GetTransform()->SetPosition({30, 0, -5});
  EXPECT_EQ(std::ranges::count(Draw().colors, kBlue), 64 * 64);
}

TEST_F(Layered, PassesFollowTheEventsInUse) {
  auto a = AddLayer(rt::MakeQuad(), {}), b = AddLayer(rt::MakeQuad(), {}), c = AddLayer(rt::MakeQuad(), {});
  auto count = [&] { return Draw(), std::ranges::count(GetPasses(), "IRS"); };
  a->offset = 1;
  b->event = b->event + 1;
  c->offset = 2;
  EXPECT_EQ(count(), 2);
  b->SetEnabled(false);
  EXPECT_EQ(c->GetNext(), a);
  EXPECT_EQ(a->GetPrevious(), c);
  rt::DestroyImmediate(c->GetSceneObject());
  EXPECT_EQ(IRSBaseRenderer::GetCurrent(), a);
  EXPECT_EQ(count(), 1);
  EXPECT_EQ(feature->GetRenderPasses().size(), 1);
  b->SetEnabled(true);
  rt::DestroyImmediate(a->GetSceneObject());
  EXPECT_EQ(IRSBaseRenderer::GetCurrent(), b);
  b->SetLayer(2);
  EXPECT_EQ(count(), 0);
  b->SetLayer(1);
  marpin->SetReadableBuffer(false);
  EXPECT_EQ(count(), 0);
  EXPECT_EQ(log.Lines(rt::LogType::Log), Names{"irs renderer needs readable buffer from camera"});
}

}  // namespace
}  // namespace Corvane::Rendering
