#pragma once
#include <optional>
#include <vector>

#include "engine/math/Shapes.h"

namespace rt {

// The panels that the Screen is shown on. A phone has one and tells nothing about it; tests may say otherwise.
struct Displays {
  static Displays& Get();

  // The main panel's own pixels, where they are not those that the screen is drawn with.
  std::optional<Vector2Int> systemSize;
  // Where each panel lies, in pixels from the bottom left of the main one, which comes first.
  std::vector<Rect> areas;

  Vector2Int GetRenderingSize() const;
  Vector2Int GetSystemSize() const { return systemSize.value_or(GetRenderingSize()); }
  // Returns the position within the panel that it lies on, with that panel's index as z. All is zero where no panel is
  // known to lie there.
  Vector3 RelativeMouseAt(Vector2 position) const;
};

}  // namespace rt
