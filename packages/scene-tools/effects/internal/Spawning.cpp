/*
 * Loads effect templates, times effects and lets them go for the code that spawns them. Both loads
 * pass their result through one check, so a failed load ends as null, and both coroutines turn a
 * cancellation into a return value. Exceptions of another kind still reach the caller.
 */
#include "scene-tools/effects/internal/Spawning.h"

#include "engine/core/Log.h"
#include "engine/tasks/Delay.h"

namespace App::Main {
namespace {
rt::Ref<rt::SceneObject> TemplateOf(const rt::Ref<ZQV::Res::IRes>& loaded) {
  return loaded && loaded->IsLoaded() ? loaded->GetResult<rt::SceneObject>() : nullptr;
}
}  // namespace

rt::Ref<rt::SceneObject> LoadEffectTemplate(ZQV::Res::IResourceManager& res, const std::string& address) {
  return TemplateOf(res.Load<rt::SceneObject>(address));
}

// The manager and the address are taken by value, so that the coroutine holds them while it is
// suspended.
rt::Task<rt::Ref<rt::SceneObject>> LoadEffectTemplateAsync(rt::Ref<ZQV::Res::IResourceManager> res, std::string address,
                                                           rt::CancelToken token) {
  try {
    co_return TemplateOf(co_await res->LoadAsync<rt::SceneObject>(address, token));
  } catch (const rt::OperationCanceledException&) {
    rt::Log(rt::ToText(std::current_exception()));
  }
  co_return nullptr;
}

rt::Task<bool> WaitForEffect(float seconds, rt::CancelToken token) {
  try {
    co_await rt::Delay(seconds, rt::Clock::Scaled, token);
  } catch (const rt::OperationCanceledException&) {
    rt::Log(rt::ToText(std::current_exception()));
  }
  // The token is asked here too, so a cancellation that comes just as the wait ends also gives
  // false.
  co_return !token.IsCancelled();
}

void Discard(const rt::Ref<rt::SceneObject>& effect) {
  effect->SetActive(false);  // without a parent, one that a hidden parent has hidden would appear
  if (effect) effect->GetTransform()->SetParent(nullptr);
  rt::Destroy(effect);
}

void SyncGameLayer(const rt::SceneObject& object, int layer) {
  // Hidden children are included, so they are on the right layer when they are shown later.
  for (const auto& each : object.GetComponentsInChildren<rt::Transform>(true)) each->GetSceneObject()->SetLayer(layer);
}

}  // namespace App::Main
