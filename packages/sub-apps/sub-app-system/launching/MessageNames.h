#pragma once
#include "engine/core/Enum.h"

namespace Kestrum::Nimbo::SubAppSys {

// What a sub-app and the app say to each other on the sub-app's channel.
enum class MessageNames : int32_t { Back = 0, Quit = 1, PredefinedJump = 2, ModuleFinished = 3, GameStart = 4 };
RT_ENUM(MessageNames, Back, Quit, PredefinedJump, ModuleFinished, GameStart)

}  // namespace Kestrum::Nimbo::SubAppSys
