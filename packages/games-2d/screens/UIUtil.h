#pragma once
#include "engine/device/Screen.h"
#include "engine/render/Camera.h"

namespace Kestrum::Modules::Science {

// How far the screen reaches beyond the design of 1068 x 600 pixels, in units of 100 pixels.
struct UIUtil {
  // These two return the size of the main camera's view.
  static float GetScreenHeight() {
    const auto camera = rt::Camera::GetMain();
    return camera ? 2 * camera->GetOrthographicSize() : 6;
  }
  static float getScreenWidth() { return GetScreenHeight() * GetAspect(); }
  // Returns what a wider screen has more on each side, or 0.
  static float GetXOffset() { return std::max(GetRelativeAspect() - 1, 0.0f) * 5.34f; }
  // Returns what a higher screen has more above and below, or 0.
  static float GetYOffset() { return std::max(1 / GetRelativeAspect() - 1, 0.0f) * 3; }
  // Returns the screen's width over its height, as a share of the design's.
  static float GetRelativeAspect() { return GetAspect() * (600.0f / 1068); }

 private:
  static float GetAspect() { return float(rt::Screen::Get().width) / float(rt::Screen::Get().height); }
};

}  // namespace Kestrum::Modules::Science
