#pragma once
#include "engine/graphics/GraphicsDevice.h"

namespace rt {

// While it lives, the screen has several samples a pixel, as where the host finds a graphics card.
struct SmoothScreen {
  SmoothScreen() { GraphicsDevice::Get().SetScreenSamples(4); }
  ~SmoothScreen() { GraphicsDevice::Get().SetScreenSamples(1); }
  SmoothScreen(const SmoothScreen&) = delete;
};

}  // namespace rt
