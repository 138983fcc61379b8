#include "engine/graphics/Texture2D.h"
#include "rendering/marpin/effects/FrameBlur.h"
#include "rendering/marpin/features/DecalProjector.h"
#include "rendering/marpin/features/EasyDrawFeature.h"
#include "rendering/marpin/features/MarpinOverDrawer.h"
#include "rendering/marpin/features/RenderBufferGatherer.h"
#include "rendering/marpin/tests/PipelineFixture.h"

namespace Marpin::Rendering {
namespace {

using test::IsNear;
constexpr rt::Color kRed{1, 0, 0, 1}, kGreen{0, 1, 0, 1}, kBlue{0, 0, 1, 1}, kBlack{0, 0, 0, 1};

class Features : public test::PipelineFixture {
 protected:
  Features() { marpin->SetReadableBuffer(true); }
  // A material whose only pass has the light mode.
  static rt::Ref<rt::Material> Tagged(const std::string& mode, rt::Color color, const std::string& state = "",
                                      const std::string& expression = "_Color") {
    auto material = rt::New<rt::Material>(rt::Shader::Parse("shader \"Test\"\npass \"Draw\"\ntag LightMode " + mode +
                                                                "\n" + state + R"(
vertex:
void main() { gl_Position = ObjectToClip(inPosition.xyz); }
fragment:
uniform vec4 _Color, _DrawPassParam;
out vec4 color;
void main() { color = )" + expression + "; }",
                                                            "test"));
    material->SetColor(color);
    return material;
  }
  int CountRuns(const char* tag) { return Draw(), int(std::ranges::count(GetPasses(), tag)); }
};

// A blue wall at z = 1, and a projector before it whose picture is red on the left and green on the right.
class Decals : public Features {
 protected:
  Decals() {
    AddFeature("Marpin.Rendering.DecalFeature");
    marpin->SetCreateDepthTexture(true);
    Add(rt::MakeQuad(), {0, 0, 1}, Unlit(kBlue), {20, 20, 1});
    auto halves = rt::New<rt::Texture2D>(rt::Image{2, 1, {{255, 0, 0, 255}, {0, 255, 0, 255}}});
    halves->SetFilterMode(rt::FilterMode::Point);
    projector->SetMaterial(rt::New<rt::Material>(rt::Shader::Find("Marpin/Decal")));
    projector->GetMaterial()->SetMainTexture(halves);
    projector->SetWidth(4);
    projector->SetHeight(2);
    projector->SetDistance(2);
  }
  rt::Ref<DecalProjector> projector = rt::New<rt::SceneObject>("decal")->AddComponent<DecalProjector>();
};

TEST_F(Decals, ThePictureLiesOnWhatIsInsideTheBox) {
  Add(rt::MakeQuad(), {-1, 0, -1}, Unlit(kBlue), {0.5f, 0.5f, 1});
  Picture picture = Draw();
  EXPECT_EQ(projector->GetBounds(), (rt::Bounds{{0, 0, 1}, {2, 1, 1}}));
  const std::pair<rt::Vector3, rt::Color> places[] = {{{-0.3f, 0.8f, 1}, kRed},
                                                      {{1.8f, -0.8f, 1}, kGreen},
                                                      {{2.2f, 0, 1}, kBlue},
                                                      {{1, 1.2f, 1}, kBlue},
                                                      {{-1, 0, -1}, kBlue}};
  for (bool isSmooth : {false, true}) {
    marpin->SetMultiSampleAntiAliasing(isSmooth);
    picture = Draw();
    for (auto [place, color] : places) EXPECT_TRUE(IsNear(Seen(picture, place), color)) << place.x << isSmooth;
  }

  projector->GetTransform()->SetPosition({0, 0, 0.9f});
  EXPECT_TRUE(IsNear(Seen(Draw(), {1, 0, 1}), {0, 0.5f, 0.5f})) << "half way through the fade";

  projector->GetTransform()->SetPosition({0, 0, -6});
  projector->GetTransform()->SetLocalScale({-1, 1, 30});
  EXPECT_TRUE(IsNear(Seen(Draw(), {1, 0, 1}), kRed)) << "mirrored, around the camera and beyond its far plane";
}

TEST_F(Decals, AreBlurredWithTheRoom) {
  const rt::Vector3 besideGreen{-0.06f, 0, 1};
  EXPECT_TRUE(IsNear(Seen(Draw(), besideGreen), kRed));
  camera->GetSceneObject()->AddComponent<FrameBlur>();
  EXPECT_GT(Seen(Draw(), besideGreen).g, 0.1f);
}

TEST_F(Decals, NormalFadeSparesSlantedSurfacesWhereTheCameraHasNormals) {
  Add(rt::MakeQuad(), {1, 0, 0.5f}, Unlit(kBlue))->GetTransform()->SetEulerAngles({0, 60, 0});
  projector->SetNormalFade(true);
  projector->SetNormalCutOff(0.6f);
  EXPECT_TRUE(IsNear(Seen(Draw(), {1, 0, 0.5f}), kGreen));
  marpin->SetCreateDepthTexture(false);
  marpin->SetPreRenderedDepth(true);
  marpin->SetPreRenderedNormal(true);
  const Picture picture = Draw();
  EXPECT_TRUE(IsNear(Seen(picture, {1, 0, 0.5f}), kBlue));
  EXPECT_TRUE(IsNear(Seen(picture, {-1, 0, 1}), kRed));
}

TEST_F(Decals, ThePassRunsOnlyWithSomethingToDraw) {
  camera->GetTransform()->SetLocalScale({0.01f, 0.01f, 0.01f});
  const auto material = projector->GetMaterial();
  const std::function<void(bool)> switches[] = {[&](bool on) { marpin->SetCreateDepthTexture(on); },
                                                [&](bool on) { projector->SetMaterial(on ? material : nullptr); },
                                                [&](bool on) { projector->SetEnabled(on); },
                                                [&](bool on) {
                                                  projector->GetTransform()->SetPosition({on ? 0.0f : 40.0f, 0, 0});
                                                }};
  for (auto& set : switches) {
    for (bool on : {false, true}) {
      set(on);
      EXPECT_EQ(CountRuns("Decal"), on);
    }
  }
}

TEST_F(Features, EasyDrawFillsItsOwnTexturesWithADepthTest) {
  auto feature = AddFeature<EasyDrawFeature>();
  feature->SetRangeScale(0.5f);
  feature->SetCriteria(rt::SortByQueue);
  auto near = Add(rt::MakeQuad(), {0, 0, 0}, Tagged("EasyDraw", kRed));
  auto far = Add(rt::MakeQuad(), {0, 0, 1}, Tagged("EasyDraw", kGreen), {4, 4, 1});
  far->GetSharedMaterial()->SetRenderQueue(2001);
  EXPECT_TRUE(IsNear(Seen(Draw(), {}), kBlack));
  EXPECT_EQ(Recorded<rt::command::GetTemporary>().back()->descriptor.width, 32);
  EXPECT_TRUE(IsNear(Seen(DrawAndRead("_EasyDrawColorTexture"), {}), kRed));
  EXPECT_NEAR(Seen(DrawAndRead("_EasyDrawDepthTexture"), {}).r, (1 / 0.3 - 1 / 5.0) / (1 / 0.3 - 1 / 50.0), 1e-4);

  feature->SetDepthPropertyName("_EasyDrawColorTexture");
  EXPECT_TRUE(IsNear(Seen(DrawAndRead("_EasyDrawColorTexture"), {}), kRed));
  feature->SetDepthFormat(rt::TextureFormat::None);
  EXPECT_TRUE(IsNear(Seen(DrawAndRead("_EasyDrawColorTexture"), {}), kGreen));
  feature->SetQueueRange({2002, 3000});
  EXPECT_EQ(Seen(DrawAndRead("_EasyDrawColorTexture"), {}), rt::Color()) << "a pane with it shows what lies behind";
  feature->SetQueueRange({0, 2000});
  EXPECT_TRUE(IsNear(Seen(DrawAndRead("_EasyDrawColorTexture"), {}), kRed));

  feature->SetColorPropertyName(" ");
  EXPECT_EQ(CountRuns("EasyDraw") + CountRuns("EasyDraw"), 0);
  feature->SetColorPropertyName("_Other");
  EXPECT_EQ(CountRuns("EasyDraw"), 1);
  feature->SetRangeScale(0.04f);
  EXPECT_EQ(CountRuns("EasyDraw"), 0);
}

TEST_F(Features, EasyDrawsOfTwoSizesMayShareTheNameOfTheirDepth) {
  AddFeature<EasyDrawFeature>();
  auto small = AddFeature<EasyDrawFeature>();
  small->SetColorPropertyName("_Small");
  small->SetRangeScale(0.25f);
  const rt::Vector3 place{1.5f, 1.5f, 0};
  Add(rt::MakeQuad(), place, Tagged("EasyDraw", kRed));
  for (const char* name : {"_EasyDrawColorTexture", "_Small"})
    EXPECT_TRUE(IsNear(Seen(DrawAndRead(name), place), kRed)) << name;
}

TEST_F(Features, CustomDrawRunsItsLoopsIntoThePicture) {
  auto feature = AddFeature("Marpin.Rendering.CustomDrawObjectFeature");
  Add(rt::MakeQuad(), {}, Tagged("Custom", {}, "blend One One", "vec4(_DrawPassParam.xy, 1.0, 1.0) / 10.0"));
  EXPECT_TRUE(IsNear(Seen(Draw(), {}), {0, 0.1f, 0.1f}));
  Author(*feature, "m_LoopCount", 3);
  EXPECT_TRUE(IsNear(Seen(Draw(), {}), {0.3f, 0.9f, 0.3f}));
  Author(*feature, "m_LightMode", std::string());
  EXPECT_TRUE(IsNear(Seen(Draw(), {}), kBlack));
}

TEST_F(Features, OverDrawnObjectsShowThroughTheSceneButHideEachOther) {
  auto drawer = camera->GetSceneObject()->AddComponent<MarpinOverDrawer>();
  drawer->SetLightModes({"First", " ", "Second"});
  Add(rt::MakeQuad(), {0, 0, -1}, Unlit(kBlue), {9, 9, 1});
  for (auto [mode, x] : {std::pair{"First", -1.5f}, {"Second", 1.5f}}) {
    Add(rt::MakeQuad(), {x, 0, 0}, Tagged(mode, kRed));
    Add(rt::MakeQuad(), {x, 0, 0.2f}, Tagged(mode, kGreen), {2, 2, 1})->GetSharedMaterial()->SetRenderQueue(3000);
  }
  for (bool multisampled : {true, false}) {
    marpin->SetMultiSampleAntiAliasing(multisampled);
    const Picture picture = Draw();
    for (float x : {-1.5f, 1.5f}) {
      EXPECT_TRUE(IsNear(Seen(picture, {x, 0, 0}), kRed));
      EXPECT_TRUE(IsNear(Seen(picture, {x, 0.8f, 0.2f}), kGreen));
    }
  }
  const auto before = drawer->GetRenderPasses();
  drawer->SetLightModes({"Second", "Second"});
  EXPECT_EQ(drawer->GetRenderPasses(), (decltype(before){before[1], before[1]}));
  drawer->SetLightModes({"First"});
  EXPECT_NE(drawer->GetRenderPasses().at(0), before[0]);
  marpin->SetReadableBuffer(false);
  EXPECT_TRUE(IsNear(Seen(Draw(), {-1.5f, 0, 0}), kBlue));
}

TEST_F(Features, TheGathererTakesThePictureAtItsEventInItsContainersSize) {
  auto gatherer = camera->GetSceneObject()->AddComponent<RenderBufferGatherer>();
  EXPECT_EQ(CountRuns("Gatherer"), 0);
  gatherer->SetContainer(rt::New<rt::RenderTexture>(100, 24));
  Add(rt::MakeQuad(), {1.5f, 1.5f, 0}, Unlit(kRed));
  Add(rt::MakeQuad(), {0, 0, -1}, Unlit({0, 1, 0, 0.5f}), {9, 9, 1});
  gatherer->SetPassEvent(PassEvent::BeforeRenderingTransparents);
  for (auto [offset, color] : {std::pair{-1, kRed}, {1, {0.5f, 0.5f, 0}}}) {
    gatherer->SetPassOffset(offset);
    EXPECT_TRUE(IsNear(Seen(Draw(), {-1.5f, -1.5f, 0}), {0, 0.5f, 0}));
    EXPECT_TRUE(IsNear(Seen(Read(gatherer->GetContainer()), {1.5f, 1.5f, 0}), color));
  }
  gatherer->SetEnabled(false);
  EXPECT_EQ(CountRuns("Gatherer"), 0);
  gatherer->SetEnabled(true);
  EXPECT_EQ(CountRuns("Gatherer"), 1);
  marpin->SetReadableBuffer(false);
  EXPECT_EQ(CountRuns("Gatherer"), 0);
}

}  // namespace
}  // namespace Marpin::Rendering
