#pragma once
#include "engine/render/Camera.h"

namespace rt {

// Returns the pixels that a camera draws of its target. Where the rectangles of two cameras meet, none is left out.
inline RectInt GetPixelArea(const Camera& camera) {
  const Vector2 min = camera.GetPixelRect().Min(), max = camera.GetPixelRect().Max();
  const int x = RoundToInt(min.x), y = RoundToInt(min.y);
  return {x, y, RoundToInt(max.x) - x, RoundToInt(max.y) - y};
}

}  // namespace rt
