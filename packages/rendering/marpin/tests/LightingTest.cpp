#include "engine/device/Device.h"
#include "engine/render/SceneLighting.h"
#include "engine/scene/content/ContentText.h"
#include "engine/scene/content/Copy.h"
#include "rendering/corvane/core/Volumes.h"
#include "rendering/corvane/rendering/pipeline/CorvaneBaseRenderer.h"
#include "rendering/marpin/tests/LightFixture.h"

namespace Marpin::Rendering {
namespace {

namespace Base = ::Corvane::Rendering;
using enum rt::LightType;
using test::IsNear;
using Vectors = std::vector<rt::Vector4>;

// A white floor at the height 0, seen from above and in front.
class Lighting : public test::LightFixture {
 protected:
  Lighting() { camera->GetTransform()->SetPositionAndRotation({0, 7, -5}, rt::Quaternion::Euler({55, 0, 0})); }

  void AddBox(rt::Vector3 center, rt::Vector3 size) {
    Add(rt::MakeCube(), center, Lit(), size);
    boxes.push_back(rt::Bounds::FromMinMax(center - size / 2, center + size / 2));
  }
  rt::Ref<rt::Light> AddCaster(rt::LightType type, rt::Vector3 position, rt::Vector3 angles = {90, 0, 0},
                               rt::ShadowResolution resolution = rt::ShadowResolution::High) {
    auto light = AddLight(type, position, angles);
    light->shadows = rt::LightShadows::Hard;
    light->shadowResolution = resolution;
    return light;
  }
  static Base::CascadeConfig& CascadeOf(const rt::Light& light) {
    return light.GetSceneObject()->GetOrAddComponent<MarpinRenderLight>()->GetCascade();
  }
  void UseTiles() {
    const rt::ContentText text("Marpin.Rendering.MarpinRenderPipelineGlobalSettings Tiled\n  m_LightCulling: PerTile\n",
                               "tiled");
    settings->Clone(rt::DataAsset::Load(text, nullptr));
  }

  bool IsBlocked(rt::Vector3 from, rt::Vector3 to, float margin) const {
    return std::ranges::any_of(boxes, [&](const rt::Bounds& box) {
      const rt::Vector3 more = rt::Vector3::One() * margin;
      float distance;
      return ::Corvane::Math::Box3D(box.Min() - more, box.Max() + more)
                 .RayTest({from, (to - from).Normalized()}, distance) &&
             distance < Distance(from, to);
    });
  }
  // Compares every pixel of the floor with a ray to the light; those near a shadow's edge may be either. Returns the
  // places that lie in shadow.
  std::vector<rt::Vector3> ExpectShadowsOf(rt::Light& light, float margin) {
    const Picture picture = Draw();
    const float strength = std::exchange(light.shadowStrength, 0);
    const Picture unshadowed = Draw();
    light.shadowStrength = strength;
    const rt::Vector3 eye = camera->GetTransform()->GetPosition();
    std::vector<rt::Vector3> shadowed;
    int wrong = 0;
    for (int y = 0; y < picture.height; ++y) {
      for (int x = 0; x < picture.width; ++x) {
        const rt::Vector3 ray =
            camera->ViewportToWorldPoint({(x + 0.5f) / picture.width, (y + 0.5f) / picture.height, 1}) - eye;
        const rt::Vector3 place = eye - ray * (eye.y / ray.y);
        const rt::Vector3 source = light.type == Directional ? place - light.GetTransform()->GetForward() * 100
                                                             : light.GetTransform()->GetPosition();
        const float full = unshadowed.At(x, y).g;
        const bool isBlocked = IsBlocked(place, source, -margin);
        if (ray.y >= 0 || full < 0.1f || IsBlocked(eye, place, 0.02f) || isBlocked != IsBlocked(place, source, margin))
          continue;
        if (isBlocked) shadowed.push_back(place);
        wrong += std::abs(picture.At(x, y).g - full * (isBlocked ? 1 - strength : 1)) > 0.04f;
      }
    }
    EXPECT_EQ(wrong, 0);
    EXPECT_GT(shadowed.size(), 20u);
    return shadowed;
  }

  rt::Ref<rt::MeshRenderer> floor = Add(rt::MakeCube(), {0, -0.5f, 0}, Lit(), {100, 1, 100});
  std::vector<rt::Bounds> boxes;
};

TEST_F(Lighting, EachKindOfLightFadesAsItsNumbersSay) {
  rt::RenderSettings::Get().ambientLight = {0.1f, 0.1f, 0.1f, 1};
  EXPECT_TRUE(IsNear(Seen(Draw(), {}), {0.1f, 0.1f, 0.1f}));
  EXPECT_EQ(Sent("_LightingParams").at(0).x, 0);
  EXPECT_FALSE(WasEnabled("MULTI_LIGHT"));

  AddLight(Directional, {}, {30, 40, 0})->color = {1, 0, 0, 1};
  auto point = AddLight(Point, {-2, 2, 0});
  point->color = {0, 1, 0, 1};
  point->range = 4;
  auto spot = AddLight(Spot, {2, 3, 0});
  spot->color = {0, 0, 1, 1};
  spot->spotAngle = 60;
  spot->GetTransform()->SetLocalScale({3, 3, 3});
  const Picture picture = Draw();
  EXPECT_TRUE(IsNear(Seen(picture, {-2, 0, 0}), {0.6f, 0.1f + 0.75f * 0.75f, 0.1f}));
  EXPECT_TRUE(IsNear(Seen(picture, {2, 0, 0}), {0.6f, 0.1f, 0.1f + 0.91f * 0.91f}));
  EXPECT_NEAR(Seen(picture, {2, 0, 1.9f}).b, 0.1f, 0.02) << "outside the cone";
  EXPECT_NEAR(Seen(picture, {2, 0, 1.2f}).b, 0.3f, 0.1) << "in its rim";
  EXPECT_TRUE(WasEnabled("MULTI_LIGHT"));
  EXPECT_TRUE(spot->GetComponent<MarpinRenderLight>().IsNull());

  point->renderingLayerMask = 2;
  floor->SetSharedMaterial(Lit({1, 1, 1, 0.5f}));
  EXPECT_TRUE(IsNear(Seen(Draw(), {-2, 0, 0}), {0.3f, 0.05f, 0.05f}));
  EXPECT_EQ(spot->GetComponent<MarpinRenderLight>()->GetLight(), spot);
}

TEST_F(Lighting, ALightMapStandsInForTheAmbientLightAndFogHidesSurfaces) {
  rt::RenderSettings::Get().ambientLight = {0, 0, 0.5f, 1};
  const rt::Ref<rt::SceneLighting> lighting = rt::SceneLighting::OfActiveScene();
  lighting->lightmaps = {{Plain(1, {100, 0, 0, 255}), nullptr}};
  EXPECT_TRUE(IsNear(Seen(Draw(), {}), {0, 0, 0.5f}));
  floor->lightmapIndex = 0;
  EXPECT_TRUE(IsNear(Seen(Draw(), {}), {200 / 255.0f, 0, 0}));

  lighting->fog = true;
  rt::RenderSettings::Get().fogColor = {0, 1, 0, 1};
  rt::RenderSettings::Get().fogDensity = 10;
  EXPECT_TRUE(IsNear(Seen(Draw(), {}), {0, 1, 0}));
}

TEST_F(Lighting, ALightReachesWhatSharesOneOfItsRenderingLayers) {
  auto sun = AddLight(Directional, {});
  for (uint32_t ofLight : {1u, 1u << 23, 1u << 31, ~0u}) {
    for (uint32_t ofFloor : {1u, 1u << 23, 1u << 31, ~1u}) {
      sun->renderingLayerMask = ofLight;
      floor->renderingLayerMask = ofFloor;
      EXPECT_EQ(Seen(Draw(), {}).r, ofLight & ofFloor ? 1 : 0) << ofLight << " " << ofFloor;
    }
  }
}

TEST_F(Lighting, OddLightsLeaveTheOthersAlone) {
  AddBox({3, 1, 0}, {1, 1, 1});
  AddLight(Directional, {})->color = {0.5f, 0, 0, 1};
  auto odd = AddCaster(Spot, {0, 2, 0}, {90, 0, 0}, rt::ShadowResolution::Medium);
  odd->color = {0, 1, 0, 1};
  odd->cookie = rt::Texture2D::White();
  for (auto [range, angle, scale] :
       {std::tuple{0.0f, 60.0f, 1.0f}, {-1, 60, 1}, {1e-4f, 60, 1}, {9, 0, 1}, {9, 180, 1}, {9, 360, 1}, {9, 60, 0}}) {
    odd->range = range;
    odd->spotAngle = angle;
    odd->GetTransform()->SetLocalScale(rt::Vector3::One() * scale);
    for (rt::LightType type : {Spot, Point}) {
      odd->type = type;
      EXPECT_NEAR(Seen(Draw(), {}).r, 0.5f, 0.01f) << range << " " << angle << " " << scale << rt::EnumName(type);
    }
  }
}

TEST_F(Lighting, TheSunTakesSlotZeroAndObjectsKnowTheOthersBySlot) {
  auto bright = AddLight(Directional, {}), dim = AddLight(Directional, {}), point = AddLight(Point, {0, 1, 0});
  dim->intensity = 0.5f;
  point->bakeType = rt::LightBakeType::Mixed;
  point->mixedLightingMode = rt::MixedLightingMode::Shadowmask;
  point->occlusionMaskChannel = 2;
  std::vector<int> map;
  int perObjectData = 0;
  At(PassEvent::AfterRenderingOpaques, [&](Context& context) {
    map = context.GetCullingInfo().lightIndexMap;
    perObjectData = context.GetDefaultPerObjectData();
  });
  Draw();
  EXPECT_EQ(map, (std::vector{-1, 1, 2}));
  rt::RenderSettings::Get().sun = dim;
  Draw();
  EXPECT_EQ(map, (std::vector{1, -1, 2}));
  const Vectors table = Sent<Vectors>("_LightingBufferData").at(0);
  EXPECT_EQ(table.size(), 32u * 6);
  EXPECT_EQ(table[2].x, 0.5f);
  EXPECT_EQ(table[12], (rt::Vector4{0, 1, 0, 10}));
  EXPECT_EQ(table[15], (rt::Vector4{0.01f, 0, 0, 1}));
  EXPECT_EQ(table[17], (rt::Vector4{0, 0, 1, 0}));
  EXPECT_TRUE(WasEnabled("SHADOW_MASK"));
  EXPECT_TRUE(perObjectData & rt::PerObjectData::ShadowMask);
}

// Each device has another size of tables, another way to hand them over, or another kind of shadow map.
class LightingOnDevice : public Lighting, public testing::WithParamInterface<const char*> {
 protected:
  void SetUp() override {
    const std::string_view device = GetParam();
    if (device == "WithArrays") rt::GraphicsCapabilities::Get().deviceType = rt::GraphicsDeviceType::Metal;
    if (device != "Plain") return;
    rt::GraphicsCapabilities::Get() = {.shaderLevel = 30, .hasConstantBuffers = false};
    rt::Device::Get().hasComputeShaders = false;
  }
};
INSTANTIATE_TEST_SUITE_P(, LightingOnDevice, testing::Values("Ours", "Plain", "WithArrays"),
                         [](auto& info) { return info.param; });

TEST_P(LightingOnDevice, TheShadowLiesWhereGeometrySaysInEveryCascade) {
  SetScreen(128, 128);
  camera->GetTransform()->SetPositionAndRotation({0, 3, 0}, rt::Quaternion::Euler({32, 0, 0}));
  camera->SetFarClipPlane(22);
  settings->SetShadowClipPlane(40);
  settings->SetShadowmapResolution(Resolution::_1024);
  for (float z : {2.0f, 5.0f, 9.0f, 16.0f}) AddBox({0.15f * z, 0.1f * z, z}, rt::Vector3{0.25f, 0.2f, 0.3f} * z);
  const bool hasArrays = GetParam() == std::string_view("WithArrays");
  auto sun =
      AddCaster(Directional, {}, {40, -80, 0}, hasArrays ? rt::ShadowResolution::VeryHigh : rt::ShadowResolution::High);
  sun->shadowStrength = 0.8f;
  CascadeOf(*sun).SetCascadeCount(4);
  CascadeOf(*sun).SetCascadeSplits({0.13f, 0.13f, 0.2f});
  // Nothing is looked at where shadows fade out.
  floor->GetTransform()->SetLocalScale({14, 1, 38});
  const auto shadowed = ExpectShadowsOf(*sun, 0.12f);
  Draw();
  EXPECT_TRUE(WasEnabled("MAIN_CASCADE_SHADOW"));
  EXPECT_EQ(Taken("_Shadowmaps")->slices, hasArrays ? 4 : 1);
  const Vectors spheres = Sent<Vectors>("_ShadowSpheres").at(0);
  std::set<int> cascades;
  for (rt::Vector3 place : shadowed)
    cascades.insert(int(std::ranges::find_if(spheres, [&](rt::Vector4 s) { return Distance(place, s.XYZ()) < s.w; }) -
                        spheres.begin()));
  EXPECT_EQ(cascades, (std::set{0, 1, 2, 3}));
}

TEST_P(LightingOnDevice, SpotAndPointLightsCastShadowsBesideTheMainLight) {
  SetScreen(96, 96);
  settings->SetShadowmapResolution(Resolution::_1024);
  AddCaster(Directional, {}, {50, 0, 0}, rt::ShadowResolution::Low)->color = {1, 0, 0, 1};
  for (rt::Vector3 place : {rt::Vector3{1.5f, 0.4f, 0}, {-1.5f, 0.4f, 0.3f}, {0.3f, 0.4f, 1.5f}, {0, 0.4f, -1.5f}})
    AddBox(place, {0.8f, 0.8f, 0.8f});
  AddBox({0.3f, 1, 0.2f}, {0.5f, 0.2f, 0.5f});
  auto light = AddCaster(Point, {0, 1.6f, 0}, {60, 20, 0}, rt::ShadowResolution::Medium);
  light->spotAngle = 120;
  light->innerSpotAngle = 100;
  for (rt::LightType type : {Point, Spot}) {
    SCOPED_TRACE(rt::EnumName(type));
    light->type = type;
    ExpectShadowsOf(*light, 0.09f);
  }
}

TEST_P(LightingOnDevice, TiledCullingGivesThePictureOfTheSameLightsWithoutIt) {
  // Far from the origin, where the second directional light must not get lost.
  const rt::Vector3 far{300, 0, 0};
  floor->GetTransform()->SetPosition(far - rt::Vector3{0, 0.5f, 0});
  camera->GetTransform()->SetPosition(far + rt::Vector3{0, 7, -5});
  SetScreen(100, 70);
  AddLight(Directional, {})->intensity = 0.2f;
  AddLight(Directional, {})->color = {0, 0, 0.1f, 1};
  for (int i = 0; i < 7; ++i) {
    auto light =
        AddLight(i % 3 ? Point : Spot, far + rt::Vector3{i * 1.7f - 5, 0.6f, i % 3 * 2.5f - 2.5f}, {50, i * 50.0f, 0});
    light->range = 2;
    light->spotAngle = 80;
    light->color = {i / 7.0f, 1 - i / 7.0f, 0.3f, 1};
  }
  std::vector<Picture> plain;
  for (bool isOrthographic : {false, true}) {
    camera->SetIsOrthographic(isOrthographic);
    plain.push_back(Draw());
  }
  UseTiles();
  for (bool isOrthographic : {false, true}) {
    camera->SetIsOrthographic(isOrthographic);
    EXPECT_LE(LargestDifference(Draw(), plain[isOrthographic]), 0.005f) << isOrthographic;
  }
  EXPECT_EQ(WasEnabled("_LIGHT_TILES"), GetParam() != std::string_view("Plain"));
}

TEST_F(Lighting, TilesListOnlyTheLightsThatTouchThemAndMoreThanAnObjectCan) {
  UseTiles();
  Draw();
  EXPECT_EQ(Taken("_LightTilesIndices")->slices, 1) << "without any light";
  Author(*settings, "m_LightCulling", Base::LightCullingType::PerObject);
  auto placeOf = [](int i) { return rt::Vector3{i % 6 * 1.2f - 3, 0, i / 6 * 1.2f - 2.4f}; };
  for (int i = 0; i < 40; ++i) AddLight(Point, placeOf(i) + rt::Vector3{0, 0.25f, 0})->range = 0.55f;
  const Picture picture = Draw();
  int lit = 0;
  for (int i = 0; i < 40; ++i) lit += Seen(picture, placeOf(i)).r > 0.2f;
  EXPECT_EQ(lit, 32) << "as many as the tables hold";
  EXPECT_EQ(Recorded<rt::command::Dispatch>().at(0)->groups, (std::array{8, 8, 1}));

  floor->SetSharedMaterial(rt::New<rt::Material>(rt::Shader::Parse(R"(shader "Test"
pass "Count"
include "Corvane/Lighting.variants"
vertex:
void main() { gl_Position = ObjectToClip(inPosition.xyz); }
fragment:
#include "Corvane/Lighting.glsl"
out vec4 color;
void main() { color = vec4(float(AdditionalLightCount()) / 10.0); })",
                                                                   "test")));
  const Picture counts = Draw();
  EXPECT_LT(std::ranges::max(counts.colors, {}, &rt::Color::r).r, 0.45f);
  EXPECT_EQ(counts.At(0, 63).r, 0);
}

TEST_F(Lighting, SoftShadowsHaveAWiderEdgeAndAllFadeAtTheShadowDistance) {
  SetScreen(128, 128);
  settings->SetShadowClipPlane(15);
  AddBox({0, 1, 0}, {3, 0.5f, 3});
  auto sun = AddCaster(Directional, {}, {40, 120, 0});
  auto countHalfLit = [&] {
    ExpectShadowsOf(*sun, 0.22f);
    return std::ranges::count_if(Draw().colors, [](rt::Color c) { return c.r > 0.02f && c.r < 0.62f; });
  };
  const auto hard = countHalfLit();
  settings->SetSoftShadow(true);
  EXPECT_GT(countHalfLit(), hard * 1.4);
  const rt::Vector3 shadowed{2, 0, -1.5f};
  EXPECT_LT(Seen(Draw(), shadowed).r, 0.02f);
  for (float distance : {7.5f, 0.0f}) {
    marpin->SetShadowClipPlane(distance);
    EXPECT_GT(Seen(Draw(), shadowed).r, 0.6f) << distance;
  }
}

TEST_F(Lighting, TheShadowAtlasIsNoLargerThanItsTilesNeed) {
  using enum rt::ShadowResolution;
  const struct {
    std::vector<std::pair<rt::LightType, rt::ShadowResolution>> lights;
    int side;
    size_t slices;
  } cases[] = {{{{Spot, Low}}, 64, 1},
               {{{Spot, Medium}, {Spot, High}}, 512, 2},
               {{{Point, High}}, 0, 0},
               {{{Point, FromSettings}}, 512, 6},
               {{{Spot, VeryHigh}, {Spot, Low}}, 512, 1},
               {{6, {Point, Low}}, 512, 30}};
  for (const auto& wanted : cases) {
    std::vector<rt::Ref<rt::Light>> lights;
    for (auto [type, resolution] : wanted.lights) lights.push_back(AddCaster(type, {0, 2, 0}, {90, 0, 0}, resolution));
    EXPECT_GT(Seen(Draw(), {}).r, 0.8f);
    EXPECT_EQ(Taken("_Shadowmaps") ? Taken("_Shadowmaps")->width : 0, wanted.side);
    EXPECT_EQ(Sent<Vectors>("_ShadowCastBufferData").size(), wanted.slices);
    for (auto& light : lights) rt::DestroyImmediate(light->GetSceneObject());
  }
}

TEST_F(Lighting, CookiesShareAtlasesAndStandUprightAsTheLightSeesThem) {
  // Red at the upper right, green at the upper left, blue below.
  auto quarters = [](int side) {
    auto texture = Plain(side, {0, 0, 255, 255});
    const int half = side / 2;
    texture->SetPixels({half, half, half, half}, std::vector(half * half, rt::Color32{255, 0, 0, 255}));
    texture->SetPixels({0, half, half, half}, std::vector(half * half, rt::Color32{0, 255, 0, 255}));
    return texture;
  };
  const rt::Ref<rt::Texture2D> cookies[] = {Plain(16, {255, 255, 0, 255}), Plain(400, {0, 255, 255, 255}),
                                            quarters(128)};
  for (int i = 0; i < 3; ++i) {
    auto spot = AddLight(Spot, {i * 3.0f - 3, 2, 0});
    spot->range = 1000 - i * 300;
    spot->spotAngle = 70;
    spot->innerSpotAngle = 65;
    spot->cookie = cookies[i];
  }
  Picture picture = Draw();
  EXPECT_EQ(Taken("_LightCookiesAltas")->slices, 2);
  EXPECT_TRUE(IsNear(Seen(picture, {-3, 0, 0}), {1, 1, 0}));
  EXPECT_TRUE(IsNear(Seen(picture, {0, 0, 0}), {0, 1, 1}));
  EXPECT_TRUE(IsNear(Seen(picture, {3.5f, 0, 0.5f}), {0.94f, 0, 0}, 0.04f));
  EXPECT_TRUE(IsNear(Seen(picture, {2.5f, 0, 0.5f}), {0, 0.94f, 0}, 0.04f));
  EXPECT_TRUE(IsNear(Seen(picture, {3, 0, -0.7f}), {0, 0, 0.94f}, 0.04f));
  settings->SetLightCookiesResolution(Resolution::_128);
  EXPECT_TRUE(IsNear(Seen(Draw(), {}), {1, 1, 1}));

  while (!rt::Light::GetActive().empty()) rt::DestroyImmediate(rt::Light::GetActive()[0]->GetSceneObject());
  settings->SetLightCookiesResolution(Resolution::_512);
  auto sun = AddLight(Directional, {});
  sun->cookie = quarters(128);
  sun->cookieSize = 0.5f;
  picture = Draw();
  EXPECT_EQ(Taken("_LightCookiesAltas")->width, 128);
  for (float x : {-1.5f, 0.5f, 2.5f}) EXPECT_TRUE(IsNear(Seen(picture, {x, 0, 0.5f}), {1, 0, 0})) << x;
  EXPECT_TRUE(IsNear(Seen(picture, {-0.5f, 0, 0.5f}), {0, 1, 0}));
}

TEST_F(Lighting, ALightDestroyedAfterTheCullingShinesOnceMoreWithoutShadowOrCookie) {
  AddBox({1, 1, 0}, {1, 0.2f, 1});
  rt::Ref<rt::Light> light;
  At(PassEvent::BeforeRendering, [&](Context&) { rt::DestroyImmediate(light->GetSceneObject()); });
  for (rt::LightType type : {Directional, Spot, Point}) {
    light = AddCaster(type, {1, 3, 0}, {90, 0, 0}, rt::ShadowResolution::Medium);
    light->cookie = rt::Texture2D::Black();
    EXPECT_GT(Seen(Draw(), {1, 0, -0.3f}).r, 0.7f) << rt::EnumName(type);
  }
}

TEST_F(Lighting, OcclusionDarkensACornerAndNotAPlane) {
  SetScreen(128, 128);
  rt::RenderSettings::Get().ambientLight = rt::Color::White();
  AddBox({0, 2, 2.5f}, {20, 4, 1});
  Author(*marpin, "m_AmbientType", ::Corvane::AMBIENT_TYPES::SCREEN_SPACE);
  const rt::Ref<Base::ScreenSpaceAmbientOcclusionPass> ssao = marpin->GetSSAO();
  const rt::Vector3 corner{0, 0, 1.9f};
  marpin->SetPreRenderedDepth(true);
  EXPECT_EQ(Seen(Draw(), corner).r, 1) << "without normals";

  marpin->SetPreRenderedNormal(true);
  ssao->SetRadius(1);
  for (int way = 0; way < 3; ++way) {
    ssao->SetNormalFilter(way != 1);
    camera->SetIsOrthographic(way == 2);
    const Picture picture = Draw();
    EXPECT_LT(Seen(picture, corner).r, 0.8f) << way;
    for (rt::Vector3 flat : {rt::Vector3{0, 0, -1}, {3, 0, -2}, {0, 2.5f, 2}})
      EXPECT_GT(Seen(picture, flat).r, 0.99f) << way;
  }
  ssao->SetFadeDistance(4);
  EXPECT_EQ(Seen(Draw(), corner).r, 1) << "faded out";
  EXPECT_EQ(Sent("_SSAOParams0").at(0), (rt::Vector4{1, 1, 0, 0.25f}));
}

TEST_F(Lighting, OcclusionAndCascadesAreAuthoredWithTheirComponents) {
  marpin->GetSSAO()->SetRadius(2);
  const auto ssao = rt::Copy(marpin)->GetSSAO();
  EXPECT_NE(ssao, marpin->GetSSAO());
  EXPECT_EQ(ssao->GetRadius(), 2);
  auto sun = AddLight(Directional, {});
  CascadeOf(*sun).SetCascadeCount(7);
  EXPECT_EQ(CascadeOf(*rt::Copy(sun)).GetCascadeCount(), 4);
}

}  // namespace
}  // namespace Marpin::Rendering
