/*
 * Keeps one changeable set of capabilities for the process and derives from it how light maps are
 * decoded.
 */
#include "engine/graphics/GraphicsCapabilities.h"

#include "engine/core/StateReset.h"

namespace rt {

static GraphicsCapabilities capabilities;
static const StateReset reset(Until::ProcessEnds, [] { capabilities = {}; });

GraphicsCapabilities& GraphicsCapabilities::Get() { return capabilities; }

Vector2 GraphicsCapabilities::GetLightmapDecodeValues() const {
  const bool linear = colorSpace == ColorSpace::Linear;
  // 4.59 is about 2 ^ 2.2, and 34.49324 below about 5 ^ 2.2. An exponent of 0 leaves alpha out.
  if (lightmapEncoding == LightmapEncoding::DoubleLDR) return {linear ? 4.59f : 2, 0};
  if (lightmapEncoding == LightmapEncoding::RGBM) return linear ? Vector2{34.49324f, 2.2f} : Vector2{5, 1};
  return {1, 0};
}

}  // namespace rt
