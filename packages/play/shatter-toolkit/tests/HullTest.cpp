/*
 * Cuts meshes with both hull types and measures the pieces by volume, area and picture, then tests
 * the triangulator, the point-in-triangle check and the texture mappers by themselves. The hull
 * tests run once for FastHull and once for LegacyHull, through MakeHull and Split. The
 * triangulator tests gather outlines with AddSquare, which also sums the area they should cover,
 * and ExpectFilled compares and starts afresh. Random planes come from fixed seeds, so a failing
 * round can be repeated.
 */
#include <random>

#include "engine/graphics/MeshShapes.h"
#include "play/shatter-toolkit/Hulls.h"
#include "play/shatter-toolkit/Triangulator.h"
#include "tests/support/Scenery.h"

namespace Kestrum::Nimbo::ShatterToolkit {
namespace {

using rt::Vector3;

// The ring lies flat around the y axis, with a middle radius of 0.5 and a tube radius of 0.2. Both
// counts wrap in `at`, so the last row shares the vertices of the first and the mesh closes
// without a seam.
rt::Ref<rt::Mesh> MakeRing() {
  constexpr int kAround = 20, kAcross = 10;
  std::vector<Vector3> vertices;
  std::vector<int> triangles;
  auto at = [](int around, int across) { return around % kAround * kAcross + across % kAcross; };
  for (int i = 0; i < kAround; ++i)
    for (int k = 0; k < kAcross; ++k) {
      const float tube = 2 * rt::kPi * float(k) / kAcross;
      vertices.push_back(rt::Quaternion::Euler(0, 360.0f * float(i) / kAround, 0) *
                         Vector3{0.5f + 0.2f * std::cos(tube), 0.2f * std::sin(tube), 0});
      triangles.insert(triangles.end(),
                       {at(i, k), at(i + 1, k), at(i, k + 1), at(i + 1, k), at(i + 1, k + 1), at(i, k + 1)});
    }
  const auto mesh = rt::New<rt::Mesh>();
  mesh->SetVertices(vertices);
  mesh->SetTriangles(triangles);
  return mesh;
}

// The volume is the same from wherever it is measured only when the mesh is closed.
float GetVolume(const rt::Ref<rt::Mesh>& mesh, Vector3 from = {}) {
  const std::vector<Vector3> vertices = mesh->GetVertices();
  const std::vector<int> triangles = mesh->GetTriangles();
  double volume = 0;
  // Each triangle spans a tetrahedron with `from`, whose signed volume is a sixth of the triple
  // product. What lies outside a closed mesh cancels out.
  for (size_t i = 0; i < triangles.size(); i += 3)
    volume += Dot(vertices[triangles[i]] - from,
                  Cross(vertices[triangles[i + 1]] - from, vertices[triangles[i + 2]] - from)) /
              6.0;
  return float(volume);
}

class HullTest : public test::Scenery, public testing::WithParamInterface<HullType> {
 protected:
  IHull::Ptr MakeHull(const rt::Ref<rt::Mesh>& mesh) {
    return GetParam() == HullType::FastHull ? IHull::Ptr(std::make_shared<FastHull>(mesh))
                                            : std::make_shared<LegacyHull>(mesh);
  }
  std::array<IHull::Ptr, 2> Split(const IHull::Ptr& hull, Vector3 point, Vector3 normal) {
    std::array<IHull::Ptr, 2> halves;
    hull->Split(point, normal, true, mapper, halves[0], halves[1]);
    return halves;
  }
  const rt::Ref<TargetUvMapper> mapper = rt::New<rt::SceneObject>("mapper")->AddComponent<TargetUvMapper>();
};
INSTANTIATE_TEST_SUITE_P(Hulls, HullTest, testing::Values(HullType::FastHull, HullType::LegacyHull));

TEST_P(HullTest, PlanesOfChanceGiveClosedPiecesWhoseVolumesAddUp) {
  std::mt19937 random(7);
  auto getVector = [&] {
    return Vector3{float(random() % 2001), float(random() % 2001), float(random() % 2001)} / 1000 - Vector3::One();
  };
  int whole = 0;
  for (int round = 0; round < 90; ++round) {
    const auto mesh = round % 3 == 0 ? rt::MakeCube() : round % 3 == 1 ? rt::MakeSphere() : MakeRing();
    std::vector hulls{MakeHull(mesh)};
    for (int cut = 0; cut < 3; ++cut) {
      const Vector3 point = getVector() * 0.15f, normal = getVector().Normalized();
      // The exchange empties the list, so the loop goes over the old pieces while their halves
      // gather in `hulls` for the next cut.
      for (const IHull::Ptr& hull : std::exchange(hulls, {})) {
        const float before = GetVolume(hull->GetMesh());
        float after = 0;
        const size_t count = hulls.size();
        for (const IHull::Ptr& half : Split(hull, point, normal)) {
          if (half->IsEmpty()) continue;
          const float volume = GetVolume(hulls.emplace_back(half)->GetMesh());
          ASSERT_NEAR(GetVolume(half->GetMesh(), {3, 2, 1}), volume, 1e-4f) << round;
          after += volume;
        }
        // A sliver may have been dropped.
        const bool hasBoth = hulls.size() == count + 2;
        whole += hasBoth;
        ASSERT_NEAR(after, before, hasBoth ? 1e-4f : 0.02f) << round;
      }
    }
  }
  // Three cuts meet at most 1 + 2 + 4 = 7 hulls a round, 630 in all. This bound keeps the test
  // from passing on the wider tolerance alone.
  EXPECT_GT(whole, 450);
  EXPECT_TRUE(log.Lines(rt::LogType::Error).empty());
}

// Volumes cannot show this: a triangle that covers a hole is made up for by one that faces the other way.
TEST_P(HullTest, NoTriangleOfACutFacesBackwardsAlsoOnSmallThingsAndThroughVertices) {
  std::mt19937 random(11);
  for (int round = 0; round < 240; ++round) {
    const auto mesh = round % 3 == 0 ? rt::MakeCube() : round % 3 == 1 ? rt::MakeSphere() : MakeRing();
    const float size = round % 2 ? 1 : 0.03f;
    std::vector<Vector3> vertices = mesh->GetVertices();
    for (Vector3& vertex : vertices) vertex *= size;
    mesh->SetVertices(vertices);
    // Planes of few steps run through vertices and along edges.
    const int steps = round % 4 < 2 ? 1 : 1000;
    // With one step the numbers are only -1, 0 and 1; with 1000 they are thousandths. The cast to
    // int comes before the subtraction, since the generator's unsigned numbers would wrap round
    // below zero.
    auto getNumber = [&] { return float(int(random() % (2 * steps + 1)) - steps) / float(steps); };
    IHull::Ptr hull = MakeHull(mesh);
    for (int cut = 0; cut < 3 && !hull->IsEmpty(); ++cut) {
      const Vector3 normal = Vector3{getNumber(), getNumber() * 3, getNumber()}.Normalized();
      if (normal == Vector3()) continue;
      const Vector3 point = normal * (steps > 1 ? getNumber() * 0.1f * size : 0);
      // Only the lower half is kept and cut again. The normal points out of it, so a proper
      // triangle of the cut faces along the normal.
      hull = Split(hull, point, normal)[1];
      if (hull->IsEmpty()) break;
      const auto lower = hull->GetMesh();
      vertices = lower->GetVertices();
      const std::vector<int> triangles = lower->GetTriangles();
      float backwards = 0;
      for (size_t i = 0; i < triangles.size(); i += 3) {
        const Vector3 a = vertices[triangles[i]], b = vertices[triangles[i + 1]], c = vertices[triangles[i + 2]];
        auto isOnPlane = [&](Vector3 vertex) { return std::abs(Dot(vertex - point, normal)) < 1e-6f * size; };
        if (isOnPlane(a) && isOnPlane(b) && isOnPlane(c))
          backwards += std::max(-Dot(Cross(b - a, c - a), normal), 0.0f) / 2;
      }
      // Area goes with the square of the size and volume with its cube, so both limits mean the
      // same for small and large meshes.
      EXPECT_LT(backwards / (size * size), 1e-4f) << round;
      EXPECT_NEAR((GetVolume(lower, Vector3{3, 2, 1} * size) - GetVolume(lower)) / std::pow(size, 3), 0, 1e-3f)
          << round;
    }
  }
}

TEST_P(HullTest, TheCutThroughARingHasItsHole) {
  const auto lower = Split(MakeHull(MakeRing()), {0, 0.01f, 0}, {})[1]->GetMesh();
  AddMesh(lower, {1, 0, 0, 1});
  const rt::Image close = Look("cut-ring", {0, 2, -0.01f});
  EXPECT_EQ(close.pixels[close.height / 2 * close.width + close.width / 2].r, 0);
  const std::vector<Vector3> vertices = lower->GetVertices();
  const std::vector<int> triangles = lower->GetTriangles();
  float up = 0, down = 0;
  for (size_t i = 0; i < triangles.size(); i += 3) {
    const Vector3 a = vertices[triangles[i]], b = vertices[triangles[i + 1]], c = vertices[triangles[i + 2]];
    // Only triangles of the cut have all three corners this high; those of the tube reach down
    // from it.
    if (std::min({a.y, b.y, c.y}) > 0.009f)
      (Cross(b - a, c - a).y > 0 ? up : down) += Cross(b - a, c - a).Magnitude() / 2;
  }
  // At height 0.01 the cut lies between two 20-sided polygons with corner radii of about 0.6968
  // and 0.3033. Such a polygon has an area of 10 * sin(18°) * r², which leaves 3.09 * (0.4855 -
  // 0.0920) = 1.216.
  EXPECT_NEAR(up, 1.216f, 0.01f);
  EXPECT_LT(down, 1e-5f);
}

TEST_P(HullTest, APlaneThatOnlyTouchesOrAnOpenMeshBreaksNothing) {
  // The cube's top is at 0.5. The plane touches it, cuts off a slab of 0.02 that is dropped, or
  // passes above, so the lower half keeps 1, 0.98 and 1.
  for (const float height : {0.5f, 0.48f, 2.0f}) {
    const auto halves = Split(MakeHull(rt::MakeCube()), {0, height, 0}, Vector3::Up());
    EXPECT_TRUE(halves[0]->IsEmpty() && !halves[0]->GetMesh());
    EXPECT_NEAR(GetVolume(halves[1]->GetMesh()), std::min(height, 0.5f) + 0.5f, 1e-5f);
  }
  for (const IHull::Ptr& half : Split(MakeHull(rt::MakeQuad()), {}, Vector3::Right()))
    EXPECT_FLOAT_EQ(half->LengthAlongAxis(Vector3::Right()), 0.5f);
}

class TriangulatorTest : public testing::Test {
 protected:
  // One that runs the other way is a hole.
  void AddSquare(float x, float y, float half, float way = 1) {
    const int32_t first = int32_t(_points.size());
    // A `way` of -1 mirrors the corners in x, which reverses their order but leaves the square in
    // its place.
    for (const rt::Vector2 corner : {rt::Vector2{-1, -1}, {1, -1}, {1, 1}, {-1, 1}})
      _points.push_back(turn * Vector3{x + corner.x * half * way, y + corner.y * half, 0});
    for (int32_t k = 0; k < 4; ++k) _edges.insert(_edges.end(), {first + k, first + (k + 1) % 4});
    _expected += way * 4 * half * half;
  }
  // The areas are added without a sign, so a triangle that covers a hole makes the sum too large
  // instead of cancelling out. `turn` must stay the same from AddSquare up to here, since the
  // points are turned as they are added and the normal only now.
  void ExpectFilled() {
    std::vector<int32_t> edges, triangles, unused;
    Triangulator(_points, _edges, turn * Vector3::Forward()).Fill(edges, triangles, unused);
    float area = 0;
    for (size_t i = 0; i < triangles.size(); i += 3) {
      const Vector3 a = _points[triangles[i]];
      area += Cross(_points[triangles[i + 1]] - a, _points[triangles[i + 2]] - a).Magnitude() / 2;
    }
    EXPECT_NEAR(area, _expected, 1e-3f);
    _points.clear();
    _edges.clear();
    _expected = 0;
  }
  rt::Quaternion turn = rt::Quaternion::Identity();

 private:
  std::vector<Vector3> _points;
  std::vector<int32_t> _edges;
  float _expected = 0;
};

// Their corners lie in rows, so that many bridges and closing edges run through other corners.
TEST_F(TriangulatorTest, ASieveKeepsItsHolesAndTheIslandsInThem) {
  for (int round = 0; round < 120; ++round) {
    SCOPED_TRACE(round);
    // Ten rounds share one turn and go through the sides 1 to 5, first without islands and then
    // with them.
    const int side = 1 + round % 5;
    turn = rt::Quaternion::Euler(float(round / 10 * 30), float(round / 10 * 7), 0);
    for (int i = 0; i < side * side; ++i) {
      AddSquare(float(i % side), float(i / side), 0.25f, -1);
      if (round / 5 % 2) AddSquare(float(i % side), float(i / side), 0.125f);
    }
    // With side 3 this square is 3.5 wide, and 12.25 - 9 * 0.25 leaves 10, or 10.5625 with the
    // islands.
    AddSquare(float(side - 1) / 2, float(side - 1) / 2, float(side) / 2 + 0.25f);
    ExpectFilled();
  }
}

// As where a handle reaches into the wall of a cup, or through it; in a doll that holds a doll; and in a barrel's hoop.
TEST_F(TriangulatorTest, OutlinesThatOverlapOrLieInEachOtherAreFilledEachByItself) {
  // The first square pokes over the outer edge at y = 2; the second spans x from -2.1 to -0.9 and
  // so crosses the whole wall between -2 and -1. Shared ground counts twice: the first gives 1 +
  // 16 = 17, or 13 when hollow.
  for (const auto& [x, y, half] : {Vector3(0, 2, 0.5f), {-1.5f, 0.5f, 0.6f}}) {
    for (const bool isHollow : {false, true}) {
      AddSquare(x, y, half);
      AddSquare(0, 0, 2);
      if (isHollow) AddSquare(0, 0, 1, -1);
      ExpectFilled();
    }
  }
  // In either order the outermost square is filled and the innermost is a hole, so the sum is 4 *
  // (36 - 25 + 16 - 9 + 4 - 1) = 84.
  for (const bool isOutermostFirst : {false, true}) {
    for (int k = 1; k < 7; ++k)
      AddSquare(0, 0, float(isOutermostFirst ? 7 - k : k), k % 2 == isOutermostFirst ? 1 : -1);
    ExpectFilled();
  }
  // These two frames share the ground between 3 and 4, and each must keep its own hole: 64 + 48 =
  // 112.
  for (const float half : {5.0f, 4.0f}) {
    AddSquare(0, 0, half);
    AddSquare(0, 0, half - 2, -1);
  }
  ExpectFilled();
}

TEST(ShatterToolsTest, AnEdgeIsInsideAndALineHasNoInside) {
  EXPECT_TRUE(ShatterTools::IsPointInsideTriangle({1, 0, 0}, {}, {2, 0, 0}, {0, 2, 0}));
  EXPECT_FALSE(ShatterTools::IsPointInsideTriangle({2, 1, 0}, {}, {2, 0, 0}, {0, 2, 0}));
  EXPECT_FALSE(ShatterTools::IsPointInsideTriangle({1, 0, 0}, {}, {2, 0, 0}, {3, 0, 0}));
}

using MapperTest = test::Scenery;

TEST_F(MapperTest, MappersFitTheTextureToTheCut) {
  const auto mapper = rt::New<rt::SceneObject>("mapper")->AddComponent<TargetUvMapper>();
  UvMapper::Tangents tangentsA, tangentsB;
  UvMapper::Uvs uvs, same;
  // With this normal u points to -x and v up, so the points have the places (1, 1) and (5, 3). The
  // second one, at the far corner, is returned.
  auto mapCorner = [&](UvMapper& with) {
    with.Map(std::vector<Vector3>{{-1, 1, 0}, {-5, 3, 0}}, Vector3::Forward(), tangentsA, tangentsB, uvs, same);
    return uvs[1];
  };
  EXPECT_EQ(mapCorner(*mapper), rt::Vector2(1, 1));
  // Half the cut is (2, 1). Now both halves are 2, so y gives 0.5 + 1 / 4.
  mapper->square = true;
  EXPECT_EQ(mapCorner(*mapper), rt::Vector2(1, 0.75f));
  mapper->GetTransform()->SetLocalScale({1, 2, 1});
  EXPECT_EQ(mapCorner(*mapper), rt::Vector2(1, 1)) << "the cut is square where it is seen";
  mapper->GetTransform()->SetLocalScale(Vector3::One());
  mapper->centerMeshOrigo = true;
  mapper->offset = {1, 0};
  // `square` is still set: the halves (2, 2) grow by the middle (3, 2) to (5, 4), which gives 0.5
  // + 5 / 10 and 0.5 + 3 / 8, and the offset adds 1 to x.
  EXPECT_EQ(mapCorner(*mapper), rt::Vector2(2, 0.875f));
  EXPECT_EQ(mapCorner(*mapper->GetSceneObject()->AddComponent<WorldUvMapper>()), rt::Vector2(4, 2));
  EXPECT_EQ(tangentsB[0], rt::Vector4(-1, 0, 0, -1));
}

}  // namespace
}  // namespace Kestrum::Nimbo::ShatterToolkit
