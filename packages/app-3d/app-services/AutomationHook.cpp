/*
 * Keeps at most one automation agent and passes each command it receives on to the cheat registry,
 * with Initialize() joining the two.
 */
#include "app-3d/app-services/AutomationHook.h"

#include "engine/automation/AutomationAgent.h"
#include "engine/core/StateReset.h"
#include "engine/scene/SceneObject.h"
#include "foundation/union/DidavUrezi.h"
#include "services/zqv/cheat/Cheat.h"

namespace App::Main {

static rt::Ref<rt::AutomationAgent> agent;
static const rt::StateReset reset(rt::Until::ProcessEnds, [] { agent = nullptr; });

void AutomationHook::Startup() {
  if (::Kestrum::Zaziv::DidavUrezi::AutomationEnabled) Initialize(false);
}

void AutomationHook::Initialize(bool force) {
  if (force) ClearEverything();
  if (agent) return;
  agent = rt::AutomationAgent::Make();
  agent->onCommand.Add(&OnCommandReceived);
}

void AutomationHook::OnCommandReceived(const std::string& groupName, const std::string& buttonName,
                                       const std::string& arg) {
  // An empty argument presses the button, so a value can't be set to an empty text this way.
  arg.empty() ? ::ZQV::Cheat::Invoke(groupName, buttonName) : ::ZQV::Cheat::SetValue(groupName, buttonName, arg);
}

void AutomationHook::ClearEverything() {
  // The reference is emptied before the object goes, so that Initialize(true) finds no agent and
  // makes a new one.
  if (const auto last = std::exchange(agent, nullptr)) last->GetSceneObject()->DestroyImmediate();
}

}  // namespace App::Main
