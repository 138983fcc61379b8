#include "engine/render/Light.h"
#include "rendering/tundri/tests/FurFixture.h"

namespace {

using rt::Vector3;

class FurDrawing : public test::FurFixture {
 protected:
  // Returns the size of each instanced draw of the material in one more frame.
  Ints Batches(const rt::Ref<rt::Material>& of) {
    loop.Step();
    Ints sizes;
    for (const auto* draw : Recorded<rt::command::DrawInstanced>()) {
      if (draw->material == of) sizes.push_back(int(draw->matrices.size()));
    }
    return sizes;
  }
  // From now on the picture shows 2 units each way, with the origin a quarter up.
  void LookClosely() {
    camera->SetIsOrthographic(true);
    camera->SetOrthographicSize(1);
    camera->GetTransform()->SetPosition({0, 0.5f, -5});
  }
  // Returns the world's x of the middle of what is lit at that height, or not-a-number.
  static float MiddleAt(const Picture& picture, float y) {
    float sum = 0, count = 0;
    for (int x = 0; x < picture.width; ++x) {
      if (picture.At(x, int((y + 0.5f) / 2 * picture.height)).g > 0.5f) sum += x + 0.5f, ++count;
    }
    return sum / count / picture.width * 2 - 1;
  }
};

// These run with constant buffers and without.
class FurOnDevices : public FurDrawing, public testing::WithParamInterface<bool> {
 protected:
  FurOnDevices() { rt::GraphicsCapabilities::Get().hasConstantBuffers = GetParam(); }
};
INSTANTIATE_TEST_SUITE_P(ConstantBuffers, FurOnDevices, testing::Bool());

TEST_P(FurOnDevices, EveryTuftOfEveryBatchHasItsOwnColour) {
  SetScreen(200, 150);
  camera->SetIsOrthographic(true);
  camera->SetOrthographicSize(1.5f);
  map->Meshes = {MakeBlade(0.2f)};
  for (int i = 0; i < 300; ++i)
    Plant({i % 20 * 0.2f - 1.9f, i / 20 * 0.2f - 1.5f, 0}).color = {i % 20 / 20.0f, i / 20 / 15.0f, 1};
  Grow();
  EXPECT_EQ(Batches(material), (Ints{128, 128, 44}));
  const Picture picture = Draw();
  for (const auto& tuft : map->Elements)
    ASSERT_TRUE(test::IsNear(Seen(picture, tuft.position + Vector3{0, 0.1f, 0}), {tuft.color.x, tuft.color.y, 1, 1}));
}

TEST_P(FurOnDevices, LargeBatchesReachTheShaderWhole) {
  rt::GraphicsCapabilities::Get().usesMobileShaders = false;
  for (int i = 0; i < 300; ++i) Plant({i % 20 * 0.2f - 1.9f, i / 20 * 0.3f - 2.2f, 0});
  map->Meshes = {MakeBlade(0.3f)};
  Grow();
  EXPECT_EQ(Batches(material), (Ints{256, 44}));
  const Picture picture = Draw();
  for (const auto& tuft : map->Elements) ASSERT_GT(Seen(picture, tuft.position + Vector3{0, 0.15f, 0}).g, 0.9f);
}

TEST_P(FurOnDevices, BendsUnderATouchAndRecovers) {
  LookClosely();
  Plant({});
  const auto fur = Grow();
  const Picture before = Draw();
  EXPECT_NEAR(MiddleAt(before, 0.95f), 0, 0.02);

  // The push of 0.9 has faded to 0.72 when it is drawn, which leans the tip by 35 degrees.
  fur->Touch({-0.9f, 0, 0}, 1, 1);
  const Picture touched = Draw();
  EXPECT_NEAR(MiddleAt(touched, 0.02f), 0, 0.02);
  EXPECT_NEAR(MiddleAt(touched, 0.75f), 0.5f, 0.05);
  EXPECT_TRUE(std::isnan(MiddleAt(touched, 0.95f)));
  EXPECT_LT(MiddleAt(Draw(), 0.75f), MiddleAt(touched, 0.75f) - 0.04f);
  for (int i = 0; i < 30; ++i) loop.Step();
  EXPECT_TRUE(Draw().colors == before.colors);
}

TEST_F(FurDrawing, LeansWhereTheWindBlowsHoweverItIsTurned) {
  LookClosely();
  material->SetFloat("_WindStrength", 0.5f);
  material->SetFloat("_WindSpeed", 0);
  Plant({}).rotation = rt::Quaternion::Euler(0, 150, 0);
  const auto fur = Grow();
  const auto wind = rt::New<rt::SceneObject>("wind")->AddComponent<Kestrum::Tundri3D::Tundri3DWindField>();
  fur->GetSceneWindField().push_back(wind);
  for (float x : {1, -1}) {
    wind->GetTransform()->SetForward({x, 0, 0});
    EXPECT_NEAR(MiddleAt(Draw(), 0.9f), 0.26f * x, 0.04);
  }
}

TEST_F(FurDrawing, StaticFurLooksTheSameAndBothHideBehindSolidThings) {
  LookClosely();
  Plant({-0.5f, 0, 0}) = {.position = {-0.5f, 0, 0}, .color = {1, 0.5f, 1}, .lightmap = {0.2f, 0.8f, 0.6f}};
  Plant({0.5f, 0, 0});
  Add(rt::MakeQuad(), {0.5f, 0, -1}, Unlit({1, 0, 0, 1}));
  const auto fur = Grow();
  for (bool isStatic : {false, true}) {
    fur->SetStaticMode(isStatic);
    const Picture picture = Draw();
    EXPECT_EQ(Recorded<rt::command::DrawInstanced>().empty(), isStatic);
    EXPECT_TRUE(test::IsNear(Seen(picture, {-0.5f, 0.5f, 0}), {0.2f, 0.4f, 0.6f, 1}));
    EXPECT_TRUE(test::IsNear(Seen(picture, {0.5f, 0.25f, 0}), {1, 0, 0, 1}));
    EXPECT_TRUE(test::IsNear(Seen(picture, {0.5f, 0.75f, 0}), {1, 1, 1, 1}));
  }
}

TEST_F(FurDrawing, DistanceChoosesTheMaterialAndWhatIsOutOfSightIsLeftOut) {
  camera->SetFarClipPlane(1000);
  camera->GetTransform()->SetLocalScale({0.01f, 0.01f, 0.01f});
  for (float z : {150, 160, 300, 500, -20}) Plant({0, 0, z});
  Plant({100, 0, 20});
  const auto fur = Grow();
  const auto distant = material->Clone();
  Author(*fur, "m_CascadeMaterial", distant);
  EXPECT_EQ(Batches(material), Ints{2});
  EXPECT_EQ(Batches(distant), Ints{1});
  distant->enableInstancing = false;
  EXPECT_EQ(Batches(distant), Ints());
  camera->GetTransform()->SetForward({0, 0, -1});
  EXPECT_EQ(Batches(material), Ints{1});
  camera->SetCullingMask(~1);
  EXPECT_EQ(Batches(material), Ints());
  EXPECT_EQ(std::ranges::count(GetPasses(), "Tundri3D"), 0);
}

TEST_F(FurDrawing, WhatCannotBeDrawnIsPassedOver) {
  Plant({});
  map->SetName("lawn");
  const auto first = Grow(), second = Grow();
  EXPECT_EQ(Batches(material), (Ints{1, 1}));
  map->ElementSpace = rt::Space::World;
  EXPECT_EQ(Batches(material), Ints{1});
  EXPECT_EQ(TakeLog(rt::LogType::Error), Names{"同一个World模式的Tundri3DMap(lawn)只能被引用一次"});

  second->SetStaticMode(true);
  Author(*second, "m_Material", rt::New<rt::Material>(rt::Shader::Find("Tundri/Strand")));
  material->enableInstancing = false;
  EXPECT_EQ(Batches(material), Ints());
  EXPECT_EQ(std::ranges::count(GetPasses(), "Tundri3D"), 0);
  EXPECT_EQ(TakeLog(rt::LogType::Error), Names{"绒毛材质必须启用GPU Instancing"});

  material->enableInstancing = true;
  At(PassEvent::BeforeRenderingOpaques, [&](Context&) { rt::DestroyImmediate(first->GetSceneObject()); });
  EXPECT_EQ(Batches(material), Ints());
}

TEST_F(FurDrawing, StaticFurStaysAsItWasBakedUntilTheModeIsSwitched) {
  LookClosely();
  const auto blades = std::exchange(map->Meshes, {});
  rt::RenderSettings::Get().ambientLight = rt::Color::White();
  const auto fur = Grow();
  fur->SetStaticMode(true);
  Create(*fur, blades, {-0.5f, 0, 0});
  EXPECT_NEAR(MiddleAt(Draw(), 0.5f), -0.5f, 0.02);
  Create(*fur, blades, {0.5f, 0, 0});
  EXPECT_NEAR(MiddleAt(Draw(), 0.5f), -0.5f, 0.02);
  fur->SetStaticMode(false);
  fur->SetStaticMode(true);
  EXPECT_NEAR(MiddleAt(Draw(), 0.5f), 0, 0.02);
}

TEST_F(FurDrawing, AStrandMeshThatIsSpoiltLaterCostsOnlyItsOwnTufts) {
  LookClosely();
  const std::function<void(rt::Mesh&)> spoilers[] = {[](rt::Mesh& mesh) { mesh.MakeNonReadable(); },
                                                     [](rt::Mesh& mesh) { mesh.Clear(); },
                                                     [](rt::Mesh& mesh) {
                                                       mesh.SetIndices(Ints{0, 1}, rt::Topology::Lines);
                                                     }};
  Plant({-0.5f, 0, 0}, 0);
  Plant({0.5f, 0, 0}, 1);
  for (const auto& spoil : spoilers) {
    map->Meshes = {MakeBlade(), MakeBlade()};
    const auto fur = Grow();
    spoil(*map->Meshes[0]);
    fur->OnValidate();
    EXPECT_NEAR(MiddleAt(Draw(), 0.5f), 0.5f, 0.02);
    Kestrum::Tundri3D::RayTestPayload payload;
    EXPECT_FALSE(fur->RayTest({{-0.5f, 0.3f, -5}, {0, 0, 1}}, payload));
    rt::DestroyImmediate(fur->GetSceneObject());
  }
}

TEST_P(FurOnDevices, TakesTheSunAndItsShadows) {
  LookClosely();
  settings->SetShadowmapResolution(Corvane::Rendering::TextureResolution::_1024);
  const auto sun = rt::New<rt::SceneObject>("sun")->AddComponent<rt::Light>();
  sun->type = rt::LightType::Directional;
  sun->color = {1, 1, 0, 1};
  sun->shadows = rt::LightShadows::Hard;
  sun->GetTransform()->SetEulerAngles({90, 0, 0});
  material->SetFloat("_Softness", 1);
  for (float x : {-0.5f, 0.5f}) Plant({x, 0, 0}).lightmap = {};
  Add(rt::MakeCube(), {0.6f, 3, 0}, rt::New<rt::Material>(rt::Shader::Find("Corvane/Lit")));
  Grow();
  const Picture picture = Draw();
  EXPECT_TRUE(test::IsNear(Seen(picture, {-0.5f, 0.5f, 0}), {1, 1, 0, 1}));
  EXPECT_TRUE(test::IsNear(Seen(picture, {0.5f, 0.5f, 0}), rt::Color::Black()));
}

TEST_F(FurDrawing, IsAbsentAtALowShaderLevel) {
  rt::GraphicsCapabilities::Get().shaderLevel = 35;
  Plant({});
  const auto fur = Grow();
  Create(*fur, map->Meshes);
  EXPECT_EQ(fur->GetElementCount(), 0);
  EXPECT_TRUE(test::IsNear(Seen(Draw(), {0, 0.5f, 0}), rt::Color::Black()));
}

}  // namespace
