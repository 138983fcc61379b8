#pragma once
#include <cmath>

#include "engine/ui/RectTransform.h"

// What fits elements to the part of the screen that no notch covers. Areas count from the lower left corner.
namespace rt {

// Returns the screen, without margins at its left and right where it is upright or more than twice as wide as high. The
// margin is in pixels of a screen of the design's size.
inline Rect CutSides(Vector2 screen, Vector2 design, float margin) {
  const float aspect = screen.x / screen.y;
  const float inset = (aspect < 1 ? screen.x / design.x : aspect > 2 ? screen.y / design.y : 0) * margin;
  return {inset, 0, screen.x - 2 * inset, screen.y};
}

// Returns whether the areas differ by at most 0.1 in each of x, y, width and height.
inline bool IsNear(Rect a, Rect b) {
  const auto near = [](float one, float other) { return std::abs(one - other) <= 0.1f; };
  return near(a.x, b.x) && near(a.y, b.y) && near(a.width, b.width) && near(a.height, b.height);
}

// Puts the element's pivot there in its parent. Place and size are cut to whole units.
inline void PlaceInWholeUnits(RectTransform& element, Vector2 pivot, Vector2 size) {
  element.SetAnchors({}, {});
  element.SetAnchoredPosition({std::trunc(pivot.x), std::trunc(pivot.y)});
  element.SetSizeDelta({std::trunc(size.x), std::trunc(size.y)});
}

}  // namespace rt
