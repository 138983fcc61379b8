#pragma once
#include "tools/kestrum-films/Script.h"

namespace films {

// Writes the film as H.264 with AAC, in the container that the path's ending names.
void Shoot(const Script& script, const std::string& path);

}  // namespace films
