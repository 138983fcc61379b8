#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "engine/math/Vector.h"

namespace rt {

struct Color32 {
  RT_RECORD(Color32)
  uint8_t r = 0, g = 0, b = 0, a = 0;
  bool operator==(const Color32&) const = default;
};

// A colour in floats; the default one is transparent black.
struct Color {
  RT_RECORD(Color)
  float r = 0, g = 0, b = 0, a = 0;
  bool operator==(const Color&) const = default;

  static Color White() { return {1, 1, 1, 1}; }
  static Color Black() { return {0, 0, 0, 1}; }
  Color operator*(Color o) const { return {r * o.r, g * o.g, b * o.b, a * o.a}; }
  Color operator*(float f) const { return {r * f, g * f, b * f, a * f}; }
  Color operator+(Color o) const { return {r + o.r, g + o.g, b + o.b, a + o.a}; }
  Color operator-(Color o) const { return {r - o.r, g - o.g, b - o.b, a - o.a}; }

  // Clamped, times 255, halves to the even value.
  Color32 To32() const;
  static Color From32(Color32 color);
  // "RRGGBB" and "RRGGBBAA", upper case.
  std::string ToHtmlRGB() const;
  std::string ToHtmlRGBA() const;
  // "#RGB", "#RGBA", "#RRGGBB", "#RRGGBBAA" or one of the common names ("red", "orange").
  static std::optional<Color> Parse(std::string_view text);
};

float GammaToLinear(float value);
float LinearToGamma(float value);

}  // namespace rt
