#pragma once
#include <span>

#include "engine/math/Vector.h"

// Numeric routines for lights, sample patterns and effects. None has state.
namespace Corvane::Math::Algorithm {

float Gaussian(float x, float sigma);
// Mirrors the index's digits at the point. A radix below 2 is an ArgumentOutOfRangeException.
float GetHalton(int index, int radix);
rt::Vector2 GetHammersley(uint32_t i, uint32_t n);
// Reverses the low bits; 0 stands for all 32.
uint32_t BitReverse(uint32_t reversedN, int bits);

// Returns a point of the upper half of the unit sphere.
rt::Vector3 SphereSample(float u, float v);
// Returns u, v and the face of a cube map that the direction hits. Ties go to x before y before z.
rt::Vector3 CubeCoordinate(rt::Vector3 direction);

// Returns the solid angle of the rectangle from the middle of a cube's face, at distance 1, to (x, y).
float SolidAnglePlanar(float x, float y);
// These return the solid angle of a texel of width delta at (u, v) of a face: exactly, and roughly.
float DifferentialSolidAnglePlanar(float u, float v, float delta);
float DifferentialSolidAngleCube(float u, float v, float delta);
float DifferentialSolidAngleSpherical(float theta1, float theta2, float phi1, float phi2);
// Returns the solid angle of the cone around one unit vector that reaches the other.
float DifferentialSolidAngleSpherical(rt::Vector3 d0, rt::Vector3 d1);

// Returns the scale and offset with which light fades from the inner to the outer cone; the angles are whole ones.
rt::Vector2 ConeAngleAttenuationParams(float inner_angle_rad, float outer_angle_rad, float delta);
float ConeAngleAttenuation(float cos_angle, rt::Vector2 params0);

// Curves from 0 at t = 0 to 1 at t = 1. They do not clamp t.
namespace Ease {
using Curve = float(float t);
Curve Linear;
Curve QuadraticIn, QuadraticOut, QuadraticInOut;
Curve CubicIn, CubicOut, CubicInOut;
Curve ElasticIn, ElasticOut, ElasticInOut;
Curve BounceIn, BounceOut, BounceInOut;
Curve SineIn, SineOut, SineInOut;
Curve Exponentialn, ExponentialOut, ExponentialInOut;
Curve CircularIn, CircularOut, CircularInOut;
Curve BackIn, BackOut, BackInOut;
}  // namespace Ease

// What works on arrays runs as jobs and returns when they are done.
namespace Signals {

// Transforms complex numbers (real, imaginary), a power of two of them. Forward uses e^(+2 pi i k n / N), the inverse
// the other sign, and neither divides by N.
void FFT(std::span<const rt::Vector2> inputSignals, std::span<rt::Vector2> outputSignals, bool inverse);

// A window's value at one of `count` places.
using WindowValue = float(int index, int count);
WindowValue Triangle, Hamming, Hanning, Blackman, BlackmanHarris;
// Multiplies each element by the window's value at its place.
using Window = void(std::span<float> signals);
Window Triangle, Hamming, Hanning, Blackman, BlackmanHarris;

}  // namespace Signals

namespace Progression {
// Adds the n + 1 terms from a1 to a1 + n * delta.
float ComputeArithmeticSum(int n, float a1, float delta);
// Returns how many leading terms fit into the sum.
int ComputeArithmeticIndex(float sn, float a1, float delta);
}  // namespace Progression

namespace Noise {
float InterleavedGradientNoise(rt::Vector2 seed, int index);
}

namespace Samples {
// Writes (offset, weight) of a bell whose weights add up to 1. For an even count it writes nothing and returns false.
bool Gaussian(rt::Vector2* samples, int sample_count, float sigma);
}  // namespace Samples

}  // namespace Corvane::Math::Algorithm
