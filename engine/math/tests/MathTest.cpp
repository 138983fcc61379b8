/*
 * Pins down the conventions and edge cases of the math types: the order of Euler turns, degenerate
 * directions, depth range, rounding and the ends of random ranges. Rotations are compared by the
 * angle between them or by what they do to a vector, since different numbers can stand for the
 * same rotation. Vectors are compared with a tolerance unless the exact result is the point.
 */
#include <set>

#include "engine/core/Box.h"
#include "engine/math/Color.h"
#include "engine/math/Matrix.h"
#include "engine/math/Random.h"

namespace rt {

static void ExpectNear(Vector3 a, Vector3 b, float tolerance = 1e-4f) {
  EXPECT_NEAR(a.x, b.x, tolerance);
  EXPECT_NEAR(a.y, b.y, tolerance);
  EXPECT_NEAR(a.z, b.z, tolerance);
}

TEST(Quaternion, EulerTurnsAboutZThenXThenY) {
  // A quarter about z takes x to y; then one about x takes y to z; then one about y takes z to x.
  ExpectNear(Quaternion::Euler(90, 90, 90) * Vector3::Right(), Vector3::Right());
  ExpectNear(Quaternion::Euler(0, 90, 0) * Vector3::Forward(), Vector3::Right());
  ExpectNear(Quaternion::Euler(90, 0, 0) * Vector3::Forward(), {0, -1, 0});
}

TEST(Quaternion, EulerAnglesReadBackAsTheSameRotation) {
  // With x at 90 or 270, y and z turn about the same axis, so the angles read back may differ from
  // those put in. Only the resulting rotation has to match.
  for (Vector3 angles : {Vector3{0, 0, 0}, {10, 20, 30}, {350, 190, 270}, {90, 40, 0}, {270, 15, 0}, {45, 359, 180}}) {
    Quaternion q = Quaternion::Euler(angles);
    Vector3 read = q.GetEulerAngles();
    EXPECT_GE(std::min({read.x, read.y, read.z}), 0);
    EXPECT_LT(std::max({read.x, read.y, read.z}), 360);
    EXPECT_LT(Angle(Quaternion::Euler(read), q), 0.1f) << angles.x << " " << angles.y << " " << angles.z;
  }
  ExpectNear(Quaternion::Euler(-10, 0, 0).GetEulerAngles(), {350, 0, 0}, 1e-3f);
}

TEST(Quaternion, LookRotationAndFromTo) {
  // Besides a general direction, these are the degenerate ones: opposite to forward, along the up
  // axis, and opposite to the start of FromTo.
  for (Vector3 to : {Vector3{1, 2, 3}, {0, 0, -1}, {0, 1, 0}, {-1, 0, 0}}) {
    ExpectNear(Quaternion::LookRotation(to) * Vector3::Forward(), to.Normalized());
    ExpectNear(Quaternion::FromTo({1, 0, 0}, to) * Vector3::Right(), to.Normalized());
  }
  ExpectNear(Quaternion::LookRotation({1, 0, 0}) * Vector3::Up(), Vector3::Up());
}

TEST(Slerp, TurnsEvenly) {
  EXPECT_LT(Angle(Slerp(Quaternion::Euler(0, 10, 0), Quaternion::Euler(0, 110, 0), 0.4f), Quaternion::Euler(0, 50, 0)),
            0.1f);
  ExpectNear(Slerp(Vector3{1, 0, 0}, Vector3{0, 4, 0}, 1 / 3.f), {std::sqrt(3.f), 1, 0});
  // Slerp clamps t, so 2 ends at the target.
  ExpectNear(Slerp(Vector3{1, 0, 0}, Vector3{0, 4, 0}, 2), {0, 4, 0});
  // A zero vector has no direction to turn from, so the blend falls back to a straight line.
  ExpectNear(Slerp(Vector3(), Vector3{0, 4, 0}, 0.5f), {0, 2, 0});
  ExpectNear(Slerp(Vector3{0, 2, 0}, Vector3{0, 4, 0}, 0.5f), {0, 3, 0});
  // Opposite vectors leave the plane of the turn open. Up and Forward reach both choices of helper
  // axis, and 0.4 of 180 degrees is 72.
  for (Vector3 from : {Vector3::Up(), Vector3::Forward()}) {
    Vector3 turned = Slerp(from, -from, 0.4f);
    EXPECT_NEAR(Angle(from, turned), 72, 1e-3f);
    EXPECT_NEAR(turned.Magnitude(), 1, 1e-5f);
  }
}

TEST(Matrix, InverseAndPartsOfATransform) {
  Matrix4x4 m = Matrix4x4::TRS({1, 2, 3}, Quaternion::Euler(20, 100, 250), {2, 3, 0.5f});
  Vector3 p{4, -5, 6};
  ExpectNear(m.Inverse().MultiplyPoint(m.MultiplyPoint(p)), p);
  ExpectNear(m.GetLossyScale(), {2, 3, 0.5f});
  EXPECT_LT(Angle(m.GetRotation(), Quaternion::Euler(20, 100, 250)), 0.1f);
  EXPECT_EQ(Matrix4x4().Inverse(), Matrix4x4());
  Matrix4x4 projection = Matrix4x4::Perspective(60, 1.5f, 0.3f, 100);
  // The view looks along negative z; the near plane lands at -1 and the far plane at 1.
  EXPECT_NEAR(projection.MultiplyPoint({0, 0, -0.3f}).z, -1, 1e-4f);
  EXPECT_NEAR(projection.MultiplyPoint({0, 0, -100}).z, 1, 1e-4f);
}

TEST(Numbers, EdgesAreDefined) {
  EXPECT_EQ(ToInt(-2.9f), -2);
  EXPECT_EQ(ToInt(3e9f), INT32_MIN);
  EXPECT_EQ(ToInt(std::nanf("")), INT32_MIN);
  EXPECT_EQ(RoundToInt(2.5f), 2);
  EXPECT_EQ(Vector3({1e-6f, 0, 0}).Normalized(), Vector3());
  EXPECT_EQ(Vector3({1e-5f, 0, 0}).Normalized(), Vector3());
  EXPECT_EQ(Vector3({2e-5f, 0, 0}).Normalized(), Vector3::Right());
  // 1.1e-5 squared is 1.21e-10, just above the limit of 1e-10.
  EXPECT_FALSE(NearlyEqual(Vector3(), Vector3{1.1e-5f, 0, 0}));
  EXPECT_FALSE((Vector3{1, 0, 0}) == (Vector3{1 + 1e-6f, 0, 0}));
  EXPECT_TRUE(NearlyEqual(Vector3{1, 0, 0}, Vector3{1 + 1e-6f, 0, 0}));
}

TEST(Random, ReachesItsEndsAndNoMore) {
  std::set<int> up, down;
  for (int i = 0; i < 1000; ++i) {
    up.insert(Random::Range(-1, 3));
    // The first bound is included and the second is not, even when they run downwards: 3 can come
    // up here, -1 cannot.
    down.insert(Random::Range(3, -1));
    // The width of this range does not fit into an int.
    EXPECT_LT(Random::Range(INT32_MIN, INT32_MAX), INT32_MAX);
    float number = Random::Range(2.f, 2.5f), value = Random::GetValue();
    EXPECT_TRUE(number >= 2 && number <= 2.5f && value >= 0 && value <= 1);
    EXPECT_LE(Random::InsideUnitSphere().Magnitude(), 1);
    EXPECT_NEAR(Random::OnUnitSphere().Magnitude(), 1, 1e-6f);
  }
  EXPECT_EQ(up, (std::set<int>{-1, 0, 1, 2}));
  EXPECT_EQ(down, (std::set<int>{0, 1, 2, 3}));
  EXPECT_EQ(Random::Range(7, 7), 7);
  // Equal ends must give exactly that number, without a rounding error from blending them.
  for (int i = 0; i < 1000; ++i) ASSERT_EQ(Random::Range(0.1f, 0.1f), 0.1f);
}

TEST(Box, ShowsTheNumbersOfAVector) {
  EXPECT_EQ(Box(Vector3{1, -2.5f, 0}).ToString(), "(1, -2.5, 0)");
  EXPECT_EQ(Box(Color::White()).ToString(), "(1, 1, 1, 1)");
}

TEST(Color, TextForms) {
  EXPECT_EQ(Color::Parse("#fff"), Color::White());
  EXPECT_EQ(Color::Parse("#FF800040")->ToHtmlRGBA(), "FF800040");
  EXPECT_EQ(Color::Parse("Red"), (Color{1, 0, 0, 1}));
  EXPECT_EQ(Color::Parse("#ggg"), std::nullopt);
  EXPECT_EQ(Color::Parse("nocolour"), std::nullopt);
  // 0.5 * 255 is 127.5, which rounds up to 128; 2 and -1 are clamped to 255 and 0.
  EXPECT_EQ((Color{0.5f, 2, -1, 1}).To32(), (Color32{128, 255, 0, 255}));
}

}  // namespace rt
