#pragma once

namespace rt {

struct Winding {
  // While it is set, the device swaps the front and back of triangles, as a view through a mirror needs. It counts when
  // commands are executed, not when they are recorded.
  static inline bool isInverted = false;
};

}  // namespace rt
