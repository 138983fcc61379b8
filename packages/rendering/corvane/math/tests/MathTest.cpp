/*
 * Checks the math library against results reached by another way: brute-force sampling, the
 * engine's own geometry, direct sums and values worked out by hand. Random shapes come from a
 * generator with a fixed seed that lives in the fixture, and googletest makes a new fixture for
 * each test, so a test sees the same numbers however many others run before it. The shapes go
 * through both ways, and the answers must agree, within a tolerance where rounding differs. Arrays
 * that a library type allocates are released by calling its Dispose at the end of its use.
 */
#include <complex>
#include <random>

#include "engine/core/Exception.h"
#include "engine/render/Culling.h"
#include "engine/scene/SceneObject.h"
#include "rendering/corvane/math/Algorithm.h"
#include "rendering/corvane/math/Curves.h"
#include "rendering/corvane/math/Frames.h"
#include "rendering/corvane/math/Geometry.h"
#include "rendering/corvane/math/Hashes.h"
#include "rendering/corvane/math/Interpolation.h"
#include "rendering/corvane/math/LightShapes.h"
#include "rendering/corvane/math/QuadTreeUtils.h"
#include "rendering/corvane/math/Tetrahedron.h"
#include "rendering/corvane/math/Triangle.h"

namespace Corvane::Math {
namespace {

using rt::Vector2, rt::Vector3;
// The expected value is built with the type of a, so its components can be listed bare. An array
// element such as bell[0] has a reference type under decltype, which cannot be built from a list;
// callers wrap it as Vector2(bell[0]).
#define EXPECT_CLOSE(a, ...) EXPECT_LT(((a) - (decltype(a){__VA_ARGS__})).Magnitude(), 1e-3f)

struct Maths : testing::Test {
  float Number() { return std::uniform_real_distribution<float>(-1, 1)(random); }
  Vector3 Point() { return {Number(), Number(), Number()}; }
  // Max(size, -size) takes the absolute value of each component, so no box is inside out.
  Box3D Box(float spread) {
    Vector3 center = Point() * spread, size = Point();
    return Box3D(rt::Bounds{center, Max(size, -size)});
  }
  std::mt19937 random{1};
};

// The test is conservative on both sides: a box outside the frustum but not wholly beyond any
// single plane still counts as overlapping.
TEST_F(Maths, AFrustumCullsTheBoxesWhoseCornersAllLieBeyondOneClipPlane) {
  for (bool flat : {false, true}) {
    Volume volume = Frustum(1, 8, 2, 60, 2, flat).GetVolume();
    auto projection = flat ? rt::Matrix4x4::Ortho(-4, 4, -2, 2, 1, 8) : rt::Matrix4x4::Perspective(60, 2, 1, 8);
    for (int i = 0; i < 1000; ++i) {
      Box3D box = Box(10);
      Vector3 corners[8];
      box.GetCorners(corners);
      // One bit for each clip plane. A corner beyond the left and top planes gives 1 | 8 = 9; if
      // the next is beyond the top only, 9 & 8 leaves 8. A bit that survives all eight corners
      // names a plane that separates the box.
      int beyond = 63;
      for (Vector3 p : corners) {
        // The projection looks down negative z while the volume extends along positive z, hence
        // the flipped sign.
        auto [x, y, z, w] = projection * rt::Vector4{p.x, p.y, -p.z, 1};
        beyond &= (x < -w) | (x > w) << 1 | (y < -w) << 2 | (y > w) << 3 | (z < -w) << 4 | (z > w) << 5;
      }
      ASSERT_EQ(volume.IsOverlap(box), beyond == 0);
    }
  }
}

TEST_F(Maths, BoxesAgreeWithTheEnginesAndMergeAsInALoop) {
  const rt::Vector4 corners[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0},
                                 {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}};
  rt::Plane cube[6];
  Geometry::SetupPlane(corners, cube);
  std::vector<Box3D> boxes;
  Box3D all;
  for (int i = 0; i < 200; ++i) {
    Box3D box = boxes.emplace_back(Box(1 + i / 50.f)), merged;
    // The first box replaces the default one, which must not take part in the union. Comparing
    // after each step covers array merges of all lengths from 1 to 200.
    all = i ? Box3D::Merge(all, box) : box;
    Box3D::Merge(boxes.data(), i + 1, &merged);
    ASSERT_EQ(merged, all);
    EXPECT_EQ(box.IsOverlapVolume(cube, 6), rt::Bounds(box).Intersects(Box3D({}, Vector3::One())));
    rt::Ray ray = rt::Ray::Towards(Point(), Point());
    float distance, expected;
    EXPECT_EQ(box.RayTest(ray, distance), rt::Raycast(box, ray, expected));
    // Going into the local space of the union and back must return the same box.
    EXPECT_CLOSE(all.GetWorldBox(all.GetLocalBox(box)).maximum, box.maximum);
  }
  // From the centre all four edges are equally near; the tie goes to the left one.
  EXPECT_CLOSE((Box2D{{}, {1, 1}}.GetClosestInSurface({})), -1, 0);
}

TEST_F(Maths, ARayIsInsideAConeJustBetweenItsHits) {
  CappedCone cone({0, 0, -1}, 0.3f, {0, 0, 1}, 1);
  for (int i = 0; i < 500; ++i) {
    rt::Ray ray = rt::Ray::Towards(Point() * 1.5f, Point());
    // On a miss the two hits must leave no sample between them, or the comparison below fails.
    float hits[2];
    cone.RayTest(ray.origin, ray.direction, Vector3::Up(), hits);
    for (float s = 0.05f; s < 4; s += 0.1f) {
      Vector3 p = ray.GetPoint(s);
      // Samples this close to a hit can fall on either side through rounding.
      if (std::abs(s - hits[0]) < 1e-3f || std::abs(s - hits[1]) < 1e-3f) continue;
      // The radius grows from 0.3 at z = -1 to 1 at z = 1, which is 0.65 + 0.35z.
      ASSERT_EQ(s > hits[0] && s < hits[1], std::abs(p.z) < 1 && p.XY().Magnitude() < 0.65f + 0.35f * p.z);
    }
  }
  std::vector<Vector3> v(204);
  std::vector<int> indices(1200);
  cone.CreateMesh(v, indices, 100, false);
  // The origin lies inside the convex cone, so the tetrahedra from it to the surface triangles
  // fill the cone without overlap. The exact volume is pi * h / 3 * (0.09 + 0.3 + 1) with h = 2; a
  // hundred flat sides lose only about 0.002 of it.
  float volume = 0;
  for (int i = 0; i < 1200; i += 3)
    volume += Tetrahedron{{}, v[indices[i]], v[indices[i + 1]], v[indices[i + 2]]}.GetVolume();
  EXPECT_NEAR(volume, rt::kPi * 2 / 3 * 1.39f, 0.01f);
  // One segment more no longer fits the arrays sized for 100.
  EXPECT_THROW(cone.CreateMesh(v, indices, 101, false), rt::ArgumentException);
  // The direction has length 2 but counts as a unit vector: at 90 degrees the centre of the base
  // is as far from the tip as from the rim, so the sphere sits at the range of 1.
  EXPECT_CLOSE(Spot({}, {0, 0, 2}, 1, rt::kPi / 2).GetSphere().XYZ(), 0, 0, 1);
}

TEST_F(Maths, ShapesAreTakenFromCamerasAndLights) {
  auto object = rt::New<rt::SceneObject>("lamp");
  object->GetTransform()->SetPositionAndRotation({1, 0, 0}, rt::Quaternion::Euler(0, 90, 0));
  auto light = object->AddComponent<rt::Light>();
  light->range = 2;
  light->spotAngle = 90;
  // The light is not a spot yet, so the cone stays the default one.
  EXPECT_EQ(CappedCone(*light, 1), CappedCone());
  light->type = rt::LightType::Spot;
  // The cone ends at x = 1 + 2 = 3 with a radius of 2. The box adds that radius along the axis
  // too, which gives 5.
  EXPECT_CLOSE(CappedCone(*light, 1).GetBox().maximum, 5, 2, 2);
  EXPECT_CLOSE(Spot(*light).GetSphere().XYZ(), 3, 0, 0);

  auto camera = object->AddComponent<rt::Camera>();
  camera->SetAspect(1);
  camera->SetFieldOfView(90);
  EXPECT_NEAR(Frustum(*camera).width, 2 * camera->GetNearClipPlane(), 1e-5f);
  // The camera sits at x = 1 and looks along x, so the near face of the box is 2 away, where the
  // view reaches 2 to each side. Sides at -1 and 1 map to 0.25 and 0.75; the bottom at 0 maps to
  // 0.5, and the top at 9 is clamped to 1.
  rt::Rect seen = Box3D({3, 0, -1}, {4, 9, 1}).GetViewport(*camera);
  EXPECT_CLOSE(seen.Min(), 0.25f, 0.5f);
  EXPECT_CLOSE(seen.Max(), 0.75f, 1);
}

TEST_F(Maths, TrianglesAndTetrahedraAgreeWithOtherWaysToTheAnswer) {
  for (int i = 0; i < 200; ++i) {
    Triangle t{Point(), Point(), Point()};
    rt::Ray ray = rt::Ray::Towards(Point(), Point());
    // The start value of 9 exceeds any distance here, as the points lie in a cube with a diagonal
    // of 3.46.
    float enter, nearest = 9;
    auto [along, u, v] = Geometry::RayCast(ray.origin, ray.direction, t.A, t.B, t.C);
    EXPECT_EQ(t.Raycast(ray, enter), along > 0 && u >= 0 && v >= 0 && u + v <= 1);
    for (int a = 0; a <= 40; ++a) {
      for (int b = 0; a + b <= 40; ++b)
        nearest = std::min(nearest, Distance(ray.origin, t.ToParent(Vector2{a / 40.f, b / 40.f})));
    }
    // A grid point can be no nearer than the true closest point, but up to 0.05 farther: edges of
    // at most 3.46 / 40 = 0.087 keep any point within 0.087 / sqrt(3) of a grid point. The shifted
    // centre makes the tolerance one-sided.
    EXPECT_NEAR(t.GetDistance(ray.origin), nearest - 0.025f, 0.0251f);

    Tetrahedron solid{t.A, t.B, t.C, Point()};
    // Nearly flat solids have badly conditioned barycentric coordinates and huge circumspheres.
    if (std::abs(solid.GetQuality()) < 0.1f) continue;
    EXPECT_CLOSE(solid.GetPoint(solid.GetBarycentric(ray.origin)), ray.origin);
    Sphere around = solid.GetCircumSphere();
    for (int k = 0; k < 4; ++k) EXPECT_NEAR(Distance(solid[k], around.center), around.radius, 1e-3f);
    // One call is only a correction step, so it takes several to settle. They move the corners, so
    // this comes after the checks on the original shape.
    for (int step = 0; step < 20; ++step) solid.ToVolume(0.1f);
    EXPECT_NEAR(solid.GetVolume(), 0.1f, 1e-4f);
  }
}

TEST_F(Maths, ConstraintsStepAndLeaveFlatShapesAlone) {
  Segment segment{{}, {4, 0, 0}};
  // The excess of 2 is shared equally, so each end moves inwards by 1.
  segment.ToLength(2, 1, 1);
  EXPECT_CLOSE(segment.A, 1, 0, 0);
  Triangle2D t{{0, 0}, {1, 0}, {0, 1}}, line{{0, 0}, {1, 0}, {2, 0}};
  EXPECT_CLOSE(t.GetClosestPoint({3, 3}), 0.5f, 0.5f);
  EXPECT_CLOSE(t.GetCircumcircle(), 0.5f, 0.5f, 0.7071f);
  // A single step along the area gradient: the area 0.5 is 0.5 short, and the squared gradients
  // sum to 1, so each corner moves by half its gradient. For A that is 0.5 * (-0.5, -0.5).
  t.ToArea(1, 1, 1, 1, 0, 1);
  EXPECT_CLOSE(t.A, -0.25f, -0.25f);
  EXPECT_CLOSE(t.B, 1.25f, 0);
  // Three points in a line have no area to scale and must stay where they are.
  line.ToArea(1, 1, 1, 1, 0, 1);
  EXPECT_CLOSE(line.B, 1, 0);
  // The circle around (1, 1) with radius 3 reaches 2 beyond the line, which is pushed straight
  // down by that much.
  EXPECT_CLOSE(Segment2D::Collide(std::vector{line.A, line.C}, std::vector{Vector3{1, 1, 3}}), 0, -2);
}

TEST_F(Maths, SmallTypesAndHashesGiveTheirKnownValues) {
  EXPECT_CLOSE(Coordinates::Constructor({0, 1, 0}).x, -1, 0, 0);
  EXPECT_CLOSE(Ellipse::Constructor({2, 1}, 90).GetPoint(0.25f), 0, 2);
  EXPECT_CLOSE(Sprial(1).Next(), 0.6754903f, -0.7373689f);
  // The shift count wraps at 32, so 33 shifts by 1, and the sign is kept.
  EXPECT_EQ(Vector4Int(-8) >> 33, Vector4Int(-4));
  EXPECT_EQ(HashUtils::City(0), 0x48CED841u);
  EXPECT_EQ(HashUtils::City(1), 0xAB286018u);
  EXPECT_EQ(uint32_t(SXXHash::Seed(0).Eat(1)), 0x8287B9F0u);
  // Floats are truncated towards zero before hashing, so -1.9 goes in as -1, and a lane must equal
  // the scalar hash of the same input.
  Vector4UInt lanes = SXXHash4::Seed({0, -5, 0, 0}).Eat({1.9f, -1.9f, 0, 0});
  EXPECT_EQ(lanes.Y, uint32_t(SXXHash::Seed(-5).Eat(-1)));
  // 3 is 11 in binary, mirrored behind the point: 1/2 + 1/4.
  EXPECT_EQ(Algorithm::GetHalton(3, 2), 0.75f);
  EXPECT_EQ(IndexHelper::Remapping(25, {4, 3, 2}), (rt::Vector3Int{1, 0, 1}));
  for (int i = 0; i < 50; ++i) {
    Vector3 direction = Point().Normalized(), at = Algorithm::CubeCoordinate(direction);
    EXPECT_EQ(Geometry::CubemapFaceFromDirection(direction), CubemapFace(at.z));
    EXPECT_CLOSE(Geometry::DirectionFromCubemapTexel(CubemapFace(at.z), at.x, at.y), direction);
  }
}

TEST_F(Maths, TheQuadtreeHandsOutEveryCellOnce) {
  for (int run = 0; run < 20; ++run) {
    std::vector<int> tree(90), cells(64);
    for (int i = 0; i < 100; ++i) {
      // Levels 1 to 3 have cells 4, 2 and 1 wide on the 8 by 8 grid. The 85 nodes are 1 + 4 + 16 +
      // 64 and start at offset 5. Thirty mixed requests come first, then 70 for single cells, more
      // than enough to fill what is left.
      int level = i < 30 ? 1 + random() % 3 : 3, side = 8 >> level, index = QuadTreeUtils::Pop(tree, 5, 85, level);
      if (index < 0) continue;
      if (i == 0) EXPECT_EQ(QuadTreeUtils::GetMergeLevelCount(tree, 5, 85), level);
      auto [x, y] = QuadTreeUtils::ComputeOffset(level, index);
      // At level 2, offset (1, 3) covers the cells 50, 51, 58 and 59.
      for (int k = 0; k < side * side; ++k) ++cells[(y * side + k / side) * 8 + x * side + k % side];
    }
    EXPECT_EQ(cells, std::vector<int>(64, 1));
  }
  std::vector<int> tree(5), buffer(4);
  QuadTreeUtils::Pop(tree, 0, 5, 1);
  // One of four nodes is taken, so a batch of four is refused as a whole. Had it taken any, the
  // batch of three after it would fail.
  EXPECT_FALSE(QuadTreeUtils::Pop(tree, 0, 5, 1, buffer, 4));
  EXPECT_TRUE(QuadTreeUtils::Pop(tree, 0, 5, 1, buffer, 3));
  EXPECT_EQ(tree, (std::vector{2, 1, 1, 1, 1}));
}

TEST_F(Maths, TheTransformIsTheDirectSum) {
  for (int count : {2, 8, 64}) {
    for (double sign : {1, -1}) {
      std::vector<Vector2> in(count), out(count);
      for (Vector2& value : in) value = Point().XY();
      Algorithm::Signals::FFT(in, out, sign < 0);
      for (int k = 0; k < count; ++k) {
        std::complex<double> sum;
        // Neither direction divides by the count, so the sum is compared unscaled.
        for (int n = 0; n < count; ++n)
          sum += std::complex<double>(in[n].x, in[n].y) * std::polar(1.0, sign * 2 * rt::kPi * k * n / count);
        EXPECT_CLOSE(Vector2(out[k]), float(sum.real()), float(sum.imag()));
      }
    }
  }
  std::vector<Vector2> six(6);
  EXPECT_THROW(Algorithm::Signals::FFT(six, six, false), rt::InvalidOperationException);
  std::vector<float> window(5, 2);
  Algorithm::Signals::Blackman(window);
  // The window value at the first quarter is 0.42 - 0 - 0.08 = 0.34, and it multiplies the 2
  // already there.
  EXPECT_NEAR(window[1], 0.68f, 1e-5f);
  EXPECT_NEAR(Algorithm::Ease::CubicInOut(0.75f), 0.9375f, 1e-5f);
  EXPECT_NEAR(Algorithm::Ease::BackOut(0.5f), 1.0876975f, 1e-5f);
  EXPECT_NEAR(Algorithm::Ease::BounceInOut(0.75f), 0.8828125f, 1e-5f);
}

TEST_F(Maths, EasesRunFromZeroToOneThroughTheirKnownValues) {
  namespace Ease = Algorithm::Ease;
  struct Family {
    Ease::Curve *in, *out, *inOut;
    // The second is half the first for all families but Back, whose in-out curve overshoots
    // further.
    float atHalf, inOutAtQuarter;
  };
  for (auto [in, out, inOut, atHalf, inOutAtQuarter] :
       {Family{Ease::QuadraticIn, Ease::QuadraticOut, Ease::QuadraticInOut, 0.25f, 0.125f},
        {Ease::CubicIn, Ease::CubicOut, Ease::CubicInOut, 0.125f, 0.0625f},
        {Ease::ElasticIn, Ease::ElasticOut, Ease::ElasticInOut, -0.0015625f, -0.00078125f},
        {Ease::BounceIn, Ease::BounceOut, Ease::BounceInOut, 0.234375f, 0.1171875f},
        {Ease::SineIn, Ease::SineOut, Ease::SineInOut, 0.2928932f, 0.1464466f},
        {Ease::Exponentialn, Ease::ExponentialOut, Ease::ExponentialInOut, 0.03125f, 0.015625f},
        {Ease::CircularIn, Ease::CircularOut, Ease::CircularInOut, 0.1339746f, 0.0669873f},
        {Ease::BackIn, Ease::BackOut, Ease::BackInOut, -0.0876975f, -0.0996818f}}) {
    SCOPED_TRACE(atHalf);
    for (float end : {0, 1}) EXPECT_CLOSE(Vector3({in(end), out(end), inOut(end)}), end, end, end);
    // The out curve is the in curve turned about the centre, so both checks share one value.
    for (float value : {in(0.5f), 1 - out(0.5f)}) EXPECT_NEAR(value, atHalf, 1e-5f);
    for (float value : {inOut(0.25f), 1 - inOut(0.75f)}) EXPECT_NEAR(value, inOutAtQuarter, 1e-5f);
  }
}

TEST_F(Maths, SumsComeOutAsTheyShould) {
  float exact = 0, rough = 0;
  for (int i = 0; i < 256; ++i) {
    // The 256 texels tile one cube face, and six faces make the full sphere. The approximate
    // formula needs the wider tolerance.
    exact += Algorithm::DifferentialSolidAnglePlanar(i % 16 / 16.f, i / 16 / 16.f, 1 / 16.f);
    rough += Algorithm::DifferentialSolidAngleCube(i % 16 / 16.f, i / 16 / 16.f, 1 / 16.f);
  }
  EXPECT_NEAR(6 * exact, 4 * rt::kPi, 1e-3f);
  EXPECT_NEAR(6 * rough, 4 * rt::kPi, 0.05f);
  // The index 3 counts from zero and is included, so four terms add up to 26. A total of 27
  // therefore falls into the next term, index 4.
  EXPECT_EQ(Algorithm::Progression::ComputeArithmeticSum(3, 2, 3), 2 + 5 + 8 + 11);
  EXPECT_EQ(Algorithm::Progression::ComputeArithmeticIndex(27, 2, 3), 4);
  Vector2 bell[3];
  ASSERT_TRUE(Algorithm::Samples::Gaussian(bell, 3, 1));
  // The weights are normalised: exp(-0.5) / (1 + 2 * exp(-0.5)).
  EXPECT_CLOSE(Vector2(bell[0]), -1, 0.274069f);
  const Vector2 grid[] = {{0, 0}, {1, 0}, {0, 1}, {1, 1}};
  // A quarter of two columns is half way from the first to the second; the 7 is clamped to the
  // last row.
  EXPECT_CLOSE(Sampler::SampleLinear(grid, 2, 2, 0.25f, 7), 0.5f, 1);
  EXPECT_NO_THROW(Sampler::SampleLinear(grid, 2, 2, NAN, -1));
  EXPECT_THROW(Algorithm::GetHalton(1, 1), rt::ArgumentOutOfRangeException);
}

TEST_F(Maths, CurvesAreWalkedByLengthAndKeepTheirTangentsUnscaled) {
  auto path = InterpolatingArray3D::Constructor(std::vector<Vector3>{{0, 0, 0}, {1, 0, 0}, {2, 0, 0}}, 3);
  Vector3 position, tangent;
  path.Evaluate(0.75f, position, tangent);
  EXPECT_NEAR(path.GetLength(), 2, 1e-5f);
  EXPECT_CLOSE(position, 1.5f, 0, 0);
  path.Dispose();
  // Keys hold time, value and the two tangents. Over an interval of 2, tangents scaled by its
  // length would give 0.5 in the middle; unscaled they give (1 + 1) / 8.
  auto curve = HermiteSingle::Constructor({{{0, 0, 0, 1}, {2, 0, -1, 0}}});
  EXPECT_NEAR(curve.Evaluate(1), 0.25f, 1e-5f);
  // An infinite tangent makes a step, which holds the left value.
  curve.Reset({{{0, 1, 0, INFINITY}, {1, 2, INFINITY, 0}}});
  EXPECT_EQ(curve.Evaluate(0.5f), 1);
  curve.Reset({{{0, 3}}});
  EXPECT_EQ(curve.Evaluate(9), 3);
  curve.Dispose();
  auto gradient = rt::New<rt::Gradient>();
  gradient->colorKeys = {{{1, 0, 0, 0}, 0}, {{0, 0, 1, 0}, 1}};
  auto colors = ColorGradient::Constructor(*gradient);
  // Alpha is 255 although the color keys carry 0, so it does not come from them.
  EXPECT_EQ(colors.Evaluate(0.25f).To32(), (rt::Color32{191, 0, 64, 255}));
  colors.Dispose();
  Vector2 rule[5];
  Calculus::GaussianLegendre(rule, 5, 3);
  EXPECT_CLOSE(Vector2(rule[1]), Calculus::GaussianLegendre5_P1, Calculus::GaussianLegendre5_W1);
}

}  // namespace
}  // namespace Corvane::Math
