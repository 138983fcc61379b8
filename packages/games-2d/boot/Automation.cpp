#include "games-2d/boot/Automation.h"

#include "engine/automation/AutomationAgent.h"
#include "engine/core/StateReset.h"
#include "engine/scene/SceneObject.h"
#include "foundation/union/package-reader/PackageAssetsLoader.h"
#include "games-2d/lua/LuaManager.h"
#include "services-2d/log/LogManager.h"

namespace Kestrum::Modules {

using Framework::Luas::LuaManager;

static rt::Ref<rt::AutomationAgent> _instance;
static const rt::StateReset reset(rt::Until::ProcessEnds, [] { _instance = nullptr; });

static rt::Ref<Log::ILog> Logger() { return Log::LogManager::GetLogger("Automation"); }

void Automation::Startup() {
  if (!Zaziv::PackageReader::PackageAssetsLoader::FileExists("automation.json")) return;
  Logger()->Info("Startup");
  Initialize(false);
}

void Automation::Initialize(bool force) {
  if (force) ClearEverything();
  if (_instance) return;
  _instance = rt::AutomationAgent::Make();
  _instance->onCommand.Add(&OnCommandReceived);
}

void Automation::OnCommandReceived(const std::string& groupName, const std::string& buttonName,
                                   const std::string& arg) {
  if (!LuaManager::GetIsInit() || !LuaManager::HasInstance()) return;
  const auto lua = LuaManager::GetInstance();
  if (!lua->GetHasGameStart() || !lua->GetLuaEnvInstance()) return;
  using Table = rt::Ref<rt::LuaTable>;
  try {
    const auto ks = lua->GetLuaEnvInstance()->GetGlobals()->Get<Table>("ks");
    const auto cheat = ks ? ks->Get<Table>("Cheat") : nullptr;
    const auto command = cheat ? cheat->Get<OnAutomationCommandReceivedDelegate>("onCommandReceived") : nullptr;
    if (command) command(groupName, buttonName, arg);
  } catch (const rt::Exception& error) {
    Logger()->ErrorFormat("LUA: {0}\n {1}", error.GetMessage(), error.GetStackTrace());
  }
}

void Automation::ClearEverything() {
  if (const auto last = std::exchange(_instance, nullptr)) last->GetSceneObject()->DestroyImmediate();
}

}  // namespace Kestrum::Modules
