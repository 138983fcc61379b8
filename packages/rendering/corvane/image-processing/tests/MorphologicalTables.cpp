#include "rendering/corvane/image-processing/tests/MorphologicalTables.h"

#include <algorithm>

namespace Corvane::Rendering::MorphologicalTables {
namespace {

constexpr int kBlock = 33;

// Returns how far the true outline lies inside the own row at an end of the edge, in pixels. An end that is crossed in
// both rows is taken for a step that leads on from the other end.
float HeightAt(int crossing, int otherEnd) {
  constexpr float kHeights[] = {0, -0.5f, 0.5f, 0};
  return crossing == 3 ? -kHeights[otherEnd] : kHeights[crossing];
}

// The outline runs from each end's height to the edge's middle. A pixel's shares are the areas that it cuts off.
rt::Color Shares(int start, int end, int before, int after) {
  const float half = (before + after + 1) / 2.0f;
  rt::Color shares = rt::Color::Black();
  for (auto [height, distance] : {std::pair{HeightAt(start, end), before}, {HeightAt(end, start), after}}) {
    const float from = std::min<float>(distance, half), to = std::min<float>(distance + 1, half);
    const float area = height * (to - from) * (1 - (from + to) / 2 / half);
    (area > 0 ? shares.r : shares.g) += std::abs(area);
  }
  return shares;
}

// Four edges in one read, which lies a quarter pixel towards the far pixel and an eighth towards the other row.
struct Edges {
  explicit Edges(int bits) : nearOwn(bits & 1), farOwn(bits & 2), nearOther(bits & 4), farOther(bits & 8) {}
  int GetRead() const { return 21 * nearOwn + 7 * farOwn + 3 * nearOther + farOther; }
  bool nearOwn, farOwn, nearOther, farOther;
};

// A pixel holds the crossing edge on its backward side: walking forwards meets it before the pixel, else after it.
rt::Color Walk(Edges line, Edges crossing, bool forwards) {
  const bool nearCrossed = crossing.nearOwn || crossing.nearOther, farCrossed = crossing.farOwn || crossing.farOther;
  const bool takesNear = line.nearOwn && !(forwards && nearCrossed);
  const bool takesFar = takesNear && line.farOwn && !(forwards ? farCrossed : nearCrossed);
  return {(takesNear + takesFar) / 2.0f, takesFar && !farCrossed ? 1.0f : 0.0f, 0, 1};
}

rt::Image Blank(int width, int height) {
  return {width, height, std::vector(width * height, rt::Color32{0, 0, 0, 255})};
}

}  // namespace

rt::Image MakeArea() {
  rt::Image image = Blank(4 * kBlock, 4 * kBlock);
  for (int y = 0; y < image.height; ++y) {
    for (int x = 0; x < image.width; ++x)
      image.pixels[y * image.width + x] = Shares(x / kBlock, y / kBlock, x % kBlock, y % kBlock).To32();
  }
  return image;
}

rt::Image MakeSearch() {
  rt::Image image = Blank(2 * kBlock, kBlock);
  for (int bits = 0; bits < 256; ++bits) {
    const Edges line(bits & 15), crossing(bits >> 4);
    for (bool forwards : {false, true})
      image.pixels[line.GetRead() * image.width + forwards * kBlock + crossing.GetRead()] =
          Walk(line, crossing, forwards).To32();
  }
  return image;
}

}  // namespace Corvane::Rendering::MorphologicalTables
