#pragma once
#include "engine/core/Event.h"
#include "engine/scene/Component.h"

namespace rt {

// Takes the orders of a program that tests the app from outside. They come as the host app's messages do: to the method
// "Command" of the object "AutomationAgent", with a JSON list of three texts.
class AutomationAgent : public Component {
  RT_OBJECT(AutomationAgent)
  static constexpr const char* kObjectName = "AutomationAgent";
  // Makes one on an object of its own, which survives scene loads.
  static Ref<AutomationAgent> Make();

  Event<const std::string& /*group*/, const std::string& /*name*/, const std::string& /*argument*/> onCommand;
  void Command(const std::string& json);
};

}  // namespace rt
