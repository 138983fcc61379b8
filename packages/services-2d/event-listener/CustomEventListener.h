#pragma once
#include <optional>
#include <string>

#include "engine/core/Delegate.h"
#include "engine/core/Enum.h"

namespace Kestrum::Modules::EventListener {

struct EventCategory {
  static constexpr const char* CommonAction = "CommonAction";
  static constexpr const char* CommonCallback = "CommonCallback";
};
struct EventType {
  static constexpr const char* GameSoundSetting = "GameSoundSetting";
  static constexpr const char* PlayBgMusic = "PlayBgMusic";
};
enum class CustomEventMsg : int32_t { DebugInfo, KSServerDataRequest, KSServerDataRequestCallback };
RT_ENUM(CustomEventMsg, DebugInfo, KSServerDataRequest, KSServerDataRequestCallback)

// The process's bus of named events, each of which carries one text. Handlers are filed by group and event: "Local"
// ones belong to the running game, "Global" ones outlive it. Objects of the class share the one bus. Main thread only.
//
//   CustomEventListener::AddEventListener("GO_HOME", {this, &Menu::OnGoHome}, false);
class CustomEventListener : public rt::Object {
  RT_OBJECT(CustomEventListener)
  using EventData = std::optional<std::string>;
  using Handler = rt::Action<const EventData&>;
  struct EventGroups {
    static constexpr const char* Global = "Global";
    static constexpr const char* Local = "Local";
    static constexpr const char* CommonAction = "CommonAction";
  };

  // A handler that is added twice is called twice.
  static void AddEventListener(const std::string& eventName, Handler eventHandler, bool isGlobal);
  static void AddEventListener(const std::string& groupName, const std::string& eventName, Handler eventHandler);
  // These remove every occurrence of the handler, or all handlers of the event when it is null.
  static void RemoveEventListener(const std::string& eventName, const Handler& eventHandler, bool isGlobal);
  static void RemoveEventListener(const std::string& eventGroup, const std::string& eventName,
                                  const Handler& eventHandler);
  // Tells whether any group has a handler of the event.
  static bool HasEventListener(const std::string& eventName);
  static bool HasEventListener(const std::string& groupName, const std::string& eventName);

  // Dispatches to "Local", then to "Global".
  static void DispatchEvent(std::string eventName, EventData eventData);
  // Calls the handlers that are there now. One that throws stops the rest, and its error reaches the caller.
  static void DispatchEvent(const std::string& eventGroup, const std::string& eventType, EventData eventData);

  // Empties all groups, or only those that are not protected. "Global" and "CommonAction" are protected at first.
  static void ClearAllEventHandlers(bool isClearAll);
  static void Clear(bool isClearAll) { ClearAllEventHandlers(isClearAll); }
  // These protect a group and end its protection.
  void AddGlobal(const std::string& groupName);
  void RemoveGlobal(const std::string& groupName);
  void ClearGroupHandlers(const std::string& groupName);
};

}  // namespace Kestrum::Modules::EventListener
