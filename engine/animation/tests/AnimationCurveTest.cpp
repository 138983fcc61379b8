#include <cmath>

#include "engine/animation/AnimationCurve.h"

namespace rt {

TEST(AnimationCurve, Values) {
  AnimationCurve ramp, steps, bump;
  ramp.AddKey(Keyframe{0, 0, 0, 1});
  ramp.AddKey(Keyframe{1, 1, 1, 0});
  steps.AddKey(Keyframe{0, 2, 0, INFINITY});
  steps.AddKey(Keyframe{1, 5});
  for (float x : {1.f, 0.f, 0.5f}) bump.AddKey(Keyframe{x, x == 0.5f ? 1.f : 0.f});
  struct {
    const char* name;
    AnimationCurve curve;
    float time, value;
  } cases[] = {
      {"no keys", {}, 3, 0},
      {"ease in and out", AnimationCurve::EaseInOut(0, 0, 1, 1), 0.25f, 3 * 0.0625f - 2 * 0.015625f},
      {"before the keys", AnimationCurve::EaseInOut(1, 4, 2, 8), -5, 4},
      {"after the keys", AnimationCurve::EaseInOut(1, 4, 2, 8), 9, 8},
      {"at the last key", AnimationCurve::EaseInOut(1, 4, 2, 8), 2, 8},
      {"linear", AnimationCurve::Linear(2, 10, 4, 30), 2.5f, 15},
      {"constant", AnimationCurve::Constant(0, 1, 7), 0.3f, 7},
      {"given slopes", ramp, 0.3f, 0.3f},
      {"held by an infinite slope", steps, 0.99f, 2},
      {"smooth keys as content has them", {{{0, 0, 0, 0, true}, {2, 4, 0, 0, true}}}, 0.5f, 1},
      {"keys added out of order", bump, 0.5f, 1},
      {"on the way back", bump, 0.75f, 0.5f},
  };
  for (auto& c : cases) EXPECT_NEAR(c.curve.Evaluate(c.time), c.value, 1e-5f) << c.name;
}

TEST(AnimationCurve, SmoothKeysFollowTheirNeighboursAndGivenSlopesStay) {
  AnimationCurve curve;
  EXPECT_EQ(curve.AddKey(Keyframe{0, 0, 0, 3}), 0);
  EXPECT_EQ(curve.AddKey(2, 2), 1);
  EXPECT_EQ(curve.keys[1].inTangent, 1);
  EXPECT_EQ(curve.AddKey(3, 0), 2);
  EXPECT_EQ(curve.keys[1].inTangent, -0.5f) << "the mean of 1 and -2";
  EXPECT_EQ(curve.keys[2].outTangent, -2);
  EXPECT_EQ(curve.keys[0].outTangent, 3);
  EXPECT_EQ(curve.AddKey(2, 9), -1) << "one key a time";
  EXPECT_EQ(curve.AddKey(NAN, 9), -1);
  EXPECT_EQ(curve.keys.size(), 3u);
}

}  // namespace rt
