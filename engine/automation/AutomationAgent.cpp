#include "engine/automation/AutomationAgent.h"

#include "engine/core/Describe.h"
#include "engine/host/HostApp.h"
#include "engine/scene/KeepForApp.h"
#include "engine/text/Json.h"

namespace rt {

Ref<AutomationAgent> AutomationAgent::Make() {
  const auto object = New<SceneObject>(kObjectName);
  KeepForApp(object);
  return object->AddComponent<AutomationAgent>();
}

void AutomationAgent::Command(const std::string& json) {
  const Ref self(this);
  auto texts = FromJson<std::vector<std::string>>(json);
  texts.resize(3);
  onCommand.Raise(texts[0], texts[1], texts[2]);
}

RT_CLASS(AutomationAgent, RT_BASES(Component), RT_MARK(HearsHost), RT_METHOD(Command));

}  // namespace rt
