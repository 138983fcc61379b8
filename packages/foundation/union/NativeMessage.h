#pragma once
#include <string>

#include "engine/core/Delegate.h"

namespace Kestrum::Zaziv {

// A message from the host app.
struct NativeMessage {
  RT_RECORD(NativeMessage)
  static constexpr const char* None = "__None__";
  static constexpr const char* CommonAction = "CommonAction";
  static constexpr const char* AiCallback = "AiCallback";
  static constexpr const char* CommonCallback = "CommonCallback";
  static constexpr const char* CommonCallback_ScreenUpdate = "ScreenUpdate";
  static constexpr const char* CommonCallback_GamePauseExit = "game_pause_exit";

  std::string actionType;
  std::string action;
  std::string params;         // mostly a JSON text itself
  bool IsActionNull = false;  // the host sent a name alone

  std::string ToString() const { return "actionType: " + actionType + ", action: " + action + ", params: " + params; }
};
using NativeMessageHandler = rt::Action<const NativeMessage&>;

}  // namespace Kestrum::Zaziv
