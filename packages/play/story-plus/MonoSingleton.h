#pragma once
#include "play/story/MonoSingleton.h"

namespace Kestrum::Nimbo::StoryPlus {

// The managers of both players are found and made by the same rules.
using Story::MonoSingleton;

}  // namespace Kestrum::Nimbo::StoryPlus
