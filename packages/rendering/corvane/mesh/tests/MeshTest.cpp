#include <gtest/gtest.h>

#include <set>

#include "engine/core/Exception.h"
#include "engine/graphics/MeshShapes.h"
#include "engine/math/SeededRandom.h"
#include "engine/scene/content/ContentText.h"
#include "rendering/corvane/mesh/BaseMesh.h"
#include "rendering/corvane/mesh/GeometricMesh.h"
#include "rendering/corvane/mesh/TetrahedronMesh.h"
#include "rendering/corvane/mesh/TrianglulationMesh.h"
#include "rendering/corvane/mesh/internal/Predicates.h"

namespace Corvane::Shape {
namespace {

constexpr auto kTemp = rt::Allocator::Temp;

// A box whose triangles share no vertices.
rt::Ref<rt::Mesh> MakeBox(rt::Vector3 corner, float size) {
  std::vector<rt::Vector3> vertices;
  std::vector<int> indices;
  for (int i :
       {0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6, 0, 1, 5, 0, 5, 4, 2, 6, 7, 2, 7, 3, 0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5}) {
    indices.push_back(vertices.size());
    vertices.push_back(corner + rt::Vector3{float(i & 1), float(i >> 1 & 1), float(i >> 2)} * size);
  }
  auto mesh = rt::New<rt::Mesh>();
  mesh->SetVertices(vertices);
  mesh->SetTriangles(indices);
  return mesh;
}

using Points = std::vector<rt::Vector2>;

double HullArea(Points points) {
  std::ranges::sort(points, {}, [](rt::Vector2 p) { return std::pair(p.x, p.y); });
  double area = 0;
  for (int half = 0; half < 2; ++half, std::ranges::reverse(points)) {
    Points chain;
    for (rt::Vector2 p : points) {
      while (chain.size() > 1 && Math::Triangle2D{chain.end()[-2], chain.back(), p}.GetNormal().z <= 0)
        chain.pop_back();
      chain.push_back(p);
    }
    for (size_t i = 1; i < chain.size(); ++i) area += Math::Cross2(chain[i - 1], chain[i]) / 2;
  }
  return area;
}

// Two clockwise triangles lie apart when one of them has an edge with nothing of the other to its right.
bool Overlap(const Math::Triangle2D& one, const Math::Triangle2D& other) {
  auto keepsOut = [](const Math::Triangle2D& t, const Math::Triangle2D& u) {
    return std::ranges::any_of(std::array{t.GetAB(), t.GetBC(), t.GetCA()}, [&](Math::Segment2D edge) {
      auto isRight = [&](rt::Vector2 p) { return ClockwiseTurn(edge.A, edge.B, p) > 0; };
      return !isRight(u.A) && !isRight(u.B) && !isRight(u.C);
    });
  };
  return !keepsOut(one, other) && !keepsOut(other, one);
}

// Returns what is wrong with a triangulation, which must cover that share of the hull of the points that it uses.
std::string FindFault(const Points& points, std::span<const int> indices, double share) {
  std::vector<Math::Triangle2D> triangles;
  double area = 0;
  std::set<int> used(indices.begin(), indices.end());
  for (size_t i = 0; i < indices.size(); i += 3) {
    Math::Triangle2D triangle{points[indices[i]], points[indices[i + 1]], points[indices[i + 2]]};
    if (ClockwiseTurn(triangle.A, triangle.B, triangle.C) <= 0) return "a triangle is reversed";
    if (std::ranges::any_of(triangles, [&](auto& other) { return Overlap(triangle, other); })) return "an overlap";
    triangles.push_back(triangle);
    area += triangle.GetArea();
    Circumcircle circle(triangle);
    if (std::abs(circle.GetDepth(triangle.B)) + std::abs(circle.GetDepth(triangle.C)) > 1e-4) return "a wrong circle";
    // Across a wide circle, what is forgiven between neighbours adds up.
    double slack = 0.005 + 2e-5 * circle.GetDepth(circle.GetCenter());
    if (std::ranges::any_of(used, [&](int index) { return circle.GetDepth(points[index]) > slack; }))
      return "a circle holds a point";
  }
  double hull = HullArea(points);
  return area >= hull * share && area <= hull * 1.0001 ? "" : fmt::format("it covers {} of {}", area, hull);
}

std::string FindFault(const TrianglulationMesh& mesh) {
  Points points;
  std::vector<int> indices;
  mesh.GetVertices(points);
  mesh.GetIndices(indices);
  return FindFault(points, indices, 0.995);
}

// Scattered points, points of a grid that may coincide, points of a circle, and a low arc, by turns.
Points MakePoints(uint32_t seed) {
  auto random = rt::SeededRandom::FromIndex(seed);
  Points points(seed % 4 == 3 ? 3 + seed % 7 : 40);
  for (int i = 0; rt::Vector2 & point : points) {
    point = random.NextVector3().XY() * 10;
    float angle = i++ * rt::kPi / 20;
    if (seed % 4 == 1) point = {std::floor(point.x), std::floor(point.y)};
    if (seed % 4 == 2) point = rt::Vector2{std::cos(angle), std::sin(angle)} * (2 + seed % 9);
    if (seed % 4 == 3) point = {i * 2.f, i * (points.size() + 1 - i) / 20.f};
  }
  return points;
}

TEST(Triangulation, BothKindsKeepTheirCirclesEmpty) {
  for (int seed = 0; seed < 28; ++seed) {
    SCOPED_TRACE(seed);
    Points input = MakePoints(seed);
    float scale = seed % 3 ? 1 : 100;
    for (rt::Vector2& point : input) point *= scale;
    TrianglulationMesh growing(input);
    EXPECT_EQ(growing.GetVertexCount(), std::ssize(input));
    EXPECT_EQ(FindFault(growing), "");
    for (int pass = 0; pass < 2; ++pass) growing.Subdivide(0.05f * scale * scale);
    EXPECT_GT(growing.GetVertexCount(), std::ssize(input));
    EXPECT_EQ(FindFault(growing), "") << "subdivided";

    rt::ScopedArray native(rt::NativeArray<rt::Vector2>(input, kTemp));
    BaseMesh flat = BaseMesh::Trianglulation(native, native.GetLength(), kTemp, seed % 5 / 2);
    Points points;
    for (auto vertex : flat.GetVertices()) points.push_back(vertex.XY());
    // Its three helpers lie far outside, and are no part of the hull.
    std::fill_n(points.begin(), 3, points.at(3));
    EXPECT_EQ(FindFault(points, flat.GetIndices(), 0.995), "") << "flat";
    flat.Dispose();
  }
}

TEST(Triangulation, WeldsCloseVerticesAndTakesNoneWhileStatic) {
  TrianglulationMesh mesh(Points{{0, 0}, {4, 0}, {0, 4}, {1, 1}, {1.1f, 1}});
  EXPECT_TRUE(mesh.Contain({1, 2}));
  EXPECT_FALSE(mesh.Contain({3, 3}));
  EXPECT_FALSE(mesh.AddVertex({50, 50}));
  EXPECT_FALSE(mesh.AddVertex({NAN, 1}));
  mesh.SetDynamic(false);
  EXPECT_FALSE(mesh.AddVertex({1, 2}));
  mesh.MergeVertex(0.2f);
  std::vector<int> indices;
  mesh.GetIndices(indices);
  EXPECT_EQ(mesh.GetVertexCount(), 4);
  EXPECT_EQ(std::ranges::max(indices), 3);
  EXPECT_THROW(TrianglulationMesh(Points{}).MergeVertex(1), rt::IndexOutOfRangeException);
}

TEST(Triangulation, TakesSmallOutlinesAndPointsWithoutArea) {
  for (auto& [points, indexCount] : {std::pair{Points{{0, 0}, {1, 0}, {1, 1}, {0, 1}}, 6},
                                     {{{1, 0}, {3, 0}, {4, 2}, {2, 4}, {0, 2}}, 9},
                                     {{{0, 0}, {1, 0}, {2, 0}}, 0},
                                     {{{0, 0}, {1, 0}, {NAN, 0}}, 0},
                                     {{{NAN, 0}, {INFINITY, 0}, {1, 1}}, 0},
                                     {{}, 0}}) {
    rt::ScopedArray input(rt::NativeArray<rt::Vector2>(points, kTemp));
    BaseMesh mesh = BaseMesh::Trianglulation(input, input.GetLength(), kTemp);
    EXPECT_EQ(mesh.GetIndices().GetLength(), indexCount);
    EXPECT_EQ(TrianglulationMesh(points).GetIndexCount(), indexCount);
    mesh.Dispose();
  }
}

TEST(BaseMesh, ChainsOfWeldsEndAtTheKeptVertex) {
  BaseMesh mesh(std::vector<rt::Vector3>{{0, 0, 0}, {0.1f, 0, 0}, {9, 0, 0}, {0.2f, 0, 0}}, std::vector{3, 2, 1},
                kTemp);
  mesh.MergeVertex(0.15f);
  EXPECT_TRUE(std::ranges::equal(mesh.GetIndices(), std::vector{0, 1, 0}));
  mesh.Dispose();
}

TEST(BaseMesh, AWeldedBoxIsClosedAndACutSharesOutItsArea) {
  BaseMesh box(*MakeBox({}, 1), kTemp);
  box.MergeVertex(0);
  rt::ScopedArray edges(MeshHelper::EdgeHelper::GetEdges(box.GetIndices(), kTemp));
  rt::ScopedArray neighbors(MeshHelper::EdgeHelper::ComputeEdgeNeighbors(edges, kTemp));
  for (int e = 0; e < 36; ++e) EXPECT_EQ(neighbors[neighbors[e]], e);

  auto cut = box.Split({0, 0.25f, 0}, rt::Vector3::Up(), kTemp);
  rt::ScopedArray top(rt::NativeArray<rt::Vector3>{}), bottom(rt::NativeArray<rt::Vector3>{});
  cut.Split(box.GetVertices(), top, bottom, kTemp);
  auto areaOf = [](auto& at, auto& indices) {
    float area = 0;
    for (int i = 0; i < indices.GetLength(); i += 3)
      area += Math::Triangle{at[indices[i]], at[indices[i + 1]], at[indices[i + 2]]}.GetArea();
    return area;
  };
  EXPECT_NEAR(areaOf(top, cut.topIndices), 4, 1e-5);
  EXPECT_NEAR(areaOf(bottom, cut.bottomIndices), 2, 1e-5);
  cut.Dispose();
  box.Dispose();
}

TEST(BaseMesh, ARayFindsTheFirstFacingTriangleAndAViewTheNearest) {
  BaseMesh box(*MakeBox({}, 1), kTemp);
  GeometricMesh view(box.GetVertices(), box.GetIndices());
  float distance;
  int index;
  rt::Vector2 local;
  rt::Vector3 normal;
  ASSERT_TRUE(box.Raycast({{0.2f, 0.6f, 3}, {0, 0, -1}}, distance, index, local));
  EXPECT_TRUE(NearlyEqual(box.GetTriangle(index / 3).ToParent(local), {0.2f, 0.6f, 1}));
  rt::Ray fromWithin{{0.2f, 0.6f, 0.75f}, {0, 0, 1}};
  EXPECT_FALSE(box.Raycast(fromWithin, distance, index, local));
  ASSERT_TRUE(view.Raycast(fromWithin, distance, normal, index));
  EXPECT_EQ(normal * distance, (rt::Vector3{0, 0, 0.25f}));
  EXPECT_TRUE(view.Contain(fromWithin.origin, 0.1f));
  EXPECT_FALSE(view.Contain(fromWithin.origin, 0.3f));
  box.Dispose();
}

TEST(BaseMesh, ReplacesALargerMeshOfSeveralPartsAndRefusesBadOnes) {
  auto target = MakeBox({}, 1);
  target->SetSubMeshCount(2);
  target->SetTriangles(std::vector{33, 34, 35}, 1);
  BaseMesh box(*MakeBox({}, 2), kTemp);
  box.MergeVertex(0);
  box.CopyTo(*target);
  EXPECT_EQ(target->GetVertices().size(), 8u);
  EXPECT_EQ(target->GetBounds().GetSize().x, 2);

  box.SetTriangleVertexIndex(0, 0, 8);
  EXPECT_THROW(box.MergeVertex(0), rt::IndexOutOfRangeException);
  EXPECT_THROW(box.Split({}, rt::Vector3::Up(), kTemp), rt::IndexOutOfRangeException);
  EXPECT_THROW(TetrahedronMesh(box.GetVertices(), box.GetIndices(), 2, 0), rt::IndexOutOfRangeException);
  EXPECT_THROW(TetrahedronMeshAsset::Create(*rt::New<rt::Mesh>(), 2, 0), rt::ArgumentException);
  box.Dispose();
}

TEST(MeshHelper, ASurfaceNamesTheTriangleOverEachCell) {
  rt::ScopedArray corners(rt::NativeArray<rt::Vector2>(Points{{0, 0}, {1, 0}, {0, 1}}, kTemp));
  rt::ScopedArray indices(rt::NativeArray<int>(std::vector{0, 1, 2}, kTemp));
  rt::ScopedArray<rt::Vector3> cells(8);
  MeshHelper::SurfaceHelper::ComputeSurface(corners, indices, 2, 4, cells);
  EXPECT_EQ(cells[1], (rt::Vector3{0, 0.25f, 0.375f}));
  EXPECT_EQ(cells[7], (rt::Vector3{-1, 0, 0}));
}

// All corners lie on one sphere, which is the worst for the insertion.
TEST(TetrahedronMesh, FillsABall) {
  auto ball = MakeBox(-rt::Vector3::One(), 2);
  std::vector<rt::Vector3> coarse = ball->GetVertices(), vertices;
  for (size_t i = 0; i < coarse.size(); i += 3) {
    Math::Triangle parts[4];
    Math::Triangle{coarse[i], coarse[i + 1], coarse[i + 2]}.SubDivision(parts[0], parts[1], parts[2], parts[3]);
    for (auto [a, b, c] : parts) vertices.insert(vertices.end(), {a.Normalized(), b.Normalized(), c.Normalized()});
  }
  std::vector<int> indices(vertices.size());
  std::iota(indices.begin(), indices.end(), 0);
  ball->SetVertices(vertices);
  ball->SetTriangles(indices);
  float enclosed = 0;
  for (size_t i = 0; i < vertices.size(); i += 3)
    enclosed += Math::Tetrahedron{{}, vertices[i], vertices[i + 1], vertices[i + 2]}.GetVolume();
  for (int resolution : {1, 5}) {
    TetrahedronMesh mesh = TetrahedronMeshAsset::Create(*ball, resolution, 0)->GetTetrahedronMesh(kTemp);
    float volume = 0;
    for (int i = 0; i < mesh.GetNumTetrahedrons(); ++i) volume += mesh.GetVolume(i);
    EXPECT_NEAR(volume / enclosed, 1, 0.05) << resolution;
    mesh.Dispose();
  }
}

TEST(TetrahedronMesh, FillsABoxOfAnySizeAnywhere) {
  for (auto [place, size] : {std::pair{0.f, 2.f}, {0, 0.01f}, {1000, 2}}) {
    auto asset = TetrahedronMeshAsset::Create(*MakeBox({place, 0, 0}, size), 4, 0);
    TetrahedronMesh mesh = asset->GetTetrahedronMesh(kTemp);
    EXPECT_EQ(asset->GetNumOriginVertices(), 8);
    EXPECT_GT(mesh.GetNumVertices(), 20);
    float volume = 0;
    for (int i = 0; i < mesh.GetNumTetrahedrons(); ++i) volume += std::abs(mesh.GetVolume(i));
    EXPECT_NEAR(volume / (size * size * size), 1, 0.04);
    mesh.Dispose();
    mesh = TetrahedronMeshAsset::Create(*MakeBox({place, 0, 0}, size), 4, 0.5f)->GetTetrahedronMesh(kTemp);
    for (int corner = 0; corner < 8; ++corner) EXPECT_TRUE(std::ranges::count(mesh.indices, corner)) << corner;
    mesh.Dispose();
  }
  EXPECT_THROW(TetrahedronMeshAsset::Create(*MakeBox({}, 0), 4, 0), rt::ArgumentException);
}

TEST(TetrahedronMesh, ALargeSphereIsWeldedAndFilledAsASmallOne) {
  for (float scale : {1.0f, 300.0f}) {
    auto sphere = rt::MakeSphere();
    std::vector<rt::Vector3> vertices = sphere->GetVertices();
    for (rt::Vector3& vertex : vertices) vertex *= scale;
    sphere->SetVertices(vertices);
    auto asset = TetrahedronMeshAsset::Create(*sphere, 3, 0);
    EXPECT_EQ(asset->GetNumOriginVertices(), 266) << scale;
    TetrahedronMesh mesh = asset->GetTetrahedronMesh(kTemp);
    double volume = 0;
    for (int i = 0; i < mesh.GetNumTetrahedrons(); ++i) volume += mesh.GetVolume(i);
    EXPECT_NEAR(volume / std::pow(scale, 3), rt::kPi / 6, 0.02) << scale;
    mesh.Dispose();
  }
}

TEST(TetrahedronMesh, AnAssetIsLoadedAsContent) {
  const rt::ContentText text("Corvane.Shape.TetrahedronMeshAsset Solid\n  m_TetrahedronIndices: 0 1 2 3\n", "solid");
  auto asset = rt::Cast<TetrahedronMeshAsset>(rt::DataAsset::Load(text, nullptr));
  ASSERT_TRUE(asset);
  TetrahedronMesh mesh = asset->GetTetrahedronMesh(kTemp);
  EXPECT_EQ(mesh.GetNumTetrahedrons(), 1);
  mesh.Dispose();
}

}  // namespace
}  // namespace Corvane::Shape
