#pragma once
#include <span>
#include <string_view>

#include "engine/core/Box.h"

namespace rt {

// Calls the method of that name on an object, the first of several, or sets its property or field of that name. A
// method without parameters takes any arguments; numbers and texts are converted to what it asks for, and a text is
// read as content is where that is a record. An empty one is the number 0. False when there is neither; its errors pass
// through.
bool CallByName(Object& object, std::string_view name, std::span<const Box> arguments);

}  // namespace rt
