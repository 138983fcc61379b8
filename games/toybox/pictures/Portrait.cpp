#include "games/toybox/pictures/Portrait.h"

#include <numbers>
#include <sstream>

#include "engine/files/File.h"
#include "engine/math/Color.h"

namespace {

// Returns the numbers after a key of the line.
rt::Color Read(const std::string& line, const std::string& key, rt::Color numbers = {0, 0, 0, 0}) {
  const size_t found = line.find(key + ": ");
  if (found == std::string::npos) return numbers;
  std::istringstream(line.substr(line.find_first_not_of(": (", found + key.size()))) >> numbers.r >> numbers.g >>
      numbers.b;
  return numbers;
}

struct Oval {
  rt::Vector2 middle, radii;
  float radians, front;
  rt::Color color;
  bool isRing;

  float operator()(rt::Vector2 point) const {
    const rt::Vector2 p = point - middle;
    const float x = p.x * std::cos(radians) + p.y * std::sin(radians),
                y = p.y * std::cos(radians) - p.x * std::sin(radians);
    const float outside = (std::hypot(x / radii.x, y / radii.y) - 1) * std::min(radii.x, radii.y);
    // All our rings are smiles.
    return isRing ? std::max(std::abs(outside) - 1.5f, y + radii.y * 0.4f) : outside;
  }
};

}  // namespace

void DrawFigure(Canvas& canvas, const std::string& path, rt::Vector2 origin, float pixelsPerUnit, Style style) {
  std::vector<Oval> ovals;
  size_t mirrored = 0;
  for (const std::string& line : rt::File::ReadAllLines(path)) {
    mirrored += size_t(Read(line, "mirrored").r);
    if (line.find("- {") == std::string::npos) continue;
    const rt::Color at = Read(line, "at"), size = Read(line, "size", rt::Color::White());
    ovals.push_back({origin + rt::Vector2{at.r, at.g} * pixelsPerUnit,
                     rt::Vector2{size.r, size.g} * (pixelsPerUnit / 2),
                     Read(line, "turn").b * std::numbers::pi_v<float> / 180, at.b - size.b / 2,
                     Read(line, "color", rt::Color::White()), line.find("Ring") != std::string::npos});
  }
  const size_t count = ovals.size();
  for (size_t i = count - mirrored; i < count; ++i) {
    Oval other = ovals[i];
    other.middle.x = 2 * origin.x - other.middle.x;
    other.radians = -other.radians;
    ovals.push_back(other);
  }
  // The first part is the body: what lies on it or sticks out of it is seen, unless it is at the back.
  const float body = ovals.at(0).front;
  std::ranges::sort(ovals.begin() + 1, ovals.end(), std::greater(), &Oval::front);
  const auto firstSeen =
      std::ranges::find_if(ovals.begin() + 1, ovals.end(), [&](const Oval& oval) { return oval.front < body / 2; });
  std::rotate(ovals.begin(), ovals.begin() + 1, firstSeen);
  for (const Oval& oval : ovals) {
    if (style != Style::Painted) canvas.Fill([&](rt::Vector2 p) { return oval(p) - 1.5f; }, {0.25f, 0.18f, 0.25f, 1});
    if (style == Style::Painted || !oval.isRing)
      canvas.Fill(oval, style == Style::Blank ? rt::Color::White() : oval.color);
  }
}
