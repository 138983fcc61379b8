#include "engine/device/Displays.h"

#include "engine/core/StateReset.h"
#include "engine/device/Screen.h"

namespace rt {

static const StateReset reset(Until::ProcessEnds, [] { Displays::Get() = {}; });

Displays& Displays::Get() {
  static Displays displays;
  return displays;
}

Vector2Int Displays::GetRenderingSize() const { return {Screen::Get().width, Screen::Get().height}; }

Vector3 Displays::RelativeMouseAt(Vector2 position) const {
  for (size_t i = 0; i < areas.size(); ++i) {
    if (areas[i].Contains(position)) return {position.x - areas[i].x, position.y - areas[i].y, float(i)};
  }
  return {};
}

}  // namespace rt
