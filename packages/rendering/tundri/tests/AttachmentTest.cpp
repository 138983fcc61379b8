#include "engine/render/SceneLighting.h"
#include "engine/scene/content/Copy.h"
#include "rendering/tundri/tests/FurFixture.h"

namespace {

using rt::Quaternion, rt::Vector2, rt::Vector3;

class Attachment : public test::FurFixture {
 protected:
  Attachment() { camera->SetEnabled(false); }
  static std::vector<float> GetXs(const Fur& fur) {
    std::vector<float> xs;
    for (int i = 0; i < fur.GetElementCount(); ++i) xs.push_back(fur.GetElements()[i].objectToWorld.GetPosition().x);
    return xs;
  }
  static float FloatOf(const rt::Mesh& mesh, int vertex, int number) {
    return reinterpret_cast<const float*>(mesh.GetVertexData().data() + vertex * mesh.GetStride())[number];
  }
  static void AddWind(Fur& fur, Vector3 position, float degrees) {
    auto field = rt::New<rt::SceneObject>("wind")->AddComponent<Kestrum::Tundri3D::Tundri3DWindField>();
    field->GetTransform()->SetPositionAndRotation(position, Quaternion::Euler(0, degrees, 0));
    field->SetRadius(2);
    fur.GetSceneWindField().push_back(field);
  }
};

TEST_F(Attachment, ElementsComeFromTheMapInItsSpaceAndAreGroupedByMesh) {
  map->Meshes.push_back(MakeBlade(2));
  for (int mesh : {5, 0, 1, -1}) Plant({float(map->Elements.size()), 0, 0}, mesh).color = {1, 0, 0};
  const auto own = Grow({1, 0, 0});
  EXPECT_EQ(GetXs(*own), (std::vector<float>{1, 2, 3, 4}));
  EXPECT_EQ(own->GetElements()[0].color, (Vector3{1, 0, 0}));
  EXPECT_EQ(own->GetElements().GetLength(), 64);
  EXPECT_EQ(own->GetMeshBoxes().GetLength(), 16);
  EXPECT_EQ(Ints(own->GetMeshElementsIndex().begin(), own->GetMeshElementsIndex().end()), (Ints{0, 1}));
  Ints grouped(own->GetMeshElementsIndexMap().begin(), own->GetMeshElementsIndexMap().end());
  std::sort(grouped.begin() + 1, grouped.end());
  EXPECT_EQ(grouped, (Ints{1, 0, 2, 3}));
  EXPECT_TRUE(own->IsAnyDirty());
  loop.Step();
  EXPECT_FALSE(own->IsAnyDirty());
  EXPECT_TRUE(NearlyEqual(own->GetBounds().Max(), {4.1f, 2, 0}));

  map->ElementSpace = rt::Space::World;
  map->Version = 0;
  const auto world = Grow({1, 0, 0});
  EXPECT_EQ(GetXs(*world), (std::vector<float>{0, 1, 2, 3}));
  EXPECT_EQ(world->GetElements()[0].color, Vector3());
}

TEST_F(Attachment, OnlyEnabledOnesAreListedAndHoldAnything) {
  Plant({});
  const auto first = Grow(), second = Grow(), third = Grow();
  const auto mesh = second->GetMesh(0);
  second->SetEnabled(false);
  EXPECT_FALSE(mesh);
  EXPECT_FALSE(second->GetElements().IsCreated());
  EXPECT_EQ(Fur::GetSingleton()->GetNext(), first);
  rt::DestroyImmediate(third);
  second->SetEnabled(true);
  EXPECT_EQ(second->GetElementCount(), 1);
  EXPECT_EQ(Fur::GetSingleton(), second);
  EXPECT_EQ(second->GetNext(), first);
  EXPECT_FALSE(first->GetNext());
}

TEST_F(Attachment, ABadMapLeavesItEmptyButUsable) {
  Plant({});
  const auto hidden = MakeBlade();
  hidden->SetName("tuft");
  hidden->MakeNonReadable();
  const std::pair<std::vector<rt::Ref<rt::Mesh>>, Names> cases[] = {
      {{MakeBlade(), nullptr}, {"初始化绒毛失败, 丢失的模型(1)."}},
      {{hidden}, {"初始化绒毛失败, 模型(tuft)不支持读取数据."}},
      {{}, {}}};
  for (const auto& [meshes, errors] : cases) {
    map->Meshes = meshes;
    const auto fur = Grow();
    EXPECT_EQ(TakeLog(rt::LogType::Error), errors);
    EXPECT_EQ(fur->GetElementCount(), 0);
    Create(*fur, {nullptr, MakeBlade(), rt::MakeCube()});
    loop.Step();
    EXPECT_EQ(fur->GetElementCount(), 2);
    EXPECT_EQ(fur->GetMesh(1)->GetVertexCount(), rt::MakeCube()->GetVertexCount());
  }
}

TEST_F(Attachment, ElementsAreAddedAndRemovedWithTheirSceneElements) {
  for (int i = 0; i < 8; ++i) Plant({float(i), 0, 0});
  const auto fur = Grow();
  fur->CreateSceneElements();
  const auto sixth = fur->GetSceneElement(6);
  fur->RemoveElements(Ints{5, 2, 5, 99, -1});
  EXPECT_EQ(GetXs(*fur), (std::vector<float>{0, 1, 3, 4, 6, 7}));
  EXPECT_EQ(fur->GetSceneElement(4), sixth);

  std::vector<rt::Ref<rt::Mesh>> meshes(100, map->Meshes[0]);
  for (int i = 0; i < 20; ++i) meshes[i] = MakeBlade(float(i + 1));
  Create(*fur, meshes, {20, 0, 0});
  EXPECT_EQ(fur->GetElements().GetLength(), 164);
  EXPECT_EQ(fur->Register(meshes[19]), 20);
  loop.Step();
  EXPECT_EQ(fur->GetMeshCount(), 21);
  EXPECT_EQ(GetXs(*fur)[6], 20);
  EXPECT_TRUE(fur->GetSceneElement(105));
  EXPECT_TRUE(NearlyEqual(fur->GetBounds().Max(), {20.1f, 20, 0}));
}

TEST_F(Attachment, NoiseFollowsThePlaceAndTheSettings) {
  Plant({});
  Plant({0.013f, 0, 0});
  const auto fur = Grow();
  EXPECT_EQ(fur->GetElements()[1].noise, Vector2());
  fur->SetPositionNoiseStrength(0.5f);
  loop.Step();
  EXPECT_EQ(fur->GetElements()[0].noise, (Vector2{0, 0.5f}));
  EXPECT_GT(fur->GetElements()[1].noise.x, 0);
  EXPECT_NEAR(fur->GetElements()[1].noise.Magnitude(), 0.5f, 1e-5);
}

TEST_F(Attachment, StrandsCarryTheirBendWeightAndStaticFurAllOfItsElements) {
  map->Meshes.push_back(MakeBlade(0));
  for (float x : {0, 1, 2}) Plant({x, 5, 0}) = {.position = {x, 5, 0}, .color = {1, 2, 3}, .lightmap = {4, 5, 6}};
  const auto fur = Grow();
  for (auto [vertex, weight] : {std::pair{0, 0.0f}, {2, 0.245f}, {4, 0.980f}})
    EXPECT_NEAR(FloatOf(*fur->GetMesh(0), vertex, 3), weight, 1e-3);
  EXPECT_EQ(std::abs(FloatOf(*fur->GetMesh(0), 0, 7)), 1);
  EXPECT_EQ(FloatOf(*fur->GetMesh(1), 4, 3), 0);
  EXPECT_THROW(fur->GetMesh(0)->GetVertices(), rt::InvalidOperationException);

  fur->SetStaticMode(true);
  loop.Step();
  const auto whole = fur->GetStaticMesh();
  EXPECT_EQ(whole->GetVertexCount(), 18);
  EXPECT_EQ(whole->GetAllIndices().at(35), 17u);
  const float last[] = {2.1f, 6, 0, 1, 0, 0, -1, 1, 2, 3, 6, 0, 0, 4, 5};
  for (int i = 0; i < 15; ++i) EXPECT_FLOAT_EQ(FloatOf(*whole, 17, i), last[i]) << i;
  fur->GetElements()[0].bend = {1, 0};
  loop.Step();
  EXPECT_EQ(fur->GetElements()[0].bend.x, 1);
  fur->SetStaticMode(false);
  EXPECT_FALSE(whole);
}

TEST_F(Attachment, NewElementsTakeTheBakedLightOfTheNearestTriangleUnderThem) {
  // Two floors, the upper one mapped to the left of the map, which is grey there and white on the right.
  const auto floors = rt::New<rt::Mesh>();
  floors->SetVertices(std::vector<Vector3>{{0, 0, 0}, {0, 0, 4}, {4, 0, 0}, {0, 1, 0}, {0, 1, 4}, {4, 1, 0}});
  floors->SetUVs(1, std::vector<Vector2>{{1, 0}, {1, 0}, {1, 0}, {0, 0}, {0, 0}, {0, 0}});
  floors->SetTriangles(Ints{0, 1, 2, 3, 4, 5});
  const auto lightmap = rt::New<rt::Texture2D>(8, 1);
  std::vector<rt::Color32> pixels(8, {0, 0, 0, 255});
  pixels[2] = pixels[1] = {128, 128, 128, 255};
  pixels[6] = pixels[5] = {255, 255, 255, 255};
  lightmap->SetPixels(pixels);
  const auto host = Add(floors, {10, 0, 0}, nullptr);
  const auto fur = host->GetSceneObject()->AddComponent<Fur>();
  auto lightAt = [&](Vector3 position) {
    Create(*fur, map->Meshes, position);
    return fur->GetElements()[fur->GetElementCount() - 1].lightmap.y;
  };
  EXPECT_EQ(lightAt({11, 0, 1}), 0);
  EXPECT_EQ(TakeLog(rt::LogType::Warning), Names{"lightmap is null"});

  rt::SceneLighting::OfActiveScene()->lightmaps = {{}, {lightmap, nullptr}};
  host->lightmapIndex = 1;
  host->lightmapScaleOffset = {0.5f, 0.5f, 0.25f, 0.25f};
  EXPECT_NEAR(lightAt({11, 0.7f, 1}), 0.43f, 0.005);
  EXPECT_NEAR(lightAt({11, 0.3f, 1}), 2, 0.005);
  EXPECT_EQ(lightAt({13, 0, 3}), 0);
  lightmap->MakeNonReadable();
  EXPECT_EQ(lightAt({11, 0, 1}), 0);
  EXPECT_EQ(TakeLog(rt::LogType::Warning), Names{"lightmap is not readable."});
}

TEST_F(Attachment, ATouchPushesAwayInTheElementsOwnPlaneAndFades) {
  Plant({});
  Plant({5, 0, 0});
  Plant({}).rotation = Quaternion::Euler(0, 90, 0);
  const auto fur = Grow();
  const auto elements = fur->GetElements();
  Ints touched{7};
  fur->Touch({0.5f, 0, 0}, 1, 0, &touched);
  fur->Touch({0.5f, 0, 0}, 1, 0.5f, &touched);
  EXPECT_EQ(touched, (Ints{7, 0, 2}));
  EXPECT_TRUE(NearlyEqual(elements[0].bend, {-0.125f, 0}));
  EXPECT_TRUE(NearlyEqual(elements[2].bend, {0, -0.125f}));
  fur->Touch({0.5f, 0, 0}, 1, 1.5f);
  for (int i = 0; i < 10; ++i) loop.Step();
  EXPECT_NEAR(elements[0].bend.x, -0.75f * 0.1074f, 1e-4);
  for (int i = 0; i < 100; ++i) loop.Step();
  EXPECT_EQ(elements[0].bend.x, 0) << "it comes to rest";
}

TEST_F(Attachment, WindIsTheMeanOfTheFieldsThatReach) {
  for (float x : {0, 1, 50}) Plant({x, 0, 0}).rotation = Quaternion::Euler(0, 10, 0);
  const auto fur = Grow();
  auto expectYaws = [&](std::vector<float> yaws) {
    fur->ApplyWind();
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(fur->GetElements()[i].wind_rotation.GetEulerAngles().y, yaws[i], 0.1) << i;
  };
  AddWind(*fur, {0, 0, 0}, 40);
  AddWind(*fur, {2, 0, 0}, 80);
  expectYaws({30, 50, 10});
  rt::DestroyImmediate(fur->GetSceneWindField()[0]->GetSceneObject());
  expectYaws({70, 70, 70});
}

TEST_F(Attachment, RaysAndSpheresFindElements) {
  map->Meshes[0]->SetTriangles(Ints{0, 4, 1});
  for (Vector3 place : {Vector3{3, 0, 0}, {0, 0, 2}, {0, 0, 1}}) Plant(place);
  const auto fur = Grow();
  loop.Step();
  const std::pair<rt::Ray, int> rays[] = {{{{0, 0.2f, -5}, {0, 0, 1}}, 1},
                                          {{{0, 0.2f, 1.5f}, {0, 0, -1}}, 2},
                                          {{{0.08f, 0.9f, -5}, {0, 0, 1}}, -1},
                                          {{{0, 3, -5}, {0, 0, 1}}, -1}};
  for (const auto& [ray, index] : rays) {
    Kestrum::Tundri3D::RayTestPayload payload{9};
    EXPECT_EQ(fur->RayTest(ray, payload), index >= 0);
    EXPECT_EQ(payload.elementIndex, index);
  }
  Ints found{9};
  EXPECT_TRUE(fur->SphereTest({}, 2, found));
  EXPECT_EQ(found, (Ints{1, 2}));
  EXPECT_FALSE(fur->SphereTest({0, 9, 0}, 2, found));
  EXPECT_EQ(found, Ints());
}

TEST_F(Attachment, ElementsFollowTheirSceneElementsAndShareColoursWithThem) {
  Plant({0, 0, 0}).color = {1, 0, 0};
  Plant({1, 0, 0});
  const auto fur = Grow({1, 0, 0});
  fur->CreateSceneElements();
  const auto first = fur->GetSceneElement(0);
  EXPECT_EQ(first->GetBaseColor(), (rt::Color{1, 0, 0, 1}));
  rt::DestroyImmediate(fur->GetSceneElement(1)->GetSceneObject());
  fur->GetTransform()->SetPosition({5, 0, 0});
  loop.Step();
  EXPECT_EQ(GetXs(*fur), (std::vector<float>{5, 2}));
  EXPECT_NEAR(fur->GetBounds().Max().x, 5.1f, 1e-5);
  EXPECT_TRUE(NearlyEqual(fur->GetElements()[0].worldToObject.GetPosition(), {-5, 0, 0}));

  first->SetBaseColor({0, 1, 0, 0});
  fur->ReadElementFromScene();
  fur->GetElements()[0].color.z = 1;
  fur->WriteElementToScene();
  EXPECT_EQ(first->GetBaseColor(), (rt::Color{0, 1, 1, 1}));

  const auto copy = rt::Copy(fur);
  copy->GetTransform()->SetPosition({8, 0, 0});
  loop.Step();
  EXPECT_EQ(GetXs(*copy), (std::vector<float>{8, 9}));
  EXPECT_EQ(copy->GetTransform()->GetChildCount(), 2);

  fur->ClearSceneElements();
  loop.Step();
  EXPECT_EQ(fur->GetTransform()->GetChildCount(), 0);
  EXPECT_FALSE(fur->GetDynamicLocation());
}

TEST_F(Attachment, WhatFollowsTheObjectIsStillOnItAfterItWasHidden) {
  Plant({1, 0, 0});
  for (auto space : {rt::Space::Self, rt::Space::World}) {
    map->ElementSpace = space;
    const auto fur = Grow();
    fur->CreateSceneElements();
    for (float x : {3.0f, 7.0f}) {
      fur->GetSceneObject()->SetActive(false);
      fur->GetTransform()->SetPosition({x, 0, 0});
      fur->GetSceneObject()->SetActive(true);
      loop.Step();
      EXPECT_EQ(GetXs(*fur), std::vector{x + 1}) << rt::EnumName(space);
    }
    // A figure pops in: its fur is shown while it is small, with the colour that a game has given to a tuft.
    fur->GetSceneElement(0)->SetBaseColor({1, 0, 0, 1});
    fur->GetSceneObject()->SetActive(false);
    fur->GetTransform()->SetLocalScale(rt::Vector3::One() * 0.01f);
    fur->GetSceneObject()->SetActive(true);
    fur->GetTransform()->SetLocalScale(rt::Vector3::One());
    loop.Step();
    EXPECT_NEAR(GetXs(*fur).at(0), 8, 1e-3);
    EXPECT_EQ(fur->GetElements()[0].color, rt::Vector3(1, 0, 0));
  }
}

}  // namespace
