/*
 * Projects light from all around onto nine basis functions and evaluates such functions for a
 * direction. A cubemap goes through two parallel jobs, solid angles first and decoding after, and
 * then one job for each face sums the weighted texels. The basis constants are multiplied in
 * twice, once in that job and once when the faces are added, so Sample needs only the bare
 * polynomials.
 */
#include "rendering/corvane/rendering/lighting/SphericalHarmonics.h"

#include <numbers>

#include "engine/core/Log.h"
#include "rendering/corvane/core/Core.h"
#include "rendering/corvane/math/Algorithm.h"
#include "rendering/corvane/math/Geometry.h"

namespace Corvane {
namespace {

constexpr int kCount = 9, kFaces = 6;

// The order is that of m_Basics. Index 6 is z * z - 1/3 because BASIS2 already holds the factor 3
// of 3 * z * z - 1.
std::array<float, kCount> Polynomials(rt::Vector3 n) {
  return {1, n.y, n.z, n.x, n.x * n.y, n.y * n.z, n.z * n.z - 1.0f / 3, n.x * n.z, n.x * n.x - n.y * n.y};
}

// The associated Legendre polynomial.
double Legendre(int l, int a, double x) {
  double p = 1, previous = 0;
  // This gives the value at band a, from which the next loop climbs. The clamp keeps a cosine
  // rounded past 1 from giving a NaN. For l = 2, a = 0 and x = 0.5, p goes from 1 to 0.5 to (3 *
  // 0.5 * 0.5 - 1) / 2 = -0.125.
  for (int i = 1; i <= a; ++i) p *= -(2 * i - 1) * std::sqrt(std::max(1 - x * x, 0.0));
  for (int band = a + 1; band <= l; ++band)
    previous = std::exchange(p, ((2 * band - 1) * x * p - (band + a - 1) * previous) / (band - a));
  return p;
}

void CheckOrder(int l, int m) {
  if (l < 0 || m < -l || m > l) throw rt::ArgumentOutOfRangeException("m");
}

struct ComputeSolidAngleJob {
  float* solidAngles;
  int width;
  void Execute(int i) const {
    solidAngles[i] =
        Math::Algorithm::DifferentialSolidAngleCube(float(i % width) / width, float(i / width) / width, 1.0f / width);
  }
};

struct DecodeCubemapHDRJOb {
  rt::Color* decodedPixels;
  std::array<const uint8_t*, kFaces> rawPixels;
  const float* weights;
  rt::Vector4 decodeValues;
  int wwidth;  // the texels of one face
  void Execute(int i) const {
    // The texels of all faces are numbered in one row. With four to a face, 9 is texel 1 of face
    // 2, at byte 4.
    const uint8_t* raw = rawPixels[i / wwidth] + i % wwidth * 4;
    // A w of 0 leaves alpha out and a w of 1 takes it whole. The clamp keeps pow from a negative
    // base.
    const float alpha = raw[3] / 255.0f,
                range = std::pow(std::max((alpha - 1) * decodeValues.w + 1, 0.0f), decodeValues.y);
    const float factor = decodeValues.x * range * weights[i % wwidth] / 255;
    decodedPixels[i] = {raw[0] * factor, raw[1] * factor, raw[2] * factor, alpha};
  }
};

// Each face adds to its own set, so the jobs run side by side without sharing a sum.
struct SHCoefsJob {
  const rt::Color* decodedPixels;
  std::array<rt::Vector3, kCount>* coefs;  // one set for each face
  int width;
  void Execute(int face) const {
    for (int i = 0; i < width * width; ++i) {
      const rt::Color color = decodedPixels[face * width * width + i];
      const auto polynomials =
          Polynomials(CubemapExtension::ToDirection(face, (i % width + 0.5f) / width, (i / width + 0.5f) / width));
      for (int k = 0; k < kCount; ++k)
        coefs[face][k] += rt::Vector3{color.r, color.g, color.b} * (SphericalHarmonics::m_Basics[k] * polynomials[k]);
    }
  }
};

}  // namespace

float SphericalHarmonics::CoefficientL1(int m, rt::Vector3 normal) { return Coefficient(1, m, normal); }
float SphericalHarmonics::CoefficientL2(int m, rt::Vector3 normal) { return Coefficient(2, m, normal); }

float SphericalHarmonics::Coefficient(int l, int m, rt::Vector3 normal) {
  if (l > 2) return Coefficient(l, m, normal.y, std::atan2(normal.z, normal.x));
  // Without this check, k could leave the nine constants.
  CheckOrder(l, m);
  const int k = l * (l + 1) + m;
  return m_Basics[k] * Polynomials(normal)[k];
}

float SphericalHarmonics::Coefficient(int l, int m, float cosTheta, float phi) {
  CheckOrder(l, m);
  const int a = std::abs(m);
  // The factorials are divided as they grow: on their own they leave an int from 13 on.
  double squaredNorm = (2 * l + 1) / ((m == 0 ? 4 : 2) * std::numbers::pi);
  // Divides by (l + a)! / (l - a)!. For l = 3 and a = 2 that is 2 * 3 * 4 * 5 = 120.
  for (int i = l - a + 1; i <= l + a; ++i) squaredNorm /= i;
  return float(std::sqrt(squaredNorm) * Legendre(l, a, cosTheta) * (m < 0 ? std::sin(a * phi) : std::cos(a * phi)));
}

rt::Vector3 SphericalHarmonics::Sample(std::span<const rt::Vector3> coefs, rt::Vector3 normal) {
  rt::CheckRange(0, kCount, coefs.size());
  const auto polynomials = Polynomials(normal);
  rt::Vector3 sum;
  for (int k = 0; k < kCount; ++k) sum += coefs[k] * polynomials[k];
  return sum;
}

rt::Vector3 CubemapExtension::ToDirection(int face, float u, float v) {
  return Math::Geometry::DirectionFromCubemapTexel(Math::CubemapFace(face), u, v);
}

void CubemapExtension::SHCoefs(const rt::Cubemap& cubemap, std::span<rt::Vector3> coefs, rt::Vector4 decode) {
  if (cubemap.GetFormat() != rt::TextureFormat::RGBA8)
    return rt::LogError("SHCoefs only supports format R8G8B8A8_UNorm.");
  const int width = cubemap.GetWidth(), perFace = width * width;
  std::vector<float> solidAngles(perFace);
  std::vector<rt::Color> decoded(kFaces * perFace);
  DecodeCubemapHDRJOb decoding{decoded.data(), {}, solidAngles.data(), decode, perFace};
  for (int face = 0; face < kFaces; ++face) decoding.rawPixels[face] = cubemap.GetRawData(face).data();
  const rt::JobHandle angles = Core::ScheduleParallel(ComputeSolidAngleJob{solidAngles.data(), width}, perFace);
  // Decoding reads the solid angles as weights, hence the dependency. The jobs hold pointers into
  // local vectors, so they must complete before this function returns.
  Core::ScheduleParallel(decoding, kFaces * perFace, angles).Complete();
  SHCoefs(decoded, width, coefs);
}

void CubemapExtension::SHCoefs(std::span<const rt::Color> decoded, int width, std::span<rt::Vector3> coefs) {
  rt::CheckRange(0, kCount, coefs.size());
  // Dividing the size instead of multiplying the texel count by six keeps the test from
  // overflowing.
  if (width < 0 || size_t(width) * width > decoded.size() / kFaces) throw rt::ArgumentOutOfRangeException("width");
  std::array<rt::Vector3, kCount> sums[kFaces]{};
  rt::ScheduleParallel(SHCoefsJob{decoded.data(), sums, width}, kFaces, 1).Complete();
  // For a constant light of 1 the weights add up to 4 pi, so the first coefficient is 4 pi *
  // BASIS0 * BASIS0 = 1, which Sample returns unchanged.
  for (int k = 0; k < kCount; ++k) {
    coefs[k] = {};
    for (const auto& face : sums) coefs[k] += face[k] * SphericalHarmonics::m_Basics[k];
  }
}

}  // namespace Corvane
