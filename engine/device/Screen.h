#pragma once
#include <optional>

#include "engine/core/Enum.h"
#include "engine/math/Shapes.h"

namespace rt {

enum class ScreenOrientation { Portrait = 1, PortraitUpsideDown = 2, LandscapeLeft = 3, LandscapeRight = 4 };
RT_ENUM(ScreenOrientation, Portrait, PortraitUpsideDown, LandscapeLeft, LandscapeRight)

// The display. The host keeps it up to date, tests set it; sizes may change at any time.
struct Screen {
  static Screen& Get();
  static constexpr int kNeverSleep = -1;
  static constexpr int kSystemSleep = -2;

  int width = 1280;
  int height = 720;
  bool isFullScreen = true;
  float dpi = 320;
  ScreenOrientation orientation = ScreenOrientation::LandscapeLeft;
  int refreshNumerator = 60;  // frames a second, as a fraction
  int refreshDenominator = 1;
  int sleepTimeout = kSystemSleep;  // seconds
  // Without one of its own the whole screen is safe.
  std::optional<Rect> safeArea;

  // In pixels from the bottom left.
  Rect GetSafeArea() const { return safeArea.value_or(Rect{0, 0, float(width), float(height)}); }
  float GetRefreshRate() const { return refreshDenominator ? float(refreshNumerator) / refreshDenominator : 0; }
  // Sizes below one pixel are refused.
  void SetResolution(int newWidth, int newHeight, bool fullScreen = true);
};

}  // namespace rt
