#pragma once
#include "engine/fonts/TextLayout.h"
#include "engine/ui/UIGeometry.h"

namespace rt {

enum class TextAnchor {
  UpperLeft,
  UpperCenter,
  UpperRight,
  MiddleLeft,
  MiddleCenter,
  MiddleRight,
  LowerLeft,
  LowerCenter,
  LowerRight
};
RT_ENUM(TextAnchor, UpperLeft, UpperCenter, UpperRight, MiddleLeft, MiddleCenter, MiddleRight, LowerLeft, LowerCenter,
        LowerRight)

// Where and how the letters of a layout are drawn.
struct TextPlacement {
  Rect rect;
  TextAnchor alignment = TextAnchor::UpperLeft;
  Color color = Color::White();
  float pixelsPerUnit = 1;
  bool asField = false;      // see GlyphAtlas; the material must fit
  bool isTruncated = false;  // lines that have no room in the rectangle are left out
  int visibleUnits = INT32_MAX;
};
void AddText(UIGeometry& geometry, const TextLayout& layout, const TextPlacement& placement);

}  // namespace rt
