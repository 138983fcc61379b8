#include <set>

#include "engine/graphics/GraphicsCapabilities.h"
#include "engine/render/LensFlare.h"
#include "engine/scene/content/ContentText.h"
#include "rendering/corvane/image-processing/ImageProcessorGroup.h"
#include "rendering/corvane/image-processing/effects/AntiAliasing.h"
#include "rendering/corvane/image-processing/effects/Bloom.h"
#include "rendering/corvane/image-processing/effects/Blurs.h"
#include "rendering/corvane/image-processing/effects/ColorTone.h"
#include "rendering/corvane/image-processing/effects/LensEffects.h"
#include "rendering/corvane/image-processing/tests/EffectFixture.h"

namespace Corvane::Rendering {

class OwnEffect : public ImageProcessor {
  RT_OBJECT(OwnEffect)
  IImageProcessing& GetImplement() override { return implement; }
  VignetteImplement implement;
};

namespace {

using test::IsNear;

class EffectChain : public test::EffectFixture {
 protected:
  EffectChain() { marpin->SetPostProcessing(group); }
  // Returns the samples inside the pass.
  static Names GetEffects() {
    Names names;
    for (auto* sample : Recorded<rt::command::BeginSample>()) names.emplace_back(sample->name);
    names.erase(names.begin(), std::ranges::find(names, "Post Processing"));
    const Names passes = GetPasses();
    std::erase_if(names, [&](auto& name) { return std::ranges::count(passes, name); });
    return names;
  }
  rt::Ref<ImageProcessorGroup> group = rt::DataAsset::Create<ImageProcessorGroup>();
};

TEST_F(EffectChain, EffectsRunByPriorityAndGiveBackWhatTheyTook) {
  marpin->SetCreateDepthTexture(true);
  for (const rt::Type* type : ImageProcessorGroup::GetAllTypes()) group->CreateProcessor(*type);
  ASSERT_EQ(group->GetProcessors().size(), 11u);
  group->GetProcessor<Vignette>()->SetIntensity(0.2f);
  group->GetProcessor<ChromaticAberration>()->SetIntensity(1);
  camera->SetBackgroundColor({0.4f, 0.2f, 0.1f, 1});
  EXPECT_TRUE(IsNear(Draw().At(32, 32), {0.4f, 0.2f, 0.1f}));
  EXPECT_EQ(GetEffects(), (Names{"FastApproximateAntiAliasing", "Depth Of Field", "Radial Blur", "Motion Blur", "Bloom",
                                 "Tone Mapping", "Chromatic Aberration", "Vignette"}));
  std::set<std::string> held;
  for (const rt::command::Any& command : rt::RenderLoop::GetCommands().GetCommands()) {
    if (auto get = std::get_if<rt::command::GetTemporary>(&command)) held.insert(rt::PropertyId(get->id).GetName());
    if (auto end = std::get_if<rt::command::ReleaseTemporary>(&command)) held.erase(rt::PropertyId(end->id).GetName());
  }
  EXPECT_EQ(held, std::set<std::string>());

  SetScreen(1, 1);
  EXPECT_TRUE(IsNear(Draw().At(0, 0), {0.4f, 0.2f, 0.1f}));
}

TEST_F(EffectChain, OnlyAnOddNumberOfEffectsIsCopiedBack) {
  auto passRan = [] { return std::ranges::count(GetPasses(), "Post Processing"); };
  auto vignette = group->CreateProcessor<Vignette>();
  camera->SetBackgroundColor(Grey(0.5f));
  Draw();
  EXPECT_FALSE(passRan());
  vignette->SetIntensity(1);
  EXPECT_TRUE(IsNear(Draw().At(0, 0), Grey(0)));
  EXPECT_EQ(Recorded<rt::command::Blit>().size(), 1u);
  auto bloom = group->CreateProcessor<Bloom>();
  bloom->SetIntensity(3);
  EXPECT_EQ(bloom->GetIntensity(), 3);
  EXPECT_TRUE(IsNear(Draw().At(0, 0), Grey(0)));
  EXPECT_EQ(Recorded<rt::command::Blit>().size(), 0u);
  marpin->SetReadableBuffer(false);
  Draw();
  EXPECT_FALSE(passRan());
}

TEST_F(EffectChain, AComponentTakesThePlaceOfItsTwinInTheGroup) {
  camera->SetBackgroundColor(Grey(1));
  auto asset = group->CreateProcessor<Vignette>();
  asset->SetIntensity(1);
  auto component = AddEffect<VignetteProcessing>();
  component->SetIntensity(1);
  component->SetBaseColor({1, 0, 0, 1});
  for (int round = 0; round < 2; ++round) {
    component->SetEnabled(true);
    EXPECT_TRUE(IsNear(Draw().At(0, 0), {1, 0, 0}));
    component->SetEnabled(false);
    EXPECT_TRUE(IsNear(Draw().At(0, 0), Grey(0)));
  }
  asset->SetActived(false);
  EXPECT_TRUE(IsNear(Draw().At(0, 0), Grey(1)));
  asset->SetActived(true);
  At(PassEvent::BeforeRenderingOpaques, [&](Context&) { asset->DestroyImmediate(); });
  for (int frame = 0; frame < 2; ++frame) EXPECT_TRUE(IsNear(Draw().At(0, 0), Grey(1)));
}

TEST_F(EffectChain, AnEffectThatCannotRunSaysWhyAndLeavesTheOthers) {
  group->CreateProcessor<FastApproximateAntiAliasing>();
  group->CreateProcessor<Vignette>()->SetIntensity(1);
  group->CreateProcessor<Bloom>()->SetCoreShader(nullptr);
  group->CreateProcessor<RadialBlur>()->SetCoreShader(nullptr);
  group->CreateProcessor<MotionBlur>();
  group->CreateProcessor<DepthOfField>();
  auto morphological = AddEffect<SubpixelMorphologicalAntialiasingProcessing>();
  Draw();
  EXPECT_EQ(GetEffects(), (Names{"SubpixelMorphologicalAntialiasing", "Vignette"}));
  EXPECT_EQ(TakeLog(), (Names{"bloom shader asset is missing.", "motion blur need camera depth texture.",
                              "depth of field need camera depth texture."}));
  rt::GraphicsCapabilities::Get().drawsIntoR8 = false;
  morphological->SetEnabled(false);
  group->Remove(Bloom::StaticType());
  group->Remove(MotionBlur::StaticType());
  Draw();
  EXPECT_EQ(GetEffects(), (Names{"FastApproximateAntiAliasing", "Vignette"}));
}

// Throws in the chosen one of its calls.
struct Broken : public ImageProcessing {
  RT_LOCAL_OBJECT(Broken, ImageProcessing)
  enum Call { kGetPriority, kInitialize, kExecute, kNone };
  struct Effect : ::Ruvik::IImageProcessing {
    void Reach(Call call) const {
      if (call == broken) throw rt::InvalidOperationException("broken");
    }
    PRIORITYS GetPriority() override { return Reach(kGetPriority), PRIORITYS::BLOOM; }
    bool Initialize(::Ruvik::IRuvikGraphics&) override { return Reach(kInitialize), true; }
    void Execute(::Ruvik::IRuvikGraphics&, const rt::TargetId&, const rt::TargetId&,
                 rt::RenderTextureDescriptor) override {
      Reach(kExecute);
    }
    void Dispose() override {}
    Call broken = kNone;
  } effect;
  IImageProcessing& GetImplement() override { return effect; }
};

TEST_F(EffectChain, AnEffectThatThrowsIsLeftOutAlone) {
  camera->SetBackgroundColor(Grey(1));
  auto broken = AddEffect<Broken>();
  group->CreateProcessor<FastApproximateAntiAliasing>();
  group->CreateProcessor<Vignette>()->SetIntensity(1);
  for (auto call : {Broken::kGetPriority, Broken::kInitialize, Broken::kExecute}) {
    broken->effect.broken = call;
    EXPECT_TRUE(IsNear(Draw().At(0, 0), Grey(0))) << call;
    EXPECT_EQ(log.Lines(rt::LogType::Exception).size(), 1u);
    log.Clear();
  }
}

TEST_F(EffectChain, FlaresAloneTakeNoTemporary) {
  marpin->SetLensFlareShader(rt::Shader::Find("Hidden/Corvane/Lens Flare"));
  marpin->SetCreateDepthTexture(true);
  rt::New<rt::SceneObject>("lamp")->AddComponent<rt::LensFlare>();
  EXPECT_GT(Draw().At(32, 32).g, 0.7f);
  EXPECT_EQ(SizesOf("_PostProcessingTemp"), Sizes());
}

TEST_F(EffectChain, AGroupMakesEachRegisteredKindOnce) {
  EXPECT_FALSE(group->CreateProcessor<OwnEffect>());
  ImageProcessorGroup::Register<OwnEffect>();
  EXPECT_EQ(ImageProcessorGroup::GetAllTypes().back(), &OwnEffect::StaticType());
  EXPECT_THROW(ImageProcessorGroup::Register<OwnEffect>(), rt::ArgumentException);
  EXPECT_TRUE(group->CreateProcessor<OwnEffect>());
  EXPECT_FALSE(group->CreateProcessor<OwnEffect>());
  EXPECT_FALSE(group->HasProcessor(ImageProcessor::StaticType()));
  EXPECT_EQ(group->GetProcessors().size(), 1u);
}

TEST_F(EffectChain, AuthoredValuesApplyUnderTheirFlagsAndWithinTheLimits) {
  auto tone = rt::Cast<ColorTone>(rt::DataAsset::Load({R"(Corvane.Rendering.ColorTone
  m_Quality: true High
  m_ColorAdjustments:
    m_Actived: true
    exposure: true 3
    contrast: false 0.5
  m_WhiteBalance:
    temperature: true 1
  m_ColorCurves:
    m_Actived: true
    red:
      m_State: true
      m_Value:
        keys: [(0 1)]
)",
                                                       "tone.asset"},
                                                      nullptr)
                                      ->Copy());
  At(PassEvent::BeforeRenderingPostProcessing, [&](Context& context) {
    ASSERT_TRUE(tone->Initialize(context.GetGraphics()));
    tone->Execute(context.GetGraphics(), rt::Texture2D::Black(), context.GetColorTarget(),
                  context.GetColorDescriptor());
  });
  EXPECT_TRUE(IsNear(Draw().At(0, 0), {1, 0, 0}));
  EXPECT_EQ(VectorsOf("_ColorParams").at(0), (rt::Vector4{2, 1, 0, 1}));
  EXPECT_EQ(VectorsOf("_WhiteBalanceParams").at(0), (rt::Vector4{1, 1, 1, 0}));
  EXPECT_EQ(SizesOf("_ToneMappingLUT"), (Sizes{{4096, 64}}));

  Author(*AddEffect<BloomProcessing>(), "m_DirtIntensity", 5.0f);
  Draw();
  EXPECT_EQ(VectorsOf("_BloomParams").back(), (rt::Vector4{1, 1, 1, 0}));
}

}  // namespace

RT_CLASS(OwnEffect, RT_BASES(ImageProcessor));

}  // namespace Corvane::Rendering
