#include "sub-apps/script-engine/IHotfixDomain.h"

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::ScriptEngine {

rt::Ref<IHotfixDomains> IHotfixDomains::Current;

}  // namespace Kestrum::Nimbo::ScriptEngine

RT_CLASS(Kestrum::Nimbo::ScriptEngine::IHotfixDomain);
RT_CLASS(Kestrum::Nimbo::ScriptEngine::IHotfixDomains);
