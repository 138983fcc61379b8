/*
 * Keeps a session's middlewares in order for every kind of session: they can be taken out by class
 * or by module.
 */
#include "services/zqv/scene/internal/SceneSwitchSessionBase.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Format.h"
#include "services/zqv/log/Log.h"

namespace ZQV::Impl::Scene::Nimbo {

RT_CLASS(SceneSwitchSessionBase, RT_BASES(ZQV::Scene::ISwitchSession));

void SceneSwitchSessionBase::RemoveMiddleware(const rt::Type& t, bool) {
  if (!MiddlewareSet::IsMiddleware(t)) {
    throw rt::InvalidOperationException(
        rt::Format("类型{0}必须实现接口{1}", std::string(t.GetFullName()),
                   std::string(Facade::ISwitchSceneMiddleware::StaticType().GetFullName())));
  }
  _middlewares.Remove(t);
}

void SceneSwitchSessionBase::LetGoOf(const rt::Module& module) {
  _middlewares.LetGoOf(module);
  // Overwrites with null instead of erasing, so that positions in the list stay valid; whoever
  // runs the phase must expect null entries.
  std::ranges::replace_if(_ofPhase, rt::IsOf(module), nullptr);
}

void SceneSwitchSessionBase::LogError(const std::string& str) { ::ZQV::Log::Error(str); }

}  // namespace ZQV::Impl::Scene::Nimbo
