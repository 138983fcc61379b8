/*
 * Checks half floats, gradients and random values against results worked out by hand.
 */
#include <gtest/gtest.h>

#include "engine/math/Gradient.h"
#include "engine/math/Half.h"
#include "engine/math/RandomValues.h"

namespace rt {

TEST(Half, EveryNumberComesBackAndTiesGoToTheEvenOne) {
  for (uint16_t half = 0; half <= 0x7C00; ++half) ASSERT_EQ(FloatToHalf(HalfToFloat(half)), half);
  EXPECT_EQ(HalfToFloat(0xC100), -2.5f);
  // Halves lie 2 apart from 2048 on, so 2049 and 2051 are ties; the even significand wins, once
  // downwards and once upwards.
  EXPECT_EQ(HalfToFloat(FloatToHalf(2049)), 2048);
  EXPECT_EQ(HalfToFloat(FloatToHalf(2051)), 2052);
}

TEST(Gradient, BlendsColourAndAlphaApart) {
  auto gradient = New<Gradient>();
  gradient->colorKeys = {{HsvToRgb(0, 1, 1), 0}, {HsvToRgb(0.5f, 1, 1), 1}};
  gradient->alphaKeys = {{0.5f, 0.5f}, {1, 1}};
  // A quarter of the way from red to cyan, while alpha holds its first key's value until 0.5.
  EXPECT_EQ(gradient->Evaluate(0.25f), (Color{0.75f, 0.25f, 0.25f, 0.5f}));
}

TEST(RandomValues, RotationsFavourNoDirection) {
  Vector3 sum;
  for (int i = 0; i < 4000; ++i) sum += RandomRotation() * Vector3::Up();
  EXPECT_LT(sum.Magnitude() / 4000, 0.08f);
  EXPECT_EQ(RandomColorHSV(0, 0, 1, 1, 0.5f, 0.5f, 1, 1), (Color{0.5f, 0, 0, 1}));
}

}  // namespace rt
