#include "engine/device/InputFeed.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/scene/content/Copy.h"
#include "play/fennickgameplay/LookAtTarget.h"
#include "play/fennickgameplay/MappingTool.h"
#include "play/fennickgameplay/PMeshTool.h"
#include "play/fennickgameplay/PlaneMesh.h"
#include "play/fennickgameplay/Utility.h"
#include "tests/support/Scenery.h"

namespace Kestrum::GamePlay {
namespace {

using rt::Matrix4x4;
using rt::Quaternion;
using rt::Vector3;
using GamePlayTest = test::Scenery;

// A quad in which each triangle is a sub-mesh, and so many more.
rt::Ref<rt::Mesh> MakeHalves(int subMeshes = 2) {
  const auto mesh = rt::MakeQuad();
  const std::vector<int> all = mesh->GetTriangles();
  mesh->SetSubMeshCount(subMeshes);
  for (int i = 0; i < subMeshes; ++i) mesh->SetTriangles(std::span(all).subspan(i % 2 * 3, 3), i);
  return mesh;
}

TEST_F(GamePlayTest, CombinedMeshesDrawTheSamePictureAsTheirParts) {
  const auto red = MakeMaterial({1, 0, 0, 1}), green = MakeMaterial({0, 1, 0, 1});
  const auto left = AddMesh(MakeHalves(), {}, {-0.75f, 0, 0}), right = AddMesh(MakeHalves(), {}, {0.75f, 0.25f, 0});
  right->GetTransform()->SetLocalScale({-0.5f, 2, 1});
  const auto renderer = left->GetComponent<rt::MeshRenderer>();
  for (const auto& object : {left, right}) object->GetComponent<rt::MeshRenderer>()->SetSharedMaterials({red, green});
  const rt::Image apart = Look("apart");
  EXPECT_GT(GetShare(apart, &rt::Color32::g), 0.02f);

  const std::vector parts(2, PMeshData(MakeHalves()));
  const std::vector places{left->GetTransform()->GetLocalToWorldMatrix(),
                           right->GetTransform()->GetLocalToWorldMatrix()};
  right->DestroyImmediate();
  left->GetTransform()->SetPosition({});
  const PStaticMeshEntity entity(left->GetComponent<rt::MeshFilter>(), renderer);
  entity.SetSharedMesh(PMeshTool::Combine(parts, places));
  EXPECT_TRUE(Look("by-slot").pixels == apart.pixels && entity.filter->mesh->GetSubMeshCount() == 2);

  entity.SetSharedMesh(PMeshTool::CombineAsSub(parts, places));
  entity.filter->mesh->SetName("pair");
  renderer->SetSharedMaterials({red, green, red, green, red});
  EXPECT_THROW(PMeshTool::CombineSubMeshAndMaterial(entity), rt::IndexOutOfRangeException);
  renderer->SetSharedMaterials({red, green, red, green});
  EXPECT_TRUE(Look("as-sub").pixels == apart.pixels && entity.filter->mesh->GetSubMeshCount() == 4);
  PMeshTool::CombineSubMeshAndMaterial(entity);
  EXPECT_TRUE(Look("by-material").pixels == apart.pixels &&
              renderer->GetSharedMaterials() == (std::vector{red, green}));
  EXPECT_EQ(entity.filter->mesh->GetName(), "pair");
}

TEST_F(GamePlayTest, ValuesStayWithTheirVerticesAndLargeMeshesKeepTheirIndices) {
  std::vector parts(2, PMeshData(rt::MakeQuad()));
  parts[1].uv2 = {{0.25f, 0.25f}};
  const PMeshData both = PMeshTool::Combine(parts, {}, true, std::vector<rt::Vector4>{PMeshTool::ST, {2, 2, 0.5f, 0}});
  EXPECT_EQ(both.uv2, (std::vector<rt::Vector2>{{}, {}, {}, {}, {1, 0.5f}, {}, {}, {}}));
  parts[0].normals.clear();
  const std::vector<Vector3> normals = PMeshTool::Combine(parts).ToMesh()->GetNormals();
  EXPECT_TRUE(normals.at(3) == Vector3() && normals.at(4) == parts[1].normals[0]) << "one mesh has no normals";

  const Matrix4x4 stretched = Matrix4x4::TRS({}, Quaternion::Identity(), {1, 1, 3}) *
                              Matrix4x4::TRS({}, Quaternion::Euler({0, 45, 0}), Vector3::One());
  const PMeshData slope = PMeshTool::Combine(std::span(parts).last(1), std::span(&stretched, 1));
  EXPECT_NEAR(Dot(slope.normals[0], slope.vertices[2] - slope.vertices[0]), 0, 1e-5f);
  const Matrix4x4 small = Matrix4x4::TRS({}, Quaternion::Identity(), Vector3::One() * 0.5f);
  EXPECT_NEAR(PMeshTool::Combine(std::span(parts).last(1), std::span(&small, 1)).normals[0].Magnitude(), 0.5f, 1e-5f);
  const Matrix4x4 flat = Matrix4x4::TRS({}, Quaternion::Identity(), {1, 1, 0});
  const PMeshData leaf = PMeshTool::Combine(std::span(parts).last(1), std::span(&flat, 1));
  EXPECT_TRUE(leaf.normals[0].Normalized() == parts[1].normals[0]);

  parts[0].vertices.resize(65532);
  parts[0].normals.resize(65532);
  parts.push_back(parts[1]);
  EXPECT_EQ(PMeshTool::Combine(parts).ToMesh()->GetTriangles().back(), 65536 + parts[1].triangles.back());
  EXPECT_TRUE(PMeshTool::CombineAsSub(parts).vertices.empty() && log.Contains("must be lower of 65535"));
}

TEST_F(GamePlayTest, SkinnedMeshesKeepTheirBonesAndBlendShapes) {
  std::vector<PSkinnedMeshEntity> entities;
  for (const int boneCount : {3, 5}) {
    const auto renderer = rt::New<rt::SceneObject>("figure")->AddComponent<rt::SkinnedMeshRenderer>();
    renderer->mesh = rt::MakeQuad();
    renderer->mesh->boneWeights.assign(4, {{1}, {1}});
    renderer->mesh->bindPoses.assign(boneCount, Matrix4x4::Identity());
    renderer->mesh->blendShapes = {{"smile", {{100, std::vector(4, Vector3::Forward())}}}};
    for (int i = 0; i < boneCount; ++i) renderer->bones.push_back(rt::New<rt::SceneObject>("bone")->GetTransform());
    entities.emplace_back(renderer);
  }
  entities[1].GetTransform()->SetEulerAngles({0, 90, 0});
  std::vector<SkinnedMeshInfo> infos;
  for (const auto& entity : entities) infos.push_back({entity.GetSharedMesh(), entity.skinnedMeshRenderer->bones});
  for (const SkinnedMeshInfo& both : {PMeshTool::SkinnedCombine(entities), PMeshTool::SkinnedCombineAsSub(infos)}) {
    const auto renderer = rt::New<rt::SceneObject>("both")->AddComponent<rt::SkinnedMeshRenderer>();
    renderer->mesh = both.mesh.ToMesh();
    renderer->bones = both.bones;
    entities[1].skinnedMeshRenderer->bones[1]->SetPosition({0, 10, 0});
    const auto baked = rt::New<rt::Mesh>();
    renderer->BakeMesh(*baked);
    EXPECT_EQ(baked->GetVertices()[4], baked->GetVertices()[0] + Vector3(0, 10, 0));
    const rt::BlendShape& second = renderer->mesh->blendShapes.at(1);
    EXPECT_TRUE(second.name == "1" && second.frames[0].weight == 100 && second.frames[0].positions[3] == Vector3());
    EXPECT_TRUE(rt::NearlyEqual(second.frames[0].positions.at(7), Vector3::Right()));
  }
  EXPECT_EQ(infos[0].mesh.blendShapeInfoes[0].deltaVertices[0].size(), 8u);

  const std::vector<int> before = PMeshTool::SkinnedCombine(entities).mesh.triangles;
  entities[1].skinnedMeshRenderer->bones[0]->SetLocalScale({-1, 1, 1});
  const std::vector<int> mirrored = PMeshTool::SkinnedCombine(entities).mesh.triangles;
  EXPECT_TRUE(mirrored.at(1) == before.at(1) && mirrored.at(7) == before.at(8)) << "the second is seen from inside";
}

TEST_F(GamePlayTest, APlaneFacesUpWithAlternatingDiagonals) {
  StandardPlane plane;
  EXPECT_THROW(plane.Create(), rt::ArgumentOutOfRangeException);
  for (int width : {3, 1}) plane.SetWidth(width);
  plane.Create();
  const auto mesh = plane.GetCurMesh();
  std::vector<int> indices = mesh->GetTriangles();
  indices.resize(12);
  EXPECT_EQ(indices, (std::vector{0, 3, 1, 3, 4, 1, 1, 5, 2, 1, 4, 5}));
  EXPECT_TRUE(mesh->GetVertices()[5] == Vector3(0.5f, 0, 0) && mesh->GetNormals() == std::vector(9, Vector3::Up()));
  plane.SetWidth(256);
  plane.Create();
  EXPECT_TRUE(plane.GetCurMesh() == mesh && log.Contains("must be less than 65535"));
  EXPECT_THROW(plane.CreateByData(1, 1, {{}}, {0, 1, 2}), rt::ArgumentOutOfRangeException);
  EXPECT_EQ(plane.GetCurMesh(), mesh);

  PlaneMesh oblong(4, 3, std::vector<StandardVertexAttributes>(12), std::vector<uint16_t>(36));
  oblong.CreateVertex();
  oblong.CreateIndex();
  oblong.Apply(mesh);
  EXPECT_EQ(mesh->GetNormals(), std::vector(12, Vector3::Up()));
}

TEST(MappingToolTest, EachModeBoundsCellsAndCoordinates) {
  using namespace MappingTool;
  using enum BoundsMode;
  for (const auto& [cell, mode, index] :
       {std::tuple(Cell{-1, 0}, Repeat, 3), {{4, 5}, Repeat, 4}, {{-1, 9}, Clamp, 12}, {{4, 0}, Default, -1}})
    EXPECT_EQ(TwoToOne(cell, 4, 4, mode), index);
  for (const auto& [uv, mode, cell] : {std::tuple(rt::Vector2{1, 1}, Repeat, Cell{7, 3}),
                                       {{1.5f, -0.25f}, Repeat, {4, 3}},
                                       {{2, -1}, Clamp, {7, 0}},
                                       {{-0.1f, 0.5f}, Default, {-1, -1}}})
    EXPECT_EQ(UVMapping(uv, 8, 4, mode), cell);
  EXPECT_TRUE(OneToTwo(7, 4) == Cell(3, 1) && OneToTwoByHeight(7, 4) == Cell(1, 3));
  EXPECT_TRUE(GetKernelIndex3(0, 0, 4, 4, Repeat).sw == Cell(3, 3) &&
              GetKernelIndex(0.3f, 0.3f, 4, 4, Default).wn == Cell(0, 2));
  EXPECT_EQ(Kernel3x3Float({1, 1, 1, 1, 1, 1, 1, 1, 1}) * Kernel3x3Float({1, 2, 3, 4, 5, 6, 7, 8, 9}), 45);
}

TEST(SPolarTest, NormalizingKeepsTheDirectionAlsoOverAPole) {
  for (Vector3 polar : {Vector3{5, 7, 0.3f}, {2, 1, 2}, {3, -9, -4}}) {
    const Vector3 direction = SPolar::ToDecare(polar).Normalized();
    SPolar::Normalize(polar);
    EXPECT_LT(Distance(polar, SPolar::FromDecare(direction)), 1e-4f);
  }
}

TEST_F(GamePlayTest, AHeadFollowsWithinItsLimits) {
  const auto look = rt::New<rt::SceneObject>("head")->AddComponent<LookAtTarget>();
  const auto head = look->Pivot = look->GetTransform(),
             target = look->Target = rt::New<rt::SceneObject>("fly")->GetTransform();
  look->Look = look->IgnoreSpeed = true;
  auto turnAfter = [&](Vector3 place, int frames) {
    target->SetPosition(place);
    for (int i = 0; i < frames; ++i) loop.Step(0.02);
    return MathUtils::NormalizeDeg(head->GetEulerAngles().y);
  };
  EXPECT_NEAR(turnAfter({1, 0, 1}, 1), 0, 0.01);
  EXPECT_NEAR(turnAfter({}, 3), 45, 0.01);
  EXPECT_NEAR(turnAfter({-1, 0, 0}, 2), -60, 0.01);
  EXPECT_NEAR(turnAfter({20, 0, 20}, 2), 45, 0.01);
  look->AutoRotateBack = true;
  EXPECT_NEAR(turnAfter({20, 0, 20}, 2), 0, 0.01);

  look->IgnoreSpeed = false;
  look->SetDelayFrame(3);
  EXPECT_NEAR(turnAfter({1, 0, 1}, 5), 0.9, 0.01);
  look->Slerp = false;
  look->SetRotateSpeed(50);
  EXPECT_NEAR(turnAfter({1, 0, 1}, 11), 11.78, 0.05);
  EXPECT_NEAR(turnAfter({1, 0, 1}, 60), 45, 0.01);
  look->DoFadeOut();
  loop.Step();
  EXPECT_FALSE(look->IsActiveAndEnabled());
  head->SetLocalScale({0, 1, 1});
  EXPECT_THROW(look->OnDataModify(), rt::InvalidOperationException);
}

TEST_F(GamePlayTest, AHeadLooksAheadUntilAFingerShowsIt) {
  rt::InputFeed::Reset();
  const auto look = rt::New<rt::SceneObject>("head")->AddComponent<LookAtTarget>();
  look->Pivot = look->GetTransform();
  look->LookMode = LookAtTarget::LookType::Screen;
  look->MouseCamera = rt::New<rt::SceneObject>("eye")->AddComponent<rt::Camera>();
  look->MouseCamera->GetTransform()->SetPositionAndRotation({0, 0, 8}, rt::Quaternion::Euler(0, 180, 0));
  look->Look = look->IgnoreSpeed = true;
  const auto turn = [&] { return loop.Pass(0.1), rt::Angle(look->Pivot->GetForward(), Vector3::Forward()); };
  loop.Step(0);  // a pause at the start
  EXPECT_LT(turn(), 0.1f);
  rt::InputFeed::TouchDown(0, {1, 1});
  EXPECT_GT(turn(), 10);
  rt::InputFeed::Reset();
}

TEST_F(GamePlayTest, AHeadWhoseTargetComesLaterStillKnowsItsRest) {
  const auto look = rt::New<rt::SceneObject>("head")->AddComponent<LookAtTarget>();
  look->Pivot = look->GetTransform();
  look->Pivot->SetEulerAngles({0, 90, 0});
  look->Pivot->SetLocalScale({});  // it grows out of nothing
  look->Look = look->IgnoreSpeed = true;
  loop.Step();
  look->Pivot->SetLocalScale(Vector3::One());
  look->Target = rt::New<rt::SceneObject>("fly")->GetTransform();
  look->Target->SetPosition({5, 0, -5});
  loop.Pass(0.1);
  EXPECT_NEAR(look->Pivot->GetEulerAngles().y, 135, 0.01);

  // So does one whose axes change while it looks away, and a copy of it that grows.
  look->VirtualForward = Vector3::Right();
  look->OnDataModify();
  loop.Pass(0.1);
  EXPECT_NEAR(look->Pivot->GetEulerAngles().y, 150, 0.01);
  for (const bool grows : {false, true}) {
    const auto copy = rt::Copy(look);
    copy->OnDataModify();
    if (grows) copy->Pivot->SetLocalScale({});
    loop.Step();
    copy->Pivot->SetLocalScale(Vector3::One());
    loop.Pass(0.1);
    EXPECT_NEAR(copy->Pivot->GetEulerAngles().y, 150, 0.01) << grows;
  }

  // But a copy that is turned elsewhere rests there.
  const auto copy = rt::Copy(look);
  copy->Pivot->SetEulerAngles({0, 200, 0});
  copy->Look = false;
  copy->AutoRotateBack = true;
  loop.Pass(0.1);
  EXPECT_NEAR(copy->Pivot->GetEulerAngles().y, 200, 0.01);
}

TEST_F(GamePlayTest, AHeadWithAxesOfItsOwnFollowsAlsoInAFigureThatGrowsAndAfterNewSettings) {
  const auto figure = rt::New<rt::SceneObject>("figure")->GetTransform();
  const auto look = rt::New<rt::SceneObject>("head")->AddComponent<LookAtTarget>();
  look->ReferenceSpace = figure;
  look->Pivot = look->GetTransform();
  look->Pivot->SetParent(figure, false);
  look->Pivot->SetEulerAngles({0, 90, 90});
  const Vector3 nose = look->Pivot->InverseTransformDirection(Vector3::Forward());
  look->Target = rt::New<rt::SceneObject>("fly")->GetTransform();
  look->Target->SetPosition({3, 0, 4});
  look->Look = look->IgnoreSpeed = look->IndirectlyVirtualSpace = true;
  figure->SetLocalScale({});
  loop.Step();
  figure->SetLocalScale(Vector3::One());
  for (int time : {1, 2}) {
    loop.Pass(0.1);
    EXPECT_TRUE(rt::NearlyEqual(look->Pivot->TransformDirection(nose), Vector3(0.6f, 0, 0.8f))) << time;
    look->OnDataModify();
  }
}

TEST_F(GamePlayTest, ALayoutIsPutBackAndTouchesAreTold) {
  const auto rect = rt::New<rt::SceneObject>("panel")->AddComponent<rt::RectTransform>();
  rect->SetAnchors({0, 0}, {1, 0.5f});
  rect->SetAnchoredPosition({3, 4});
  const Rectangle before = rect;
  Rectangle(rt::Vector2{10, 20}).Apply(rect);
  EXPECT_EQ(rect->GetAnchorMax(), rt::Vector2(0.5f, 0.5f));
  before.Apply(rect);
  EXPECT_TRUE(rect->GetAnchorMax() == rt::Vector2(1, 0.5f) && rect->GetAnchoredPosition() == rt::Vector2(3, 4));

  rt::InputFeed::TouchDown(0, {1, 1});
  loop.Step();
  rt::InputFeed::TouchDown(1, {2, 2});
  loop.Step();
  EXPECT_EQ(Utility::GetTouchInput(), (std::vector<Bool3>{{false, true}, {true}}));
  rt::InputFeed::Reset();
}

}  // namespace
}  // namespace Kestrum::GamePlay
