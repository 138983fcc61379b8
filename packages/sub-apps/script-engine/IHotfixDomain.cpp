/*
 * Defines the shared finder slot, null until filled, and registers both interfaces.
 */
#include "sub-apps/script-engine/IHotfixDomain.h"

#include "engine/core/Describe.h"

namespace Kestrum::Nimbo::ScriptEngine {

rt::Ref<IHotfixDomains> IHotfixDomains::Current;

RT_CLASS(IHotfixDomain);
RT_CLASS(IHotfixDomains);

}  // namespace Kestrum::Nimbo::ScriptEngine
