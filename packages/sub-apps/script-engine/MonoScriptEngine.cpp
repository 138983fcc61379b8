/*
 * Finds a game's code among the modules that the process already lists, so no image is read. Only
 * DomainManager's two aliases are admitted; the first match is wrapped in a new HotfixDomain, and
 * no match gives null instead of an error.
 */
#include "sub-apps/script-engine/MonoScriptEngine.h"

#include "engine/core/Describe.h"
#include "engine/core/Log.h"
#include "engine/core/text/Text.h"
#include "sub-apps/script-engine/DomainManager.h"

namespace Kestrum::Nimbo::ScriptEngine {

RT_CLASS(MonoScriptEngine, RT_BASES(IScriptEngine));

rt::Task<rt::Ref<HotfixDomain>> MonoScriptEngine::LoadDomainAsync(std::string appId, std::string alias) {
  if (alias.empty()) throw rt::ArgumentNullException("alias");
  if (alias != DomainManager::HOTFIX_FILENAME && alias != DomainManager::DAEMON_FILENAME)
    throw rt::ArgumentException("[MonoScriptEngine] 无法加载名为" + alias + "的程序集");
  rt::Log("[MonoScriptEngine] 准备加载程序集: " + alias);
  for (const rt::Ref<rt::Module>& assembly : rt::Module::All()) {
    // Only the module's name is lowered: "Hotfix" matches the alias "hotfix".
    if (rt::ToLower(assembly->GetName()) != alias) continue;
    rt::Log("[MonoScriptEngine] 加载程序集: " + assembly->GetFullName());
    co_return rt::New<HotfixDomain>(appId, alias, assembly, false);
  }
  co_return nullptr;
}

}  // namespace Kestrum::Nimbo::ScriptEngine
