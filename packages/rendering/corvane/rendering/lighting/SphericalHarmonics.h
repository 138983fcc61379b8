#pragma once
#include <span>

#include "engine/graphics/Cubemap.h"
#include "engine/math/Color.h"
#include "engine/math/Vector.h"

// Light from all around as nine coefficients of red, green and blue, numbered l * (l + 1) + m. Each is already
// multiplied by its basis constant. Normals are unit vectors.
namespace Corvane::SphericalHarmonics {

inline constexpr float BASIS0 = 0.282094806432724f;
inline constexpr float BASIS1 = 0.48860251903533936f, BASIS1N1 = -BASIS1, BASIS1P1 = -BASIS1;
inline constexpr float BASIS2N2 = 1.0925484895706177f, BASIS2N1 = -BASIS2N2, BASIS2 = 0.946174681186676f,
                       BASIS2P1 = -BASIS2N2, BASIS2P2 = 0.5462742447853088f;
inline constexpr float m_Basics[] = {BASIS0,   BASIS1N1, BASIS1,   BASIS1P1, BASIS2N2,
                                     BASIS2N1, BASIS2,   BASIS2P1, BASIS2P2};

// These return the basis function of band l. An m outside -l to l is an ArgumentOutOfRangeException. The pole of the
// first three bands is z, that of the higher ones y.
inline float CoefficientL0() { return BASIS0; }
float CoefficientL1(int m, rt::Vector3 normal);
float CoefficientL2(int m, rt::Vector3 normal);
float Coefficient(int l, int m, rt::Vector3 normal);
float Coefficient(int l, int m, float cosTheta, float phi);

// Returns the light from that direction. Fewer than nine coefficients are an IndexOutOfRangeException.
rt::Vector3 Sample(std::span<const rt::Vector3> coefs, rt::Vector3 normal);

}  // namespace Corvane::SphericalHarmonics

namespace Corvane::CubemapExtension {

// Returns the unit direction through a place of a face, u and v running from 0 to 1.
rt::Vector3 ToDirection(int face, float u, float v);
// Writes the nine coefficients of the cubemap. Of `decode`, x is a factor, w the weight of alpha and y the exponent of
// that. Any format but RGBA8 is logged as an error, and nothing is written.
void SHCoefs(const rt::Cubemap& cubemap, std::span<rt::Vector3> coefs, rt::Vector4 decode);
// The same from the six faces' linear texels, each multiplied by its solid angle.
void SHCoefs(std::span<const rt::Color> decoded, int width, std::span<rt::Vector3> coefs);

}  // namespace Corvane::CubemapExtension
