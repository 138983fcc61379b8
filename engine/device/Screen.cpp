#include "engine/device/Screen.h"

#include "engine/core/Exception.h"
#include "engine/core/StateReset.h"

namespace rt {

Screen& Screen::Get() {
  static Screen screen;
  return screen;
}

void Screen::SetResolution(int newWidth, int newHeight, bool fullScreen) {
  if (newWidth < 1) throw ArgumentOutOfRangeException("width");
  if (newHeight < 1) throw ArgumentOutOfRangeException("height");
  width = newWidth;
  height = newHeight;
  isFullScreen = fullScreen;
}

static const StateReset reset(Until::ProcessEnds, [] { Screen::Get() = {}; });
static const StateReset gameReset([] {
  Screen::Get().orientation = Screen().orientation;
  Screen::Get().sleepTimeout = Screen().sleepTimeout;
});

}  // namespace rt
