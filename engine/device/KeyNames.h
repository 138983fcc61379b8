#pragma once
#include <string_view>

#include "engine/device/KeyCode.h"

namespace rt {

// Returns the key that authors mean: by the character that it types ("a", "1", ","), or by its name in any letter case
// and with any spaces ("space", "left shift", "up", "F1"). An unknown name throws ArgumentException.
KeyCode KeyFromName(std::string_view name);

}  // namespace rt
