#pragma once
#include <string>

#include "engine/tasks/CancelToken.h"

namespace Toybox {

// Plays once, beside whatever else is heard. A pitch above 1 is higher.
void PlaySound(const std::string& key, float pitch = 1);
// Fades in when it has loaded, and goes round until its scene ends.
void PlayMusic(const std::string& key, const rt::CancelToken& token);

}  // namespace Toybox
