#include <gtest/gtest.h>

#include "engine/core/Exception.h"
#include "engine/graphics/Mesh.h"
#include "engine/math/SeededRandom.h"
#include "rendering/corvane/mesh/BaseMesh.h"
#include "rendering/corvane/mesh/GeometricMesh.h"
#include "rendering/corvane/mesh/TetrahedronMesh.h"
#include "rendering/corvane/mesh/TrianglulationMesh.h"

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

// The points lie in a square of side 10.
void ExpectDelaunay(const std::vector<rt::Vector2>& points, std::span<const int> indices, float slack = 0.01f) {
  std::vector<Math::Triangle2D> triangles;
  float area = 0;
  for (size_t i = 0; i < indices.size(); i += 3) {
    auto& triangle =
        triangles.emplace_back(Math::Triangle2D{points[indices[i]], points[indices[i + 1]], points[indices[i + 2]]});
    ASSERT_TRUE(triangle.GetFacing());
    area += triangle.GetArea();
    rt::Vector3 circle = triangle.GetCircumcircle();
    for (int index : indices) ASSERT_GT(Distance(points[index], circle.XY()), circle.z - slack);
  }
  for (auto& one : triangles)
    ASSERT_EQ(std::ranges::count_if(triangles, [&](auto& other) { return other.Contain(one.GetBaryCenter()); }), 1);
  EXPECT_GT(area, 55);
  EXPECT_LT(area, 100);
}

TEST(Triangulation, BothKindsKeepTheirCirclesEmpty) {
  for (uint32_t seed = 0; seed < 10; ++seed) {
    auto random = rt::SeededRandom::FromIndex(seed);
    rt::ScopedArray<rt::Vector2> input(60);
    for (auto& point : input) point = random.NextVector3().XY() * 10;
    TrianglulationMesh growing(input);
    EXPECT_EQ(growing.GetVertexCount(), 60);
    std::vector<rt::Vector2> points;
    std::vector<int> indices;
    growing.GetVertices(points);
    growing.GetIndices(indices);
    EXPECT_NO_FATAL_FAILURE(ExpectDelaunay(points, indices)) << "growing, seed " << seed;

    // Later points know nothing of those across a dent in the outline, so circles are not checked.
    growing.Subdivide(1);
    EXPECT_GT(growing.GetVertexCount(), 60);
    points.clear();
    indices.clear();
    growing.GetVertices(points);
    growing.GetIndices(indices);
    ExpectDelaunay(points, indices, INFINITY);

    BaseMesh flat = BaseMesh::Trianglulation(input, 60, kTemp, seed % 3);
    points.clear();
    for (auto vertex : flat.GetVertices()) points.push_back(vertex.XY());
    ExpectDelaunay(points, flat.GetIndices());
    flat.Dispose();
  }
}

TEST(Triangulation, TakesSquaresAndPointsWithoutArea) {
  using Points = std::vector<rt::Vector2>;
  for (auto& [points, indexCount] : {std::pair{Points{{0, 0}, {1, 0}, {1, 1}, {0, 1}}, 6},
                                     {{{0, 0}, {1, 0}, {2, 0}}, 0},
                                     {{{0, 0}, {1, 0}, {NAN, 0}}, 0}}) {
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
  }
  EXPECT_THROW(TetrahedronMeshAsset::Create(*MakeBox({}, 0), 4, 0), rt::ArgumentException);
}

}  // namespace
}  // namespace Corvane::Shape
