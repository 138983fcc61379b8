/*
 * Holds the cosines, sines and tangents of the multiples of 15 degrees from 0 to 90 as
 * compile-time floats.
 */
#pragma once
#include <limits>

// The numbers in the names are degrees.
namespace Corvane::Math::MathConstants::Trigonometric {

constexpr float Cos0 = 1, Cos15 = 0.9659258f, Cos30 = 0.8660254f, Cos45 = 0.70710677f, Cos60 = 0.5f,
                Cos75 = 0.25881904f, Cos90 = 0;
// A sine is the cosine of the angle that completes 90 degrees, so no number is written twice.
constexpr float Sin0 = Cos90, Sin15 = Cos75, Sin30 = Cos60, Sin45 = Cos45, Sin60 = Cos30, Sin75 = Cos15, Sin90 = Cos0;
constexpr float Tan0 = 0, Tan15 = 0.26794919f, Tan30 = 0.57735026f, Tan45 = 1, Tan60 = 1.7320508f, Tan75 = 3.7320507f,
                Tan90 = std::numeric_limits<float>::infinity();

}  // namespace Corvane::Math::MathConstants::Trigonometric
