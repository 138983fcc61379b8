#include "play/hair-strands/HairSalonCalculate.h"
#include "tests/support/Scenery.h"

namespace Kestrum::NonHotfix::HairSalon {
namespace {

using rt::Color;
using rt::Vector2;
using rt::Vector3;
using StrandTest = test::Scenery;
using Points = std::array<Vector2, 4>;

TEST_F(StrandTest, LengthsAreKeptStretchByStretch) {
  HairSalonCalculate strand;
  strand.controlPoints = {{{0, 0}, {0, 0.5f}, {0, 1}, {0, 1.5f}}};
  strand.EnsureMinimumLength(4);
  EXPECT_EQ(strand.controlPoints, (Points{{{0, 0}, {0, 1}, {0, 1.5f}, {0, 2}}}));
  strand.ResetControlPoints(2, 3);
  strand.LimitLength(4);
  EXPECT_TRUE(
      std::ranges::equal(strand.controlPoints, Points{{{0, 0}, {0, 1}, {0, 2}, {0, 3}}}, rt::NearlyEqual<Vector2>));
}

TEST_F(StrandTest, AStrandBecomesAColouredRibbonOnTheHead) {
  HairSalonCalculate strand;
  strand.InitData(10);
  strand.flipped = true;
  strand.ResetControlPoints(1, 1);
  std::vector<Vector3> vertices(12);
  std::vector<Vector2> uvs(12);
  EXPECT_THROW(strand.UpdatePositions(vertices, uvs, 1, 10, 3, 0, false, false, 0.1f), rt::IndexOutOfRangeException);
  strand.UpdatePositions(vertices, uvs, 1, 10, 2, 293, false, false, 0.1f);
  EXPECT_LT(Distance(vertices[6], {-0.1f, 0.2f, 0.02f}) + Distance(vertices[9], {0.1f, 0.4f, 0.03f}), 1e-4f);
  EXPECT_NEAR(vertices[2].y, -0.1f, 1e-3f);
  EXPECT_LT(Distance(uvs[10], {0.15625f, 0.9153f}) + Distance(uvs[3], {0.1875f, 0.75f}), 1e-4f);

  const auto gradient = rt::New<rt::Gradient>();
  const Color root{1, 0, 0, 1};
  strand.InitColors(false, root, *gradient);
  std::vector<Color> colors(12);
  strand.controlPoints[1] = {0.866f, 0.5f};
  strand.UpdateColors(colors, false, *gradient, root, 2, 10, 2, false);
  EXPECT_NEAR(colors[2].r, 0.65f * 0.3f, 1e-4f);
  EXPECT_NEAR(colors[11].g, 0.3f, 1e-4f);

  strand.UpdateColors(colors, false, *gradient, root, 0, 10, 2, false);
  const auto head = rt::New<rt::SceneObject>("head")->AddComponent<rt::SkinnedMeshRenderer>();
  head->mesh = rt::New<rt::Mesh>();
  head->SetSharedMaterial(MakeMaterial(Color::White(), "Particles/Default"));
  HeadCalculate::UpdateMeshValues(head, colors, vertices, uvs);
  std::vector<int> triangles;
  for (int i = 2; i < 10; i += 2) triangles.insert(triangles.end(), {i, i + 2, i + 1, i + 1, i + 2, i + 3});
  head->mesh->SetTriangles(triangles);
  EXPECT_GT(GetShare(Look("strand"), &rt::Color32::g), 0.001f);

  strand.UpdatePositions(vertices, uvs, 1, 8, 0, 0, true, false, 0.1f);
  EXPECT_TRUE(vertices[1].z == 0 && uvs[6] == Vector2(0, 0.0234375f) && uvs[7].x == 0.03125f);
}

}  // namespace
}  // namespace Kestrum::NonHotfix::HairSalon
