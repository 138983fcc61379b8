#include "engine/graphics/MeshShapes.h"
#include "play/programmed-mesh/ProgrammedTransitionMesh.h"
#include "tests/support/Scenery.h"

namespace Kestrum {
namespace {

using rt::Vector3;
using TransitionTest = test::Scenery;

// The small one is worked on by one thread, and the large one by jobs and enlarged.
TEST_F(TransitionTest, ABallIsFlattenedFirstUnderTheBrushAndThenAllOver) {
  for (const int segments : {8, 96}) {
    const auto ball = rt::MakeSphere(segments);
    const std::vector<Vector3> round = ball->GetVertices();
    std::vector<Vector3> flat = round;
    for (Vector3& vertex : flat) vertex.y *= 0.25f;  // those on the equator are there already
    const auto object = AddMesh(ball);
    const float before = GetShare(Look("round"), &rt::Color32::r);
    ProgrammedTransitionMesh dough;
    dough.Initialize(ball, 64);
    EXPECT_EQ(dough.GetSource() == round, segments == 8);
    EXPECT_THROW(dough.Increase(1, 1), rt::InvalidOperationException);
    dough.SetTarget(flat, 1.5f);
    dough.SetTarget(std::span(flat).first(3));

    dough.Increase({{2, 0.3f, -2}, Vector3::Forward()}, 0.2f, 1, 1);
    EXPECT_EQ(dough.GetPixelProgress(), 0);
    dough.Increase({{0.01f, 0.3f, -2}, Vector3::Forward()}, 0.2f, 1, 1);
    dough.Apply();
    const std::vector<Vector3> dented = ball->GetVertices();
    int moved = 0;
    for (size_t i = 0; i < round.size(); ++i) {
      if (Distance(dented[i], round[i]) < 1e-5f) continue;
      ++moved;
      EXPECT_TRUE(round[i].z < 0.01f && round[i].y > -0.1f) << i;
    }
    EXPECT_GT(moved, 0);
    EXPECT_NEAR(dough.GetPixelProgress(), rt::kPi * 0.2f * 0.2f / 3, 0.002f);  // a cone
    EXPECT_GT(std::ranges::max(dough.GetProgressMap()->GetRawData()), 230);

    for (int step = 0; step < 10; ++step) {
      EXPECT_FALSE(dough.IsCompleted());
      dough.Increase(0.04f, 0.105f);
    }
    EXPECT_TRUE(dough.IsCompleted());
    dough.Apply();
    EXPECT_TRUE(std::ranges::equal(ball->GetVertices(), flat, rt::NearlyEqual<Vector3>));
    EXPECT_NEAR(GetShare(Look("flat"), &rt::Color32::r) / before, 0.25f, 0.03f);
    const size_t side = round.size() / 2;
    EXPECT_NEAR(std::abs(Cross(ball->GetNormals()[side], ball->GetTangents()[side].XYZ()).y), 1, 0.05f);
    dough.SetSourceAsTarget();
    dough.CompleteMesh();
    dough.Apply();
    EXPECT_TRUE(std::ranges::equal(ball->GetVertices(), round, rt::NearlyEqual<Vector3>));
    object->DestroyImmediate();
  }
}

TEST_F(TransitionTest, ADentOverASeamOfTheTextureNeitherTearsTheBallNorShows) {
  constexpr float kSize = 1e4f;  // so that rounding parts the two sides of the seam
  const auto ball = rt::MakeSphere();
  std::vector<Vector3> round = ball->GetVertices();
  for (Vector3& vertex : round) vertex *= kSize;
  ball->SetVertices(round);
  std::vector<Vector3> shortNormals = ball->GetNormals();  // as a combined mesh may have them
  for (Vector3& normal : shortNormals) normal *= 0.5f;
  ball->SetNormals(shortNormals);
  ProgrammedTransitionMesh dough;
  dough.Initialize(ball, 64);
  dough.SetTarget(std::vector<Vector3>(round.size()));
  for (const Vector3 way : {Vector3{1, 0.1f, 0.1f}, {-1, 0.1f, 0.1f}, {0.1f, 0.1f, 1}, {0.1f, 0.1f, -1}})
    dough.Increase({way * (-2 * kSize), way}, 0.2f, 0.1f * kSize, 1);
  dough.Apply();
  const std::vector<Vector3> dented = ball->GetVertices(), normals = ball->GetNormals();
  float widest = 0, sharpest = 0;
  for (size_t i = 0; i < round.size(); ++i)
    for (size_t j = 0; j < i; ++j)
      if (Distance(round[i], round[j]) < 1e-5f * kSize) {
        widest = std::max(widest, Distance(dented[i], dented[j]));
        sharpest = std::max(sharpest, Distance(normals[i], normals[j]));
      }
  EXPECT_LT(widest, 1e-5f * kSize);
  EXPECT_LT(sharpest, 1e-5f);
}

TEST_F(TransitionTest, DentsOnBothSidesOfASeamLeaveNoTrenchBetweenThem) {
  const auto ball = rt::MakeSphere();
  const std::vector<Vector3> round = ball->GetVertices();
  const std::vector<rt::Vector2> uvs = ball->GetUVs(0);
  const auto find = [&](float u) {
    return std::ranges::min_element(uvs, {}, [u](rt::Vector2 uv) { return Distance(uv, {u, 0.5f}); }) - uvs.begin();
  };
  ProgrammedTransitionMesh dough;
  dough.Initialize(ball, 8);
  dough.SetTarget(std::vector<Vector3>(round.size()));
  for (const float u : {0.05f, 0.95f})
    dough.Increase({round[find(u)] * 4 + Vector3{0.003f, 0.007f, 0.005f}, -round[find(u)]}, 0.2f, 0.1f, 0);
  dough.Apply();
  const std::vector<Vector3> dented = ball->GetVertices();
  EXPECT_LT(dented[find(0)].Magnitude(), 0.49f);
  for (const float u : {0.05f, 0.95f}) EXPECT_GT(dented[find(0)].Magnitude(), dented[find(u)].Magnitude());
}

TEST_F(TransitionTest, AMorphMayTakeAsManySmallStepsAsItLikes) {
  const auto ball = rt::MakeSphere(8);
  ProgrammedTransitionMesh dough;
  dough.Initialize(ball, 16);
  dough.SetTarget(std::vector<Vector3>(ball->GetVertexCount()));
  for (int frame = 0; frame < 1000; ++frame) dough.Increase(0.001f, 0.001f);
  EXPECT_TRUE(dough.IsCompleted());
  dough.Apply();
  EXPECT_EQ(std::ranges::min(dough.GetProgressMap()->GetRawData()), 255);

  // From there the next shape, which is nearly the first, is almost the whole way back.
  std::vector<Vector3> next = ball->GetVertices();
  dough.SetSourceAsTarget();
  dough.CompleteMesh();
  dough.Apply();
  std::ranges::transform(ball->GetVertices(), next.begin(), [](Vector3 vertex) { return vertex * 0.9f; });
  dough.SetTarget(std::vector<Vector3>(next.size()));
  dough.CompleteMesh();
  dough.SetTarget(next);
  EXPECT_EQ(dough.GetVertexProgress(), 0);
}

TEST_F(TransitionTest, WhatTheNextShapeLeavesAsItIsCountsAsDone) {
  const auto ball = rt::MakeSphere();
  std::vector<Vector3> shape = ball->GetVertices();
  for (Vector3& vertex : shape) vertex *= 0.03f;
  ball->SetVertices(shape);
  ProgrammedTransitionMesh dough;
  dough.Initialize(ball, 8);
  for (Vector3& vertex : shape) vertex *= 0.9f;
  dough.SetTarget(shape);
  dough.Increase(0.0001f, 0);
  dough.Apply();
  dough.OverrideSource();

  shape = ball->GetVertices();
  for (Vector3& vertex : std::span(shape).first(shape.size() / 4)) vertex *= 2;
  dough.SetTarget(shape);
  EXPECT_NEAR(dough.GetVertexProgress(), 0.75f, 0.01f);
}

TEST_F(TransitionTest, TheBrushTouchesTheNearestOfTwoSheets) {
  const auto quad = rt::MakeQuad(), sheets = rt::New<rt::Mesh>();
  std::vector<Vector3> vertices;
  std::vector<rt::Vector2> uvs;
  std::vector<int> triangles;
  for (const int sheet : {1, 0}) {  // the far one comes first in the mesh
    const int first = int(vertices.size());
    for (const Vector3 vertex : quad->GetVertices()) vertices.push_back(vertex + Vector3::Forward() * float(sheet));
    for (const rt::Vector2 uv : quad->GetUVs(0)) uvs.push_back({(uv.x + float(sheet)) / 2, uv.y});
    for (const int index : quad->GetTriangles()) triangles.push_back(first + index);
  }
  sheets->SetVertices(vertices);
  sheets->SetUVs(0, uvs);
  sheets->SetTriangles(triangles);
  ProgrammedTransitionMesh dough;
  dough.Initialize(sheets, 8);
  dough.SetTarget(vertices);
  dough.Increase({{0, 0, -2}, Vector3::Forward()}, 0.2f, 1, 1);
  dough.Apply();
  const auto painted = dough.GetProgressMap()->GetRawData();
  EXPECT_TRUE(painted[4 * 8 + 2] > 0 && painted[4 * 8 + 6] == 0);
}

}  // namespace
}  // namespace Kestrum
