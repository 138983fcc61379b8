#pragma once
#include "engine/math/Vector.h"

// Turns the settings of colour grading into what a shader multiplies and adds.
namespace rt::ColorGrading {

// Returns the factors for the eye's three kinds of cones (L, M, S) that make a picture warmer with the temperature and
// more magenta with the tint. Both run from -100 to 100, and 0 changes nothing. Linear red, green and blue become
// cone signals by these rows:  (0.3904 0.5499 0.0089)  (0.0708 0.9632 0.0014)  (0.0231 0.1280 0.9362).
Vector3 GetWhiteBalance(float temperature, float tint);

// What a shader applies as  pow(color * gain + lift, gamma).
struct LiftGammaGain {
  Vector4 lift, gamma, gain;
};
// Each setting is a colour, of which only the departure from grey counts, and in w a shift of the brightness.
// (1, 1, 1, 0) changes nothing.
LiftGammaGain PrepareLiftGammaGain(Vector4 lift, Vector4 gamma, Vector4 gain);

}  // namespace rt::ColorGrading
