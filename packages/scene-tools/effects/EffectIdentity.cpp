/*
 * Gives an effect instance its named placements and ends it after a set time. Enabling the object
 * starts a timer and disabling stops it, so the time counts anew with each activation. When it
 * runs out, handlers are told before and after the object is destroyed or disabled.
 */
#include "scene-tools/effects/EffectIdentity.h"

#include "engine/core/Describe.h"
#include "engine/core/text/Text.h"
#include "engine/tasks/Waits.h"
#include "scene-tools/effects/internal/Spawning.h"

namespace App::Main {

RT_CLASS(EffectIdentity::TransformInfo, RT_FIELD(key), RT_FIELD(localPosition), RT_FIELD(eulerAngles),
         RT_FIELD(localScale));
RT_CLASS(EffectIdentity, RT_BASES(rt::Behaviour), RT_FIELD(address), RT_FIELD(autoDestroy), RT_FIELD(autoDisable),
         RT_FIELD(delayTime), RT_FIELD(autoDestroyActive), RT_FIELD(autoDisableActive), RT_FIELD(delayTimeActive),
         RT_FIELD(_activeDelayed), RT_FIELD(_timeForActive), RT_FIELD(useGravityRatio), RT_FIELD(gravityRatio),
         RT_FIELD(useStartSpeedRatio), RT_FIELD(startSpeedRatio), RT_FIELD(transforms));

void EffectIdentity::Handlers::Remove(const Handler& handler) {
  // Takes out only the first equal handler, so one that was added twice stays once. An unknown one
  // is ignored.
  if (auto found = std::ranges::find(_handlers, handler); found != _handlers.end()) _handlers.erase(found);
}

void EffectIdentity::Handlers::Invoke(const rt::Ref<rt::SceneObject>& object) const {
  // Runs over a copy, so that a handler may add or remove handlers, itself included.
  for (const Handler& handler : std::vector(_handlers))
    if (handler) handler(object);
}

std::optional<EffectIdentity::TransformInfo> EffectIdentity::GetTransformInfo(std::string_view key) const {
  auto found = std::ranges::find(transforms, key, &TransformInfo::key);
  // A blank key never matches, even if an entry has one.
  if (rt::IsBlank(key) || found == transforms.end()) return std::nullopt;
  return *found;
}

std::optional<EffectIdentity::TransformInfo> EffectIdentity::UseTransformInfo(std::string_view key) {
  std::optional<TransformInfo> info = GetTransformInfo(key);
  // An unknown key leaves the transform as it stands.
  if (!info) return info;
  GetTransform()->SetLocalPosition(info->localPosition);
  GetTransform()->SetLocalEulerAngles(info->eulerAngles);
  GetTransform()->SetLocalScale(info->localScale);
  return info;
}

void EffectIdentity::OnEnabled() {
  _activationTimer = StartTimer(autoDestroyActive, autoDisableActive, delayTimeActive);
}

void EffectIdentity::OnDisabled() {
  if (rt::Routine timer = std::exchange(_activationTimer, nullptr)) StopRoutine(timer);
}

rt::Routine EffectIdentity::StartTimer(bool destroys, bool disables, float seconds) {
  // Written as a negation so that NaN is refused along with negative times. Zero is valid and
  // still goes through the wait.
  if (!(destroys || disables) || !(seconds >= 0)) return nullptr;
  rt::Routine timer = EndAfter(seconds, destroys);
  StartRoutine(timer);
  return timer;
}

rt::Routine EffectIdentity::EndAfter(float seconds, bool destroys) {
  co_yield rt::WaitSeconds(seconds);
  rt::Ref<rt::SceneObject> object = GetSceneObject();
  (destroys ? OnWillDestroy : OnWillDisable).Invoke(object);
  // The handlers before this may have destroyed the object, so it is tested again. If both flags
  // are set, destroying wins.
  if (object) destroys ? Discard(object) : object->SetActive(false);
  (destroys ? OnDestroyOver : OnDisableOver).Invoke(object);
}

}  // namespace App::Main
