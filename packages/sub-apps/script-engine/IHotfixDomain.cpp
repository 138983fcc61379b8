#include "sub-apps/script-engine/IHotfixDomain.h"

#include "engine/core/Describe.h"

RT_CLASS(Kestrum::Nimbo::ScriptEngine::IHotfixDomain);
